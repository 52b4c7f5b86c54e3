import { type Component, defineAsyncComponent } from 'vue';
import type { View } from './views.ts';

/** What the main area shows in each view but that of the documents, which is always there. Each loads when first shown. */
export const SCREENS: Partial<Record<View, Component>> = {
  recent: defineAsyncComponent(() => import('../browsing/screens/RecentScreen.vue')),
  favorites: defineAsyncComponent(() => import('../browsing/screens/FavoritesScreen.vue')),
  personas: defineAsyncComponent(() => import('../personas/PersonasScreen.vue')),
  tags: defineAsyncComponent(() => import('../tags/TagsScreen.vue')),
  trash: defineAsyncComponent(() => import('../trash/TrashScreen.vue')),
  sources: defineAsyncComponent(() => import('../bases/BaseSettingsScreen.vue')),
  planet: defineAsyncComponent(() => import('../planet/PlanetScreen.vue')),
  stats: defineAsyncComponent(() => import('../statistics/StatisticsScreen.vue')),
  search: defineAsyncComponent(() => import('../search/SearchScreen.vue')),
};
