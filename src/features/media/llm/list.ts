/*
 * Lists the models of the configured providers with what they take, give and can do. The catalogue
 * comes from the cache, or from the providers if there is none or a refresh is asked for.
 * Capabilities are inferred before the filter is applied, so a model can be found by a tag that
 * its catalogue entry lacks. The same filtered rows serve both the text and the data.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult, withData } from '../../../agent/tools/result.ts';
import { isOneOf } from '../../../common/json.ts';
import type { ModelCatalog } from '../../../common/model-catalog.ts';
import { refreshProviderModels } from '../../../platform/llm/catalog/refresh.ts';
import { loadModelCatalog, saveModelCatalog } from '../../../platform/llm/catalog/store.ts';
import type { LlmArgs } from '../llm-parameters.ts';
import { inferModalities, MODALITY_FILTERS, modelCapability, preferMediaModelOrder } from './capabilities.ts';
import { modelGroups } from './models.ts';

export async function llmList({ model = '', refresh = false }: LlmArgs, ctx: ToolContext): Promise<ToolResult> {
  const { t } = ctx;
  const config = ctx.getConfig?.();
  // The model may copy a tag from an earlier listing, brackets and all.
  const filter = model
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '');
  // A known tag is compared with the capability, other text is searched for in the full name.
  // '[Vision]' becomes 'vision' and selects by capability; 'text' is not among the tags, so it
  // searches names. Without a filter every model stays.
  const models = modelGroups(config, await currentCatalog(ctx, refresh))
    .flatMap(({ provider, models }) =>
      preferMediaModelOrder(models).map(({ name, meta }) => {
        const { input, output } = inferModalities(name, meta);
        // The empty capability of a chat model becomes 'text' in the data, and the printed lines
        // leave that tag out.
        return { name, provider, capability: modelCapability(name, meta) || 'text', input, output };
      }),
    )
    .filter(({ name, capability }) =>
      isOneOf(MODALITY_FILTERS, filter) ? capability === filter : name.toLowerCase().includes(filter),
    );
  if (models.length === 0) return fail(t('builtin.llmListEmpty', { filter: model }));

  // Map.groupBy keeps the order of first appearance, so the order set by preferMediaModelOrder
  // survives within each provider.
  const lines = [...Map.groupBy(models, ({ provider }) => provider)].flatMap(([provider, group]) => [
    `[${provider}]`,
    ...group.map(
      ({ name, capability, input, output }) =>
        `  ${name}${capability === 'text' ? '' : ` [${capability}]`} (${input.join()} -> ${output.join()})`,
    ),
  ]);
  const data = { default: config?.llm.defaultModel ?? '', count: models.length, models };
  const header = t('builtin.llmListHeader', { default: data.default || '-', count: data.count });
  return withData(ok([header, ...lines].join('\n')), ctx, data);
}

/**
 * Without a configuration or a cache folder nothing is fetched, and the stored catalogue, possibly
 * null, is the answer even if a refresh was asked for.
 */
async function currentCatalog(
  { getConfig, getPaths }: ToolContext,
  refresh: boolean,
): Promise<Pick<ModelCatalog, 'providers'> | null> {
  const [config, cacheRoot] = [getConfig?.(), getPaths?.().cache];
  const stored = loadModelCatalog(cacheRoot);
  if (!config || !cacheRoot || (stored && !refresh)) return stored;

  const { allByProvider } = await refreshProviderModels(config);
  // A refresh that brought no lists leaves the stored catalogue in use.
  if (Object.keys(allByProvider).length === 0) return stored;
  // Merged by provider: with a and b stored and only b fetched, a keeps its old list and b gets
  // the new one. This copy serves when saving returns nothing or throws.
  const fetched = { providers: { ...stored?.providers, ...allByProvider } };
  try {
    return saveModelCatalog(cacheRoot, allByProvider) ?? fetched;
  } catch {
    // A cache that cannot be written costs only another refresh.
    return fetched;
  }
}
