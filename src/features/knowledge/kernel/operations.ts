/*
 * Joins the jobs, entry operations, search and extensions of a kernel into the one object its
 * callers use. The parts are built in the order in which they need each other: discovery, then
 * indexing, which takes discovery, then extraction, which takes indexing, then rescan and rebuild.
 * Queue jobs come in through `processIndexJob` and go to a handler by their phase. Extensions are
 * given `kernelApi` instead of the parts themselves, and their module is imported when a call
 * first needs it.
 */
import type { Citations } from '../citations.ts';
import { createEntryReads } from '../entries/reads.ts';
import { createHistory, createTags, createTrash, createTree } from '../entries/tree-tags-history-trash.ts';
import { createEntryWrites } from '../entries/writes.ts';
import { createExtraction } from '../jobs/extraction.ts';
import { createIndexing } from '../jobs/indexing.ts';
import type { IndexJob, IndexQueue } from '../jobs/queue.ts';
import { createRebuild } from '../jobs/rebuild.ts';
import { createRescan } from '../jobs/rescan.ts';
import type { Extension, ExtensionContext, ExtensionName, KernelApi } from '../kernel-api.ts';
import type { ProviderRegistry } from '../providers/registry.ts';
import { createGraphQuery } from '../related/query.ts';
import { createDiscovery } from '../related/runs.ts';
import { createSearch } from '../search/request.ts';
import { bestEffort } from './best-effort.ts';
import type { Directory } from './directory.ts';
import type { createExtensions } from './extensions.ts';
import type { Notices } from './notices.ts';
import type { Runtimes } from './runtimes.ts';
import type { KernelSetup } from './setup.ts';
import { createStatistics } from './statistics.ts';

export interface KernelParts {
  directory: Directory;
  registry: ProviderRegistry;
  runtimes: Runtimes;
  queue: IndexQueue;
  notices: Notices;
  citations: Citations;
  ready: Promise<unknown>;
}

export type Operations = ReturnType<typeof createOperations>;

/** Wires everything that works on an open base. The extensions are a further step away, and load when first used. */
export function createOperations(setup: KernelSetup, parts: KernelParts) {
  const { config, logger, t, deps, db } = setup;
  const { directory, registry, runtimes, queue, notices } = parts;
  const { requireRuntime, requireWritable, providerCtx } = runtimes;

  const discovery = createDiscovery(setup, parts);
  const indexing = createIndexing(setup, { runtimes, queue, discovery });
  const extraction = createExtraction(setup, {
    runtimes,
    queue,
    indexing,
    // A closure, because `loadExtensions` hands over `kernelApi`, which itself needs `extraction`.
    // Looking it up when a job finishes, and not while wiring, breaks that circle.
    finishExtract: async (job) => (await loadExtensions()).finishExtract(job),
  });
  const rescan = createRescan(setup, { runtimes, queue, indexing, extraction });
  const rebuild = createRebuild(setup, { ...parts, extraction });
  const entryParts = { runtimes, queue, indexing, discovery };
  const writes = createEntryWrites(setup, entryParts);
  const trash = createTrash(setup, { ...entryParts, extraction });
  const search = createSearch(setup, parts);

  const kernelApi: KernelApi = {
    deps,
    db,
    kbDir: directory.kbDir,
    providerCtx,
    requireRuntime,
    requireWritable,
    ...writes,
    search,
    suppressChanged: notices.suppressChanged,
    enqueueExtract: extraction.enqueueExtract,
    // An outcome of `undefined` counts as not revived, so the extension gets a plain yes or no.
    reviveEntry: async (kb, id) => (await bestEffort(() => trash.restore(kb, id))) !== undefined,
    // Both only enrich what an extension does anyway.
    relatedOutbound: async (kb, id) =>
      (await bestEffort(async () => (await requireRuntime(kb)).related.outbound(id))) ?? [],
    emitEvent: (name, payload) => void bestEffort(() => deps.onEvent?.(name, payload)),
    // For an extension to call after it has written. The notice goes out first, or is held back if
    // the base is suppressed; the flush is merely scheduled, so the caller does not wait for it.
    afterMutation(rt) {
      notices.emitChanged({ kb: rt.meta.id });
      indexing.scheduleFlush(rt);
    },
  };

  // Stays undefined until something needs an extension, which `forgetExternal` relies on.
  let extensions: ReturnType<typeof createExtensions> | undefined;
  async function loadExtensions() {
    const module = await import('./extensions.ts');
    // Two first calls may both wait for the import. No await lies between the test and the
    // assignment of `??=`, so both end up with the same instance.
    return (extensions ??= module.createExtensions({ kernel: kernelApi, registry, config, logger, t }));
  }

  // The record type demands a handler for each phase, so a phase added to `IndexJob` does not
  // compile until it is handled here.
  const jobs: Record<IndexJob['phase'], (job: IndexJob) => Promise<unknown>> = {
    index: (job) => indexing.processIndexBatch([job]),
    extract: extraction.runExtract,
    embed: ({ kb }) => indexing.flushEmbeddingsNow(kb),
    reindex: rebuild.runReindexNow,
    rescan: rescan.runAlign,
    backfill: rescan.runBackfill,
    reextract: rescan.runReextract,
    related: discovery.runRelatedSlice,
  };

  return {
    onBases: {
      ...writes,
      ...createEntryReads(runtimes),
      tree: createTree(runtimes),
      tags: createTags(setup, entryParts),
      history: createHistory(setup, entryParts),
      trash,
      search,
      related: createGraphQuery(setup, parts),
      ...createStatistics(runtimes, queue),
      reindex: rebuild.reindex,
      // Opening the base first turns an unknown one into an error. `meta.id` is used because `kb`
      // may still carry blanks around it.
      cancelRelated: async (kb: string) => queue.cancelPhase((await requireRuntime(kb)).meta.id, 'related'),
      noteAssetWritten: extraction.noteAssetWritten,
    },

    processIndexJob: (job: IndexJob) => jobs[job.phase](job),
    processIndexBatch: indexing.processIndexBatch,
    flushEmbeddingsNow: indexing.flushEmbeddingsNow,

    // Asking for an extension loads nothing yet; the import waits until the returned function is
    // called.
    extension:
      (name: ExtensionName): Extension =>
      async (...call) =>
        (await loadExtensions())[name](...call),
    connectorsFor: async (kb: string, ctx: ExtensionContext = {}) =>
      (await loadExtensions()).connectorsFor(await requireRuntime(kb), ctx),
    external: async (kb: string) => (await loadExtensions()).external(await requireRuntime(kb)),
    // Must not trigger the import: extensions that were never created hold nothing to forget.
    forgetExternal: (kb: string) => extensions?.forgetExternal(kb),
  };
}
