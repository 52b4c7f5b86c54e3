import { type Component, defineAsyncComponent } from 'vue';
import type { DocumentPage } from '../window/views.ts';

/** The pages of a document beside its content. Each is a `defineAsyncComponent` and draws the document on screen. */
export const PAGES: Partial<Record<DocumentPage, Component>> = {
  related: defineAsyncComponent(() => import('../related/RelatedPage.vue')),
};
