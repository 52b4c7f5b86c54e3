import type { Component } from 'vue';
import type { DocumentPage } from '../window/views.ts';

/** The pages of a document beside its content. Each is a `defineAsyncComponent` and draws the document on screen. */
export const PAGES: Partial<Record<DocumentPage, Component>> = {};
