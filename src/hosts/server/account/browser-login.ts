/*
 * Logs the user in through the gateway's web page and turns the code that comes back into a saved
 * key. Starting a login stores a verifier under a random nonce and opens the gateway's page, whose
 * callback address carries that nonce. The callback takes the stored login out, exchanges code and
 * verifier for a key and hands it to the setup function. The browser tab gets a page about the
 * outcome, while the connection that began the login is told over the bus.
 */
import { randomBytes } from 'node:crypto';
import { hostname } from 'node:os';
import type { BrowserLoginStart, SetupResult } from '../../../common/protocol/payloads/config.ts';
import { KESSAM_PRESET, normalizeApiBaseURL } from '../../../platform/foundation/gateway-preset.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { openExternalUrl } from '../../../platform/foundation/system-open.ts';
import { isParluneApiBase } from '../../../platform/llm/gateway/addresses.ts';
import {
  browserAuthURL,
  createPkcePair,
  exchangeAuthCodeForApiKey,
  type CodeExchangeResult,
} from '../../../platform/llm/gateway/browser-login.ts';
import type { Connection } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import { BROWSER_CALLBACK_PREFIX, isLoopbackAddress, isRead } from '../http/access.ts';
import { methodNotAllowed, type Exchange } from '../http/answers.ts';
import { sendCallbackPage } from './landing-page.ts';
import type { ApplyLlmSetup, SetupRequest } from './quick-setup.ts';

const BROWSER_LOGIN_TTL_MS = 10 * 60_000;
/**
 * The fixed part of the label takes 11 characters, so a host name longer than 244 is cut, and the
 * closing bracket goes with it.
 */
const MAX_KEY_LABEL = 255;

type LoginRequest = Pick<SetupRequest, 'baseURL' | 'model' | 'test'>;

/**
 * Lives in memory alone, under its nonce, until it is used, cancelled or swept after its expiry.
 */
interface PendingLogin extends LoginRequest {
  /** Never written, sent to the browser or logged: without it, an intercepted code is worth nothing. */
  verifier: string;
  baseURL: string;
  /**
   * Both the receiver of the result and the proof of who may cancel.
   */
  conn: Connection;
  expiresAt: number;
}

/** Logging in on the gateway's own page, which sends the browser back here with a code that buys a key. */
export interface BrowserLogins {
  /** The outcome follows later, as `llm_setup_browser_result`. */
  start(conn: Connection, request: LoginRequest): Promise<BrowserLoginStart>;
  /** Only the connection that started a login can cancel it. */
  cancel(conn: Connection, nonce: string): void;
  handleKessamCallback(exchange: Exchange, nonce: string): Promise<void>;
}

