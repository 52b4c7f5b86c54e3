// The shell registers these in every app, with its own services in them.

import type OfficeEditor from '../../../web/office/hosting/office/OfficeEditor.vue';
import type ToolbarMode from '../../../web/office/hosting/toolbar/ToolbarMode.vue';
import type MarkdownEditor from '../../../web/office/markdown/editor/MarkdownEditor.vue';
import type MarkdownPreview from '../../../web/office/markdown/MarkdownPreview.vue';
import type ChatView from '../../../web/chat/view/ChatView.vue';
import type FilePreview from '../../../web/widgets/preview/FilePreview.vue';

/**
 * Takes `services` out of a component's props, so that a template need not pass what the shell
 * puts in. Of the instance's type, only the props remain.
 */
type WithoutServices<Component extends abstract new (...args: never[]) => { $props: object }> = new () => {
  $props: Omit<InstanceType<Component>['$props'], 'services'>;
};

/**
 * Adds to Vue's own types, so that templates are checked against these names. It registers nothing
 * at runtime.
 */
declare module 'vue' {
  interface GlobalComponents {
    OstrelChatView: typeof ChatView;
    OstrelFilePreview: WithoutServices<typeof FilePreview>;
    OstrelMarkdownEditor: typeof MarkdownEditor;
    OstrelMarkdownPreview: typeof MarkdownPreview;
    OstrelOfficeEditor: typeof OfficeEditor;
    OstrelToolbarMode: typeof ToolbarMode;
  }
}
