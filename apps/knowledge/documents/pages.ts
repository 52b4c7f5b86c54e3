import type { Component } from 'vue';
import { lazyComponent } from '../../../web/widgets/lazy-component.ts';
import type { OpenedDocument } from './opened-document.ts';
import type { DocumentPage } from '../window/views.ts';

/** Shows an opened board in place of a text. */
export const BoardView: Component<{ opened: OpenedDocument }> = lazyComponent(
  () => import('../board/view/BoardView.vue'),
);

/** The documents that belong to a board, as rows of a menu. */
export const AttachedEntries: Component<{ opened: OpenedDocument }> = lazyComponent(
  () => import('../board/view/AttachedEntries.vue'),
);

/** The pages of a document beside its content. Each is a `lazyComponent` and draws the document on screen. */
export const PAGES: Partial<Record<DocumentPage, Component>> = {
  history: lazyComponent(() => import('../history/HistoryPage.vue')),
  related: lazyComponent(() => import('../related/RelatedPage.vue')),
};