export function createBrowserLogins(
  { settings, endpoint, bus, logger }: Core,
  applyLlmSetup: ApplyLlmSetup,
): BrowserLogins {
  const { t } = settings;
  const pendingBrowserLogins = new Map<string, PendingLogin>();

  // No timer runs for this: it is called at each start and each callback, before the map is used.
  // An entry whose time is exactly now counts as expired. Deleting from a Map while iterating over
  // it is allowed.
  function sweepBrowserLogins(): void {
    for (const [nonce, { expiresAt }] of pendingBrowserLogins)
      if (expiresAt <= Date.now()) pendingBrowserLogins.delete(nonce);
  }

  async function start(conn: Connection, request: LoginRequest): Promise<BrowserLoginStart> {
    const unsupported = { ok: false, reason: 'unsupported', error: t('web.setupBrowserUnsupported') } as const;
    const baseURL = normalizeApiBaseURL(request.baseURL || KESSAM_PRESET.baseURL);
    if (!isParluneApiBase(baseURL)) return unsupported;
    // The callback address below is a loopback one, so a browser on another machine would end up
    // at itself instead of here.
    if (!isLoopbackAddress(conn.remoteAddress))
      return { ok: false, reason: 'remote', error: t('web.setupBrowserRemote') };
    sweepBrowserLogins();

    const nonce = randomBytes(16).toString('hex');
    const { verifier, challenge } = createPkcePair();
    const { bindHost, port } = endpoint;
    const callbackURL = `http://${bindHost === '::1' ? '[::1]' : '127.0.0.1'}:${port}${BROWSER_CALLBACK_PREFIX}${nonce}`;
    const keyLabel = `VovazoRE (${hostname()})`.slice(0, MAX_KEY_LABEL);
    const url = browserAuthURL({ baseURL, callbackURL, challenge, keyLabel });
    if (!url) return unsupported;

    // Stored before the browser opens, since the callback may arrive while that is still awaited.
    // `baseURL` comes after the spread so that the normalised address, which passed the check,
    // replaces the requested one.
    pendingBrowserLogins.set(nonce, {
      ...request,
      verifier,
      baseURL,
      conn,
      expiresAt: Date.now() + BROWSER_LOGIN_TTL_MS,
    });
    const opened = await openExternalUrl(url);
    logger.info(EVENTS.config.setupBrowserStart, { opened, port });
    // The address goes along with `opened`, so the client has it even when no browser came up.
    // `expiresIn` is in seconds, here 600.
    return { ok: true, nonce, url, opened, expiresIn: Math.floor(BROWSER_LOGIN_TTL_MS / 1000) };
  }

  async function handleKessamCallback({ req, res, url }: Exchange, nonce: string): Promise<void> {
    if (!isRead(req)) throw methodNotAllowed();

    // Answers the browser tab and writes the log, but doesn't tell the client. Once the login is
    // known, the paths that fail must also call `push`.
    function fail(status: number, hint: string, detail: { step: string; reason: string; status?: number }): void {
      logger.warn(EVENTS.config.setupBrowserFailed, detail);
      sendCallbackPage(res, settings.i18n, status, { ok: false, title: t('web.setupBrowserPageFail'), hint });
    }

    // Comes before the lookup, so a request from elsewhere can't use up a pending login.
    if (!isLoopbackAddress(req.socket.remoteAddress)) {
      return fail(403, t('web.setupBrowserPageForbidden'), { step: 'callback', reason: 'remote' });
    }
    sweepBrowserLogins();
    const login = pendingBrowserLogins.get(nonce);
    if (!login) return fail(410, t('web.setupBrowserExpired'), { step: 'callback', reason: 'nonce_unknown' });
    // Removed before the first await, so a reload or a second request with the same nonce gets 410
    // and can't exchange the code again. A failure further down also costs the login, and the user
    // has to start anew.
    pendingBrowserLogins.delete(nonce);

    const { conn, verifier, baseURL, model, test } = login;
    const push = (result: SetupResult) => bus.send(conn, { e: 'llm_setup_browser_result', nonce, ...result });
    const code = url.searchParams.get('code')?.trim();
    if (!code) {
      const error = t('web.setupBrowserPageMissingCode');
      push({ ok: false, reason: 'missing_code', error });
      return fail(400, error, { step: 'callback', reason: 'missing_code' });
    }

    const exchanged = await exchangeAuthCodeForApiKey({ baseURL, code, verifier, logger });
    if (!exchanged.ok) {
      const { reason, status } = exchanged;
      const error = browserErrorMessage(t, exchanged);
      push({ ok: false, reason, error });
      return fail(502, `${error} ${t('web.setupBrowserPageFailHint')}`, { step: 'exchange', reason, status });
    }

    const { apiKey, userId: exchangeUserId } = exchanged;
    // Awaited before the page is sent, so the tab reports success only once the key has been
    // applied.
    const result = await applyLlmSetup({ apiKey, baseURL, model, test, trusted: true, exchangeUserId });
    const done = { ok: true, title: t('web.setupBrowserPageDone'), hint: t('web.setupBrowserPageDoneHint') };
    if (result.ok) sendCallbackPage(res, settings.i18n, 200, done);
    else fail(502, result.error, { step: 'save', reason: 'apply', status: 0 });
    // Sent for success and failure alike, as `fail` has only dealt with the tab.
    push(result);
  }

  return {
    start,
    cancel(conn, nonce) {
      // Compares the connection object itself. An unknown or already used nonce finds nothing and
      // is ignored, so cancelling during the exchange doesn't stop it.
      if (pendingBrowserLogins.get(nonce)?.conn === conn) pendingBrowserLogins.delete(nonce);
    },
    handleKessamCallback,
  };
}

/**
 * When the gateway gave no message, the status stands in for it: an empty message with status 500
 * shows "500". A network failure passes its message on as it is.
 */
function browserErrorMessage(t: Translate, { reason, status, message }: CodeExchangeResult & { ok: false }): string {
  if (reason === 'network') return t('web.setupBrowserNetwork', { message });
  const detail = { message: message || String(status) };
  return reason === 'code_invalid' ? t('web.setupBrowserCodeInvalid', detail) : t('web.setupBrowserFailed', detail);
}
