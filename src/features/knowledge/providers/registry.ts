/*
 * Keeps a table of provider factories by kind and type, and turns specs from the settings into
 * instances checked against their contract. The table is filled with the built-in factories on
 * creation; `register` then adds to it or overwrites. Building goes through `create`, which
 * throws, while `tryCreate` turns that failure into a logged warning and null, so that one bad
 * extractor, connector or retriever does not stop the others. Instances are not kept here, and a
 * type must be registered before a spec that names it is resolved.
 */
import type { Config } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText, isOneOf, type JsonObject } from '../../../common/json.ts';
import type { KbMeta } from '../../../common/knowledge/base.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import {
  type Connector,
  type Embedder,
  type Extractor,
  PROVIDER_KINDS,
  type ProviderKind,
  type Retriever,
  type Store,
  validateProvider,
} from '../contracts.ts';
import type { ProviderContext } from '../kernel-api.ts';
import { BUILTIN_PROVIDERS, type ProviderFactory } from './builtin.ts';

export interface Instances {
  store: Store;
  retriever: Retriever;
  embedder: Embedder;
  extractor: Extractor;
  connector: Connector;
}

interface RegistrySetup {
  config: Config;
  logger?: Logger;
  t?: Translate;
}

/** The specs that apply to a base. Without a list of retrievers, the embedder decides which there are. */
export function providerSpecs(
  { providers: own }: KbMeta,
  { providers: global, embeddingModel: model }: Config['knowledge'],
) {
  // The first array wins whole; the two lists are not merged. An empty one counts too, so a base
  // with `[]` gets no retrievers, not the default ones.
  const retrievers = [own.retrievers, global.retrievers].find(Array.isArray);
  return {
    store: asRecord(own.store ?? global.store ?? { type: 'sqlite' }),
    embedder: asRecord(own.embedder ?? global.embedder ?? (model && { type: 'openai', model })),
    retrievers:
      retrievers && asList(retrievers).map((spec) => asRecord(typeof spec === 'string' ? { type: spec } : spec)),
  };
}

export type ProviderRegistry = ReturnType<typeof createProviderRegistry>;

/** Builds providers by kind and type. Plug-ins add types, or replace the built-in ones. */
export function createProviderRegistry({ config, logger, t = (key, ..._vars) => key }: RegistrySetup) {
  const factories = new Map<string, Map<string, ProviderFactory>>(PROVIDER_KINDS.map((kind) => [kind, new Map()]));
  const has = (kind: string, type: string) => factories.get(kind)?.has(type) ?? false;

  function register(kind: string, type: string, factory: ProviderFactory, { source = 'builtin' } = {}): void {
    // `kind` is a plain string here, and without this check the optional call below would drop a
    // factory of an unknown kind without a word.
    if (!isOneOf(PROVIDER_KINDS, kind)) throw new Error(t('knowledge.providerBadKind', { kind }));
    factories.get(kind)?.set(asText(type), factory);
    logger?.info(EVENTS.knowledge.providerLoad, { kind, type, source });
  }

  function create<Kind extends ProviderKind>(kind: Kind, spec: JsonObject, ctx: ProviderContext): Instances[Kind] {
    const type = asText(spec.type);
    const factory = factories.get(kind)?.get(type);
    if (!factory) throw new Error(t('knowledge.providerUnknownType', { kind, type }));
    const made = factory(spec, ctx);
    const { ok, missing } = validateProvider(kind, made);
    if (!ok) throw new Error(t('knowledge.providerContractMissing', { kind, type, missing: missing.join(', ') }));
    const instance = made as Instances[Kind];
    // A name that the provider gave itself stays. It matters for retrievers, which `bySimilarity`
    // looks up by `type`.
    instance.kind ||= kind;
    instance.type ||= type;
    return instance;
  }

  /** For the providers that a base can do without. */
  function tryCreate<Kind extends ProviderKind>(kind: Kind, spec: JsonObject, ctx: ProviderContext) {
    try {
      return create(kind, spec, ctx);
    } catch (error) {
      logger?.warn(EVENTS.knowledge.providerError, { kind, type: spec.type, kb: ctx.kbId, error: errorMessage(error) });
      return null;
    }
  }

  /** New instances, which the caller closes. Throws when the store cannot be built. */
  function resolveForKb(meta: KbMeta, ctx: ProviderContext) {
    const specs = providerSpecs(meta, config.knowledge);
    const errors: string[] = [];
    function optional<Kind extends ProviderKind>(kind: Kind, spec: JsonObject, context: ProviderContext) {
      const instance = tryCreate(kind, spec, context);
      if (!instance) errors.push(`${kind}:${asText(spec.type)}`);
      return instance;
    }

    // Built first because a failure here throws: at that point there is no embedder or retriever
    // yet that would be left open.
    const store = create('store', specs.store, ctx);
    const embedder = specs.embedder.type ? optional('embedder', specs.embedder, ctx) : null;
    // Depends on the embedder that was built, not on its spec: when building it failed, the
    // default is `bm25` alone. A list from the settings is taken as it stands, even if it names
    // `vector` and the embedder is null.
    const wanted = specs.retrievers ?? [{ type: 'bm25' }, ...(embedder ? [{ type: 'vector' }] : [])];
    // Each retriever gets the embedder in its context, so this comes after it. A failed one yields
    // null, which `?? []` removes, and leaves an entry such as `retriever:vector` in `errors`.
    const retrievers = wanted.flatMap((spec) => optional('retriever', spec, { ...ctx, embedder }) ?? []);
    return { store, retrievers, embedder, errors };
  }

  // Runs before the registry is handed out, so a factory registered later under the same type
  // replaces the built-in one.
  for (const kind of PROVIDER_KINDS) {
    for (const [type, factory] of Object.entries(BUILTIN_PROVIDERS[kind])) register(kind, type, factory);
  }

  return {
    register,
    has,
    types: (kind: string) => [...(factories.get(kind)?.keys() ?? [])],
    create,
    tryCreate,
    resolveForKb,

    /** The user's own extractors, which go before the built-in ones. */
    resolveExtractors: (ctx: ProviderContext) =>
      config.knowledge.extractors
        .filter(({ enabled }) => enabled === true)
        .flatMap((spec) => tryCreate('extractor', spec, ctx) ?? []),

    /** A connector that runs a program or calls a service must be switched on explicitly. */
    resolveConnectors: (kbId: string, ctx: ProviderContext) =>
      config.knowledge.connectors
        .filter(({ kb, type, enabled }) => asText(kb) === kbId && (type === 'dir' || enabled === true))
        .flatMap((spec) => {
          const impl = tryCreate('connector', spec, ctx);
          return impl ? [{ spec, impl }] : [];
        }),
  };
}
