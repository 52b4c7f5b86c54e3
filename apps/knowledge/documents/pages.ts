import { type Component, defineAsyncComponent } from 'vue';
import type { OpenedDocument } from './opened-document.ts';
import type { DocumentPage } from '../window/views.ts';

/** Shows an opened board in place of a text. */
export const BoardView: Component<{ opened: OpenedDocument }> = defineAsyncComponent(
  () => import('../board/view/BoardView.vue'),
);

/** The documents that belong to a board, as rows of a menu. */
export const AttachedEntries: Component<{ opened: OpenedDocument }> = defineAsyncComponent(
  () => import('../board/view/AttachedEntries.vue'),
);

/** The pages of a document beside its content. Each is a `defineAsyncComponent` and draws the document on screen. */
export const PAGES: Partial<Record<DocumentPage, Component>> = {
  history: defineAsyncComponent(() => import('../history/HistoryPage.vue')),
  related: defineAsyncComponent(() => import('../related/RelatedPage.vue')),
};
