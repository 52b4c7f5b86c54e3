import type { Component } from 'vue';
import { lazyComponent } from '../../../web/widgets/lazy-component.ts';
import type { View } from './views.ts';

/** What the main area shows in each view but that of the documents, which is always there. Each loads when first shown. */
export const SCREENS: Partial<Record<View, Component>> = {
  recent: lazyComponent(() => import('../browsing/screens/RecentScreen.vue')),
  favorites: lazyComponent(() => import('../browsing/screens/FavoritesScreen.vue')),
  personas: lazyComponent(() => import('../personas/PersonasScreen.vue')),
  tags: lazyComponent(() => import('../tags/TagsScreen.vue')),
  trash: lazyComponent(() => import('../trash/TrashScreen.vue')),
  sources: lazyComponent(() => import('../bases/BaseSettingsScreen.vue')),
  planet: lazyComponent(() => import('../planet/PlanetScreen.vue')),
  stats: lazyComponent(() => import('../statistics/StatisticsScreen.vue')),
  search: lazyComponent(() => import('../search/SearchScreen.vue')),
};
