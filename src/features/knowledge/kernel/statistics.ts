/*
 * Gathers the figures on a base, or on part of it, from its store, links, indexes and usage
 * records. A scope is first resolved to entry ids, where null stands for the whole base, and those
 * ids then narrow the separate counts. Usage and index figures have fallbacks, so trouble there
 * does not cost the caller the rest.
 */
import { errorMessage } from '../../../common/errors.ts';
import type { QueryStats } from '../../../common/knowledge/records.ts';
import type { KbStats, StatsScope } from '../../../common/knowledge/statistics.ts';
import type { Retriever } from '../contracts.ts';
import type { IndexQueue } from '../jobs/queue.ts';
import type { KbRuntime } from '../kernel-api.ts';
import type { StatsDb } from '../store/stats-db.ts';
import { bestEffort } from './best-effort.ts';
import type { Runtimes } from './runtimes.ts';
import { kbSummary } from './summary.ts';

type QueryStatsWanted = Parameters<StatsDb['queryStats']>[0];

// How a base is used is nice to know: where it cannot be read, the other figures are still given.
async function queriesOf({ stats }: KbRuntime, wanted?: QueryStatsWanted): Promise<QueryStats> {
  const none = { hot: [], query: { total: 0, zeroHits: 0, avgHits: 0, byDay: {}, recent: [] } };
  return (await bestEffort(() => stats?.queryStats(wanted))) ?? none;
}

/**
 * The activity rows are given their titles from the store; an entry it no longer knows gets an
 * empty one.
 */
async function activityOf({ stats, store }: KbRuntime, entryIds: string[] | null): Promise<KbStats['activity']> {
  const activity = await bestEffort(() => stats?.activity({ entryIds }));
  if (!activity) return null;
  return { ...activity, top: activity.top.map((row) => ({ ...row, title: store.getMeta(row.id)?.title ?? '' })) };
}

/**
 * A failing index reports its error in its own row. One without `stats` gives just its type.
 */
async function indexStats(retriever: Retriever, allow: Set<string> | null): Promise<KbStats['index'][number]> {
  const { type } = retriever;
  try {
    return { type, ...(await retriever.stats?.({ allow })) };
  } catch (error) {
    return { type, error: errorMessage(error) };
  }
}

/**
 * `entryId` wins over `under`. An empty list differs from null: it is a scope with nothing in it,
 * and is reported with 0 entries.
 */
function idsInScope({ store }: KbRuntime, { entryId, under }: StatsScope): string[] | null {
  if (entryId) return [entryId];
  return under ? store.subtreeEntryIds(store.resolveParent(under)) : null;
}

async function baseStats(rt: KbRuntime, scope: StatsScope): Promise<Omit<KbStats, 'indexQueue'>> {
  const { store, related, retrievers } = rt;
  const entryIds = idsInScope(rt, scope);
  // The query figures cover the whole base even under a scope, as `queriesOf` is not given the
  // ids.
  const [activity, { hot, query }, { dismissed, ...links }, sources, index] = await Promise.all([
    activityOf(rt, entryIds),
    queriesOf(rt),
    related.stats(),
    related.fromIds(),
    Promise.all(retrievers.map((retriever) => indexStats(retriever, entryIds && new Set(entryIds)))),
  ]);
  const counts = store.stats(Date.now(), { entryIds });
  // Cuts the part up to the first slash: `notes/e1` becomes `e1`. Without a slash, `indexOf` gives
  // -1, the slice starts at 0 and the id stays whole.
  const linkedFrom = sources.map((source) => source.slice(source.indexOf('/') + 1));
  return {
    kb: kbSummary(rt),
    store: {
      ...counts,
      manualLinkCount: counts.linkCount ?? 0,
      ...links,
      isolated: store.countIsolated({ entryIds, linkedFrom }),
      unindexed: store.countUnindexed({ entryIds }),
    },
    index,
    hotQueries: hot,
    query,
    scope: entryIds && { ...scope, entries: entryIds.length },
    activity,
  };
}

export function createStatistics({ requireRuntime }: Runtimes, queue: IndexQueue) {
  /** With `queueOnly`, nothing but `indexQueue`. */
  async function stats(
    kb: string,
    { scope, queueOnly }: { scope?: StatsScope | null; queueOnly?: boolean } = {},
  ): Promise<KbStats | Pick<KbStats, 'indexQueue'>> {
    const rt = await requireRuntime(kb);
    // With `queueOnly` the spread is of `false`, which adds no members, and the costly figures are
    // never gathered. The base is opened all the same.
    return { ...(!queueOnly && (await baseStats(rt, scope ?? {}))), indexQueue: queue.snapshot(rt.meta.id) };
  }

  const queryStats = async (kb: string, wanted?: QueryStatsWanted) => queriesOf(await requireRuntime(kb), wanted);
  const hotQueries = async (kb: string, limit = 20) => (await queryStats(kb, { limit })).hot;
  return { stats, queryStats, hotQueries };
}
