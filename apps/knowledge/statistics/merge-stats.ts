/*
 * Adds the statistics of several knowledge bases up to one answer of a similar shape. Plain counts
 * are summed, maps are summed key by key, and lists of names are joined by name and sorted again.
 * The average number of hits is weighted by queries, and recent queries are mixed by time and
 * marked with their base. Parts that an answer lacks add nothing, so partial answers can be merged
 * with full ones.
 */
import type { KbStats, RetrieverStats } from '../../../src/common/knowledge/statistics.ts';
import type { TermCount } from '../../../src/common/knowledge/records.ts';

/** The counts of the store that several bases have in sum. */
const STORE_SUM_KEYS = [
  'entries',
  'trash',
  'pinned',
  'tagged',
  'untagged',
  'withSummary',
  'withLinks',
  'isolated',
  'unindexed',
  'withAttachments',
  'attachmentCount',
  'linkCount',
  'recent7',
  'recent30',
  'stale90',
] as const;

/**
 * Applied after the queries of all bases are sorted together, so a quiet base may have none in the
 * list.
 */
const RECENT_QUERIES = 8;

export interface KbRow {
  id: string;
  title: string;
  entries: number;
}

type SummedStore = Record<(typeof STORE_SUM_KEYS)[number], number> &
  Pick<KbStats['store'], 'byMonth' | 'byUpdatedMonth' | 'byModality' | 'tags'>;

/** The statistics of several bases together. */
export interface MergedStats extends Pick<KbStats, 'hotQueries' | 'indexQueue'> {
  kb: KbRow;
  store: SummedStore;
  index: RetrieverStats[];
  query: Omit<KbStats['query'], 'recent'> & { recent: (KbStats['query']['recent'][number] & { kb: string })[] };
  kbs: KbRow[];
}

/** A base that is only asked for its queue answers with that alone. */
export type StatsAnswer = Partial<Pick<KbStats, 'hotQueries' | 'index'>> & {
  [Part in 'kb' | 'store' | 'query' | 'indexQueue']?: Partial<KbStats[Part]>;
};

type Counts = Readonly<Record<string, number>>;

/**
 * `{a: 2}` and `{a: 1, b: 4}` give `{a: 3, b: 4}`. Counts that are no numbers add 0, but their key
 * still appears.
 */
function sumByKey(maps: readonly (Counts | undefined)[]): Record<string, number> {
  const sums = new Map<string, number>();
  for (const map of maps) {
    for (const [key, count] of Object.entries(map ?? {})) sums.set(key, (sums.get(key) ?? 0) + (Number(count) || 0));
  }
  return Object.fromEntries(sums);
}

/** By trimmed name, the most frequent first. Ties keep the order in which they came. */
function sumByName(rows: readonly { name: string; count: number }[]): { name: string; count: number }[] {
  const sums = new Map<string, number>();
  for (const { name, count } of rows) {
    const key = name.trim();
    // A name that is blank once trimmed is dropped. Names that differ only in outer spaces fall
    // together, whereas upper and lower case stay apart.
    if (key) sums.set(key, (sums.get(key) ?? 0) + (Number(count) || 0));
  }
  return [...sums].map(([name, count]) => ({ name, count })).toSorted((a, b) => b.count - a.count);
}

/**
 * Sorts ties by name, so that the result does not depend on which base came first.
 */
const inTextOrder = (rows: { name: string; count: number }[]) =>
  rows.toSorted((a, b) => b.count - a.count || a.name.localeCompare(b.name));

const sumOf = (values: readonly (number | undefined)[]) => values.reduce<number>((sum, value) => sum + (value ?? 0), 0);

/**
 * Gives one record for each type of retriever, in the order the types first appear; records
 * without a type share "?".
 */
