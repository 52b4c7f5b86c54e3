/*
 * Runs the searches of a knowledge window and keeps what they show: hits, focus, history,
 * preferences and scope. A query goes through `runSearch` to `showHits`, and related words may
 * then append more hits through `supplement`. Each search takes a number from the shared counter
 * `latest`, and an answer that comes back under an older number is dropped. The suggestion panel
 * is made by `createTitleSearch`, which is handed this state together with the functions for
 * picking, dismissing, clearing and keys. History and preferences are stored for each base and
 * read anew when the base changes.
 */
import { computed, type InjectionKey, onScopeDispose, shallowRef, watch } from 'vue';
import { asTexts } from '../../../src/common/json.ts';
import type { TermCount } from '../../../src/common/knowledge/records.ts';
import {
  SEARCH_MAX_TOP_N,
  type SearchFilter,
  type SearchHit,
  type SearchMode,
} from '../../../src/common/knowledge/search.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { isComposing } from '../../../web/widgets/composing.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { type BaseKey, storeKey } from '../data/storage-keys.ts';
import { runtimeAsset } from '../entries/files.ts';
import { indexQueueCount } from '../statistics/index-queue.ts';
import { indexTermsFromStats } from '../statistics/word-cloud.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import {
  firstOrTimeout,
  parseExpandTerms,
  SEARCH_AI_EXPAND_MS,
  SEARCH_EXTRA_MAX,
  SEARCH_EXTRA_TOP_N,
} from './expansion.ts';
import {
  appendHitsById,
  blockIndexOfId,
  firstOfBlock,
  groupSearchHits,
  hitImageName,
  hitKey,
  mergeHitsById,
  searchSourceCounts,
} from './hits.ts';
import { normalizeSearchPrefs, type SearchPrefs } from './search-prefs.ts';
import type { Suggestion } from './suggestions.ts';
import { createTitleSearch } from './title-search.ts';

const HISTORY_MAX = 15;

export type SearchApi = ReturnType<typeof createSearchApi>;
export const SEARCH: InjectionKey<SearchApi> = Symbol('search controller');

/** What narrows a search. */
export interface SearchScope {
  tags: string[];
  /** A document, below which everything lies. */
  under: string;
  underTitle: string;
}

/** The search whose hits are shown. */
interface SearchInfo {
  /**
   * Trimmed, so Enter can compare it with the trimmed text of the field to tell whether the hits
   * still belong to it.
   */
  q: string;
  /** Hits that the query itself has found. */
  base: number;
  /** Related words may still add some. */
  pending: boolean;
}

/**
 * This one object is shared by all resets. `narrow` builds a new scope instead of changing it, so
 * it stays empty.
 */
const NO_SCOPE: SearchScope = { tags: [], under: '', underTitle: '' };

interface Context {
  shell: Shell;
  tr: Tr;
  state: WindowState;
  api: KnowledgeApi;
  browse: Pick<BrowseApi, 'scope' | 'metas' | 'setView' | 'jumpTo' | 'tree' | 'titlesAbove'>;
  run: Running['run'];
  status: Status;
}

