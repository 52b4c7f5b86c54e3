// Puts one base's providers together, and takes them apart.
import { errorMessage } from '../../../common/errors.ts';
import type { KbMeta } from '../../../common/knowledge/base.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { KbRuntime, ProviderContext } from '../kernel-api.ts';
import { completeStore } from '../providers/complete-store.ts';
import type { ProviderRegistry } from '../providers/registry.ts';
import { createRelatedStore } from '../related/store.ts';
import { createStatsDb } from '../store/stats-db.ts';
import { migrateLegacyAssets } from './asset-folder.ts';
import { bestEffort } from './best-effort.ts';

/** Fails only with the store: a base can do without everything else. */
export async function assembleRuntime(
  meta: KbMeta,
  registry: ProviderRegistry,
  ctx: ProviderContext,
  { onChange, onForeignChange }: { onChange: () => void; onForeignChange: () => void },
): Promise<KbRuntime> {
  const { kbId: kb, kbDir, indexDir, db, logger, t } = ctx;
  // Turns a thrown error into a warning and null, so the base opens without that part. The step
  // must be synchronous, as a rejected promise would slip past this catch.
  function optional<T>(kind: string, step: () => T): T | null {
    try {
      return step();
    } catch (error) {
      logger.warn(EVENTS.knowledge.providerError, { kb, kind, error: errorMessage(error) });
      return null;
    }
  }

  const providers = registry.resolveForKb(meta, ctx);
  const store = completeStore(providers.store, t);
  const related = createRelatedStore({ indexDir, store, db });
  const rt: KbRuntime = { ...providers, meta, store, related, stats: null, unavailable: false, lastUsed: Date.now() };
  try {
    // Awaited inside the try, so that a store that fails to get ready still leads to
    // `closeProviders` before the error reaches the caller.
    await store.ready;
    const { dir } = store;
    // A store without a `dir` leaves `stats` null, which `closeProviders` allows for.
    if (dir) rt.stats = optional('stats', () => createStatsDb({ dir }));
    store.watch?.(onChange);
    store.watchOthers?.(onForeignChange);
    optional('assets', () => migrateLegacyAssets(rt, kbDir, logger));
    // Counting is not wrapped in `optional`: if the store cannot answer, the assembly fails.
    logger.info(EVENTS.knowledge.dbOpen, { kb, entries: countEntries(rt) });
    return rt;
  } catch (error) {
    await closeProviders(rt);
    throw error;
  }
}

export const countEntries = ({ store }: KbRuntime) => store.counts({ entriesOnly: true }).entries;

/** One that fails to close must not keep the others open. */
export async function closeProviders({ retrievers, related, store, stats }: KbRuntime): Promise<void> {
  // The call sits inside the callback, so `bestEffort` catches a `close` that throws at once as
  // well as one that rejects.
  await Promise.all([...retrievers, related, store, stats].map((part) => bestEffort(() => part?.close?.())));
}

/** Only saves room, so a failure is left for the next time. */
export async function compactIndexes({ retrievers }: KbRuntime): Promise<void> {
  // One after another, unlike closing, so no two retrievers of a base compact at the same time
  // here.
  for (const retriever of retrievers) await bestEffort(() => retriever.compact?.());
}