function mergeRetrievers(records: readonly RetrieverStats[]): RetrieverStats[] {
  // Terms are renamed for `sumByName` and back again. They are gathered from all records, but only
  // the "bm25" record carries them.
  const terms: TermCount[] = sumByName(
    records.flatMap(({ topTerms = [] }) => topTerms.map(({ term, count }) => ({ name: term, count }))),
  ).map(({ name, count }) => ({ term: name, count }));
  return [...Map.groupBy(records, ({ type }) => type || '?')].map(([type, own]) => ({
    type,
    chunks: sumOf(own.map(({ chunks }) => chunks)),
    entries: sumOf(own.map(({ entries }) => entries)),
    pending: sumOf(own.map(({ pending }) => pending)),
    staleSegments: sumOf(own.map(({ staleSegments }) => staleSegments)),
    ...(type === 'bm25' && terms.length > 0 && { topTerms: terms }),
  }));
}

/** Bases that could not be asked are absent from the sums. */
export function mergeKbStats(answers: readonly (StatsAnswer | null | undefined)[]): MergedStats {
  // Removes the missing answers first, so the steps below need to allow only for missing parts.
  const all = answers.filter((answer) => !!answer);
  const stores = all.map(({ store }) => store);
  const queries = all.map(({ query }) => query);
  const queues = all.map(({ indexQueue }) => indexQueue);

  // A key that no base reports still appears, with 0.
  const counts = Object.fromEntries(STORE_SUM_KEYS.map((key) => [key, sumOf(stores.map((store) => store?.[key]))]));
  const store = {
    ...(counts as Record<(typeof STORE_SUM_KEYS)[number], number>),
    byMonth: sumByKey(stores.map((part) => part?.byMonth)),
    byUpdatedMonth: sumByKey(stores.map((part) => part?.byUpdatedMonth)),
    byModality: sumByKey(stores.map((part) => part?.byModality)),
    tags: inTextOrder(sumByName(stores.flatMap((part) => part?.tags ?? []))),
  };

  const total = sumOf(queries.map((query) => query?.total));
  // An average cannot be added up, so it is turned back into hits first. 10 queries with 2 hits
  // and 30 with 4 make 140 hits in 40 queries, an average of 3.5, where the plain mean would say
  // 3.
  const hits = sumOf(queries.map((query) => (query?.avgHits ?? 0) * (query?.total ?? 0)));
  // Rows without a query text are dropped before the list is cut, so they take no places. Each row
  // gets the id of its base, which could not be told afterwards.
  const recent = all.flatMap(({ kb, query }) =>
    (query?.recent ?? []).filter((row) => row.query).map((row) => ({ ...row, kb: kb?.id ?? '' })),
  );
  const hot = all.flatMap(({ hotQueries = [] }) => hotQueries.map(({ query, count }) => ({ name: query, count })));

  // The id "*" stands where a single base would have its own, and `kbs` lists the bases that gave
  // an id.
  return {
    kb: { id: '*', title: '', entries: store.entries },
    store,
    index: mergeRetrievers(all.flatMap(({ index = [] }) => index)),
    hotQueries: inTextOrder(sumByName(hot)).map(({ name, count }) => ({ query: name, count })),
    query: {
      total,
      zeroHits: sumOf(queries.map((query) => query?.zeroHits)),
      avgHits: total > 0 ? Math.round((hits / total) * 10) / 10 : 0,
      byDay: sumByKey(queries.map((query) => query?.byDay)),
      recent: recent.toSorted((a, b) => (a.ts < b.ts ? 1 : a.ts > b.ts ? -1 : 0)).slice(0, RECENT_QUERIES),
    },
    indexQueue: {
      pending: sumOf(queues.map((queue) => queue?.pending)),
      running: sumOf(queues.map((queue) => queue?.running)),
      failed: sumOf(queues.map((queue) => queue?.failed)),
      items: queues.flatMap((queue) => queue?.items ?? []),
    },
    kbs: all.flatMap(({ kb, store: own }) =>
      kb?.id ? { id: kb.id, title: kb.title || kb.id, entries: kb.entries ?? own?.entries ?? 0 } : [],
    ),
  };
}

/**
 * The rows take the shape of the nodes in folder-ring.ts, with `path` marking a base. Empty bases
 * are left out, as they would have no slice.
 */
export const kbDistFromStats = (rows: readonly KbRow[] = []) =>
  rows
    .filter(({ entries }) => entries > 0)
    .map(({ id, title, entries }) => ({ name: title || id, path: id, value: entries }));
