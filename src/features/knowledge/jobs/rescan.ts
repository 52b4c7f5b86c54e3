import { isOneOf } from '../../../common/json.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import type { KbRuntime } from '../kernel-api.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import type { Extraction } from './extraction.ts';
import { type Indexing, isIndexable } from './indexing.ts';
import type { IndexJob, IndexQueue } from './queue.ts';
import { isQueuedMeta, mayNeedExtraction } from './stale-text.ts';

/** More entries than this make one job for the base, in place of one each. */
const BACKFILL_THRESHOLD = 20;
const INDEX_BATCH = 50;
const REEXTRACT_SLICE_MS = 10_000;

/** The entries that some retriever lacks, or holds in another version. */
async function behindInIndexes({ retrievers }: KbRuntime, entries: EntryMeta[]): Promise<string[]> {
  // A retriever that cannot tell is taken to be complete.
  const indexes = await Promise.all(retrievers.map((retriever) => bestEffort(() => retriever.indexedIds?.())));
  function isBehind({ id, contentHash }: EntryMeta, index: Map<string, string>): boolean {
    const indexed = index.get(id);
    return indexed === undefined || (!!indexed && !!contentHash && indexed !== contentHash);
  }
  return entries.filter((meta) => indexes.some((index) => index && isBehind(meta, index))).map(({ id }) => id);
}

interface RescanParts {
  runtimes: Runtimes;
  queue: IndexQueue;
  indexing: Indexing;
  extraction: Extraction;
}

/** The queue dies with its process. So whenever a base opens, a job looks for the work that was left undone. */
export function createRescan({ deps }: KernelSetup, { runtimes, queue, indexing, extraction }: RescanParts) {
  const { attempt, queueExtractEntry } = extraction;

  /** These jobs never open a base: the next open brings a rescan of its own. */
  const whileOpen = (work: (rt: KbRuntime, job: IndexJob) => Promise<void>) => async (job: IndexJob) => {
    const rt = runtimes.peek(job.kb);
    if (rt && !rt.unavailable) await work(rt, job);
  };

  function collectReextract(rt: KbRuntime, entries: EntryMeta[]): EntryMeta[] {
    // What still waits for its text may be a picture or a recording, and is left to a kernel that has a model.
    const ours = deps.llm ? entries : entries.filter((meta) => !isQueuedMeta(meta));
    return ours.filter((meta) => mayNeedExtraction(rt, meta) && !queue.isExtracting(rt.meta.id, meta.id));
  }

  async function scheduleReextract(rt: KbRuntime, entries: EntryMeta[]): Promise<void> {
    const { id: kb, title } = rt.meta;
    // Each text file gets its own job, as those need not wait for the conversions.
    const { texts = [], others = [] } = Object.groupBy(entries, ({ modality }) =>
      isOneOf(['text', 'code'], modality) ? 'texts' : 'others',
    );
    const ids = others.map(({ id }) => id);
    const isLong = ids.length > BACKFILL_THRESHOLD;
    if (isLong) queue.enqueue({ kb, title, phase: 'reextract', ids });
    for await (const { id } of inTurn(isLong ? texts : entries)) {
      await attempt(rt, id, () => queueExtractEntry(rt, id));
    }
  }

  async function redescribeImages(rt: KbRuntime): Promise<void> {
    for (const id of rt.store.listLegacyStoreOnlyImageIds()) {
      await attempt(rt, id, () => queueExtractEntry(rt, id, { force: true }));
    }
  }

  async function align(rt: KbRuntime): Promise<void> {
    const { id: kb, title, visibility } = rt.meta;
    // What is not purged now will be the next time.
    await bestEffort(() => rt.store.purgeExpiredTrash());
    const entries = [...rt.store.iterEntries()].filter(isIndexable);
    if (entries.length === 0) return;
    if (visibility !== 'readonly') {
      await attempt(rt, '*', () => scheduleReextract(rt, collectReextract(rt, entries)));
      if (deps.llm) await attempt(rt, '*', () => redescribeImages(rt));
    }
    const ids = await behindInIndexes(rt, entries);
    if (ids.length > BACKFILL_THRESHOLD) queue.enqueue({ kb, title, phase: 'backfill', ids });
    else indexing.enqueueIds(rt, ids);
    // Chunks that were indexed but not embedded when the last process ended.
    indexing.scheduleFlush(rt);
  }

  async function backfill(rt: KbRuntime, job: IndexJob): Promise<void> {
    const { ids } = job;
    job.report(0, ids.length);
    for (let at = 0; at < ids.length && !job.cancelled; at += INDEX_BATCH) {
      await indexing.indexEntriesNow(rt, ids.slice(at, at + INDEX_BATCH));
      job.report(Math.min(ids.length, at + INDEX_BATCH), ids.length);
    }
    indexing.scheduleFlush(rt);
  }

  /** Works for a while, and sends the rest to the end of the queue so that new files get their turn. */
  async function reextract(rt: KbRuntime, job: IndexJob): Promise<void> {
    const { kb, title, ids } = job;
    const deadline = performance.now() + REEXTRACT_SLICE_MS;
    let done = 0;
    job.report(done, ids.length);
    for (const id of ids) {
      if (job.cancelled || performance.now() > deadline) break;
      await attempt(rt, id, () => extraction.extractEntryNow(rt, id));
      job.report(++done, ids.length);
    }
    if (done < ids.length && !job.cancelled) queue.enqueue({ kb, title, phase: 'reextract', ids: ids.slice(done) });
  }

  return { runAlign: whileOpen(align), runBackfill: whileOpen(backfill), runReextract: whileOpen(reextract) };
}
