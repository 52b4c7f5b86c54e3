import { errorMessage } from '../../../common/errors.ts';
import type { Entry, EntryMeta } from '../../../common/knowledge/entry.ts';
import { QUEUED_BODY_TEXTS } from '../../../common/knowledge/queued-text.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { FlushResult, Retriever } from '../contracts.ts';
import type { KbRuntime } from '../kernel-api.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import type { Discovery } from '../related/runs.ts';
import type { IndexJob, IndexQueue } from './queue.ts';

export const isIndexable = <E extends EntryMeta>(entry: E | null): entry is E => !!entry && entry.modality !== 'folder';

/** Gives the entries whose indexed text changed, if the retriever can tell. */
async function writeIndex(retriever: Retriever, entries: Entry[]): Promise<string[] | undefined> {
  if (retriever.indexBatch) return (await retriever.indexBatch(entries))?.changedIds;
  for (const entry of entries) await retriever.index(entry);
  return undefined;
}

/** Rows that stay behind do no harm: a hit or an edge without its entry is left out, and a rebuild drops it. */
async function unindexEntries({ meta, retrievers, related }: KbRuntime, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  for (const retriever of retrievers) {
    if (retriever.removeMany) await bestEffort(() => retriever.removeMany?.(ids));
    else for (const id of ids) await bestEffort(() => retriever.remove(id));
  }
  for (const id of ids) await bestEffort(() => related.removeMentions(id, meta.id));
}

export type Indexing = ReturnType<typeof createIndexing>;

/** Keeps the retrievers and the related edges in step with the store. Every step may safely be repeated. */
export function createIndexing(
  { logger }: KernelSetup,
  parts: { runtimes: Runtimes; queue: IndexQueue; discovery: Discovery },
) {
  const { runtimes, queue, discovery } = parts;

  /** Gives the ids whose indexed text changed. */
  async function writeIndexes({ meta, retrievers }: KbRuntime, entries: Entry[]): Promise<Set<string>> {
    const reports: string[][] = [];
    for (const retriever of retrievers) {
      try {
        const changedIds = await writeIndex(retriever, entries);
        if (changedIds) reports.push(changedIds);
      } catch (error) {
        const failure = { kb: meta.id, kind: 'retriever', type: retriever.type, error: errorMessage(error) };
        logger.warn(EVENTS.knowledge.providerError, failure);
      }
    }
    return new Set(reports.length > 0 ? reports.flat() : entries.map(({ id }) => id));
  }

  /** Indexes the entries as they are now, and finds what they are related to. */
  async function indexEntriesNow(rt: KbRuntime, ids: readonly string[]): Promise<void> {
    const { meta, store } = rt;
    const current = ids.flatMap((id) => store.getEntry(id) ?? []);
    const entries = current.filter(isIndexable);
    const changed = entries.length > 0 ? await writeIndexes(rt, entries) : new Set();
    // An entry may have been removed while its rows were being written.
    const unwanted = new Set(
      current.filter((entry) => !isIndexable(entry) || !store.hasEntry(entry.id)).map(({ id }) => id),
    );
    await unindexEntries(rt, [...unwanted]);
    // The placeholders of entries that wait for their text all resemble each other, which means nothing.
    const settled = entries.filter(
      ({ id, body }) => changed.has(id) && !unwanted.has(id) && !QUEUED_BODY_TEXTS.includes(body.trim()),
    );
    try {
      await discovery.discoverMany(rt, settled);
    } catch (error) {
      logger.warn(EVENTS.knowledge.related, { kb: meta.id, id: '*', error: errorMessage(error) });
    }
  }

  function enqueueIndex({ meta }: KbRuntime, entry: EntryMeta | null): void {
    if (isIndexable(entry)) queue.enqueue({ kb: meta.id, id: entry.id, title: entry.title, phase: 'index' });
  }

  /** Writing an index only queues chunks for embedding; this job sends them. */
  function scheduleFlush({ meta, retrievers }: KbRuntime): void {
    if (retrievers.some((retriever) => 'flush' in retriever)) queue.enqueue({ kb: meta.id, phase: 'embed' });
  }

  async function processIndexBatch(jobs: [IndexJob, ...IndexJob[]]): Promise<void> {
    const rt = await runtimes.requireRuntime(jobs[0].kb);
    await indexEntriesNow(
      rt,
      jobs.map(({ id }) => id),
    );
    scheduleFlush(rt);
  }

  /** By retriever type. What could not be embedded waits for the next flush. */
  async function flushEmbeddingsNow(kb: string): Promise<Record<string, FlushResult | { error: string }>> {
    const results: Record<string, FlushResult | { error: string }> = {};
    for (const retriever of (await runtimes.requireRuntime(kb)).retrievers) {
      if (!retriever.flush) continue;
      try {
        const { done, remaining } = (results[retriever.type] = await retriever.flush());
        if (done) logger.info(EVENTS.knowledge.embed, { kb, done, remaining });
      } catch (failure) {
        const error = errorMessage(failure);
        logger.warn(EVENTS.knowledge.embed, { kb, error });
        results[retriever.type] = { error };
      }
    }
    return results;
  }

  function enqueueIds(rt: KbRuntime, ids: Iterable<string>): void {
    for (const id of ids) enqueueIndex(rt, rt.store.getMeta(id));
  }

  return {
    indexEntriesNow,
    unindexEntries,
    enqueueIndex,
    enqueueIds,
    scheduleFlush,
    processIndexBatch,
    flushEmbeddingsNow,
  };
}
