import type { Config, KessamEnvStatus, ProviderConfig } from '../../../common/config.ts';
import { asRecord, asText, isPlainObject } from '../../../common/json.ts';
import { KESSAM_PRESET, readKessamEnv } from '../gateway-preset.ts';

const REFERENCE = 'env:';

/** A copy in which each "env:NAME" text is the value of that variable, or empty when it is unset. */
export function resolveEnv<T>(value: T): T {
  // Texts become other texts and nothing else changes, so the type holds.
  return resolveValue(value) as T;
}

function resolveValue(value: unknown): unknown {
  if (typeof value === 'string') {
    return value.startsWith(REFERENCE) ? asText(process.env[value.slice(REFERENCE.length)]) : value;
  }
  if (Array.isArray(value)) return value.map(resolveValue);
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, resolveValue(member)]));
}

export function getKessamEnvStatus(env?: NodeJS.ProcessEnv): KessamEnvStatus {
  const { apiKey, baseURL } = readKessamEnv(env);
  return { active: !!(apiKey || baseURL), apiKey: !!apiKey, baseURL: !!baseURL, baseURLValue: baseURL };
}

/** The configuration with the gateway's key and base taken from the environment. The given one is not changed. */
export function withGatewayOverrides(config: Config): Config {
  const { apiKey, baseURL } = readKessamEnv();
  const stored = asRecord(config.llm.providers)[KESSAM_PRESET.key];
  // A base alone does not make a provider: there would be no key to call it with.
  if (!apiKey && !(baseURL && stored)) return config;

  const gateway: ProviderConfig = { ...asRecord(stored) };
  gateway.type ||= KESSAM_PRESET.type;
  if (apiKey) gateway.apiKey = apiKey;
  gateway.baseURL = baseURL || gateway.baseURL || KESSAM_PRESET.baseURL;

  const llm = { ...config.llm, providers: { ...config.llm.providers, [KESSAM_PRESET.key]: gateway } };
  if (apiKey && !asText(llm.defaultModel).trim())
    llm.defaultModel = `${KESSAM_PRESET.key}/${KESSAM_PRESET.defaultModel}`;
  return { ...config, llm };
}
