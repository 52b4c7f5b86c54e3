import { errorMessage } from '../../../../common/errors.ts';
import { asNumber, asRecord, asText, asTrimmed, type JsonObject } from '../../../../common/json.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import type { PluginContext, SendFailure } from '../../contract.ts';
import { askWithin, fetchWithin, RETRY_AFTER_MS, sendFailure, TRANSFER_MS } from '../shared/requests.ts';

const REQUEST_MS = 30_000;

interface CallOptions {
  /** Sent as a GET. */
  query?: Record<string, string>;
  json?: JsonObject;
  form?: FormData;
  ms?: number;
  signal?: AbortSignal;
}

function apiError(method: string, answer: JsonObject, { status, statusText }: Response): Error & SendFailure {
  const description = asText(answer.description) || statusText || String(status);
  const fatal = status === 401 || status === 404 || /unauthorized|not found/i.test(description);
  const passes =
    !fatal &&
    (status === 408 || status === 429 || status >= 500 || /too many requests|timeout|temporar/i.test(description));
  const asked = asNumber(asRecord(answer.parameters).retry_after) * 1000;
  return sendFailure(`telegram ${method}: ${description}`, {
    fatal,
    ...(passes && { retryable: true, retryAfterMs: Math.max(1000, asked > 0 ? asked : RETRY_AFTER_MS) }),
  });
}

/** The Bot API, whose addresses hold the token. */
export function createTelegramApi(ctx: PluginContext) {
  let bot: { id: unknown; username: string } | undefined;
  const token = () => asTrimmed(ctx.config.botToken);
  const base = () => (asTrimmed(ctx.config.baseUrl) || SERVICE_ADDRESSES.telegramApi).replace(/\/$/, '');

  /** No failure may show the address. */
  async function discreetly<T>(send: () => Promise<T>): Promise<T> {
    try {
      if (!/^https?:\/\//i.test(base())) throw new Error('telegram: baseUrl must begin with "https://"');
      return await send();
    } catch (error) {
      const message = errorMessage(error).replaceAll(token(), '…');
      throw sendFailure(message, { fatal: false, retryable: true, retryAfterMs: RETRY_AFTER_MS });
    }
  }

  async function call(method: string, { query, json = {}, form, ms, signal }: CallOptions = {}): Promise<unknown> {
    const search = query ? `?${new URLSearchParams(query).toString()}` : '';
    const headers = { 'content-type': 'application/json' };
    const posted: RequestInit = form
      ? { method: 'POST', body: form }
      : { method: 'POST', headers, body: JSON.stringify(json) };
    const limits = { ms: ms ?? (form ? TRANSFER_MS : REQUEST_MS), signal };
    const url = `${base()}/bot${token()}/${method}${search}`;
    const { response, answer } = await discreetly(() =>
      askWithin(limits, `telegram ${method}`, url, query ? {} : posted),
    );
    if (answer.ok !== true) throw apiError(method, answer, response);
    return answer.result;
  }

  return {
    call,
    knownBot: () => bot,

    async bot(): Promise<{ id: unknown; username: string }> {
      if (!bot) {
        const { id, username } = asRecord(await call('getMe'));
        bot = { id, username: asText(username) };
      }
      return bot;
    },

    /** A file that somebody sent, for whoever reads the body. */
    async file(id: string): Promise<{ path: string; body: Response['body'] }> {
      const path = asText(asRecord(await call('getFile', { json: { file_id: id } })).file_path);
      if (!path) throw new Error('no file_path');
      const url = `${base()}/file/bot${token()}/${path}`;
      const response = await discreetly(() => fetchWithin({ ms: TRANSFER_MS }, 'download', url));
      if (!response.ok) throw new Error(`download: ${response.status}`);
      return { path, body: response.body };
    },
  };
}
