// The shell registers these in every app, with its own services in them.

import type ComposerView from '../../../web/chat/composer/ComposerView.vue';
import type ChatView from '../../../web/chat/view/ChatView.vue';

declare module 'vue' {
  interface GlobalComponents {
    OstrelChatView: typeof ChatView;
    OstrelComposer: typeof ComposerView;
  }
}
