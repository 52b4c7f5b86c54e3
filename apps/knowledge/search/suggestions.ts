// What the search field in the title bar offers, from what the window knows already.

import { entryNameTexts, nameMatchScore, queryTokens } from '../../../src/common/knowledge/name-match.ts';
import { highlightSegments, type Segment } from './highlight.ts';

/**
 * This counts rows of every kind. Once eight are in, nothing more is added, so the order of the
 * calls below decides what gets a place.
 */
const SEARCH_SUGGEST_LIMIT = 8;

interface Place {
  id: string;
  title?: string;
  icon?: string;
}

interface SuggestedDocument extends Place {
  /** The path of the document above. */
  parent?: string;
  path?: string;
  source?: string;
  /** Absent for the current base. */
  kb?: string;
}

export interface SuggestionSources {
  q?: string;
  /** Newest first. */
  history?: readonly string[];
  terms?: readonly string[];
  recent?: readonly SuggestedDocument[];
  favorites?: readonly SuggestedDocument[];
  /** Documents whose names match, and those of them with documents below. */
  entries?: readonly SuggestedDocument[];
  parents?: readonly (Place & { path?: string })[];
  tags?: readonly string[];
  previewHits?: readonly (SuggestedDocument & { snippet?: string })[];
  kbEmpty?: boolean;
  /** The base's title, where documents of several bases may be meant. */
  kbTitle?: string;
  labels?: Partial<SuggestionLabels>;
}

export interface SuggestionLabels {
  recentSearches: string;
  hotQueries: string;
  recent: string;
  favorites: string;
  docs: string;
  parents: string;
  tags: string;
  preview: string;
  /** With `{q}`. */
  searchTyped: string;
  searchEmptyHint: string;
  searchEmptyKb: string;
}

export interface Suggestion {
  id: string;
  icon: string;
  label: string;
  sub?: string;
  group?: string;
  kind: 'query' | 'entry' | 'preview' | 'filter' | 'hint';
  dismissible?: boolean;
  query?: string;
  entryId?: string;
  /** The base of the entry, when it may be another. */
  kb?: string;
  filter?: { under?: string; tag?: string };
  marks?: Segment[] | null;
}

/**
 * Gives 2 for a match at the start, 1 for one further on and 0 for none, whatever the case: 安
 * ranks 2 in 安装 and 1 in 说明安装. An empty query matches nothing.
 */
const textRank = (text: string, query: string): number => {
  const at = text.toLowerCase().indexOf(query.toLowerCase());
  return at < 0 || !query ? 0 : at === 0 ? 2 : 1;
};

/** Those that match, the best first. */
function ranked<Item>(items: readonly Item[], rank: (item: Item) => number): Item[] {
  // The sort is stable, so items of equal rank keep the order they came in, such as newest first
  // for the history.
  return items
    .map((item) => ({ item, rank: rank(item) }))
    .filter(({ rank }) => rank > 0)
    .toSorted((a, b) => b.rank - a.rank)
    .map(({ item }) => item);
}

/**
 * Without a query it offers what was used lately. With one, the typed text comes first, then
 * matching queries, filters, documents and previews.
 */
