/*
 * Keeps the shell's title-bar search in step with the window by handing over text, rows and
 * handlers again whenever something they read changes. Typing writes `q`, which rebuilds the rows
 * from local lists at once and, after a pause, starts a server look-up that fills `named` and
 * `previewed`. Rows exist while the panel is open; focus opens it and a delayed blur closes it.
 * The counter `latest` is shared by the watcher and the look-ups, so an overtaken answer is
 * dropped.
 */
import { computed, type Ref, shallowRef, watch, watchEffect } from 'vue';
import type { ListedEntry } from '../../../src/common/knowledge/records.ts';
import type { SearchFilter, SearchHit } from '../../../src/common/knowledge/search.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { entryIcon } from '../entries/glyphs.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { WindowState } from '../window/state.ts';
import { hitSnippet } from './hits.ts';
import type { SearchPrefs } from './search-prefs.ts';
import { buildTitleSearchSuggestions, type Suggestion } from './suggestions.ts';

/** A press on a row takes the focus for a moment. */
const CLOSE_AFTER_MS = 160;
const LOOK_UP_AFTER_MS = 120;
const LOOKED_UP = 50;
const PREVIEWED = 5;
/** One letter is found nearly everywhere. */
const LEAST_PREVIEW = 2;

interface Context {
  os: Pick<Os, 'setTitleSearch'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'tree' | 'tagList'>;
  api: KnowledgeApi;
  browse: Pick<BrowseApi, 'metas' | 'scope' | 'titlesAbove'>;
  q: Ref<string>;
  searchKb(): string;
  searchFilter(): SearchFilter | undefined;
  searchUnder(): string;
  searchHistory: Readonly<Ref<readonly string[]>>;
  searchPrefs: Readonly<Ref<SearchPrefs>>;
  /** Words that many documents have. */
  terms: Readonly<Ref<readonly string[]>>;
  loadTerms(): Promise<unknown>;
  pick(row: Suggestion): unknown;
  dismiss(text: string): void;
  clear(): void;
  onKey(event: KeyboardEvent): void;
}

