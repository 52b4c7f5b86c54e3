import { join } from 'node:path';
import type { ToolResult } from '../../agent/tools/result.ts';
import type { Config } from '../../common/config.ts';
import type { JsonObject } from '../../common/json.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { type Logger, NullLogger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { createCitations } from './citations.ts';
import { createDbBridge } from './index/bridge.ts';
import { createIndexQueue } from './jobs/queue.ts';
import type { Envelope, ExtensionContext, ExtensionName, KnowledgeDeps } from './kernel-api.ts';
import { createCatalogue } from './kernel/catalogue.ts';
import { createDirectory } from './kernel/directory.ts';
import { checkKbId } from './kernel/meta.ts';
import { createNotices } from './kernel/notices.ts';
import { lazyOperations } from './kernel/lazy-operations.ts';
import { createPrompt } from './kernel/prompt.ts';
import { createRuntimes } from './kernel/runtimes.ts';
import type { KernelSetup } from './kernel/setup.ts';
import { createSummaries } from './kernel/summaries.ts';
import { kbSummary } from './kernel/summary.ts';
import { loadKnowledgePlugins, type PluginReportLine, scanKnowledgePlugins } from './providers/plugins.ts';
import { createProviderRegistry } from './providers/registry.ts';
import { sqliteAvailable } from './sqlite/connection.ts';
import { createKnowledgeTool } from './tool.ts';
import type { ToolApi } from './tool/call.ts';
import { envelopeFor } from './tool/envelope.ts';

const CLOSE_WAIT_MS = 2000;
const FIRST_NODE_WITH_SQLITE = '22.13';

type KnowledgePaths = Partial<Paths> & Pick<Paths, 'root'>;

function kernelSetup(paths: KnowledgePaths, config: Config, logger: Logger, deps: KnowledgeDeps): KernelSetup {
  const { t } = createI18n(config);
  const wanted = config.knowledge.enabled !== false;
  // SQLite is looked for only when the feature is wanted, so a config that turns it off causes no
  // warning. Wanted but unavailable ends as disabled, not as an exception.
  const enabled = wanted && sqliteAvailable();
  if (wanted && !enabled) {
    const error = t('knowledge.sqliteUnavailable', { min: FIRST_NODE_WITH_SQLITE, current: process.versions.node });
    logger.warn(EVENTS.knowledge.dbError, { error });
  }
  const root = paths.knowledge ?? join(paths.root, 'knowledge');
  // A bridge is made here only if the caller gave none; `close` depends on that difference to know
  // whose it is.
  return { root, enabled, paths, config, logger, t, deps, db: deps.db ?? createDbBridge({ logger }) };
}

/** For a program, which gets data unless it asks for text, and failures as exceptions. */
function toolEnvelope({ format = 'json' }: ExtensionContext): Envelope {
  return {
    ...envelopeFor(format),
    // Must stand after the spread, or a `fail` from `envelopeFor` would win.
    fail(message) {
      throw new Error(message);
    },
  };
}

export type KnowledgeKernel = ReturnType<typeof createKnowledge>;

/**
 * The one way to the knowledge bases. Only their list and the prompt's view of them are loaded at once; a base, and
 * the code that works on it, come with the first operation. Kernels on one root share nothing but the files.
 */
