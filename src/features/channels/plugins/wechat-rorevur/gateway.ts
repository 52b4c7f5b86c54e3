import { randomBytes } from 'node:crypto';
import { asRecord, asText, asTrimmed, type JsonObject, parseJson } from '../../../../common/json.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import { pkgVersion } from '../../../../platform/foundation/version.ts';
import type { PluginContext, SendFailure } from '../../contract.ts';
import { askWithin, sendFailure } from '../shared/requests.ts';

const COMPAT_VERSION = '2.4.3';
const APP_ID = 'bot';
export const SESSION_EXPIRED = -14;
export const RATE_LIMITED = -2;

/** What binds the channel to an account, as it is stored. */
export interface Credentials {
  token: string;
  /** The gateway that this bot was given. */
  baseUrl: string;
  accountId: string;
  userId: string;
  boundAt: string;
}

interface PostOptions {
  base?: string;
  /** Whether the bot's token goes along. */
  auth?: boolean;
  ms?: number;
  /** Without one, the request outlives the channel. */
  signal?: AbortSignal;
}

export type Gateway = ReturnType<typeof createGateway>;

export const withoutSlash = (address: string): string => address.replace(/\/$/, '');

/** The built-in addresses only stand in for those that the user has to enter. */
export const isRealAddress = (address: string): boolean => URL.parse(address)?.hostname.endsWith('.example') === false;

/** The first three numbers of a version, a byte each. */
export function clientVersion(version: string): number {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map((part) => (Number.parseInt(part, 10) || 0) & 0xff);
  return major * 65_536 + minor * 256 + patch;
}

/** The gateway tells of some conditions in either field. */
export const hasCode = ({ ret, errcode }: JsonObject, code: number): boolean => ret === code || errcode === code;

export const briefly = (answer: JsonObject): string => JSON.stringify(answer).slice(0, 200);

export function gatewayError(what: string, answer: JsonObject): Error & SendFailure {
  const limited = { retryable: true, rateLimited: true, retryAfterMs: 60_000 };
  return sendFailure(`${what}: ${briefly(answer)}`, hasCode(answer, RATE_LIMITED) ? limited : {});
}

/** The requests of the WeChat gateway. `getCredentials` gives them once the channel is bound. */
export function createGateway(ctx: PluginContext, getCredentials: () => Credentials | undefined) {
  const versionHeaders = { 'iLink-App-Id': APP_ID, 'iLink-App-ClientVersion': String(clientVersion(COMPAT_VERSION)) };

  async function ask(url: string, init: RequestInit, ms: number, signal: AbortSignal | undefined): Promise<JsonObject> {
    const what = URL.parse(url)?.pathname.split('/').at(-1) ?? 'gateway';
    const { response, text, answer } = await askWithin({ ms, signal }, what, url, init);
    if (!response.ok)
      throw sendFailure(`HTTP ${response.status}: ${text.slice(0, 200)}`, { retryable: response.status >= 500 });
    if (parseJson(text) === undefined) throw new Error(`${what}: the answer is not JSON`);
    return answer;
  }

  const loginBase = () => withoutSlash(asTrimmed(ctx.config.loginUrl) || SERVICE_ADDRESSES.rorevurLogin);

  return {
    loginBase,
    /** Whether there is anybody to ask. */
    isKnown: () => isRealAddress(loginBase()),

    baseInfo: () => ({
      channel_version: COMPAT_VERSION,
      bot_agent: asTrimmed(ctx.config.botAgent) || `Ostrel/${pkgVersion()}`,
    }),

    async post(endpoint: string, body: object, { base, auth = true, ms = 15_000, signal }: PostOptions = {}) {
      const credentials = getCredentials();
      // An answer waits for the next binding. The login entry must not see it.
      if (auth && !credentials) throw sendFailure(`${endpoint}: not bound`, { retryable: true });
      const url = `${withoutSlash(base || credentials?.baseUrl || loginBase())}/ilink/bot/${endpoint}`;
      const headers: Record<string, string> = {
        ...versionHeaders,
        'Content-Type': 'application/json',
        AuthorizationType: 'ilink_bot_token',
        'X-WECHAT-UIN': Buffer.from(String(randomBytes(4).readUInt32BE())).toString('base64'),
      };
      if (auth && credentials) headers.Authorization = `Bearer ${credentials.token}`;
      return ask(url, { method: 'POST', headers, body: JSON.stringify(body) }, ms, signal);
    },

    get: (endpoint: string, base: string, signal: AbortSignal) =>
      ask(`${withoutSlash(base)}/ilink/bot/${endpoint}`, { headers: versionHeaders }, 40_000, signal),
  };
}

/** The stored form, if it is whole. */
export function readCredentials(stored: unknown): Credentials | undefined {
  const { token, baseUrl, accountId, userId, boundAt } = asRecord(stored);
  if (!asText(token) || !asText(baseUrl)) return undefined;
  return {
    token: asText(token),
    baseUrl: asText(baseUrl),
    accountId: asText(accountId),
    userId: asText(userId),
    boundAt: asText(boundAt),
  };
}
