/*
 * Turns a path and a few options into one HTTP exchange with the market and hands back the parsed
 * JSON. A call to api() first checks that the market is on and has an address, then picks a key,
 * then sends and reads under one deadline, and last parses the text and throws if the status is no
 * success. Settings and account are read through getters at each call, so a change of either takes
 * effect without making the service anew.
 */
import type { Config } from '../../../common/config.ts';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { normalizeApiBaseURL } from '../../../platform/foundation/gateway-preset.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { SERVICE_ADDRESSES } from '../../../platform/foundation/service-addresses.ts';
import { expandFetchErrorMessage } from '../../../platform/net/fetch-error.ts';
import { readText } from '../../../platform/net/response-body.ts';
import { armDeadline, throwIfAborted } from '../abort.ts';
import { type AccountCredential, isAccountInForce, resolvePublishApiKey } from '../publish-keys.ts';
import { parseAnswer, ServiceError } from './answers.ts';

const DEFAULT_TIMEOUT_MS = 20_000;

export interface ApiRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** Sent as JSON. */
  body?: object;
  rawBody?: Buffer<ArrayBuffer>;
  headers?: Record<string, string>;
  /** "optional" sends a key when one can be chosen without asking the user. */
  authMode?: 'none' | 'optional' | 'required';
  publishProvider?: string;
  /** For the whole exchange. */
  timeoutMs?: number;
  signal?: AbortSignal;
}

/** The only road to the market. */
export interface MarketService {
  /** Always speaks the current language. */
  t: Translate;
  enabled(this: void): boolean;
  baseURL(this: void): string;
  /** The publisher's key. Fails, in words for the user, when the market is off or no key can be chosen. */
  requireKey(this: void, publishProvider?: string): string;
  /** The answer as it was sent. An abort comes back as the caller's own reason. */
  api(this: void, pathname: string, request?: ApiRequest): Promise<JsonObject>;
}

interface ServiceOptions {
  getConfig: () => Config;
  getAccountCredential: () => AccountCredential;
  t: Translate;
  logger?: Logger;
}

export function createMarketService({ getConfig, getAccountCredential, t, logger }: ServiceOptions): MarketService {
  // On unless the setting is exactly false, so a missing value counts as on.
  const enabled = () => asRecord(getConfig().web.market).enabled !== false;

  /** A login at another gateway takes that gateway's market, unless one has been chosen in the settings. */
  function baseURL(): string {
    const config = getConfig();
    const configured = normalizeApiBaseURL(asText(asRecord(config.web.market).baseURL));
    const account = getAccountCredential();
    // The login decides only while the settings hold the default address: an account based at G
    // then gives G/appstore. Any other configured address wins over the login.
    return configured === SERVICE_ADDRESSES.marketApi && isAccountInForce(config, account)
      ? `${normalizeApiBaseURL(account.baseURL)}/appstore`
      : configured;
  }

  function requireConfigured(): void {
    if (!enabled()) throw new Error(t('web.marketDisabled'));
    if (!baseURL()) throw new Error(t('web.marketNotConfigured'));
  }

  // An unknown provider fails even when the key is optional. Any other lack then gives an empty
  // string, which api() takes as no key.
  function resolveAuthKey(id = '', required: boolean): string {
    const choice = resolvePublishApiKey(getConfig(), id, getAccountCredential());
    if ('key' in choice) return choice.key;
    if (choice.lacking === 'unknownProvider') throw new Error(t('web.marketUnknownProvider', { id }));
    if (required) throw new Error(t(choice.lacking === 'needPick' ? 'web.marketPickProvider' : 'web.marketNoKey'));
    return '';
  }

  async function exchange(pathname: string, init: RequestInit, { signal, timeoutMs = DEFAULT_TIMEOUT_MS }: ApiRequest) {
    const deadline = armDeadline(signal, timeoutMs, 'timeout');
    try {
      const response = await fetch(baseURL() + pathname, { ...init, signal: deadline.signal });
      // The body is read before the deadline is disarmed, so a server that sends its headers and
      // then stalls still times out.
      return { response, text: await readText(response) };
    } catch (cause) {
      // If the joint signal has aborted but the caller's has not, the time ran out.
      const error = deadline.signal.aborted && !signal?.aborted ? 'timeout' : expandFetchErrorMessage(cause);
      logger?.warn('market.fetch', { pathname, error });
      // A caller's abort leaves here with its own reason, before it could be wrapped as an
      // unreachable market.
      throwIfAborted(signal);
      throw new Error(t('web.marketUnreachable', { error }), { cause });
    } finally {
      deadline.disarm();
    }
  }

  async function api(pathname: string, request: ApiRequest = {}): Promise<JsonObject> {
    const { method = 'GET', body, rawBody, authMode = 'none', publishProvider } = request;
    requireConfigured();
    const key = authMode !== 'none' && resolveAuthKey(publishProvider, authMode === 'required');
    // Later spreads win: the caller may replace the content type, while a chosen key replaces the
    // caller's own `authorization`. A key that is false or empty adds no header.
    const headers = {
      ...(body && { 'content-type': 'application/json' }),
      ...request.headers,
      ...(key && { authorization: `Bearer ${key}` }),
    };
    // A raw body takes precedence over `body`, and goes out without being turned into JSON.
    const init = { method, headers, body: rawBody ?? (body && JSON.stringify(body)) };
    const { response, text } = await exchange(pathname, init, request);
    const answer = parseAnswer(text);
    // The text is parsed before this check, so the error carries the market's own message and
    // code.
    if (!response.ok) throw new ServiceError(response.status, answer, t);
    return answer;
  }

  return {
    t,
    enabled,
    baseURL,
    api,
    requireKey(publishProvider) {
      requireConfigured();
      return resolveAuthKey(publishProvider, true);
    },
  };
}
