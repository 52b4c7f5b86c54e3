import { KESSAM_PRESET, normalizeApiBaseURL, PRESET_PROVIDERS } from '../../foundation/gateway-preset.ts';
import { resolveApiKey } from '../http.ts';
import { asRecord, asText } from '../../../common/json.ts';
import type { LLMConfig } from '../types.ts';
import { isAccountBillingBaseURL, isParluneApiBase } from './addresses.ts';

/** The key that holds the user's gateway account. It is for the back end alone. */
export interface GatewayCredential {
  apiKey: string;
  baseURL: string;
  /** The entry of `llm.providers` that it came from. */
  provider: string;
}

function isGateway(name: string, baseURL: string): boolean {
  if (name === KESSAM_PRESET.key) return isParluneApiBase(baseURL) || isAccountBillingBaseURL(baseURL);
  return !PRESET_PROVIDERS.some(({ key }) => key === name) && isAccountBillingBaseURL(baseURL);
}

function endpoints(providers: unknown): GatewayCredential[] {
  return Object.entries(asRecord(providers)).map(([provider, entry]) => ({
    apiKey: resolveApiKey(asText(asRecord(entry).apiKey)).trim(),
    baseURL: normalizeApiBaseURL(asText(asRecord(entry).baseURL)),
    provider,
  }));
}

/** Whether one of the providers is the gateway, so that there is an account to show. */
export function hasAccountBillingProvider(providers: unknown): boolean {
  return endpoints(providers).some(({ provider, baseURL }) => isGateway(provider, baseURL));
}

/** The preset's entry, whatever its address; else the gateway of the default model; else the first gateway. */
export function kessamAccountCredential({ llm }: LLMConfig): GatewayCredential | null {
  const usable = endpoints(llm.providers).filter(({ apiKey, baseURL }) => apiKey && baseURL);
  const gateways = usable.filter(({ provider, baseURL }) => isGateway(provider, baseURL));
  return (
    usable.find(({ provider }) => provider === KESSAM_PRESET.key) ??
    gateways.find(({ provider }) => llm.defaultModel?.startsWith(`${provider}/`)) ??
    gateways[0] ??
    null
  );
}
