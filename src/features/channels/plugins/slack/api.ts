/*
 * Calls Slack's Web API by POST and turns each refusal into an error that tells the caller whether
 * to give up, to wait or neither. Requests pass through `post`, which takes the token as an
 * argument because opening a socket needs the app's and the rest the bot's. Who the bot is gets
 * asked once and is then kept, so that `knownBot` can answer without waiting.
 */
import { asNumber, asText, asTrimmed, type JsonObject } from '../../../../common/json.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import type { PluginContext, SendFailure } from '../../contract.ts';
import { askWithin, RETRY_AFTER_MS, sendFailure } from '../shared/requests.ts';

/** With these the credentials are wrong, and trying again cannot help. */
const FATAL_AUTH_ERRORS = new Set([
  'invalid_auth',
  'not_authed',
  'account_inactive',
  'token_revoked',
  'token_expired',
  'no_permission',
]);

export type SlackApi = ReturnType<typeof createSlackApi>;

function apiError(method: string, answer: JsonObject, { status, statusText, headers }: Response): Error & SendFailure {
  const description = asText(answer.error) || statusText || String(status);
  const fatal = FATAL_AUTH_ERRORS.has(description);
  const isLimited = status === 429 || description === 'ratelimited';
  // A fatal error is not marked retryable, whatever its status. Otherwise a rate limit, a server
  // error or a description that sounds temporary is worth another try.
  const passes = !fatal && (isLimited || status >= 500 || /timeout|temporar/i.test(description));
  const asked = isLimited ? asNumber(headers.get('retry-after')) * 1000 : 0;
  // A `retry-after` of 30 gives 30,000 ms, and one below a second is raised to 1000. Without a
  // usable value the wait is the usual minute.
  return sendFailure(`slack ${method}: ${description}`, {
    fatal,
    ...(passes && { retryable: true, retryAfterMs: Math.max(1000, asked > 0 ? asked : RETRY_AFTER_MS) }),
  });
}

/** The platform's Web API, called with the bot's token, and once with the app's. */
export function createSlackApi(ctx: PluginContext) {
  let bot: { userId: string; user: string } | undefined;
  const base = () => (asTrimmed(ctx.config.baseUrl) || SERVICE_ADDRESSES.slackApi).replace(/\/$/, '');
  const botToken = () => asTrimmed(ctx.config.botToken);

  async function post(method: string, token: string, ms: number, signal?: AbortSignal, init: RequestInit = {}) {
    const headers = { ...(init.headers as Record<string, string>), authorization: `Bearer ${token}` };
    const request = { ...init, method: 'POST', headers };
    const url = `${base()}/${method}`;
    const { response, answer } = await askWithin({ ms, signal }, `slack ${method}`, url, request);
    // Success is judged by `ok` in the answer and not by the HTTP status, since Slack reports most
    // errors with status 200.
    if (answer.ok !== true) throw apiError(method, answer, response);
    return answer;
  }

  function call(method: string, body?: JsonObject | URLSearchParams): Promise<JsonObject> {
    // For `URLSearchParams`, `fetch` sets the content type itself; JSON in a string would go out
    // as plain text without this header.
    const init: RequestInit =
      body instanceof URLSearchParams || !body
        ? { body }
        : { body: JSON.stringify(body), headers: { 'content-type': 'application/json; charset=utf-8' } };
    // No signal is passed, so stopping the channel doesn't break off a call under way; it ends
    // after 30 seconds at the latest.
    return post(method, botToken(), 30_000, undefined, init);
  }

  return {
    call,
    botToken,
    knownBot: () => bot,

    async bot(): Promise<{ userId: string; user: string }> {
      // A failed call leaves `bot` unset, so the next one asks again.
      if (!bot) {
        const { user_id: userId, user } = await call('auth.test');
        bot = { userId: asText(userId), user: asText(user) };
      }
      return bot;
    },

    /** An address at which one WebSocket can be opened. */
    async openConnection(signal: AbortSignal): Promise<string> {
      const headers = { 'content-type': 'application/x-www-form-urlencoded' };
      const { url } = await post('apps.connections.open', asTrimmed(ctx.config.appToken), 15_000, signal, { headers });
      if (!asText(url)) throw new Error('apps.connections.open: empty url');
      return asText(url);
    },

    /** Whether the platform itself keeps a file, so that its address may be shown the token. */
    isOwnAddress(address: string): boolean {
      const url = URL.parse(address);
      if (!url) return false;
      // The dot or the start before the name matters: `files.slack.com` matches, `notslack.com`
      // doesn't.
      const isSlack = url.protocol === 'https:' && /(^|\.)slack\.com$/.test(url.hostname);
      return isSlack || url.origin === URL.parse(base())?.origin;
    },
  };
}
