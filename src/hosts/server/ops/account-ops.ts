/*
 * Turns socket requests for first-run set-up and for the gateway account into calls on the
 * account, set-up and login services, and replies to the asker. Both ways of setting up pass the
 * terms check first and then share the same reading of the request's choices. Expected failures
 * travel as `ok: false` results with a translated text, so the shell gets an ordinary reply.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asText, asTrimmed } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { LogoutResult, SetupResult } from '../../../common/protocol/payloads/config.ts';
import { KESSAM_PRESET, readKessamEnv } from '../../../platform/foundation/gateway-preset.ts';
import { kessamAccountCredential } from '../../../platform/llm/gateway/credential.ts';
import type { Account } from '../account/account.ts';
import type { BrowserLogins } from '../account/browser-login.ts';
import type { ApplyLlmSetup } from '../account/quick-setup.ts';
import type { OpHandlers, OpRequest } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { GlobalState } from '../state.ts';

/** Someone is waiting for this refresh, and would rather wait than see old figures. */
const ASKED_REFRESH_TIMEOUT_MS = 8000;

type SetupRequest = OpRequest<'llm_setup' | 'llm_setup_browser_start'>;

interface AccountServices {
  account: Account;
  applyLlmSetup: ApplyLlmSetup;
  logins: BrowserLogins;
  state: GlobalState;
}

/** The first-run set-up, and the gateway account. */
export function accountOps(core: Core, { account, applyLlmSetup, logins, state }: AccountServices): OpHandlers {
  const { bus, settings, desktopProfile } = core;
  const { t } = settings;

  // Gives a refusal, or `undefined` when set-up may go on, which lets callers chain the real work
  // with `??`. Where there is a desktop profile, consent must be exactly `true`; a 1 or `'true'`
  // is refused.
  function termsRefusal({ acceptTerms }: SetupRequest) {
    return desktopProfile && acceptTerms !== true
      ? ({ ok: false, error: t('web.desktopTermsRequired') } as const)
      : undefined;
  }

  // Only a literal `false` waives the model test; a request that leaves `test` out gets it.
  function choicesOf({ baseURL, model, test }: SetupRequest) {
    return { baseURL: asText(baseURL), model: asText(model), test: test !== false };
  }

  async function setUpWithKey(msg: OpRequest<'llm_setup'>): Promise<SetupResult> {
    const apiKey = asTrimmed(msg.apiKey);
    if (!apiKey) return { ok: false, error: t('web.setupKeyRequired') };
    return applyLlmSetup({ apiKey, provider: asText(msg.provider), ...choicesOf(msg) });
  }

  function logOut(): LogoutResult {
    const credential = kessamAccountCredential(settings.config);
    if (!credential) return { ok: false, reason: 'not_logged_in', error: t('web.logoutNotLoggedIn') };
    // A key set in the environment locks the preset provider's login, so the user is told that
    // instead of seeing a logout that changes nothing there.
    if (credential.provider === KESSAM_PRESET.key && readKessamEnv().apiKey) {
      return { ok: false, reason: 'env', error: t('web.logoutEnvLocked') };
    }
    try {
      account.clearKessamLogin(credential, 'user');
      return { ok: true, provider: credential.provider };
    } catch (error) {
      return { ok: false, reason: 'save', error: errorMessage(error) };
    }
  }

  return {
    async [WS_OPS.accountRefresh](conn, msg) {
      await account.refreshKessamAccount({ timeoutMs: ASKED_REFRESH_TIMEOUT_MS });
      // Read after the wait, so the reply has the refreshed account, or the earlier one if the
      // refresh failed.
      bus.reply(conn, msg, { e: 'account_refreshed', account: account.state });
    },

    async [WS_OPS.accountLogout](conn, msg) {
      const result = logOut();
      // The asker is answered first; the broadcast and the slower refresh follow only when the
      // login was really cleared.
      bus.reply(conn, msg, { e: 'account_logged_out', ...result });
      if (!result.ok) return;
      state.broadcastState();
      await account.refreshKessamAccount();
    },

    async [WS_OPS.llmSetup](conn, msg) {
      // `??` keeps the key from being looked at until the terms are accepted.
      bus.reply(conn, msg, { e: 'llm_setup', ...(termsRefusal(msg) ?? (await setUpWithKey(msg))) });
    },

    async [WS_OPS.llmSetupBrowserStart](conn, msg) {
      const started = termsRefusal(msg) ?? (await logins.start(conn, choicesOf(msg)));
      bus.reply(conn, msg, { e: 'llm_setup_browser_start', ...started });
    },

    [WS_OPS.llmSetupBrowserCancel](conn, msg) {
      logins.cancel(conn, asText(msg.nonce));
      // Answers under the start's event name, so whoever reads a start reply must check
      // `cancelled` before using its `url`. The reply is the same whether or not the nonce matched
      // a login.
      bus.reply(conn, msg, { e: 'llm_setup_browser_start', ok: true, cancelled: true });
    },
  };
}
