import type { Component } from 'vue';
import DocumentView from '../documents/DocumentView.vue';
import type { View } from './views.ts';

/** What the main area shows in each view. All but the first are `defineAsyncComponent`s, and load when first shown. */
export const SCREENS: Partial<Record<View, Component>> = {
  browse: DocumentView,
};
