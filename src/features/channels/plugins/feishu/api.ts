/*
 * Makes requests to the Feishu platform as the bot. They share one access token, fetched when
 * first needed and kept until shortly before it ends. JSON requests run through `whole`, which
 * also checks the code inside the answer; files run through `download`, which hands on a body that
 * is still unread. Both drop a token that the platform calls invalid and repeat the request once.
 */
import { asNumber, asRecord, asText, asTrimmed, type JsonObject, parseJson } from '../../../../common/json.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import type { PluginContext, SendFailure } from '../../contract.ts';
import { askWithin, fetchWithin, RETRY_AFTER_MS, sendFailure, TRANSFER_MS } from '../shared/requests.ts';

const REQUEST_MS = 30_000;
const INVALID_TOKEN = 99991663;
const PASSING_CODES = new Set([99991400, INVALID_TOKEN]);
const PASSING_TEXT = /too many|rate limit|timeout|temporar/i;

interface CallOptions {
  method?: string;
  json?: JsonObject;
  form?: FormData;
}

export type FeishuApi = ReturnType<typeof createFeishuApi>;

/**
 * One slash at the end is removed, because the paths appended to this begin with one.
 */
export const baseUrlOf = ({ config }: Pick<PluginContext, 'config'>): string =>
  (asTrimmed(config.baseUrl) || SERVICE_ADDRESSES.feishuApi).replace(/\/$/, '');

/**
 * Builds the error for a refused JSON request and marks it as retryable when the cause may pass:
 * by HTTP status, by platform code or, failing these, by the words of the message. The text shows
 * the platform's code, or the HTTP status when that code is 0.
 */
function apiError(what: string, answer: JsonObject, status: number): Error & SendFailure {
  const code = asNumber(answer.code);
  const text = asText(answer.msg) || asText(answer.message);
  const passes =
    status === 408 || status === 429 || status >= 500 || PASSING_CODES.has(code) || PASSING_TEXT.test(text);
  const message = `${what}: ${code || status} ${text}`.trimEnd();
  return sendFailure(message, passes ? { retryable: true, retryAfterMs: RETRY_AFTER_MS } : {});
}

/** The platform's requests, made as the bot. */
export function createFeishuApi(ctx: PluginContext) {
  let token: { value: string; expiresAt: number } | undefined;
  let bot: string | undefined;

  async function ensureToken(): Promise<string> {
    if (token && Date.now() < token.expiresAt) return token.value;
    const { appId, appSecret } = ctx.config;
    const url = `${baseUrlOf(ctx)}/open-apis/auth/v3/tenant_access_token/internal`;
    const { response, answer } = await askWithin({ ms: REQUEST_MS }, 'feishu token', url, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ app_id: appId, app_secret: appSecret }),
    });
    const value = asText(answer.tenant_access_token);
    if (answer.code !== 0 || !value) throw apiError('feishu token', answer, response.status);
    // Renewed 300 seconds early, so that a token does not run out under way: 7200 seconds give
    // 6900. The floor of 60 keeps a short life, such as 120, from giving a time already past.
    const seconds = Math.max(60, (asNumber(answer.expire) || 7200) - 300);
    token = { value, expiresAt: Date.now() + seconds * 1000 };
    return value;
  }

  async function whole(path: string, { method, json, form }: CallOptions = {}, isRepeat = false): Promise<JsonObject> {
    const authorization = `Bearer ${await ensureToken()}`;
    const limits = { ms: form ? TRANSFER_MS : REQUEST_MS };
    const { response, answer } = await askWithin(limits, nameOf(path), baseUrlOf(ctx) + path, {
      method: method ?? 'GET',
      body: json ? JSON.stringify(json) : form,
      headers: json ? { authorization, 'content-type': 'application/json' } : { authorization },
    });
    // The platform can end a token before its time. `isRepeat` limits this to one more try, so a
    // token that is refused again becomes an error and not an endless loop.
    if (answer.code === INVALID_TOKEN && !isRepeat) {
      token = undefined;
      return whole(path, { method, json, form }, true);
    }
    if (!response.ok || answer.code !== 0) throw apiError(nameOf(path), answer, response.status);
    return answer;
  }

  async function download(path: string, isRepeat = false): Promise<Response> {
    const headers = { authorization: `Bearer ${await ensureToken()}` };
    const response = await fetchWithin({ ms: TRANSFER_MS }, nameOf(path), baseUrlOf(ctx) + path, { headers });
    // A refusal comes as JSON where a file was expected, so the content type is checked besides
    // the status. Only in that case is the body read here.
    if (response.ok && !response.headers.get('content-type')?.includes('application/json')) return response;
    const { code, msg } = asRecord(parseJson(await response.text()));
    if (code === INVALID_TOKEN && !isRepeat) {
      token = undefined;
      return download(path, true);
    }
    throw new Error(`resource: ${asText(code) || response.status} ${asText(msg)}`.trim());
  }

  const call = async (path: string, options?: CallOptions) => asRecord((await whole(path, options)).data);

  return {
    call,

    /** The bot's open id as far as it is known. */
    knownBot: () => bot ?? '',

    async botId(): Promise<string> {
      // An empty id is kept as well and not asked for again, while a failed request leaves `bot`
      // undefined, so that the next call tries anew.
      if (bot === undefined) {
        const answer = await whole('/open-apis/bot/v3/info');
        bot = asText(asRecord(answer.bot ?? asRecord(answer.data).bot).open_id);
      }
      return bot;
    },

    /** A message, followed by those that it contains when it is a forwarded conversation. */
    async messages(id: string): Promise<JsonObject[]> {
      const data = await call(`/open-apis/im/v1/messages/${encodeURIComponent(id)}?user_id_type=open_id`);
      const items = Array.isArray(data.items) ? data.items : [data.message ?? data];
      return items.map(asRecord);
    },

    /** A file of a message, for whoever reads the body. */
    resource(messageId: string, key: string, type: 'image' | 'file'): Promise<Response> {
      const [id, file] = [messageId, key].map(encodeURIComponent);
      return download(`/open-apis/im/v1/messages/${id}/resources/${file}?type=${type}`);
    },
  };
}

const nameOf = (path: string) => `feishu ${path.split('?')[0]}`;
