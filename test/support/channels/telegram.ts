/*
 * Plays the Telegram Bot API for a test. `say` queues an update and wakes a waiting `getUpdates`,
 * whose offset decides what the client gets. Other methods are recorded in `calls` with their
 * fields, whether these came in the query, as JSON or as a form. Since updates stay in the list,
 * one written before the client's first poll isn't lost.
 */
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { sendJson, serve } from '../loopback.ts';

const TOKEN = '123:secret';

async function fieldsOf(req: IncomingMessage): Promise<Record<string, unknown>> {
  const type = req.headers['content-type'] ?? '';
  const body = await buffer(req);
  if (!type.startsWith('multipart/')) return body.length > 0 ? JSON.parse(body.toString()) : {};
  const form = await new Response(body, { headers: { 'content-type': type } }).formData();
  // A file in a form becomes its name and text, so that a test can compare it as plain data.
  const fields = [...form].map(async ([name, value]) => [
    name,
    typeof value === 'string' ? value : { name: value.name, text: await value.text() },
  ]);
  return Object.fromEntries(await Promise.all(fields));
}

/** The Bot API on loopback. */
export async function telegramPlatform() {
  const updates: { update_id: number; message: object }[] = [];
  const calls: Record<string, unknown>[] = [];
  const files = new Map<string, string>();
  const polls: number[] = [];
  /** Answers in place of the platform's own, each used once. */
  const refusals: { method: string; status: number; description: string; retryAfter?: number }[] = [];
  const news = new EventTarget();
  let nextId = 523;

  const { url } = await serve(async (req, res) => {
    const address = new URL(req.url ?? '', 'http://a.test');
    // Split before decoding, so that an encoded slash stays within its segment.
    const [, area = '', ...rest] = address.pathname.split('/').map(decodeURIComponent);
    if (area === 'file') {
      // The first segment after `file` is the bot's and is dropped; the others make up the key in
      // `files`.
      const text = files.get(rest.slice(1).join('/'));
      return res.writeHead(text === undefined ? 404 : 200).end(text);
    }
    const method = rest[0] ?? '';
    // Ahead of the token check, so a refusal applies whatever the token.
    const refusal = refusals.findIndex((each) => each.method === method);
    if (refusal >= 0) {
      const [{ status, description, retryAfter } = { status: 500, description: '' }] = refusals.splice(refusal, 1);
      return sendJson(res, { ok: false, description, parameters: { retry_after: retryAfter } }, status);
    }
    if (area !== `bot${TOKEN}`) return sendJson(res, { ok: false, description: 'Unauthorized' }, 401);
    const fields = { ...Object.fromEntries(address.searchParams), ...(await fieldsOf(req)) };
    const ok = (result: unknown) => sendJson(res, { ok: true, result });
    switch (method) {
      case 'getMe':
        return ok({ id: 7, is_bot: true, first_name: 'Helper', username: 'Helper_Bot' });
      case 'getUpdates': {
        const offset = Number(fields.offset);
        polls.push(offset);
        // A function, because the list is read again after the wait.
        const waiting = () => updates.filter(({ update_id: id }) => id >= offset);
        // After 30 seconds without news the abort is swallowed, and the client gets an empty list.
        if (waiting().length === 0) await once(news, 'update', { signal: AbortSignal.timeout(30_000) }).catch(() => {});
        return ok(waiting());
      }
      case 'getFile':
        // The id doubles as the path, so the download finds the same entry. An unknown id
        // succeeds, but without a path.
        return files.has(String(fields.file_id)) ? ok({ file_path: fields.file_id }) : ok({});
      default:
        // Exactly 4096 still passes. A longer text is refused before it is recorded.
        if (String(fields.text ?? '').length > 4096) {
          return sendJson(res, { ok: false, description: 'Bad Request: message is too long' }, 400);
        }
        calls.push({ method, ...fields });
        // The id is the position in `calls`, other methods included: a message sent after one
        // other call gets 2.
        return ok(method === 'sendMessage' ? { message_id: calls.length, date: 1, chat: { id: 1 } } : true);
    }
  });

  return {
    url,
    token: TOKEN,
    updates,
    calls,
    files,
    polls,
    refusals,
    /** Somebody writes; without more, in the private chat 1. */
    say(message: object): void {
      // `message` replaces whole fields: a given `chat` must bring its own id and type.
      const whole = { message_id: nextId, date: 1, chat: { id: 1, type: 'private' }, from: { id: 1 }, ...message };
      updates.push({ update_id: nextId++, message: whole });
      news.dispatchEvent(new Event('update'));
    },
    texts: () => calls.flatMap((call) => (call.method === 'sendMessage' ? [String(call.text)] : [])),
  };
}