/** Finds documents by what the user types into the window's title bar. */
export function createSearchApi({ shell, tr, state, api, browse, run, status }: Context) {
  const { os } = shell;
  const { kbId, view, workScope } = state;
  const { scopeAll } = browse.scope;

  const q = shallowRef('');
  const hits = shallowRef<readonly SearchHit[]>([]);
  const searchInfo = shallowRef<SearchInfo | null>(null);
  const hitFocus = shallowRef(-1);
  const searchHistory = shallowRef<readonly string[]>([]);
  const searchPrefs = shallowRef(normalizeSearchPrefs());
  const sf = shallowRef(NO_SCOPE);
  const hot = shallowRef<readonly { query: string; count: number }[]>([]);
  const cloudTerms = shallowRef<readonly TermCount[]>([]);
  const unindexed = shallowRef(0);
  const galleryExpanded = shallowRef(false);
  const searchBlocks = computed(() => groupSearchHits(hits.value));
  const sources = computed(() => searchSourceCounts(searchInfo.value?.base, hits.value.length));
  /** Documents whose text no search can find yet. */
  const unread = computed(() => indexQueueCount(state.indexQueue.value));
  /** Answers of an older search count for nothing. */
  let latest = 0;

  /** The base to search in; empty for all of them. */
  const searchKb = () => (scopeAll.value ? '' : kbId.value);
  // A folder lies in one base, so it doesn't narrow a search through all of them. Tags still do.
  const searchUnder = () => (scopeAll.value ? '' : sf.value.under);
  const searchFilter = (): SearchFilter | undefined =>
    sf.value.tags.length > 0 ? { tags: [...sf.value.tags] } : undefined;

  // Files the value under the base that is current at the call, and doesn't wait for the write.
  function store(name: BaseKey, value: unknown): void {
    // It holds for this window all the same.
    os.storage.set(storeKey(kbId.value, name), value).catch(() => {});
  }

  // Takes the whole list, newest first, so the oldest queries drop out beyond the limit.
  function setHistory(queries: readonly string[]): void {
    searchHistory.value = queries.slice(0, HISTORY_MAX);
    store('searches', searchHistory.value);
  }

  /** The focus stays on its document. */
  function showHits(next: readonly SearchHit[], info: SearchInfo): void {
    // This has to be read before the hits change, because `searchBlocks` is computed from them.
    const focused = firstOfBlock(searchBlocks.value[hitFocus.value]);
    hits.value = next;
    searchInfo.value = info;
    // If no document had the focus, or it is gone, the first part is -1 and the second decides:
    // five hits give min(0, 4) = 0, the first block, and no hits give -1, no focus.
    hitFocus.value = Math.max(blockIndexOfId(searchBlocks.value, focused?.id ?? ''), Math.min(0, next.length - 1));
  }

  function forget(): void {
    // A search still under way becomes outdated by this, so its answer can't fill the emptied list
    // again.
    latest++;
    hits.value = [];
    searchInfo.value = null;
    hitFocus.value = -1;
    galleryExpanded.value = false;
    status.set('search', '');
  }

  /** Other words for the query. Without a model, or when it fails, there are none. */
  async function relatedWords(query: string): Promise<string[]> {
    const { model } = await os.pickModel();
    if (!model) return [];
    const kb = state.kbMeta.value?.title || kbId.value;
    const prompt = scopeAll.value ? tr('aiSearchLeadAll', { query }) : tr('aiSearchLead', { query, kb });
    const call = { action: 'ask', model, system: tr('aiExpandSystem'), prompt };
    const options = { reportError: false, timeoutMs: SEARCH_AI_EXPAND_MS };
    const { data } = await os.invoke<{ text?: string }>('llm', call, options);
    // The parser puts the query itself first and stops at six terms, so at most five related words
    // are left once it is taken out.
    return parseExpandTerms(data?.text ?? '', query).filter((term) => term !== query);
  }

  /** Adds what related words find, below the hits that are there. */
  async function supplement(search: number, terms: readonly string[], mode: SearchMode): Promise<void> {
    const [kb, filter, under] = [searchKb(), searchFilter(), searchUnder()];
    const wanted = { mode, filter, under, topN: SEARCH_EXTRA_TOP_N };
    // The words are looked up side by side. One that fails adds nothing, and the others still
    // count.
    const found = await Promise.all(terms.map((term) => api.lookUp(kb, term, wanted).catch(() => [])));
    const info = searchInfo.value;
    // This is checked after the wait, as a new search may have begun or the field may have been
    // emptied meanwhile.
    if (search !== latest || !info) return;
    const known = new Set(hits.value.map(hitKey));
    // Known hits go before the cut to `SEARCH_EXTRA_MAX`, so that they don't use up places. The
    // merged list is sorted by score, so the cut keeps the best.
    const added = mergeHitsById(found).filter((hit) => !known.has(hitKey(hit)));
    // It runs even when nothing was found, as this is what ends `pending`. `base` keeps its value,
    // so `sources` can tell the added hits from the query's own.
    showHits(appendHitsById(hits.value, added.slice(0, SEARCH_EXTRA_MAX)), { ...info, pending: false });
  }

  /** With `again` nobody has asked for it, so it doesn't count as a search of the user's. */
  async function runSearch({ again = false } = {}): Promise<void> {
    const query = q.value.trim();
    if (!query) return;
    const search = ++latest;
    const { ai, mode } = searchPrefs.value;
    galleryExpanded.value = false;
    titleSearch.close();
    status.set('search', tr('busy'));
    // The model is asked before the search starts, so that both run at once. A failure or a
    // timeout gives an empty list, which still lets `supplement` finish.
    const words = ai
      ? firstOrTimeout(
          relatedWords(query).catch(() => []),
          SEARCH_AI_EXPAND_MS,
          [],
        )
      : null;

    await run(async () => {
      const [kb, filter, under] = [searchKb(), searchFilter(), searchUnder()];
      const found = again
        ? await api.lookUp(kb, query, { mode, filter, under, topN: SEARCH_MAX_TOP_N })
        : (await api.search(kb, query, mode, filter, under)).hits;
      if (search !== latest) return;
      // Without this, `showHits` would follow the document that had the focus in the old results.
      // A new search starts at its first block.
      hitFocus.value = -1;
      showHits(found, { q: query, base: found.length, pending: ai });
      if (!again) setHistory([query, ...searchHistory.value.filter((other) => other !== query)]);
      // Nobody waits for the related words here, so the busy status ends with the query's own
      // hits.
      if (words) void words.then((terms) => supplement(search, terms, mode));
      if (found.length > 0) return;
      // Only an empty result asks how many documents are not in the index yet. After hits the last
      // count stays.
      const stats = await browse.scope.loadScopeStats().catch(() => null);
      if (search === latest) unindexed.value = stats?.store?.unindexed ?? 0;
    });
    // A newer search has set the status for itself, so an older one must not clear it.
    if (search === latest) status.set('search', '');
  }

  // The indexes were built anew, or all documents have been read, so there may be more to find.
  watch([state.reindexBusy, () => unread.value > 0], ([isBuilding, isReading]) => {
    // Either change fires this, but it waits until the rebuild and the reading are both over.
    // Without a search on show there is nothing to repeat.
    if (!isBuilding && !isReading && searchInfo.value) void runSearch({ again: true });
  });

  async function loadSearchCloud(): Promise<void> {
    const asked = searchKb();
    const stats = await browse.scope.loadScopeStats().catch(() => null);
    // The base or the scope may have changed during the load, and these figures would then
    // describe the wrong one.
    if (asked !== searchKb()) return;
    unindexed.value = stats?.store?.unindexed ?? 0;
    hot.value = stats?.hotQueries ?? [];
    cloudTerms.value = indexTermsFromStats(stats);
  }

  /** Empties the field, and the results with it. */
  function clearQuery(): void {
    q.value = '';
    // The watcher on `q` would also do this, but only later, and not at all if the field was empty
    // already.
    forget();
  }

  async function searchFor(text: string): Promise<void> {
    q.value = text.trim();
    if (view.value !== 'search') await browse.setView('search');
    await runSearch();
  }

  const openHit = ({ kb, id, cite }: SearchHit) => browse.jumpTo(kb || kbId.value, id, cite);

  // Stores the whole set of preferences, not only the change. It starts no search, so callers
  // whose change affects the hits call `searchAgain` afterwards.
  function setPrefs(change: Partial<SearchPrefs>): void {
    searchPrefs.value = normalizeSearchPrefs({ ...searchPrefs.value, ...change });
    store('searchPrefs', searchPrefs.value);
  }

  /** A change of how or where to search counts at once, for the search on show and not for what is being typed. */
  async function searchAgain(): Promise<void> {
    if (!searchInfo.value) return;
    q.value = searchInfo.value.q;
    await runSearch();
  }

  // Replaces only the parts that are given. The caller has to start the search.
  function narrow(change: Partial<SearchScope>): void {
    sf.value = { ...sf.value, ...change };
  }

  const titleSearch = createTitleSearch({
    os,
    tr,
    state,
    api,
    browse,
    q,
    searchKb,
    searchFilter,
    searchUnder,
    searchHistory,
    searchPrefs,
    terms: computed(() =>
      cloudTerms.value.length > 0 ? cloudTerms.value.map(({ term }) => term) : hot.value.map(({ query }) => query),
    ),
    loadTerms: async () => {
      // Words that are there are kept until a watcher below empties them. An empty cloud is loaded
      // again at each call.
      if (cloudTerms.value.length === 0) await loadSearchCloud();
    },
    pick: pickSuggestion,
    dismiss: (text) => setHistory(searchHistory.value.filter((query) => query !== text)),
    clear: clearQuery,
    onKey: searchKey,
  });

  // A row with an entry opens its document. A filter narrows the scope before the search, and any
  // other row is searched for as it is.
  async function pickSuggestion({ kind, kb, entryId, filter, query, label }: Suggestion): Promise<void> {
    if (kind === 'hint') return;
    titleSearch.close();
    if (entryId) {
      await browse.jumpTo(kb || kbId.value, entryId);
      return;
    }
    const { under, tag } = filter ?? {};
    if (under) narrow({ under, underTitle: label });
    // Tags add up, each once, whereas a folder takes the place of the one before.
    if (tag) narrow({ tags: [...new Set([...sf.value.tags, tag])] });
    // A filter keeps the query in the field and falls back to its own label when that is empty. A
    // query row may show more than it searches for: the label 搜索 “安” stands for the query 安.
    await searchFor(filter ? q.value.trim() || label : (query ?? label));
  }

  function moveFocus(by: 1 | -1): void {
    // The focus stops at both ends instead of going round. From -1, a step down gives 0. Without
    // blocks this would give 0 as well, so `searchKey` calls it only when there are some.
    hitFocus.value = Math.max(0, Math.min(hitFocus.value + by, searchBlocks.value.length - 1));
  }

  /** The keys of the field, and of the list of results. */
  function searchKey(event: KeyboardEvent): void {
    // While an input method composes, Enter and the arrows belong to it and must not search or
    // move the focus.
    if (isComposing(event)) return;
    const query = q.value.trim();
    const { panelOpen, rows, active } = titleSearch;
    // Only a key that does something here is kept from the browser. Tab, for one, still leaves the
    // field when there is nothing to complete.
    const act = (action: () => unknown) => {
      event.preventDefault();
      action();
    };

    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      const by = event.key === 'ArrowDown' ? 1 : -1;
      if (panelOpen.value) act(() => titleSearch.move(by));
      else if (searchBlocks.value.length > 0) act(() => moveFocus(by));
    } else if (event.key === 'Tab' && !event.shiftKey && panelOpen.value) {
      // With no active row Tab completes the first one, whereas Enter below then searches for the
      // typed text.
      const row = rows.value[Math.max(0, active.value)];
      if (row && row.kind !== 'hint') act(() => titleSearch.complete(row.query ?? row.label));
    } else if (event.key === 'Escape') {
      // With the panel open, the first Escape only closes it, and the next one empties the field.
      if (panelOpen.value) titleSearch.close();
      else clearQuery();
    } else if (event.key === 'Enter') {
      const row = panelOpen.value ? rows.value[active.value] : undefined;
      const focused = firstOfBlock(searchBlocks.value[hitFocus.value]);
      // The order matters. An active row wins over the text, and an empty field just opens the
      // search view. The focused hit opens only while the hits are those of the text in the field,
      // so after an edit Enter searches again.
      if (row) act(() => pickSuggestion(row));
      else if (!query) act(() => (titleSearch.close(), browse.setView('search')));
      else if (!panelOpen.value && searchInfo.value?.q === query && focused) act(() => openHit(focused));
      else act(() => searchFor(query));
    }
  }

  watch(q, (text) => {
    // A search that is still under way is given up, too.
    if (!text.trim()) forget();
  });

  /** Each base has a history and ways to search of its own. */
  watch(
    kbId,
    async (kb) => {
      sf.value = NO_SCOPE;
      // A search through all bases doesn't depend on the current one, so its hits and words stay.
      if (!scopeAll.value) {
        forget();
        cloudTerms.value = [];
        hot.value = [];
        if (view.value === 'search') void loadSearchCloud();
      }
      if (!kb) return;
      const read = (name: BaseKey) => os.storage.get(storeKey(kb, name), null).catch(() => null);
      const [queries, prefs] = await Promise.all([read('searches'), read('searchPrefs')]);
      // The user may have gone on to another base during the read, whose values must not be
      // overwritten.
      if (kb !== kbId.value) return;
      // Set directly, because `setHistory` would write back what has just been read.
      searchHistory.value = asTexts(queries).slice(0, HISTORY_MAX);
      searchPrefs.value = normalizeSearchPrefs(prefs);
    },
    { immediate: true },
  );
  // The old words go in any view, but new ones are loaded at once only where they show. Elsewhere
  // `loadTerms` fetches them when asked.
  watch(workScope, () => {
    cloudTerms.value = [];
    if (view.value !== 'search') return;
    if (q.value.trim()) void runSearch();
    else void loadSearchCloud();
  });
  // Answers that arrive after the end are outdated by this, and the status line is left empty.
  onScopeDispose(forget);

  return {
    q,
    hits,
    hot,
    searchInfo,
    searchBlocks,
    hitFocus,
    sources,
    searchHistory,
    searchPrefs,
    sf,
    cloudTerms,
    unindexed,
    unread,
    galleryExpanded,
    runSearch,
    searchFor,
    searchKey,
    clearQuery,
    loadSearchCloud,
    openHit,
    clearSearchHistory: () => setHistory([]),

    /** The field in the middle of the window. */
    focusField: () => os.focusTitleSearch({ center: true }),

    hitThumb(hit: SearchHit): string {
      const name = hitImageName(hit);
      return name && hit.id ? os.fileUrl(runtimeAsset(hit.kb || kbId.value, hit.id, name)) : '';
    },

    toggleSearchTag(name: string): void {
      const { tags } = sf.value;
      // A new array is needed, as a `shallowRef` notices only that its value is replaced.
      narrow({ tags: tags.includes(name) ? tags.filter((tag) => tag !== name) : [...tags, name] });
      void searchAgain();
    },

    leaveFolder(): void {
      // The tags stay, so the search that follows is still narrowed by them.
      narrow({ under: '', underTitle: '' });
      void searchAgain();
    },

    setSearchAi(ai: boolean): void {
      setPrefs({ ai });
      void searchAgain();
    },

    setSearchMode(mode: SearchMode): void {
      setPrefs({ mode });
      void searchAgain();
    },

    setSearchPreview: (preview: boolean): void => setPrefs({ preview }),
  };
}
