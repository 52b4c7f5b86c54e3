// Which recogniser the configuration asks for. Its key stays on the server; the shell only learns that there is one.

import type { Config, ProviderConfig } from '../../../common/config.ts';
import { asText, asTrimmed } from '../../../common/json.ts';
import type { ServerState } from '../../../common/protocol/payloads/state.ts';
import { KESSAM_PRESET, normalizeApiBaseURL } from '../../../platform/foundation/gateway-preset.ts';
import { LLM_APP_HEADERS, resolveApiKey } from '../../../platform/llm/http.ts';

const ASR_KESSAM_MODEL = 'volcengine/volc.seedasr.sauc.duration';
const ASR_BROWSER_MODEL = 'browser';

export interface AsrTarget {
  url: string;
  headers: Record<string, string>;
  /** Empty leaves the choice to the recogniser, as it does for `language`. */
  model: string;
  language: string;
  enableSpeakerInfo: boolean;
}

/**
 * Only an explicit `false` switches this off; a configuration that leaves `kessam` out counts as
 * using it.
 */
const asrUsesKessam = ({ asr }: Config) => asr.kessam !== false;

/**
 * The model name `browser` has an effect only while `kessam` is false. Otherwise the fixed model
 * is asked for, whatever `asr.model` says.
 */
const asrUsesBrowser = (config: Config) => !asrUsesKessam(config) && asTrimmed(config.asr.model) === ASR_BROWSER_MODEL;

/**
 * `URL.parse` gives null where the constructor would throw, so text that is no URL yields ''. A
 * port that is not the default one is part of the host.
 */
export const hostOf = (url: string) => URL.parse(url)?.host ?? '';

/** Null when the browser recognises by itself, or when no provider will do. */
export function resolveAsrTarget(config: Config): AsrTarget | null {
  if (asrUsesBrowser(config)) return null;
  for (const provider of candidates(config)) {
    const base = normalizeApiBaseURL(provider?.baseURL);
    const key = resolveApiKey(provider?.apiKey);
    if ((provider?.type ?? 'openai') !== 'openai' || !base || !key) continue;
    return {
      url: `${base.replace(/^http(s?)/i, (_, secure) => (secure ? 'wss' : 'ws'))}/audio/transcriptions`,
      headers: { ...LLM_APP_HEADERS, Authorization: `Bearer ${key}` },
      model: asrUsesKessam(config) ? ASR_KESSAM_MODEL : asTrimmed(config.asr.model),
      language: asTrimmed(config.asr.language),
      enableSpeakerInfo: config.asr.enableSpeakerInfo !== false,
    };
  }
  return null;
}

/**
 * Providers in order of preference. The caller takes the first usable one, so a repeated name does
 * no harm.
 */
function candidates(config: Config): (ProviderConfig | undefined)[] {
  const providers = new Map(Object.entries(config.llm.providers ?? {}));
  const gatewayMode = asrUsesKessam(config);
  const chosen = asTrimmed(config.asr.provider);
  // A provider chosen by name stands alone: if it will not do, the caller finds no target and
  // tries no other.
  if (!gatewayMode && chosen) return [providers.get(chosen)];

  const isGateway = (name: string) =>
    name === KESSAM_PRESET.key || hostOf(asText(providers.get(name)?.baseURL)) === hostOf(KESSAM_PRESET.baseURL);
  const names = [...providers.keys()];
  // `acme/some-model` gives `acme`; a model without a slash gives ''.
  const [, ofDefaultModel = ''] = /^([^/]+)\//.exec(asText(config.llm.defaultModel)) ?? [];
  // With providers `a` and `gw`, where `gw` is the gateway and the default model is `a/x`, gateway
  // mode gives gw, a, a, gw. Without it the order is a, a, gw.
  return [...(gatewayMode ? names.filter(isGateway) : []), ofDefaultModel, ...names].map((name) => providers.get(name));
}

/** What the shell is told about voice input. */
export function asrState(config: Config): ServerState['asr'] {
  const { hotkey, language } = config.asr;
  if (asrUsesBrowser(config)) return { hotkey, language, engine: 'browser', ready: true };
  return { hotkey, language, engine: 'server', ready: resolveAsrTarget(config) !== null };
}
