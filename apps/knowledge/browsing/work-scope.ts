import { computed, watch } from 'vue';
import type { StatsScope } from '../../../src/common/knowledge/statistics.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { keepPreference, readPreference } from '../data/preferences.ts';
import { type MergedStats, mergeKbStats, type StatsAnswer } from '../statistics/merge-stats.ts';
import type { WindowState } from '../window/state.ts';
import type { Summaries } from './stores/summaries.ts';

/** Several parts of the window ask for the same statistics at nearly the same time. */
const STATS_TTL_MS = 10_000;

export type ScopeStats = StatsAnswer | MergedStats;

interface Context {
  state: Pick<WindowState, 'kbId' | 'kbs' | 'workScope'>;
  api: Pick<KnowledgeApi, 'stats' | 'indexQueue'>;
  storage: AppStorage;
  summaries: Pick<Summaries, 'refreshKbs'>;
}

/** Whether search and statistics are about the current base or about all of them. */
export function createWorkScope({ state, api, storage, summaries }: Context) {
  const { kbId, kbs, workScope } = state;
  const scopeAll = computed(() => workScope.value === 'all' && kbs.value.length > 1);
  let memo: { key: string; at: number; answer: Promise<ScopeStats | null> } | null = null;

  async function count(scope: StatsScope | null): Promise<ScopeStats | null> {
    const ask = (kb: string) => api.stats(kb, scope ?? undefined).catch(() => null);
    if (!scopeAll.value) return kbId.value ? ask(kbId.value) : null;
    return mergeKbStats(await Promise.all(kbs.value.map(({ id }) => ask(id))));
  }

  async function countQueue(): Promise<ScopeStats | null> {
    if (!scopeAll.value) return kbId.value ? api.indexQueue(kbId.value) : null;
    return mergeKbStats(await Promise.all(kbs.value.map(({ id }) => api.indexQueue(id))));
  }

  /** True when it has changed. All bases make sense only where there are several. */
  async function setWorkScope(next: 'current' | 'all'): Promise<boolean> {
    if (next === 'all' && kbs.value.length < 2) await summaries.refreshKbs().catch(() => {});
    const wanted = next === 'all' && kbs.value.length > 1 ? 'all' : 'current';
    if (wanted === workScope.value) return false;
    workScope.value = wanted;
    keepPreference(storage, 'workScope', wanted);
    return true;
  }
  watch(
    () => kbs.value.length > 1,
    (isChoice) => isChoice || setWorkScope('current'),
  );

  return {
    scopeAll,
    setWorkScope,
    forgetStats: () => void (memo = null),

    /** Null when they can't be had. `fresh` doesn't take those of a moment ago. */
    async loadScopeStats(
      scope: StatsScope | null = null,
      { fresh = false, queueOnly = false }: { fresh?: boolean; queueOnly?: boolean } = {},
    ): Promise<ScopeStats | null> {
      if (queueOnly) return countQueue();
      const key = scopeAll.value
        ? `*|${kbs.value.map(({ id }) => id).join(',')}`
        : `${kbId.value}|${JSON.stringify(scope)}`;
      const isPending = memo?.at === Infinity;
      if (memo?.key === key && (isPending || (!fresh && Date.now() - memo.at < STATS_TTL_MS))) return memo.answer;
      const asked = { key, at: Infinity, answer: count(scope) };
      memo = asked;
      const answer = await asked.answer;
      // An empty answer is asked for again next time.
      asked.at = answer ? Date.now() : 0;
      return answer;
    },

    /** Once the bases are known. */
    async restore(): Promise<void> {
      const stored = await readPreference(storage, 'workScope');
      workScope.value = stored === 'all' && kbs.value.length > 1 ? 'all' : 'current';
    },
  };
}
