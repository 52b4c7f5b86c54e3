import { wizardUrlFromApiBase } from '../../common/gateway-links.ts';
import { asText } from '../../common/json.ts';
import { SERVICE_ADDRESSES } from './service-addresses.ts';

export interface ProviderPreset {
  /** The provider's name in `llm.providers`, and so the prefix of its model ids. */
  readonly key: string;
  readonly type: 'openai' | 'anthropic';
  readonly baseURL: string;
  /** The model that set-up proposes; empty when it fetches the provider's list instead. */
  readonly defaultModel: string;
  readonly fetchModels: boolean;
}

export const KESSAM_PRESET: ProviderPreset = {
  key: 'kessam',
  type: 'openai',
  baseURL: SERVICE_ADDRESSES.gatewayApi,
  defaultModel: 'deepseek/deepseek-flash',
  fetchModels: false,
};

/** The providers that set-up offers; the first is the default. */
export const PRESET_PROVIDERS: readonly ProviderPreset[] = [
  KESSAM_PRESET,
  {
    key: 'deepseek',
    type: 'openai',
    baseURL: SERVICE_ADDRESSES.deepseekApi,
    defaultModel: 'deepseek-v4-pro',
    fetchModels: false,
  },
  { key: 'openai', type: 'openai', baseURL: SERVICE_ADDRESSES.openaiApi, defaultModel: '', fetchModels: true },
  { key: 'anthropic', type: 'anthropic', baseURL: SERVICE_ADDRESSES.anthropicApi, defaultModel: '', fetchModels: true },
];

const KESSAM_API_KEY_ENV = 'KESSAM_API_KEY';
const KESSAM_API_BASE_URL_ENV = 'KESSAM_API_BASE_URL';

/** The address, trimmed and without trailing slashes. */
export function normalizeApiBaseURL(url: unknown): string {
  const text = asText(url).trim();
  let end = text.length;
  while (text[end - 1] === '/') end--;
  return text.slice(0, end);
}

/** The gateway's key and base as the environment overrides them; each is empty when unset. */
export function readKessamEnv(env: NodeJS.ProcessEnv = process.env): { apiKey: string; baseURL: string } {
  return { apiKey: env[KESSAM_API_KEY_ENV]?.trim() ?? '', baseURL: normalizeApiBaseURL(env[KESSAM_API_BASE_URL_ENV]) };
}

/** The bases that count as the gateway: the preset's, then the environment's. */
export function kessamApiBases(env?: NodeJS.ProcessEnv): string[] {
  return [...new Set([KESSAM_PRESET.baseURL, readKessamEnv(env).baseURL])].filter(Boolean);
}

export function isKessamApiBaseURL(baseURL: unknown, env?: NodeJS.ProcessEnv): boolean {
  return kessamApiBases(env).includes(normalizeApiBaseURL(baseURL));
}

/** The gateway base under which a request URL lies, or the empty text. */
export function matchedKessamRequestBase(url: unknown, env?: NodeJS.ProcessEnv): string {
  const request = `${normalizeApiBaseURL(url)}/`;
  return kessamApiBases(env).find((base) => request.startsWith(`${base}/`)) ?? '';
}

export function isKessamRequestUrl(url: unknown, env?: NodeJS.ProcessEnv): boolean {
  return matchedKessamRequestBase(url, env) !== '';
}

/** The page of the gateway's console where one signs up, buys credits and creates a key. */
export function wizardURLForApiBase(baseURL: unknown, { from = '' } = {}): string {
  const page = wizardUrlFromApiBase(asText(baseURL));
  const query = from.trim() && `?from=${encodeURIComponent(from.trim())}`;
  return page && page + query;
}
