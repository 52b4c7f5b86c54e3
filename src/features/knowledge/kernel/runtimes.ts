/*
 * Keeps the runtimes of open bases and decides when one is opened, reused or closed. `openRuntime`
 * looks in `runtimes`, then in `opening`, and only then assembles a new one, so that callers
 * arriving together share one runtime. `requireRuntime` builds on it and turns a missing or broken
 * base into an error. A base that fails to open is represented by an unavailable runtime which
 * carries the message. A timer closes what has been idle, and `close` shuts down the rest and
 * refuses further openings.
 */
import { join } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import type { KbMeta } from '../../../common/knowledge/base.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { IndexQueue } from '../jobs/queue.ts';
import type { AnyRuntime, KbRuntime, ProviderContext } from '../kernel-api.ts';
import type { ProviderRegistry } from '../providers/registry.ts';
import { assembleRuntime, closeProviders, compactIndexes } from './assembly.ts';
import type { Directory } from './directory.ts';
import { checkKbId } from './meta.ts';
import type { Notices } from './notices.ts';
import type { KernelSetup } from './setup.ts';

/**
 * The longest pause between two sweeps; a shorter `runtimeIdleMs` shortens it.
 */
const IDLE_SWEEP_MS = 60_000;
const FOREIGN_QUIET_MS = 3000;

interface RuntimeParts {
  directory: Directory;
  registry: ProviderRegistry;
  queue: IndexQueue;
  notices: Notices;
  /** Until then a failure to open may only be a type that is not registered yet, and is not remembered. */
  pluginsLoaded: () => boolean;
  /**
   * Called once the runtime is in the map, so `peek` already finds it.
   */
  onOpen: (rt: KbRuntime) => void;
  /**
   * Called before the providers close, and not for a base that was unavailable.
   */
  onClose: (kb: string) => void;
  onForeignChange: (kb: string) => void;
}

export type Runtimes = ReturnType<typeof createRuntimes>;

