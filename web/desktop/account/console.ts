// The gateway's own pages, where the account is managed and topped up.

import { consoleUrlFromApiBase, creditsUrlFromApiBase, KESSAM_API_BASE } from '../../../src/common/gateway-links.ts';
import { asRecord } from '../../../src/common/json.ts';
import type { SetupState } from '../../../src/common/protocol/payloads/state.ts';
import { store } from '../../core/store.ts';

/** What the credits page posts to its opener once a top-up is through. */
export const KESSAM_TOPUP_MSG = Object.freeze({ source: 'kessam-console', type: 'kessam:topup-completed' });

export function accountKessamApiBase(setup: SetupState | null): string {
  const preset = setup?.presets.find(({ key }) => key === 'kessam');
  return setup?.kessamJumpBaseURL.trim() || preset?.baseURL.trim() || KESSAM_API_BASE;
}

export function accountConsoleURLFromSetup(setup: SetupState | null): string {
  return consoleUrlFromApiBase(accountKessamApiBase(setup));
}

export function accountCreditsURLFromSetup(setup: SetupState | null): string {
  return creditsUrlFromApiBase(accountKessamApiBase(setup));
}

export function isKessamTopupMessage(data: unknown): boolean {
  const { source, type } = asRecord(data);
  return source === KESSAM_TOPUP_MSG.source && type === KESSAM_TOPUP_MSG.type;
}

export function openKessamConsole(): boolean {
  const address = accountConsoleURLFromSetup(store.setup);
  if (!webOrigin(address)) return false;
  open(withQuery(address, 'from=ostrel'), '_blank', 'noopener');
  return true;
}

/** Opens the checkout, and calls `onDone` for every top-up that it reports until `dispose` is called. */
export function openKessamTopup({ onDone }: { onDone?: () => unknown } = {}): { ok: boolean; dispose: () => void } {
  const address = accountCreditsURLFromSetup(store.setup);
  const origin = webOrigin(address);
  if (!origin) return { ok: false, dispose() {} };

  // The page keeps its opener, because that is where it reports to.
  open(withQuery(address, 'from=ostrel&topup=1'), '_blank');
  const onMessage = (event: MessageEvent) => {
    if (event.origin !== origin || !isKessamTopupMessage(event.data)) return;
    try {
      onDone?.();
    } catch (error) {
      console.warn('[account.openTopup]', error);
    }
  };
  addEventListener('message', onMessage);
  return { ok: true, dispose: () => removeEventListener('message', onMessage) };
}

function webOrigin(address: string): string {
  const url = URL.parse(address);
  return url && /^https?:$/.test(url.protocol) ? url.origin : '';
}

function withQuery(address: string, query: string): string {
  return `${address}${address.includes('?') ? '&' : '?'}${query}`;
}
