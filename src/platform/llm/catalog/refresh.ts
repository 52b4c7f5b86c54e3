import { isDeepStrictEqual } from 'node:util';
import type { ModelCatalogEntry } from '../../../common/model-catalog.ts';
import { localDayKey } from '../../../common/time.ts';
import { saveProviderModels } from '../../foundation/config/store.ts';
import type { ProviderConfig } from '../../../common/config.ts';
import { expandFetchErrorMessage } from '../../net/fetch-error.ts';
import { resolveApiKey } from '../http.ts';
import type { LLMConfig } from '../types.ts';
import { chatIdsFromEntries, filterChatModels, normalizeCachedModels } from './entries.ts';
import { fetchProviderCatalog, type ListingOptions } from './listing.ts';
import { loadModelCatalog, loadProviderCatalog, modelCatalogDir, saveProviderCatalog } from './store.ts';

export interface CatalogRefreshResult {
  changed: boolean;
  /** The new chat ids of the providers whose list differs from the one in the configuration. */
  byProvider: Record<string, string[]>;
  /** Every model of each provider: fresh, or as stored when the provider failed. */
  allByProvider: Record<string, ModelCatalogEntry[]>;
  errors: Record<string, string>;
}

export interface RefreshOptions extends Omit<ListingOptions, 'signal'> {
  /** Only these providers, when not empty. */
  providers?: readonly string[];
  /** Without it, no file is read or written. */
  cacheRoot?: string;
}

export interface DailyRefreshOptions extends Omit<RefreshOptions, 'providers'> {
  /** Where changed chat lists are saved. */
  configPath?: string;
  now?: Date;
}

export type DailyRefreshResult =
  | { skipped: true; reason: 'already-attempted' | 'fresh' }
  | ({ refreshed: true } & CatalogRefreshResult);

let latch: { day: string; inflight?: Promise<DailyRefreshResult> } = { day: '' };

/** Asks every provider that has a key for its models, all at once. Never fails, and never writes the configuration. */
export async function refreshProviderModels(
  { llm }: LLMConfig,
  { providers = [], cacheRoot, timeoutMs = 6000, fetchImpl }: RefreshOptions = {},
): Promise<CatalogRefreshResult> {
  const dir = cacheRoot && modelCatalogDir(cacheRoot);
  const result: CatalogRefreshResult = { changed: false, byProvider: {}, allByProvider: {}, errors: {} };

  async function refresh([name, provider]: [string, ProviderConfig | undefined]): Promise<void> {
    const apiKey = resolveApiKey(provider?.apiKey);
    if (!apiKey) return;
    try {
      const entries = await fetchProviderCatalog({ ...provider, apiKey }, { timeoutMs, fetchImpl });
      if (entries.length === 0) return;
      result.allByProvider[name] = entries;
      if (dir) saveProviderCatalog(dir, name, entries);
      const chatIds = filterChatModels(chatIdsFromEntries(entries));
      if (isDeepStrictEqual(chatIds, normalizeCachedModels(provider))) return;
      result.byProvider[name] = chatIds;
      result.changed = true;
    } catch (error) {
      result.errors[name] = expandFetchErrorMessage(error);
      const stored = dir ? loadProviderCatalog(dir, name) : null;
      if (stored?.length) result.allByProvider[name] = stored;
    }
  }

  const wanted = Object.entries(llm.providers ?? {}).filter(
    ([name]) => providers.length === 0 || providers.includes(name),
  );
  await Promise.all(wanted.map(refresh));
  return result;
}

/** Refreshes at most once for each local day and process, whatever the outcome. Callers who come meanwhile share the run. */
export async function ensureDailyModelCatalog(
  config: LLMConfig,
  { now = new Date(), ...options }: DailyRefreshOptions = {},
): Promise<DailyRefreshResult> {
  const day = localDayKey(now);
  if (latch.day === day) return latch.inflight ?? { skipped: true, reason: 'already-attempted' };
  if (isCatalogFreshToday(loadModelCatalog(options.cacheRoot)?.updatedAt, now)) {
    latch = { day };
    return { skipped: true, reason: 'fresh' };
  }

  const inflight = refreshAndSave(config, options).finally(() => {
    if (latch.inflight === inflight) latch = { day };
  });
  latch = { day, inflight };
  return inflight;
}

async function refreshAndSave(config: LLMConfig, options: DailyRefreshOptions): Promise<DailyRefreshResult> {
  const result = await refreshProviderModels(config, options);
  if (options.configPath) {
    for (const [name, ids] of Object.entries(result.byProvider)) saveProviderModels(options.configPath, name, ids);
  }
  return { refreshed: true, ...result };
}

export function resetDailyModelCatalogEnsure(): void {
  latch = { day: '' };
}

export function isCatalogFreshToday(updatedAt: string | undefined, now = new Date()): boolean {
  return localDayKey(new Date(updatedAt ?? Number.NaN)) === localDayKey(now);
}
