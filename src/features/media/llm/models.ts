/*
 * Builds the list of known models from the configuration and the stored catalogue, and matches
 * loosely given names against it. For an action that needs a special kind of model, the list is
 * first narrowed to those that can do it and put in order of preference. Nothing is kept between
 * calls, so a changed configuration or catalogue counts from the next lookup on.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import type { Config } from '../../../common/config.ts';
import { asList, asRecord, asText } from '../../../common/json.ts';
import type { ModelCatalog } from '../../../common/model-catalog.ts';
import { loadModelCatalog } from '../../../platform/llm/catalog/store.ts';
import type { LlmArgs } from '../llm-parameters.ts';
import { type ActionContext, required } from './call.ts';
import { type Capability, modelCapability, type ModelEntry, preferMediaModelOrder } from './capabilities.ts';

/**
 * An action that is absent here, such as ask, accepts any model but gets no substitute when no
 * name matches.
 */
const CAPABILITY_FOR_ACTION: Partial<Record<LlmArgs['action'], Capability>> = {
  speech: 'speech',
  transcribe: 'asr',
  voices: 'voice_clone',
  music: 'music',
  music_status: 'music',
  model3d: 'model3d',
  model3d_status: 'model3d',
  image: 'image',
  video: 'video',
  video_status: 'video',
};

/** Each configured provider's models: those of its own list, then the rest of its catalogue. */
export function modelGroups(config: Config | undefined, catalog: Pick<ModelCatalog, 'providers'> | null) {
  return Object.entries(config?.llm.providers ?? {}).map(([provider, settings]) => {
    const catalogued = new Map(catalog?.providers[provider]?.map((entry) => [entry.id, entry]));
    // An entry may be a record with an id or a name, or the model's name itself.
    const listed = asList(settings.models).map((model) => asText(asRecord(model).id || asRecord(model).name || model));
    // A Set keeps the first position of a duplicate: [b] in the configuration and [a, b] in the
    // catalogue give [b, a]. Empty ids are dropped.
    const ids = [...new Set([...listed, ...catalogued.keys()])].filter(Boolean);
    return {
      provider,
      models: ids.map((id): ModelEntry => ({ name: `${provider}/${id}`, meta: catalogued.get(id) ?? null })),
    };
  });
}

function allModels({ getConfig, getPaths }: ToolContext): ModelEntry[] {
  return modelGroups(getConfig?.(), loadModelCatalog(getPaths?.().cache)).flatMap(({ models }) => models);
}

/**
 * Needs the exact full name, case included. An unknown model and one without a catalogue entry
 * both give null.
 */
export function lookupModelMeta(fullName: string, ctx: ToolContext): ModelEntry['meta'] {
  return allModels(ctx).find(({ name }) => name === fullName)?.meta ?? null;
}

/** The configured model that a loose name means. A media action falls back to the first model that can do it. */
export function resolveLlmModelName(given: string, action: LlmArgs['action'], ctx: ActionContext): string {
  const wanted = CAPABILITY_FOR_ACTION[action];
  // No catalogue is complete, so a well-formed name of a media model is taken on trust.
  if (wanted && isResolvable(given, ctx)) return given;

  const able = allModels(ctx).filter(({ name, meta }) => !wanted || modelCapability(name, meta) === wanted);
  const pool = (wanted ? preferMediaModelOrder(able) : able).map(({ name }) => name);
  // If no name comes close, a media action takes the first able model. Any other action, or an
  // empty pool, ends in an ActionFailure.
  return required(closestName(pool, given) ?? (wanted && pool[0]), ctx.t('builtin.llmListEmpty', { filter: given }));
}

/**
 * Tries ever looser tests and takes the first hit of the strictest one that matches. In the pool
 * [p/gpt-4o-mini, p/gpt-4o], 'GPT-4o' finds p/gpt-4o, because an equal id beats the prefix match
 * that stands earlier in the pool.
 */
function closestName(pool: string[], given: string): string | undefined {
  const query = given.trim().toLowerCase();
  // Cuts at the first slash, so 'p/org/model' has the id 'org/model'.
  const idOf = (name: string) => name.slice(name.indexOf('/') + 1);
  const stages = [
    (name: string) => name === query,
    (name: string) => idOf(name) === query,
    (name: string) => name.startsWith(query) || idOf(name).startsWith(query),
    (name: string) => name.includes(query),
  ];
  // A blank query must stop here, since it would count as a prefix of every name.
  return query ? stages.map((matches) => pool.find((name) => matches(name.toLowerCase()))).find(Boolean) : undefined;
}

/**
 * The result of resolveModel is ignored and not awaited: what counts is whether the call itself
 * throws.
 */
function isResolvable(model: string, { llm }: ActionContext): boolean {
  try {
    llm.resolveModel(model);
    return true;
  } catch {
    return false;
  }
}
