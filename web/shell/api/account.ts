/*
 * Builds the account part of `os` for one window. The console and credits links are worked out
 * from the stored setup at each call, and `refresh` applies the server's answer to the store
 * before it returns the stored account. An opened top-up page is managed as a resource of the
 * window, and `topupWatch` remembers the latest one.
 */
import type { AccountState } from '../../../src/common/protocol/payloads/state.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { request } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { manage, type WinDisposable } from '../../core/windows/resources.ts';
import { applyAccountSnapshot, requestAccountLogout } from '../../desktop/account/account.ts';
import {
  accountConsoleURLFromSetup,
  accountCreditsURLFromSetup,
  openKessamConsole,
  openKessamTopup,
} from '../../desktop/account/console.ts';
import { callback } from './declarations.ts';

const REFRESH_TIMEOUT_MS = 10_000;

/** `os.account`: the user's account with the gateway. */
export function accountApi(win: WindowRecord) {
  let topupWatch: WinDisposable | undefined;
  return {
    consoleURL: () => accountConsoleURLFromSetup(store.setup),
    creditsURL: () => accountCreditsURLFromSetup(store.setup),
    logout: requestAccountLogout,
    openConsole: openKessamConsole,

    async refresh(): Promise<AccountState> {
      const { account } = await request('account_refresh', {}, { timeoutMs: REFRESH_TIMEOUT_MS });
      applyAccountSnapshot(account);
      return store.account;
    },

    /** `onDone` hears of every top-up until the returned function is called. Null when the page cannot be opened. */
    openTopup({ onDone }: { onDone?: () => unknown } = {}): (() => void) | null {
      // The earlier watch ends before the new page is tried, so a call that returns null has still
      // ended it.
      topupWatch?.dispose();
      const page = openKessamTopup({ onDone: callback(onDone) ?? undefined });
      if (!page.ok) return null;
      topupWatch = manage(win, {}, page.dispose);
      return topupWatch.dispose;
    },
  };
}
