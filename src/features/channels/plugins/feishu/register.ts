// Creates the bot's app: whoever scans a code in Feishu or Lark confirms it there, and the platform hands out its
// credentials (an OAuth 2.0 device authorisation).
import { gzipSync } from 'node:zlib';
import { codedError, errorCode, errorMessage } from '../../../../common/errors.ts';
import { asNumber, asRecord, asText, isRecord, type JsonObject, parseJson } from '../../../../common/json.ts';
import { nowIso } from '../../../../common/time.ts';
import { mergeAbortSignals, timeoutSignal } from '../../../../platform/foundation/abort-signals.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import { expandFetchErrorMessage } from '../../../../platform/net/fetch-error.ts';
import type { SetupContext } from '../../contract.ts';
import { pause } from '../shared/connection-loop.ts';

const REGISTRATION_PATH = '/oauth/v1/app/registration';
const SOURCE = 'ostrel';
const DEFAULT_INTERVAL_SEC = 5;
const DEFAULT_EXPIRES_SEC = 600;
const SLOW_DOWN_STEP_MS = 5000;
/**
 * Counted in a row; an answer in between starts the count again.
 */
const MAX_NETWORK_FAILURES = 5;
const LARK_DOMAIN = /larksuite\.com/i;

/** What the app may do, and what it hears of. Without the platform's own list, which has much more. */
export const FEISHU_SETUP_ADDONS = {
  preset: false,
  scopes: {
    tenant: [
      'im:message:send_as_bot',
      'im:message.p2p_msg:readonly',
      'im:message.group_at_msg:readonly',
      'im:message:readonly',
      'im:resource',
      'im:message.reactions:write_only',
      'contact:contact.base:readonly',
    ],
  },
  events: { items: { tenant: ['im.message.receive_v1'] } },
} as const;

type Report = (report: JsonObject & { status: string }) => void;

interface RegistrationOptions {
  /** Host names, or whole addresses. */
  host?: string;
  larkHost?: string;
  addons?: object;
  appName?: string;
  appDesc?: string;
  /** Whether the platform may only create an app, and not change one that the user has. */
  createOnly?: boolean;
  onQr?: (link: { url: string; expiresInSec: number }) => void;
  onStatus?: Report;
  signal?: AbortSignal;
  sleep?: (ms: number, signal: AbortSignal) => Promise<void>;
}

/**
 * The code is kept apart from the message, since `poll` tells by it which errors to bear.
 */
export function setupError(code: string, description = ''): Error & { code: string } {
  return codedError(code, description ? `${code}: ${description}` : code);
}

const cancelled = () => codedError('abort', 'setup cancelled');

/**
 * Compressed to keep the address short, and in base64url because its characters need no escaping
 * in a query.
 */
export function encodeSetupAddons(addons: object): string {
  return gzipSync(JSON.stringify(addons)).toString('base64url');
}

/** The page that the user opens or scans. It is kept short, since every character makes the code denser. */
export function buildSetupUrl(
  verificationUri: string,
  { addons, createOnly = true, appName, appDesc }: RegistrationOptions = {},
): string {
  // Parameters that the page already carries stay, unless one below has the same name.
  const url = new URL(verificationUri);
  const parameters = {
    from: 'sdk',
    source: SOURCE,
    tp: 'sdk',
    name: appName,
    desc: appDesc,
    addons: addons && encodeSetupAddons(addons),
    createOnly: createOnly ? 'true' : '',
  };
  // Empty values are left out. With `createOnly` false the parameter is therefore missing, not
  // `false`.
  for (const [key, value] of Object.entries(parameters)) if (value) url.searchParams.set(key, value);
  return url.href;
}

function normalizeHost(host: string): string {
  // Trailing slashes go because the registration path begins with one. A blank host means Feishu's
  // own.
  const bare = host.trim().replace(/\/+$/, '') || SERVICE_ADDRESSES.feishuAccounts;
  return /^https?:\/\//i.test(bare) ? bare : `https://${bare}`;
}

async function postRegistration(
  base: string,
  fields: Record<string, string>,
  signal: AbortSignal,
): Promise<JsonObject> {
  let response: Response;
  let text: string;
  try {
    response = await fetch(base + REGISTRATION_PATH, {
      method: 'POST',
      body: new URLSearchParams(fields),
      signal: mergeAbortSignals([signal, timeoutSignal(15_000)]),
    });
    text = await response.text();
  } catch (error) {
    // Both the caller's abort and the 15-second limit end up here. Only the first is a
    // cancellation; a timeout counts as a network error, which polling can outlast.
    throw signal.aborted ? cancelled() : setupError('network_error', expandFetchErrorMessage(error) || 'network error');
  }
  const answer = parseJson(text);
  // "Not yet" is an answer too, though its HTTP status is 400.
  if (isRecord(answer)) return answer;
  throw setupError('invalid_response', `registration ${fields.action}: HTTP ${response.status}`);
}

/**
 * Missing, zero and negative values all give the usual one, so polling never runs without a pause
 * or with a deadline already past.
 */
const secondsOf = (value: unknown, usual: number) => (asNumber(value) > 0 ? asNumber(value) : usual);

/**
 * Begins a registration, hands the link to `onQr`, then polls until credentials come. It throws on
 * an abort, on expiry, on a refusal by the platform and after too many network failures.
 */