/** Opens each base when it is first needed, and closes it when it has been idle for long. */
export function createRuntimes(setup: KernelSetup, parts: RuntimeParts) {
  const { enabled, config, paths, logger, t, deps, db } = setup;
  const { directory, registry, queue, notices } = parts;
  // Holds unavailable runtimes too, so being in here does not mean that a base can be used.
  const runtimes = new Map<string, AnyRuntime>();
  const opening = new Map<string, Promise<AnyRuntime | null>>();
  const withdrawn = new Set<string>();
  const foreignChanges = new Map<string, NodeJS.Timeout>();
  let closed = false;

  function providerCtx({ id: kbId }: KbMeta): ProviderContext {
    const kbDir = directory.kbDir(kbId);
    const { llm, getMcp, security, runCommand } = deps;
    const { history, trash } = config.knowledge;
    const base = { kbId, kbDir, indexDir: join(kbDir, 'index'), storeOptions: { history, trash } };
    return { ...base, db, config, paths, logger, t, llm, getMcp, security, runCommand };
  }

  /** Another process indexes what it writes. A rescan looks for what it has left undone, once it has been quiet. */
  function noteForeignChange(kb: string): void {
    parts.onForeignChange(kb);
    // It may have been noticed in the middle of a read.
    queueMicrotask(() => notices.emitChanged({ kb }));
    // Each further change restarts the wait: with changes at 0 and 2000 ms, the rescan is queued
    // at 5000 ms. The base may have been closed by then, hence the check when the timer fires.
    clearTimeout(foreignChanges.get(kb));
    const rescan = () => runtimes.has(kb) && queue.enqueue({ kb, phase: 'rescan' });
    foreignChanges.set(kb, setTimeout(rescan, FOREIGN_QUIET_MS).unref());
  }

  async function open(kb: string): Promise<AnyRuntime | null> {
    const meta = directory.readKbMeta(kb, { fresh: true });
    if (!meta) return null;
    // Read before the await. If the plugins finish loading during assembly, the failure may still
    // stem from the incomplete registry, and must not be remembered.
    const remember = parts.pluginsLoaded();
    try {
      // Thrown inside the `try`, so that the mismatch ends as an unavailable runtime with this
      // message.
      if (meta.idMismatch) throw new Error(t('knowledge.kbIdMismatch', { dir: kb, id: meta.idMismatch }));
      const rt = await assembleRuntime(meta, registry, providerCtx(meta), {
        onChange: () => notices.emitChanged({ kb }),
        onForeignChange: () => noteForeignChange(kb),
      });
      runtimes.set(kb, rt);
      parts.onOpen(rt);
      queue.enqueue({ kb, title: meta.title, phase: 'rescan' });
      return rt;
    } catch (failure) {
      const error = errorMessage(failure);
      logger.warn(EVENTS.knowledge.providerError, { kb, kind: 'store', error });
      const providers = { store: null, retrievers: [], embedder: null };
      const rt: AnyRuntime = { meta, ...providers, errors: [error], unavailable: true, lastUsed: Date.now() };
      // When it is not remembered, the next call tries to open the base again.
      if (remember) runtimes.set(kb, rt);
      return rt;
    }
  }

  /** Null when there is no such base. */
  async function openRuntime(id: string): Promise<AnyRuntime | null> {
    const kb = checkKbId(id, t);
    if (!enabled || withdrawn.has(kb)) return null;
    const rt = runtimes.get(kb);
    rt?.store?.noticeOthers?.();
    // Changes the runtime in place: those who hold it see the new settings, and the identity check
    // in `evictIfIdle` still works. Settings that cannot be read leave the previous ones standing.
    if (rt) return Object.assign(rt, { meta: directory.readKbMeta(kb) ?? rt.meta, lastUsed: Date.now() });
    // Checked after the lookup, so a base that is still open can be used while others are closing.
    if (closed) throw new Error(t('knowledge.closed'));
    // The promise is removed on failure as well, or a failed opening would be handed to all later
    // callers.
    const underWay = opening.get(kb) ?? open(kb).finally(() => opening.delete(kb));
    opening.set(kb, underWay);
    return underWay;
  }

  async function requireRuntime(kb: string): Promise<KbRuntime> {
    if (!enabled) throw new Error(t('knowledge.disabled'));
    const rt = await openRuntime(kb);
    if (!rt) throw new Error(t('knowledge.kbNotFound', { kb }));
    if (rt.unavailable) throw new Error(t('knowledge.kbUnavailable', { kb, error: rt.errors.join('; ') }));
    return rt;
  }

  function requireWritable(rt: KbRuntime): KbRuntime {
    if (rt.meta.visibility === 'readonly') throw new Error(t('knowledge.kbReadonly', { kb: rt.meta.id }));
    return rt;
  }

  async function closeRuntime(kb: string): Promise<void> {
    // Without this wait, a base still being opened would enter the map after it was meant to be
    // closed.
    if (opening.has(kb)) await opening.get(kb);
    const rt = runtimes.get(kb);
    // Taken out before its providers close, so that nobody is handed a half-closed runtime. An
    // unavailable one is dropped here too, which lets its next use try again.
    runtimes.delete(kb);
    clearTimeout(foreignChanges.get(kb));
    foreignChanges.delete(kb);
    if (!rt || rt.unavailable) return;
    parts.onClose(kb);
    await closeProviders(rt);
  }

  const { runtimeIdleMs } = config.knowledge;
  async function evictIfIdle(rt: AnyRuntime, now: number): Promise<void> {
    const kb = rt.meta.id;
    // `now` is the time of the sweep. With a limit of 600000, a sweep at 1000000 finds a base last
    // used at 400000 idle; if it is used at 1000500 during compaction, the difference is -500 and
    // it stays open.
    const isIdle = () => runtimes.get(kb) === rt && now - rt.lastUsed >= runtimeIdleMs && queue.idle(kb);
    if (rt.unavailable || !isIdle()) return;
    await compactIndexes(rt);
    // Asked again because compaction takes time, in which the base may have been used, given a
    // job, or closed and reopened as another runtime.
    if (isIdle()) await closeRuntime(kb);
  }
  const sweep = () => runtimes.forEach((rt) => void evictIfIdle(rt, Date.now()));
  // A limit of zero or less turns eviction off. `unref` keeps the timer from holding the process
  // alive.
  const sweeper = runtimeIdleMs > 0 ? setInterval(sweep, Math.min(IDLE_SWEEP_MS, runtimeIdleMs)).unref() : undefined;

  return {
    providerCtx,
    openRuntime,
    requireRuntime,
    requireWritable,
    closeRuntime,
    writable: async (kb: string) => requireWritable(await requireRuntime(kb)),

    /** The base if it is open. Looking does not count as using it. */
    peek: (kb: string) => runtimes.get(kb),

    /** Those of the bases that can be opened, in order. */
    async openAvailable(ids: readonly string[]): Promise<KbRuntime[]> {
      // An id that is malformed or fails to open drops out without spoiling the others.
      const opened = await Promise.allSettled(ids.map(openRuntime));
      return opened.flatMap((rt) => (rt.status === 'fulfilled' && rt.value?.unavailable === false ? [rt.value] : []));
    },

    /** The base counts as missing while `work` runs, so that nothing opens it again. */
    async whileWithdrawn(kb: string, work: () => Promise<void>): Promise<void> {
      // This does not close a base that is open; it merely hides it from `openRuntime`. `kb` must
      // be the trimmed id, since that is what is looked up.
      withdrawn.add(kb);
      try {
        await work();
      } finally {
        withdrawn.delete(kb);
      }
    },

    async close(): Promise<void> {
      // Set before the keys are collected, so no opening can start afterwards and be missed. A
      // base can briefly be in both maps, hence the set.
      closed = true;
      clearInterval(sweeper);
      await Promise.all([...new Set([...runtimes.keys(), ...opening.keys()])].map(closeRuntime));
    },
  };
}
