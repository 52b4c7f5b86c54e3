import { asNumber, asRecord, asText, asTexts } from '../../../common/json.ts';
import type { SearchResult } from '../../../common/knowledge/search.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Citations } from '../citations.ts';
import type { IndexQueue } from '../jobs/queue.ts';
import type { KbRuntime, KnowledgeSearch } from '../kernel-api.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import type { Directory } from '../kernel/directory.ts';
import { checkKbId } from '../kernel/meta.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import { normalizeFilter } from './filter.ts';
import { runSearch } from './run.ts';

/** A search waits a little for these, so that what was just written is found. Conversions may take hours. */
const FRESH = { phases: ['index', 'extract', 'embed'], lanes: ['indexes', 'texts'] } as const;
const SEARCH_WAIT_MS = 1500;

interface SearchParts {
  directory: Directory;
  runtimes: Runtimes;
  queue: IndexQueue;
  citations: Citations;
  ready: Promise<unknown>;
}

/** A search with all that goes with it: the host's hooks, who may see which base, the query log and the citations. */
export function createSearch(
  { config, logger, t, deps }: KernelSetup,
  { directory, runtimes, queue, citations, ready }: SearchParts,
) {
  /** The query and the bases, as the host lets them pass. */
  async function admit({ kb, kbs: named, query, mode, filter, sessionId = '' }: KnowledgeSearch) {
    const kbs = kb ? [kb] : named;
    const answer = asRecord(await deps.lifecycle?.beforeSearch?.({ kbs, query, mode, filter, sessionId }));
    if (answer.allow === false) throw new Error(asText(answer.reason) || t('knowledge.searchDenied'));
    return { query: asText(answer.query ?? query), kbs: Array.isArray(answer.kbs) ? asTexts(answer.kbs) : (kbs ?? []) };
  }

  /** A private base is searched only when it is named, or bound to the session. */
  async function searchableBases(named: string[], { bound, sessionId = '' }: KnowledgeSearch): Promise<KbRuntime[]> {
    if (named.length > 0) return runtimes.openAvailable([...new Set(named.map((id) => checkKbId(id, t)))]);
    const boundIds = asTexts(bound ?? (await deps.getBoundKbs?.(sessionId)));
    const all = await runtimes.openAvailable(directory.ids());
    return all.filter(({ meta }) => meta.visibility !== 'private' || boundIds.includes(meta.id));
  }

  async function awaitFreshEntries({ meta, retrievers }: KbRuntime): Promise<void> {
    if (queue.idle(meta.id, FRESH)) return;
    // On a busy machine the indexes' threads can take longer to start than the whole wait, so it counts from their
    // first answer. The search needs them anyway, and a failure will show there.
    await Promise.all(retrievers.map((retriever) => bestEffort(() => retriever.hasEntry?.(''))));
    await queue.flush(meta.id, { ...FRESH, timeoutMs: SEARCH_WAIT_MS });
  }

  function record(
    query: string,
    bases: KbRuntime[],
    { hits, mode, degraded }: SearchResult,
    request: KnowledgeSearch,
  ): void {
    const kbs = bases.map(({ meta }) => meta.id);
    logger.info(EVENTS.knowledge.retrieve, { query: query.slice(0, 200), kbs, hits: hits.length, mode, degraded });
    if (degraded && request.mode)
      logger.warn(EVENTS.knowledge.embed, { reason: 'degraded', wanted: request.mode, actual: mode });
    if (request.track !== false) {
      for (const { stats } of bases) stats?.appendQuery(query, hits.length, config.knowledge.stats.queryLogMax);
    }
    if (request.sessionId) citations.recordCites(request.sessionId, hits);
  }

  return async function search(request: KnowledgeSearch): Promise<SearchResult> {
    const { mode, filter, under, top_n: topN, snippet, sessionId = '' } = request;
    if (!asText(request.query).trim()) throw new Error(t('knowledge.searchNeedsQuery'));
    await ready;
    const { query, kbs } = await admit(request);
    const bases = await searchableBases(kbs, request);
    await Promise.all(bases.map(awaitFreshEntries));
    const waiting = bases.reduce((sum, { meta }) => sum + queue.countWaiting(meta.id), 0);

    const found = await runSearch({
      kbs: bases.map(({ meta, store, retrievers }) => ({ id: meta.id, store, retrievers })),
      query,
      mode,
      filter: normalizeFilter({ ...asRecord(filter), ...(under && { under }) }),
      topN: asNumber(topN) || config.knowledge.searchTopN,
      snippetChars: config.knowledge.snippetChars || undefined,
      snippet,
    });
    const result: SearchResult = { ...found, ...(waiting > 0 && { waiting }) };
    // The hook may amend the hits, but its failure does not undo the search.
    const audit = () => deps.lifecycle?.afterSearch?.({ query, mode: result.mode, hits: result.hits, sessionId });
    const { hits } = asRecord(await bestEffort(audit));
    if (Array.isArray(hits)) result.hits = hits;
    record(query, bases, result, request);
    return result;
  };
}
