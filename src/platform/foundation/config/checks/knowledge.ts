/*
 * Checks the `knowledge` section and lists its issues in a fixed order: plain settings, then
 * providers, then plugin and service hosting. Plain values go through the shared rule tables.
 * Providers need code of their own, because they sit in single slots or in lists, and because the
 * types they may have depend on whether plugins are enabled.
 */
import { asRecord, asText, isOneOf, isPlainObject, isStringList, type JsonObject } from '../../../../common/json.ts';
import { tEnglish, type Translate } from '../../i18n/i18n.ts';
import {
  fails,
  integerFrom,
  isBoolean,
  isHttpUrl,
  isString,
  type Rule,
  ruleIssues,
  type Test,
  valueAt,
} from './rules.ts';

/** The built-in types of each pluggable part of the knowledge layer. */
export const KNOWLEDGE_PROVIDER_TYPES = {
  store: ['sqlite'],
  retriever: ['bm25', 'vector', 'mcp', 'http'],
  embedder: ['openai', 'command', 'http'],
  extractor: ['text', 'image', 'audio', 'video', 'document', 'url', 'store', 'command', 'mcp'],
  connector: ['dir', 'mcp', 'command', 'http'],
} as const;

type ProviderKind = keyof typeof KNOWLEDGE_PROVIDER_TYPES;

/**
 * Passes the whole key as the label, so that the message says `plugins.enabled` and not just
 * `enabled`.
 */
const field = (key: string, test: Test): Rule => [key, test, 'knowledgeFieldInvalid', key];

/**
 * An empty `defaultKb` is valid, and so is 0 for the integer settings. An overlap of 0.49 passes
 * and 0.5 fails.
 */
const SETTING_RULES = [
  field('enabled', isBoolean),
  field('embeddingModel', isString),
  field('defaultKb', (value) => typeof value === 'string' && /^[\w-]{0,64}$/.test(value)),
  field('chunkChars', integerFrom(0)),
  field('snapshotMaxChars', integerFrom(0)),
  field('searchTopN', integerFrom(0)),
  field('snippetChars', integerFrom(0)),
  field('runtimeIdleMs', integerFrom(0)),
  field('chunkOverlap', (value) => typeof value === 'number' && value >= 0 && value < 0.5),
];

const HOSTING_RULES = [
  field('plugins', isPlainObject),
  field('plugins.enabled', isBoolean),
  field('plugins.allow', isStringList),
  field('service', isPlainObject),
  field('service.enabled', isBoolean),
];

/**
 * Applied to providers of every kind. A member that is absent passes, but an `argv` that is
 * present needs at least one item.
 */
const PROVIDER_MEMBERS: Record<string, Test> = {
  enabled: isBoolean,
  argv: (value) => isStringList(value) && value.length > 0,
  url: isHttpUrl,
};

export function validateKnowledgeConfig(config: unknown, t: Translate = tEnglish): string[] {
  const { knowledge = {} } = asRecord(config);
  if (!isPlainObject(knowledge)) return [t('config.errors.knowledgeInvalid')];
  return [
    ...ruleIssues(knowledge, SETTING_RULES, t),
    ...providerIssues(knowledge, t),
    ...ruleIssues(knowledge, HOSTING_RULES, t),
  ];
}

function providerIssues(knowledge: JsonObject, t: Translate): string[] {
  // Only a literal true lifts the type check, since a plugin may bring types that are not in the
  // built-in table.
  const pluginsMayAddTypes = valueAt(knowledge, 'plugins.enabled') === true;
  const invalid = (where: string) => t('config.errors.knowledgeProviderInvalid', { where });

  // The default looks `where` up as a dotted key. List items must be handed over instead, because
  // `valueAt` cannot follow an index such as `connectors[0]`.
  function one(kind: ProviderKind, where: string, provider = valueAt(knowledge, where)): string[] {
    if (provider === undefined) return [];
    if (!isPlainObject(provider)) return [invalid(where)];
    const issues: string[] = [];
    const type = asText(provider.type);
    const types = KNOWLEDGE_PROVIDER_TYPES[kind];
    if (!pluginsMayAddTypes && !isOneOf<string>(types, type)) {
      issues.push(t('config.errors.knowledgeProviderTypeInvalid', { where, type, types: types.join('|') }));
    }
    for (const [name, test] of Object.entries(PROVIDER_MEMBERS)) {
      if (fails(provider[name], test)) issues.push(invalid(`${where}.${name}`));
    }
    // Unlike the members above, `kb` is required, so a connector without one is an issue.
    if (kind === 'connector' && !(isString(provider.kb) && provider.kb)) issues.push(invalid(`${where}.kb`));
    return issues;
  }

  function list(kind: ProviderKind, where: string): string[] {
    const providers = valueAt(knowledge, where);
    if (providers === undefined) return [];
    if (!Array.isArray(providers)) return [invalid(where)];
    return providers.flatMap((provider, index) => one(kind, `${where}[${index}]`, provider));
  }

  // If `providers` is a string, say, the lookups below it find undefined and stay silent, so this
  // first check is the only one to report it.
  return [
    ...(fails(knowledge.providers, isPlainObject) ? [invalid('providers')] : []),
    ...one('store', 'providers.store'),
    ...one('embedder', 'providers.embedder'),
    ...list('retriever', 'providers.retrievers'),
    ...list('connector', 'connectors'),
    ...list('extractor', 'extractors'),
  ];
}
