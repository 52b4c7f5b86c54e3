import { asList, asRecord, asText } from '../../../src/common/json.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import type { MessageKey } from '../../core/i18n/translate.ts';
import { askServer } from '../requests.ts';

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
  const { configured, hasKey, enabled, publishProviders } = await askServer(
    { op: WS_OPS.marketConfig },
    CONFIG_TIMEOUT_MS,
  );
  if (!configured || !hasKey || enabled === false) return null;
  const providers = asList(publishProviders);
  const id = providers.length === 1 ? asText(asRecord(providers[0]).id) : localStorage.getItem(PUBLISH_PROVIDER_KEY);
  return id ? { publishProvider: id } : {};
}

/** Rejects when the market does not say. */
export async function fetchMarketLabel(id: string, publishing: { publishProvider?: string }): Promise<MessageKey> {
  const { error, state } = await askServer({ op: WS_OPS.marketStatus, id, ...publishing });
  if (error) throw new Error(asText(error));
  return STATE_LABELS.get(asText(state)) ?? 'mkNot';
}
