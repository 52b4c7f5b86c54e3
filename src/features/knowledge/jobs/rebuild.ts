import { errorMessage } from '../../../common/errors.ts';
import type { OcrReport } from '../../../common/knowledge/base.ts';
import type { Entry } from '../../../common/knowledge/entry.ts';
import { nowIso } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { ReindexResult } from '../contracts.ts';
import type { KbRuntime } from '../kernel-api.ts';
import { compactIndexes, countEntries } from '../kernel/assembly.ts';
import type { Directory } from '../kernel/directory.ts';
import type { Notices } from '../kernel/notices.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import type { Extraction } from './extraction.ts';
import { isIndexable } from './indexing.ts';
import type { IndexJob, IndexQueue } from './queue.ts';
import { emptyTally, ocrReport, pdfsToRecognise, repairText } from './repair-text.ts';

/** Each retriever's result under its type, beside `related` and, when text was recognised, `ocr`. */
export interface RebuildResult {
  [type: string]: ReindexResult | { error: string } | { queued: number } | OcrReport | undefined;
  related?: { queued: number };
  ocr?: OcrReport;
}

export interface ReindexOptions {
  /** Embeds everything again. */
  full?: boolean;
  extractSheets?: boolean;
  ocr?: boolean;
  /** The one entry to recognise. */
  id?: string;
}

interface RebuildParts {
  directory: Directory;
  runtimes: Runtimes;
  queue: IndexQueue;
  notices: Notices;
  extraction: Extraction;
}

const REPORT_EVERY = 8;

/** Reads the base a page at a time, so that it is never all in memory. */
function* entriesToIndex({ store }: KbRuntime, job: IndexJob, total: number): Generator<Entry> {
  let count = 0;
  for (const { id } of store.iterEntries()) {
    // Merely ending would commit an index that lacks the rest.
    if (job.cancelled) throw new Error('reindex cancelled');
    const entry = store.getEntry(id);
    count++;
    if (count === 1 || count === total || count % REPORT_EVERY === 0) job.report(count, total);
    if (isIndexable(entry)) yield entry;
  }
}

export function createRebuild(
  { logger, t }: KernelSetup,
  { directory, runtimes, queue, notices, extraction }: RebuildParts,
) {
  /** Each base's latest rebuild, whether it succeeded or not. */
  const lastRebuilds = new Map<string, Promise<RebuildResult>>();

  function recordEmbeddingModel(rt: KbRuntime): void {
    const meta = directory.readKbMeta(rt.meta.id, { fresh: true });
    if (!rt.embedder || !meta) return;
    const { model, dims: known } = rt.embedder.info();
    const sameModel = model === meta.embedding.model;
    // An embedder that has had nothing to embed has not learnt its dimension.
    const dims = known || (sameModel ? meta.embedding.dims : 0);
    if (sameModel && dims === meta.embedding.dims) return;
    rt.meta = directory.writeKbMeta({ ...meta, embedding: { model, dims }, updatedAt: nowIso() }, rt.store);
  }

  async function rebuild(job: IndexJob): Promise<RebuildResult> {
    const { kb, full } = job;
    const rt = await runtimes.requireRuntime(kb);
    const total = countEntries(rt);
    const result: RebuildResult = {};
    job.report(0, total);
    for (const retriever of rt.retrievers) {
      const { type } = retriever;
      try {
        result[type] = await retriever.reindex(entriesToIndex(rt, job, total), { full });
      } catch (failure) {
        const error = errorMessage(failure);
        logger.warn(EVENTS.knowledge.providerError, { kb, kind: 'retriever', type, phase: 'reindex', error });
        result[type] = { error };
      }
      job.report(total, total);
    }
    recordEmbeddingModel(rt);

    const ids = rt.store
      .allEntries()
      .filter(isIndexable)
      .map(({ id }) => id);
    if (!job.cancelled) queue.enqueue({ kb, title: rt.meta.title, phase: 'related', ids });
    result.related = { queued: ids.length };
    await compactIndexes(rt);
    logger.info(EVENTS.knowledge.reindex, { kb, ...result });
    notices.emitChanged({ kb });
    return result;
  }

  function runReindexNow(job: IndexJob): Promise<RebuildResult> {
    const running = rebuild(job);
    lastRebuilds.set(job.kb, running);
    return running;
  }

  async function rebuildInTurn({ meta: { id: kb, title } }: KbRuntime, full: boolean): Promise<RebuildResult> {
    const earlier = lastRebuilds.get(kb);
    queue.enqueue({ kb, title, phase: 'reindex', full });
    await queue.flush(kb, { phases: ['reindex'] });
    const latest = lastRebuilds.get(kb);
    if (latest && latest !== earlier) return latest;
    // Ours never ran: the one before it failed and took it along, or the base was removed or closed.
    await earlier;
    await runtimes.requireRuntime(kb);
    throw new Error(t('knowledge.closed'));
  }

  /** Rebuilds the base's indexes, after extracting again whatever text is asked for. Related discovery goes on after. */
  async function reindex(kb: string, options: ReindexOptions = {}): Promise<RebuildResult> {
    const { full = false, extractSheets = false, ocr = false, id = '' } = options;
    const rt = await runtimes.requireRuntime(kb);
    const writable = rt.meta.visibility !== 'readonly';
    const sheets = writable && extractSheets ? rt.store.listUnindexedSheetIds() : [];
    const pdfs = writable && ocr ? pdfsToRecognise(rt, id) : [];
    const tally = writable ? await repairText(rt, sheets, pdfs, extraction) : { ...emptyTally(), unavailable: 1 };
    if (sheets.length + pdfs.length > 0) await queue.flush(rt.meta.id);
    const report = ocr && { ocr: ocrReport(rt, tally, t) };

    const onlyOneFile = id && pdfs.length > 0 && !full && !extractSheets;
    return { ...(!onlyOneFile && (await rebuildInTurn(rt, full))), ...report };
  }

  return { runReindexNow, reindex };
}
