// Judges a loaded configuration and lists its issues as texts for people. Nothing here throws or changes anything,
// and nothing trusts the types: finding values that belie them is the job.
import { API_TYPES } from '../../../common/config.ts';
import { asRecord, asText, isPlainObject } from '../../../common/json.ts';
import { tEnglish, type Translate } from '../i18n/i18n.ts';
import { validateMcpConfig, validatePluginsConfig } from './checks/extensions.ts';
import { validateKnowledgeConfig } from './checks/knowledge.ts';
import { fails, oneOf, ruleIssues, type Test, valueAt } from './checks/rules.ts';
import { securityStartupIssues } from './checks/security.ts';
import { AGENT_RULES, MARKET_RULES, serviceRules } from './checks/settings.ts';

/** Every issue, as the diagnosis and the settings screens show them. */
export function validateConfig(config: unknown, t: Translate = tEnglish): string[] {
  return [
    ...llmIssues(config, t),
    ...(valueAt(config, 'security.approval') == null ? [t('config.errors.approvalInvalid')] : []),
    ...securityStartupIssues(config, t),
    ...ruleIssues(config, AGENT_RULES, t),
    ...validateMcpConfig(config, t),
    ...validatePluginsConfig(config, t),
    ...ruleIssues(config, serviceRules(config), t),
    ...validateKnowledgeConfig(config, t),
    ...ruleIssues(config, MARKET_RULES, t),
  ];
}

/** What a chat cannot start with. Only the default model's provider counts, so a stale spare blocks nothing. */
export function startupIssues(config: unknown, t: Translate = tEnglish): string[] {
  return [...defaultModelIssues(config, t), ...securityStartupIssues(config, t)];
}

/** The web server may start without a model, to set one up, but never with an invalid security setting. */
export function webStartMode(config: unknown, t: Translate = tEnglish): 'blocked' | 'setup' | 'ready' {
  if (securityStartupIssues(config, t).length > 0) return 'blocked';
  return defaultModelIssues(config, t).length > 0 ? 'setup' : 'ready';
}

const isApiTable: Test = (table) => isPlainObject(table) && Object.values(table).every(oneOf(...API_TYPES));

function llmIssues(config: unknown, t: Translate): string[] {
  const llm = asRecord(valueAt(config, 'llm'));
  const providers = Object.entries(asRecord(llm.providers));
  return [
    ...(providers.length > 0 || !llm.defaultModel ? modelNameIssues(config, t) : []),
    ...(fails(llm.modelApis, isApiTable) ? [t('config.errors.modelApisInvalid')] : []),
    ...(providers.length > 0 ? [] : [t('config.errors.noProviders')]),
    ...providers.flatMap(([name, provider]) => [
      ...baseUrlIssues(name, provider, t),
      ...apiKeyIssues(name, provider, t),
    ]),
  ];
}

function defaultModelIssues(config: unknown, t: Translate): string[] {
  const issues = modelNameIssues(config, t);
  if (issues.length > 0) return issues;
  const [name = ''] = asText(valueAt(config, 'llm.defaultModel')).split('/');
  const provider = asRecord(valueAt(config, 'llm.providers'))[name];
  return [...apiKeyIssues(name, provider, t), ...baseUrlIssues(name, provider, t)];
}

/** Whether the default model is named so that its provider can be found. */
function modelNameIssues(config: unknown, t: Translate): string[] {
  const model = asText(valueAt(config, 'llm.defaultModel'));
  if (!model) return [t('config.errors.noDefaultModel')];
  if (!model.includes('/')) return [t('config.errors.defaultModelFormat', { model })];

  const name = model.slice(0, model.indexOf('/'));
  const providers = asRecord(valueAt(config, 'llm.providers'));
  return Object.hasOwn(providers, name) ? [] : [t('config.errors.defaultProviderMissing', { name })];
}

function apiKeyIssues(name: string, provider: unknown, t: Translate): string[] {
  return asRecord(provider).apiKey ? [] : [t('config.errors.providerMissingApiKey', { name })];
}

function baseUrlIssues(name: string, provider: unknown, t: Translate): string[] {
  const { type, baseURL } = asRecord(provider);
  return baseURL || type === 'anthropic' ? [] : [t('config.errors.providerMissingBaseURL', { name })];
}
