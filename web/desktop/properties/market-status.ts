/*
 * Asks the server whether apps can be published and how one app stands in the market. A result of
 * fetchPublishing other than null is what fetchMarketLabel takes as its second argument.
 */
import type { MessageKey } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';

const PUBLISH_PROVIDER_KEY = 'ostrel.mivo.publishProvider';
const CONFIG_TIMEOUT_MS = 10_000;

const STATE_LABELS = new Map<string, MessageKey>([
  ['pending', 'mkPending'],
  ['listed', 'mkListed'],
  ['upgradable', 'mkUpgradable'],
  ['rejected', 'mkRejected'],
]);

/** With which provider apps are published; null while the market cannot take any. */
export async function fetchPublishing(): Promise<{ publishProvider?: string } | null> {
  const { configured, hasKey, enabled, publishProviders } = await request(
    'market_config',
    {},
    { timeoutMs: CONFIG_TIMEOUT_MS },
  );
  // Only an explicit `false` switches publishing off; a missing `enabled` does not.
  if (!configured || !hasKey || enabled === false) return null;
  const [provider, ...others] = publishProviders;
  // A sole provider is taken without asking; with several, or none, the choice stored in the
  // browser decides. If that is missing too, the result is an empty object, not null.
  const id = provider && others.length === 0 ? provider.id : localStorage.getItem(PUBLISH_PROVIDER_KEY);
  return id ? { publishProvider: id } : {};
}

/** Rejects when the market does not say. */
export async function fetchMarketLabel(id: string, publishing: { publishProvider?: string }): Promise<MessageKey> {
  const { error, state } = await request('market_status', { id, ...publishing });
  if (error) throw new Error(error);
  // A missing or unlisted state reads as `mkNot`; errors have already been thrown above.
  return STATE_LABELS.get(state ?? '') ?? 'mkNot';
}