export function createKnowledge(paths: KnowledgePaths, config: Config, log?: Logger | null, deps: KnowledgeDeps = {}) {
  const setup = kernelSetup(paths, config, log ?? new NullLogger(), deps);
  const { root, enabled, logger, t, db } = setup;
  // With plugins turned off there is nothing to wait for, so this starts as true. The runtimes get
  // it as a function because it can change after construction.
  let pluginsLoaded = !config.knowledge.plugins.enabled;
  let pluginReport: PluginReportLine[] = [];
  let closed = false;

  const registry = createProviderRegistry(setup);
  const directory = createDirectory(setup);
  const notices = createNotices();
  const citations = deps.citations ?? createCitations();
  const queue = createIndexQueue({
    // A job that was running when the kernel closed may have queued more; the next rescan makes up for them.
    processJob: async (job): Promise<unknown> => closed || internal.processIndexJob(job),
    processIndexBatch: async (jobs): Promise<unknown> => closed || internal.processIndexBatch(jobs),
    onStatus: (indexQueue) => notices.emitChanged({ kind: 'index', indexQueue }),
    logger,
  });
  const runtimes = createRuntimes(setup, {
    directory,
    registry,
    queue,
    notices,
    pluginsLoaded: () => pluginsLoaded,
    onOpen: ({ meta }): void => summaries.refreshSummary(meta.id),
    // `forgetExternal` does nothing while the operations are not loaded, so closing a base does
    // not trigger their import.
    onClose: (kb): void => internal.forgetExternal(kb),
    onForeignChange: (kb): void => internal.forgetExternal(kb),
  });
  const summaries = createSummaries(setup, directory, runtimes.peek);
  const catalogue = createCatalogue(setup, { directory, runtimes, summaries, queue, notices });
  // The queue's status notices carry no `kb` and so refresh nothing; those from `createKb` and
  // `removeKb` name theirs.
  notices.onChanged(({ kb }) => kb && summaries.refreshSummary(kb));

  const ready = (async () => {
    pluginReport = await loadKnowledgePlugins({ root, config, registry, logger });
    pluginsLoaded = true;
    // The flag is tested here because `close` can be called while the plugins load. Reconciling
    // comes first, since `ensureDefaultKb` creates a base only if the directory lists none, and
    // one copied in by hand must count.
    if (enabled && !closed) {
      directory.reconcileRegistry();
      await catalogue.ensureDefaultKb();
    }
    return pluginReport;
  })();
  // Whoever waits for it hears of a failure; a chat that never does must not die of it.
  const settled = ready.catch(() => {});

  const parts = { directory, registry, runtimes, queue, notices, citations, ready };
  const { operations, internal, connectorsFor, external } = lazyOperations(setup, parts);
  const { createKb, removeKb, hasKb } = catalogue;
  // Waits for `ready` so that plugins are loaded and hand-copied bases registered before anything
  // is listed. If `ready` fails, so does the listing.
  const listKbs = (options?: { includePrivate?: boolean; id?: string }) => ready.then(() => catalogue.listKbs(options));

  async function flushIndex(kb = '') {
    // An empty `kb` means the whole queue, and then no base is opened for it.
    if (kb) await runtimes.openAvailable([checkKbId(kb, t)]);
    return queue.flush(kb.trim());
  }

  const direct =
    (name: ExtensionName) =>
    (args: JsonObject, ctx: ExtensionContext = {}): Promise<ToolResult> =>
      internal.extensions[name](args, ctx, toolEnvelope(ctx));

  const api: ToolApi = {
    enabled,
    ready: () => ready,
    extensions: internal.extensions,
    listKbs,
    createKb,
    removeKb,
    getKbSummary: async (kb) => kbSummary(await runtimes.requireRuntime(kb)),
    ...operations,
    getBoundKbs: (sessionId) => deps.getBoundKbs?.(sessionId) ?? [],
  };

  return {
    enabled,
    root,
    registry,
    db,
    tool: createKnowledgeTool({ t, api, root }),
    listKbs,
    createKb,
    removeKb,
    hasKb,
    isEmpty: () => directory.ids().length === 0,

    /** The base if it is open already. */
    runtime(id: string) {
      const rt = runtimes.peek(id);
      // Asking for a runtime counts as using it; `peek` alone would leave the time as it was.
      if (rt) rt.lastUsed = Date.now();
      return rt ?? null;
    },
    openRuntime: runtimes.openRuntime,
    requireRuntime: runtimes.requireRuntime,

    ...operations,
    connectorsFor,
    external,
    ingest: direct('ingest'),
    sync: direct('sync'),
    enrich: direct('enrich'),
    batch: direct('batch'),

    /** Waits until the background work of a base, or of all, is done. */
    flushIndex,
    /** Waits until all that was written can be found. What concerns whole bases may go on. */
    flushWrites: (): Promise<unknown> => queue.flush('', { phases: ['index', 'extract', 'embed'] }),
    // The direct pass starts only after the base's queue has been flushed, and is skipped if that
    // flush fails.
    flushEmbeddings: (kb: string) => flushIndex(kb).then(() => internal.flushEmbeddingsNow(kb)),

    ...createPrompt(setup, directory, summaries, catalogue),
    takeCitations: citations.takeCitations,
    onChanged: notices.onChanged,

    ready,
    plugins() {
      const { enabled: on, allow } = config.knowledge.plugins;
      // `loaded` stays empty until the plugins have been loaded, while `scanned` looks at the root
      // anew on each call.
      return { enabled: on, allow, scanned: scanKnowledgePlugins(root).map(({ name }) => name), loaded: pluginReport };
    },

    async close(this: void): Promise<void> {
      if (closed) return;
      // Set before the first await, so a second call returns at once and the queue's callbacks
      // pass over later jobs.
      closed = true;
      // `settled` never rejects, so a failed start does not keep the kernel from closing.
      await settled;
      queue.cancelKb();
      // The wait is capped at 2 seconds, so a stuck job cannot hold up closing for good. The
      // directory goes last, as its registry throws once it is closed.
      await queue.flush('', { timeoutMs: CLOSE_WAIT_MS });
      await runtimes.close();
      // A bridge that the caller passed in stays open, for the caller to close.
      if (db !== deps.db) await db.close();
      directory.close();
    },
  };
}
