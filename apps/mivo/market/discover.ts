/*
 * Queries the market's catalogue and keeps the latest answer, from which discoverView derives the
 * list to show. Typing goes through onSearchInput, which delays loadDiscover; a change of sort
 * only reorders what is already loaded. Queries may overlap, so each takes a number and only the
 * newest may write to the shared state.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { asList } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { type MarketApp, nameOf, toMarketApp } from './market-app.ts';
import type { Publisher } from './publisher.ts';
import { answered } from './reply.ts';

const DISCOVER_SEARCH_MS = 200;

export type Discover = ReturnType<typeof createDiscover>;

/** The market's catalogue, searched there and once more here, as the market may ignore the query. */
export function createDiscover({ os, request, notifyFailure }: Shell, { cfg }: Publisher) {
  const q = ref('');
  const category = ref('');
  const sort = ref<'default' | 'name-asc' | 'name-desc'>('default');
  const items = shallowRef<MarketApp[]>([]);
  const loading = ref(false);
  /** Why the latest query failed; empty when it did not. */
  const failure = ref('');
  let latest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => {
    clearTimeout(timer);
    // Makes a query still under way outdated, so that it neither writes state nor reports a
    // failure after the scope is gone.
    latest++;
  });

  async function loadDiscover(): Promise<void> {
    clearTimeout(timer);
    if (!cfg.configured) return;
    const current = ++latest;
    loading.value = true;
    const query = { q: q.value, ...(category.value && { category: category.value }) };
    try {
      const reply = answered(await request('market_search', query));
      // loading stays on here, because it now belongs to the newer query.
      if (current !== latest) return;
      items.value = asList(reply.items).map(toMarketApp);
      failure.value = '';
    } catch (error) {
      if (current !== latest) return;
      failure.value = errorMessage(error);
      notifyFailure(error);
    }
    loading.value = false;
  }

  return {
    q,
    category,
    sort,
    items,
    loading,
    failure,
    loadDiscover,
    onSearchInput(): void {
      clearTimeout(timer);
      // Typed text waits for a pause of 200 ms; an emptied field loads the full list at once.
      if (q.value.trim()) timer = setTimeout(() => void loadDiscover(), DISCOVER_SEARCH_MS);
      else void loadDiscover();
    },
    discoverView: computed(() => {
      const wanted = q.value.trim().toLowerCase();
      const shown = items.value.filter((app) => {
        const texts = [app.nameZh, app.nameEn, app.title, app.id, app.summary, app.description];
        const isMatch = !wanted || texts.some((text) => text.toLowerCase().includes(wanted));
        // An app without a category is found under 'other'.
        return isMatch && (!category.value || (app.category || 'other') === category.value);
      });
      if (sort.value === 'default') return shown;
      const direction = sort.value === 'name-asc' ? 1 : -1;
      return shown.toSorted((a, b) => direction * nameOf(a, os.lang).localeCompare(nameOf(b, os.lang)));
    }),
  };
}