/** The search field in the window's title bar, and what it offers while the user types. */
export function createTitleSearch(context: Context) {
  const { os, tr, state, api, browse, q, searchHistory, searchPrefs, terms } = context;
  const { kbId, kbMeta, tree, tagList } = state;
  const { metas, scope, titlesAbove } = browse;
  const panelOpen = shallowRef(false);
  const active = shallowRef(-1);
  const named = shallowRef<readonly ListedEntry[]>([]);
  const previewed = shallowRef<readonly SearchHit[]>([]);
  const closing = createTimer(CLOSE_AFTER_MS);
  const pause = createTimer(LOOK_UP_AFTER_MS);
  // Number of the newest look-up. The watcher raises it too, which makes a request still under way
  // worthless.
  let latest = 0;

  // An entry's own icon wins; an empty one falls back to `entryIcon`.
  const documentRow = (entry: ListedEntry) => {
    const { id, title, path, source } = entry;
    return { id, title, path, source, parent: titlesAbove(path).join(' / '), icon: entry.icon || entryIcon(entry) };
  };

  // `{q}` is passed as its own value, so the label keeps the placeholder and does not depend on
  // the typed text.
  const labels = computed(() => ({
    recentSearches: tr('recentSearches'),
    hotQueries: tr('hotQueries'),
    recent: tr('recent'),
    favorites: tr('favorites'),
    docs: tr('searchGroupDocs'),
    parents: tr('searchGroupParents'),
    tags: tr('filterTags'),
    preview: tr('searchPreview'),
    searchTyped: tr('searchTyped', { q: '{q}' }),
    searchEmptyHint: tr('searchEmptyHint'),
    searchEmptyKb: tr('searchEmptyKb'),
  }));

  // `parents` is cut from the same looked-up entries as `entries`, so one request feeds both
  // groups. A tree that is not there yet counts as an empty base.
  const rows = computed<Suggestion[]>(() =>
    panelOpen.value
      ? buildTitleSearchSuggestions({
          q: q.value,
          history: searchHistory.value,
          terms: terms.value,
          recent: metas.recent.value.map(documentRow),
          favorites: metas.favoriteDocs.value.map(documentRow),
          entries: named.value.map(documentRow),
          parents: named.value.filter(({ childCount }) => childCount > 0),
          tags: tagList.value.map(({ name }) => name),
          previewHits: previewed.value.map((hit) => ({
            id: hit.id,
            kb: hit.kb,
            title: hit.title,
            snippet: hitSnippet(hit),
            parent: titlesAbove(hit.path).join(' / '),
            icon: entryIcon(hit),
          })),
          kbEmpty: (tree.value?.children.length ?? 0) === 0,
          kbTitle: scope.scopeAll.value ? kbMeta.value?.title || kbId.value : '',
          labels: labels.value,
        })
      : [],
  );

  /** Asks the server, as the window knows only the unfolded part of the tree. */
  async function lookUp(): Promise<void> {
    const look = ++latest;
    const [kb, query] = [kbId.value, q.value.trim()];
    // With the preview switched on, "a" asks for titles alone, while "ab" also asks for hits.
    const isPreviewed = searchPrefs.value.preview && query.length >= LEAST_PREVIEW;
    const wanted = { mode: 'keyword', under: context.searchUnder(), topN: PREVIEWED } as const;
    // Each request catches its own failure, so one that fails gives an empty group and leaves the
    // other's rows standing.
    const [entries, hits] = await Promise.all([
      api.listEntries(kb, { query, embedded: false, limit: LOOKED_UP }).catch(() => []),
      isPreviewed
        ? api.lookUp(context.searchKb(), query, { ...wanted, filter: context.searchFilter() }).catch(() => [])
        : [],
    ]);
    // If this is look 3 and the text has changed since, `latest` is at least 4 and the answer is
    // dropped.
    if (look !== latest) return;
    named.value = entries;
    previewed.value = hits;
  }

  watch([q, panelOpen, kbId, () => searchPrefs.value.preview], () => {
    latest++;
    pause.cancel();
    // Rows are about to shift, so an index kept from before could point at a different one.
    active.value = -1;
    // Earlier answers stay in place until the new ones arrive; they are emptied below when the
    // panel is closed, the text is blank or no base is chosen.
    if (panelOpen.value && q.value.trim() && kbId.value) return pause.restart(() => void lookUp());
    named.value = [];
    previewed.value = [];
  });

  function close(): void {
    // Without this, a blur still waiting could shut a panel that has been opened again.
    closing.cancel();
    panelOpen.value = false;
  }

  // The shell hands out the rows that it was given, without what only this app knows of them.
  const rowOf = ({ id }: { id: string }) => rows.value.find((row) => row.id === id);

  watchEffect(() =>
    os.setTitleSearch({
      placeholder: tr('searchTitlePh'),
      hint: tr('searchPh'),
      value: q.value,
      panelOpen: panelOpen.value,
      items: rows.value.map(({ filter, kb, ...row }) => ({ ...row, filter: filter ? { ...filter } : null })),
      active: active.value,
      onInput: (value) => (q.value = value),
      onKeydown: context.onKey,
      onClear: context.clear,
      onFocus() {
        closing.cancel();
        panelOpen.value = true;
        void context.loadTerms();
      },
      onBlur: () => closing.restart(close),
      onPick(item) {
        const row = rowOf(item);
        // The rows may have changed since the shell got them; a pick whose id is gone does
        // nothing.
        if (row) context.pick(row);
      },
      onDismiss(item) {
        const text = rowOf(item)?.query;
        // Rows without a `query` cannot be dismissed.
        if (text) context.dismiss(text);
      },
    }),
  );

  return {
    panelOpen,
    rows,
    active,
    close,

    move(by: 1 | -1): void {
      // Stays between -1, where no row is active, and the last row: with 3 rows, 2 + 1 stays 2.
      // Without rows both bounds are -1.
      active.value = Math.max(-1, Math.min(active.value + by, rows.value.length - 1));
    },

    /** Puts a suggestion into the field, to go on from there. */
    complete(text: string): void {
      q.value = text;
    },
  };
}