export function buildTitleSearchSuggestions(sources: SuggestionSources): Suggestion[] {
  const { history = [], terms = [], recent = [], favorites = [], entries = [], parents = [], tags = [] } = sources;
  const { previewHits = [], labels = {}, kbTitle = '' } = sources;
  const q = sources.q?.trim() ?? '';
  // The key says what a row leads to, not where it came from. A text from both history and terms,
  // or a document that is both recent and a favourite, therefore shows once, and the first to come
  // wins. The map's order is the order on show.
  const rows = new Map<string, Suggestion>();

  function add(key: string, row: Suggestion): boolean {
    // The answer tells `addSome` whether the row went in.
    if (rows.size >= SEARCH_SUGGEST_LIMIT || rows.has(key)) return false;
    // The typed row has words around the query, so marking it would say nothing about a match.
    const marks = q && row.id !== 'typed' ? highlightSegments(row.label, q) : null;
    rows.set(key, { ...row, marks });
    return true;
  }

  /** Adds rows until `limit` of them are in. */
  function addSome<Item>(items: readonly Item[], limit: number, addRow: (item: Item) => boolean): number {
    let added = 0;
    for (const item of items) {
      if (added >= limit || rows.size >= SEARCH_SUGGEST_LIMIT) break;
      // A refused row doesn't use up the limit, so the next item gets its chance.
      if (addRow(item)) added++;
    }
    return added;
  }

  const addQuery = (prefix: 'hist' | 'hot', given: string): boolean => {
    const text = given.trim();
    const isOld = prefix === 'hist';
    const look = { icon: isOld ? 'history' : 'hash', group: isOld ? labels.recentSearches : labels.hotQueries };
    // Only rows from the history can be dismissed, as they are the user's own searches.
    const row = { id: `${prefix}:${text}`, label: text, kind: 'query', query: text, dismissible: isOld } as const;
    return text !== '' && add(`query:${text}`, { ...row, icon: look.icon, group: look.group ?? '' });
  };

  function addDocument(
    prefix: 'recent' | 'fav' | 'entry' | 'preview',
    { id, title, icon, kb = '' }: SuggestedDocument,
    group = '',
    sub = '',
  ): boolean {
    const kind = prefix === 'preview' ? 'preview' : 'entry';
    const usual = prefix === 'fav' ? 'star' : 'fileText';
    const row = {
      id: `${prefix}:${id}`,
      icon: icon || usual,
      label: title || id,
      sub,
      group,
      kind,
      entryId: id,
      kb,
    } as const;
    return id !== '' && add(`entry:${id}`, row);
  }

  if (!q) {
    addSome(history, 4, (text) => addQuery('hist', text));
    addSome(terms, 3, (text) => addQuery('hot', text));
    addSome(recent, 3, (entry) => addDocument('recent', entry, labels.recent, entry.parent));
    addSome(favorites, 1, (entry) => addDocument('fav', entry, labels.favorites, entry.parent));
    // The hint is for when there is nothing else to offer.
    if (rows.size > 0) return [...rows.values()];
    const sub = sources.kbEmpty ? (labels.searchEmptyKb ?? '') : '';
    return [{ id: 'empty', icon: 'search', label: labels.searchEmptyHint ?? '', sub, kind: 'hint' }];
  }

  // The replacement is a function so that characters such as `$&` in the query are taken
  // literally.
  const typed = (labels.searchTyped ?? '搜索 “{q}”').replaceAll('{q}', () => q);
  // Going in first, it holds the key of the query, so the same text from the history isn't offered
  // again below it.
  add(`query:${q}`, { id: 'typed', icon: 'search', label: typed, kind: 'query', query: q });
  const matching = (texts: readonly string[]) => ranked(texts, (text) => textRank(text, q));
  addSome(matching(history), 2, (text) => addQuery('hist', text));
  addSome(matching(terms), 2, (text) => addQuery('hot', text));

  // The title stands before the path, so a title that starts with the query ranks 2, while a match
  // in the path alone ranks 1.
  const folders = ranked(parents, ({ title = '', path = '' }) => textRank(`${title} ${path}`, q));
  const filters = addSome(folders, 2, ({ id, title, path = '' }) => {
    const row = { id: `under:${id}`, icon: 'fileText', label: title || id, sub: path, kind: 'filter' } as const;
    return id !== '' && add(`filter:under:${id}`, { ...row, group: labels.parents ?? '', filter: { under: id } });
  });
  // Folders and tags share four places: two folders leave two for tags, and no folder leaves all
  // four.
  addSome(matching(tags), 4 - filters, (given) => {
    const tag = given.trim();
    const row = { id: `tag:${tag}`, icon: 'tag', label: tag, kind: 'filter' } as const;
    return tag !== '' && add(`filter:tag:${tag}`, { ...row, group: labels.tags ?? '', filter: { tag } });
  });

  const words = queryTokens(q);
  const nameRank = (entry: SuggestedDocument): number => {
    // A title that contains the query gets 2 or 3. Any other entry gets the score of its name
    // texts, by which pinyin can match too.
    const rank = textRank(entry.title ?? '', q);
    return rank > 0 ? rank + 1 : nameMatchScore(entryNameTexts(entry), words);
  };
  addSome(ranked(entries, nameRank), 4, (entry) =>
    addDocument('entry', entry, labels.docs, [kbTitle, entry.parent].filter(Boolean).join(' · ')),
  );
  // Previews come last and take the places that are left. A document already listed by its name
  // isn't repeated.
  addSome(previewHits, SEARCH_SUGGEST_LIMIT, (hit) =>
    addDocument('preview', hit, labels.preview, hit.snippet || hit.parent),
  );
  return [...rows.values()];
}
