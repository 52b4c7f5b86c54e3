import type { ModelCatalog, ModelCatalogEntry } from '../../../common/model-catalog.ts';
import { asTexts } from '../../../common/json.ts';
import type { LLMConfig } from '../types.ts';
import { chatIdsFromEntries, filterChatModels, normalizeCachedModels } from './entries.ts';
import { loadModelCatalog } from './store.ts';

/** What a model picker offers, each `<provider>/<id>` once: the current, default and fallback models, then the rest. */
export function selectableChatModels(
  { llm }: LLMConfig,
  { catalog, currentModel }: { catalog?: ModelCatalog | null; currentModel?: string } = {},
): string[] {
  const offered = Object.entries(llm.providers ?? {}).flatMap(([name, provider]) => {
    const prefix = `${name}/`;
    const cached = normalizeCachedModels(provider).map((id) => (id.startsWith(prefix) ? id.slice(prefix.length) : id));
    const ids = providerChatIds(cached.filter(Boolean), catalog?.providers[name]);
    return ids.map((id) => (id.startsWith(prefix) ? id : prefix + id));
  });
  const models = asTexts([currentModel, llm.defaultModel, ...asTexts(llm.fallback), ...offered]);
  return [...new Set(models.map((model) => model.trim()).filter(Boolean))];
}

/** `selectableChatModels` with the catalogue cached under `cacheRoot`. */
export function availableModels(config: LLMConfig, currentModel?: string, cacheRoot?: string): string[] {
  return selectableChatModels(config, { catalog: loadModelCatalog(cacheRoot), currentModel });
}

/** The catalogue decides about every model it knows; without one, the ids have to speak for themselves. */
function providerChatIds(cached: string[], entries: ModelCatalogEntry[] | undefined): string[] {
  if (!entries?.length) return filterChatModels(cached);
  const known = new Set(entries.map(({ id }) => id));
  return [...chatIdsFromEntries(entries), ...cached.filter((id) => !known.has(id))];
}

/** The models whose ids contain the query, in any letter case. */
export function searchModels(models: readonly string[], query: string): string[] {
  const wanted = query.trim().toLowerCase();
  return models.filter((id) => id.toLowerCase().includes(wanted));
}

/** The model that a query means; empty when it fits several. A query that fits none may be an unlisted id. */
export function resolveModelTarget(models: readonly string[], query: string): string {
  const matches = searchModels(models, query);
  const exact = matches.find((id) => id.toLowerCase() === query.trim().toLowerCase());
  return exact ?? (matches.length > 1 ? '' : (matches[0] ?? query.trim()));
}
