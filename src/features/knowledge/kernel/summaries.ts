import { countLiveEntries } from '../base-files.ts';
import type { AnyRuntime, KbRuntime } from '../kernel-api.ts';
import { countEntries } from './assembly.ts';
import type { Directory } from './directory.ts';
import type { KernelSetup } from './setup.ts';
import {
  buildSummary,
  type KbPromptSummary,
  kbSummary,
  kbSummaryLite,
  settingsOf,
  withPromptLines,
} from './summary.ts';

export type Summaries = ReturnType<typeof createSummaries>;

/**
 * Keeps what the prompt says of each base, so that it can be had at once and without opening any. A change only
 * marks a summary stale; it is rebuilt when it is next read, and it outlives its base's runtime.
 */
export function createSummaries(
  { config, t }: KernelSetup,
  directory: Directory,
  peek: (kb: string) => AnyRuntime | undefined,
) {
  const cache = new Map<string, KbPromptSummary>();
  const stale = new Set<string>();
  /** Entry counts, each until its base changes. */
  const counts = new Map<string, number>();

  function rebuildSummary(rt: KbRuntime): void {
    try {
      cache.set(rt.meta.id, buildSummary(rt, config.knowledge, t));
      stale.delete(rt.meta.id);
    } catch {
      // The previous summary serves until the next read.
    }
  }

  function listEntryCount(kb: string): number {
    const rt = peek(kb);
    const count =
      counts.get(kb) ?? (rt?.unavailable === false ? countEntries(rt) : countLiveEntries(directory.kbDir(kb)));
    counts.set(kb, count);
    return count;
  }

  function promptSummary(kb: string): KbPromptSummary | undefined {
    const rt = peek(kb);
    if (rt?.unavailable) return undefined;
    if (rt && stale.has(kb)) rebuildSummary(rt);
    const [cached, meta] = [cache.get(kb), directory.readKbMeta(kb)];
    if (cached) return { ...cached, ...(meta && settingsOf(meta)) };
    if (!meta || meta.idMismatch) return undefined;

    const lite = kbSummaryLite(meta, config.knowledge, t);
    // The prompt never promises semantic search that it has not seen working.
    const modes = rt ? kbSummary(rt).modes : lite.modes.filter((mode) => mode !== 'semantic');
    return withPromptLines({ ...lite, modes, entries: listEntryCount(kb) }, t);
  }

  return {
    listEntryCount,
    has: (kb: string) => cache.has(kb),

    /** The bases that can be used, oldest first. */
    summaryList: () => directory.ids().flatMap((kb) => promptSummary(kb) ?? []),

    refreshSummary(kb: string): void {
      const rt = peek(kb);
      if (!rt || rt.unavailable) return;
      counts.delete(kb);
      if (cache.has(kb)) stale.add(kb);
      else rebuildSummary(rt);
    },

    drop(kb: string): void {
      for (const kept of [cache, stale, counts]) kept.delete(kb);
    },
  };
}
