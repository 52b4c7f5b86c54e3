// The chat's three components with the shell's services in them, as apps and the chat pane get them.

import { resolveUiLanguage, t } from '../core/i18n/translate.ts';
import { openWindow } from '../core/windows/open.ts';
import { fileUrl } from '../services/files/file-urls.ts';
import { downloadFile } from '../services/files/text-files.ts';
import { renderMd } from '../services/markdown/render-md.ts';
import { notify } from '../services/notices/notify.ts';
import { typesetEl } from '../services/typeset/typeset.ts';
import { icon } from '../widgets/icons/icons.ts';
import { withServices } from '../widgets/with-services.ts';
import ComposerView from './composer/ComposerView.vue';
import type { MentionSearch } from './composer/contract.ts';
import SessionHist from './history/SessionHist.vue';
import ChatView from './view/ChatView.vue';
import type { ChatViewServices } from './view/contract.ts';

/**
 * Builds the record of chat components, keyed by component name. `chatComponents` hands this
 * service table to the view and the mention search to the composer, both by way of `withServices`,
 * while the session history goes in unwrapped. The two factories can also be called alone, with
 * other services.
 */
export const CHAT_VIEW_SERVICES: ChatViewServices = {
  t,
  icon,
  fileUrl,
  notify,
  md: renderMd,
  typeset: typesetEl,
  open: openWindow,
  download: downloadFile,
  lang: resolveUiLanguage,
};

/**
 * Takes a partial set, so a caller may leave services out; the full table is passed only by
 * `chatComponents`.
 */
export function createChatViewComponent(services: Partial<ChatViewServices>) {
  return withServices(ChatView, 'OstrelChatView', services);
}

/** `searchMentions` serves the composers whose host brings no search of its own. */
export function createComposerComponent(services: { searchMentions?: MentionSearch }) {
  return withServices(ComposerView, 'OstrelComposer', services);
}

/**
 * The first two keys repeat the names given to `withServices`, so renaming a component means
 * changing both places.
 */
export function chatComponents(searchMentions: MentionSearch) {
  return {
    OstrelChatView: createChatViewComponent(CHAT_VIEW_SERVICES),
    OstrelComposer: createComposerComponent({ searchMentions }),
    OstrelSessionHist: SessionHist,
  };
}
