// Which configured providers may publish. Whether a key is valid is for the market alone to say.
import type { Config } from '../../common/config.ts';
import { asRecord, asText, isRecord } from '../../common/json.ts';
import type { ProviderChoice, PublishProvider } from '../../common/market.ts';
import { isKessamApiBaseURL, normalizeApiBaseURL } from '../../platform/foundation/gateway-preset.ts';
import type { GatewayCredential } from '../../platform/llm/gateway/credential.ts';
import { resolveApiKey } from '../../platform/llm/http.ts';

const PARLUNE_KEY_RE = /^sk-kessam-[\w-]+$/;

/** The desktop host's verified login. It never comes from a client. */
export type AccountCredential = GatewayCredential | null;

export function providerKey({ llm }: Config, id: string): string {
  return resolveApiKey(asText(asRecord(llm.providers?.[id]).apiKey)).trim();
}

/** Whether the login's provider is still configured as it was when the login was verified. */
export function isAccountInForce(config: Config, account: AccountCredential): account is GatewayCredential {
  if (!account?.apiKey) return false;
  const { baseURL } = asRecord(config.llm.providers?.[account.provider]);
  return (
    providerKey(config, account.provider) === account.apiKey &&
    normalizeApiBaseURL(baseURL) === normalizeApiBaseURL(account.baseURL)
  );
}

function obstacle(baseURL: unknown, key: string): ProviderChoice['reason'] {
  if (!isKessamApiBaseURL(baseURL)) return 'not_kessam';
  if (!key) return 'no_key';
  return PARLUNE_KEY_RE.test(key) ? '' : 'bad_key';
}

export function listProviderChoices(config: Config, account: AccountCredential = null): ProviderChoice[] {
  const accountProvider = isAccountInForce(config, account) ? account.provider : undefined;
  return Object.entries(asRecord(config.llm.providers))
    .flatMap(([id, provider]) => {
      if (!isRecord(provider)) return [];
      const reason = id === accountProvider ? '' : obstacle(provider.baseURL, providerKey(config, id));
      return [{ id, label: id, eligible: reason === '', reason }];
    })
    .sort((a, b) => a.id.localeCompare(b.id));
}

export function listPublishProviders(config: Config, account: AccountCredential = null): PublishProvider[] {
  return listProviderChoices(config, account).flatMap(({ id, label, eligible }) => (eligible ? [{ id, label }] : []));
}

/** That of the default model if it may publish, else the first that may. */
export function defaultPublishProvider(config: Config, account: AccountCredential = null): string {
  const ids = listPublishProviders(config, account).map(({ id }) => id);
  return ids.find((id) => config.llm.defaultModel?.startsWith(`${id}/`)) ?? ids[0] ?? '';
}

export type KeyChoice = { key: string } | { lacking: 'noKey' | 'needPick' | 'unknownProvider' };

/** The key of the named provider, or of the only one that may publish. */
export function resolvePublishApiKey(config: Config, providerId = '', account: AccountCredential = null): KeyChoice {
  const ids = listPublishProviders(config, account).map(({ id }) => id);
  const [first] = ids;
  if (first === undefined) return { lacking: 'noKey' };
  if (providerId && !ids.includes(providerId)) return { lacking: 'unknownProvider' };
  if (!providerId && ids.length > 1) return { lacking: 'needPick' };
  return { key: providerKey(config, providerId || first) };
}
