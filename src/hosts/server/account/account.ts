import { normalizeAccount } from '../../../common/account.ts';
import type { AccountState } from '../../../common/protocol/payloads/state.ts';
import { errorMessage } from '../../../common/errors.ts';
import { setConfigValue } from '../../../platform/foundation/config/store.ts';
import { KESSAM_PRESET } from '../../../platform/foundation/gateway-preset.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { fetchKessamAccount } from '../../../platform/llm/gateway/account.ts';
import { kessamAccountCredential, type GatewayCredential } from '../../../platform/llm/gateway/credential.ts';
import type { Core } from '../core.ts';

const REFRESH_TIMEOUT_MS = 4000;
/** Lets the answer to the login or logout leave before the server is rebuilt. */
const ACCOUNT_RESTART_DELAY_MS = 100;

/** The server's copy of the user's gateway account. */
export interface Account {
  readonly state: AccountState;
  /** Callers who come during a refresh share it. A gateway that does not answer leaves the account as it was. */
  refreshKessamAccount(this: void, options?: { timeoutMs?: number }): Promise<void>;
  /** Forgets the key here; it is not revoked at the gateway. */
  clearKessamLogin(credential: GatewayCredential, reason: 'user' | 'unauthorized'): void;
  /** The desktop host runs one server for each account, so every change of login needs a new one. */
  scheduleDesktopAccountRestart(): void;
}

export function createAccount(core: Core, broadcastState: () => void): Account {
  const { settings, paths, logger, lifetime, desktopProfile, performRestart } = core;
  let state = normalizeAccount({});
  let refreshing: Promise<void> | undefined;
  let restartScheduled = false;

  const credentialInUse = () => (settings.signedOut ? null : kessamAccountCredential(settings.config));

  /** True when something that is shown has changed, and the clients were told. */
  function applyAccount(next: Partial<AccountState>): boolean {
    const shown = (account: AccountState) => JSON.stringify({ ...account, balanceUpdatedAt: '' });
    const before = shown(state);
    state = normalizeAccount(next);
    const changed = shown(state) !== before;
    if (changed) broadcastState();
    return changed;
  }

  async function refresh(timeoutMs: number): Promise<void> {
    const credential = credentialInUse();
    if (!credential) return void applyAccount({});
    const { baseURL, apiKey, provider } = credential;
    const fetched = await fetchKessamAccount({ baseURL, apiKey, timeoutMs });
    if (lifetime.closing) return;
    // The user logged in or out meanwhile, so this answer is about someone else.
    if (credentialInUse()?.apiKey !== apiKey) return refresh(timeoutMs);
    if (fetched.ok) return void applyAccount(fetched);

    logger.warn('web.account.refresh_failed', { status: fetched.status, baseURL });
    if (desktopProfile && fetched.status === 401 && provider === KESSAM_PRESET.key) {
      // The key was revoked: staying logged in would leave the user unable to work and unable to log in again.
      clearKessamLogin(credential, 'unauthorized');
      if (!applyAccount({})) broadcastState();
    }
  }

  function clearKessamLogin({ provider }: GatewayCredential, reason: string): void {
    if (desktopProfile) {
      desktopProfile.logout();
      scheduleDesktopAccountRestart();
    } else {
      setConfigValue(paths.config, `llm.providers.${provider}.apiKey`, undefined);
    }
    settings.reloadServerConfig();
    logger.info(EVENTS.config.logout, { provider, reason });
  }

  function scheduleDesktopAccountRestart(): void {
    if (restartScheduled) return;
    restartScheduled = true;
    lifetime.after(ACCOUNT_RESTART_DELAY_MS, async () => {
      try {
        await performRestart?.({ force: true, reason: 'desktop-account-change' });
      } catch (error) {
        logger.error(EVENTS.desktop.accountRestartFailed, { error: errorMessage(error) });
      }
    });
  }

  return {
    get state() {
      return state;
    },
    refreshKessamAccount: ({ timeoutMs = REFRESH_TIMEOUT_MS } = {}) =>
      (refreshing ??= refresh(timeoutMs).finally(() => (refreshing = undefined))),
    clearKessamLogin,
    scheduleDesktopAccountRestart,
  };
}