export async function registerFeishuApp({
  host = SERVICE_ADDRESSES.feishuAccounts,
  larkHost = SERVICE_ADDRESSES.larkAccounts,
  addons = FEISHU_SETUP_ADDONS,
  onQr,
  onStatus,
  signal = new AbortController().signal,
  sleep = pause,
  ...link
}: RegistrationOptions = {}) {
  if (signal.aborted) throw cancelled();
  // Changes once when the user turns out to be on Lark; `poll` reads it anew for each request.
  let base = normalizeHost(host);
  const begun = await postRegistration(
    base,
    { action: 'begin', archetype: 'PersonalAgent', auth_method: 'client_secret', request_user_info: 'open_id' },
    signal,
  );
  if (begun.error) throw setupError(asText(begun.error), asText(begun.error_description));
  const [deviceCode, page] = [asText(begun.device_code), asText(begun.verification_uri_complete)];
  if (!deviceCode || !page) {
    throw setupError('invalid_response', 'registration begin: missing device_code / verification_uri_complete');
  }
  const expiresInSec = secondsOf(begun.expires_in, DEFAULT_EXPIRES_SEC);
  let intervalMs = secondsOf(begun.interval, DEFAULT_INTERVAL_SEC) * 1000;
  // Has to come before the polling, which waits for the user to confirm on that page. `link` holds
  // only what the address needs besides the add-ons.
  onQr?.({ url: buildSetupUrl(page, { addons, ...link }), expiresInSec });

  const deadline = Date.now() + expiresInSec * 1000;
  let networkFailures = 0;
  let isOnLark = false;

  async function poll(): Promise<JsonObject | undefined> {
    try {
      const answer = await postRegistration(base, { action: 'poll', device_code: deviceCode }, signal);
      networkFailures = 0;
      return answer;
    } catch (error) {
      if (errorCode(error) !== 'network_error') throw error;
      onStatus?.({ status: 'network_error', error: errorMessage(error) });
      // The first four failures in a row give `undefined`, and the loop waits and asks again; the
      // fifth is thrown.
      if (++networkFailures >= MAX_NETWORK_FAILURES) throw error;
      return undefined;
    }
  }

  for (;;) {
    if (signal.aborted) throw cancelled();
    // Checked before each request and not during the pause, so expiry may be noticed up to one
    // interval late.
    if (Date.now() >= deadline) throw setupError('expired_token', 'registration polling timed out');
    const answer = await poll();
    const user = asRecord(answer?.user_info);
    // The same device code is then polled at Lark's host, at once and without a pause. `isOnLark`
    // allows this only once; otherwise every later answer that names the brand would skip the
    // credentials below and loop without waiting.
    if (user.tenant_brand === 'lark' && !isOnLark) {
      isOnLark = true;
      base = normalizeHost(larkHost);
      onStatus?.({ status: 'domain_switched' });
      continue;
    }
    // Both must be there; an answer with only one of them is treated as not finished.
    const [appId, appSecret] = [asText(answer?.client_id), asText(answer?.client_secret)];
    if (appId && appSecret) {
      const brand: 'lark' | 'feishu' = user.tenant_brand === 'lark' ? 'lark' : 'feishu';
      return { appId, appSecret, openId: asText(user.open_id), brand };
    }
    if (answer?.error === 'slow_down') {
      // The longer pause stays for the rest of the registration: from 5 s, two such answers lead
      // to 10 s and then 15 s.
      intervalMs += SLOW_DOWN_STEP_MS;
      onStatus?.({ status: 'slow_down', intervalMs });
    } else if (answer?.error === 'authorization_pending') onStatus?.({ status: 'polling' });
    else if (answer?.error) throw setupError(asText(answer.error), asText(answer.error_description));
    // Reached after a pending or slowed answer, a tolerated network failure, and an answer with
    // neither credentials nor an error.
    await sleep(intervalMs, signal);
  }
}

/** The host's wizard. Whoever scans the code becomes the owner, who needs no pairing code. */
export async function setUpFeishu(setupCtx: SetupContext, hosts: Pick<RegistrationOptions, 'host' | 'larkHost'> = {}) {
  const { config, t, state, onQr, onStatus, signal } = setupCtx;
  // Decides only where the registration begins. Hosts given by the caller replace that choice, and
  // the brand in the answer decides the rest.
  const isLark = LARK_DOMAIN.test(asText(config.baseUrl));
  const { appId, appSecret, openId, brand } = await registerFeishuApp({
    host: isLark ? SERVICE_ADDRESSES.larkAccounts : SERVICE_ADDRESSES.feishuAccounts,
    ...hosts,
    appName: t('plugins.feishuSetupAppName'),
    onQr,
    onStatus,
    signal,
  });
  // Written only once the registration has succeeded, and spread over the old state so that its
  // other entries stay.
  state.set({ ...state.get(), owner: { openId, brand, at: nowIso() } });
  // Follows the brand of whoever confirmed, not the host at the start. For Feishu no address is
  // among the values.
  const baseUrl = brand === 'lark' ? { baseUrl: SERVICE_ADDRESSES.larkApi } : {};
  // The secret goes into `values` alone; `detail` names just the app, its owner and the brand.
  return { values: { appId, appSecret, ...baseUrl }, detail: { appId, owner: openId, brand } };
}
