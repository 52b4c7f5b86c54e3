// Which model providers a desktop account sees: the shared gateway, and those it has added itself.

import type { LlmConfig } from '../../../common/config.ts';
import { asRecord, isRecord } from '../../../common/json.ts';
import { openConfigSecrets } from '../../foundation/config/secrets.ts';
import { migrateConfigSecrets } from '../../foundation/config/store.ts';
import { KESSAM_PRESET } from '../../foundation/gateway-preset.ts';
import { readJsonSafe } from '../../foundation/json-file.ts';
import type { LLMConfig } from '../types.ts';
import { kessamAccountCredential } from './credential.ts';

/** Where a change to a setting goes: nowhere, into the account's own file, or into `config.json`. */
export type LlmScope = 'locked' | 'account' | 'shared';

type Providers = LlmConfig['providers'];

/** The gateway's entry belongs to the login alone, and so nothing around it can be replaced whole. */
export function llmScope(key: string): LlmScope {
  // Split as the store splits it, or "llm..providers" would slip past.
  const [section, member, provider] = key
    .split('.')
    .map((piece) => piece.trim())
    .filter(Boolean);
  if (section !== 'llm' || (member ?? 'providers') !== 'providers') return 'shared';
  return !provider || provider === KESSAM_PRESET.key ? 'locked' : 'account';
}

export function readOwnProviders(file: string): Providers {
  migrateConfigSecrets(file);
  const stored = asRecord(readJsonSafe(file));
  openConfigSecrets(stored, file);
  const providers: Providers = {};
  for (const [name, entry] of Object.entries(asRecord(asRecord(stored.llm).providers))) {
    if (name !== KESSAM_PRESET.key && isRecord(entry)) providers[name] = entry;
  }
  return providers;
}

/**
 * The shared model section as one account sees it. Other providers left in it are dropped, so that nobody sees
 * someone else's keys. `resolved` is the configuration that tells which provider holds the gateway credential.
 */
export function accountModels(shared: LlmConfig, own: Providers, resolved: LLMConfig): LlmConfig {
  const gatewayNames = [KESSAM_PRESET.key, kessamAccountCredential(resolved)?.provider];
  const gateways = Object.fromEntries(Object.entries(shared.providers).filter(([name]) => gatewayNames.includes(name)));
  // The gateways come first, and win over an own provider of the same name.
  const providers = { ...gateways, ...own, ...gateways };
  const belongs = (model: string) => Object.keys(providers).some((name) => model.startsWith(`${name}/`));
  const { defaultModel, fallback } = shared;
  return {
    ...shared,
    providers,
    defaultModel: belongs(defaultModel) ? defaultModel : `${KESSAM_PRESET.key}/${KESSAM_PRESET.defaultModel}`,
    fallback: Array.isArray(fallback) ? fallback.filter(belongs) : fallback,
  };
}
