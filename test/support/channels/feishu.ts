/*
 * Plays the Feishu server for a test: one loopback port takes the HTTP calls, and a WebSocket
 * server on the same port carries events out. A client fetches a token and the socket address over
 * HTTP, then connects. `say` builds an event, and `emit` cuts it into frames for the sockets open
 * at that moment; nothing is queued, so a test must wait for the connection first. What the client
 * does in return piles up in the arrays that the test reads.
 */
import type { IncomingMessage } from 'node:http';
import { buffer, text } from 'node:stream/consumers';
import { type WebSocket, WebSocketServer } from 'ws';
import { decodeFrame, encodeFrame } from '../../../src/features/channels/plugins/feishu/frames.ts';
import { sendJson, serve } from '../loopback.ts';

interface Sent {
  /** The answered message, or the chat. */
  to: string;
  type: string;
  content: unknown;
}

interface SayOptions {
  from?: string;
  parts?: number;
  eventId?: string;
  /** Fields of the message. */
  [field: string]: unknown;
}

async function formOf(req: IncomingMessage): Promise<FormData> {
  // `Response` does the multipart parsing, and needs the original content type because the
  // boundary between the parts stands there.
  return new Response(await buffer(req), { headers: { 'content-type': req.headers['content-type'] ?? '' } }).formData();
}

/** The platform on loopback: its OpenAPI, and the long connection on which an app hears of messages. */
export async function feishuPlatform({ pingSec = 120 } = {}) {
  const sockets = new Set<WebSocket>();
  const sent: Sent[] = [];
  const uploads: { name: string; bytes: Buffer }[] = [];
  const requests: string[] = [];
  const acks: string[] = [];
  const resources = new Map<string, { bytes: Buffer; type: string }>();
  const messages = new Map<string, unknown[]>();
  /** Answers in place of the platform's own, each used once. */
  const refusals: { path: string; body: object; status?: number }[] = [];
  // Tokens, event ids and frame ids all draw on this one counter, so their numbers have gaps.
  let count = 0;

  const { url, port, server } = await serve(async (req, res) => {
    const path = (req.url ?? '').split('?')[0] ?? '';
    requests.push(`${req.method} ${path}`);
    // Looked up before the token check and the routes, so even the token call can be refused. The
    // match is on the end of the path.
    const refusal = refusals.findIndex((each) => path.endsWith(each.path));
    if (refusal >= 0) {
      const [{ body, status = 200 } = { body: {} }] = refusals.splice(refusal, 1);
      return sendJson(res, body, status);
    }
    const data = (value: object) => sendJson(res, { code: 0, msg: 'success', data: value });
    if (path === '/callback/ws/endpoint') {
      return data({
        URL: `ws://127.0.0.1:${port}/ws?device_id=d&service_id=7`,
        ClientConfig: { PingInterval: pingSec, ReconnectCount: -1, ReconnectInterval: 1, ReconnectNonce: 0 },
      });
    }
    if (path.endsWith('/tenant_access_token/internal')) {
      return sendJson(res, { code: 0, tenant_access_token: `t-${++count}`, expire: 7200 });
    }
    // The two routes above are open, since a client calls them before it has a token. From here on
    // one is required, but earlier tokens stay valid.
    if (!req.headers.authorization?.startsWith('Bearer t-'))
      return sendJson(res, { code: 99991663, msg: 'token' }, 400);
    if (path === '/open-apis/bot/v3/info') return sendJson(res, { code: 0, bot: { open_id: 'ou_bot' } });
    if (path.startsWith('/open-apis/contact/v3/users/')) return data({ user: { name: 'Ann' } });
    // For `/open-apis/im/v1/images` the kind is `image`, which names both the form field and, as
    // `image_key`, the answer.
    const [, kind] = /im\/v1\/(image|file)s$/.exec(path) ?? [];
    if (kind) {
      const file = (await formOf(req)).get(kind) as File;
      uploads.push({ name: file.name, bytes: Buffer.from(await file.arrayBuffer()) });
      return data({ [`${kind}_key`]: `key-${uploads.length}` });
    }
    // `/im/v1/messages/om_1/reply` gives the id `om_1` and the rest `/reply`. A plain
    // `/im/v1/messages` leaves both empty, and the receiver then comes from the body.
    const [, id = '', rest = ''] = /im\/v1\/messages\/?([^/]*)(.*)$/.exec(path) ?? [];
    if (rest.startsWith('/resources/')) {
      const { bytes, type } = resources.get(rest.slice('/resources/'.length)) ?? { bytes: Buffer.alloc(0), type: '' };
      return type ? res.setHeader('content-type', type).end(bytes) : sendJson(res, { code: 234003, msg: 'gone' }, 400);
    }
    if (rest.includes('/reactions')) return data({ reaction_id: 'r1' });
    if (req.method === 'GET') return data({ items: messages.get(id) ?? [] });
    const body = JSON.parse(await text(req)) as { receive_id?: string; msg_type: string; content: string };
    // `content` is JSON inside JSON, hence the second parse.
    sent.push({ to: id || (body.receive_id ?? ''), type: body.msg_type, content: JSON.parse(body.content) });
    return data({ message_id: `om_sent_${sent.length}` });
  });

  new WebSocketServer({ server }).on('connection', (socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    socket.on('message', (bytes: Buffer) => {
      const frame = decodeFrame(bytes);
      // Frames of method 1 answer events. Others count as pings and go back with their own fields,
      // but a pong header.
      if (frame.method === 1) acks.push(String(frame.payload));
      else socket.send(encodeFrame({ ...frame, headers: [['type', 'pong']], payload: Buffer.from('{}') }));
    });
  });

  function emit(event: object, parts = 1): void {
    const payload = Buffer.from(JSON.stringify(event));
    // Rounded up so that no byte is left over: 10 bytes in 3 parts make 4, 4 and 2. The cut may
    // fall inside a character, so the receiver has to join bytes before it decodes them.
    const size = Math.ceil(payload.length / parts);
    for (const seq of Array.from({ length: parts }).keys()) {
      const headers = Object.entries({ type: 'event', message_id: `m${count}`, sum: String(parts), seq: String(seq) });
      const part = payload.subarray(seq * size, (seq + 1) * size);
      // The largest unsigned 64-bit number, which a JavaScript number can't hold exactly.
      const frame = encodeFrame({ SeqID: 2n ** 64n - 1n, service: 7, method: 1, headers, payload: part });
      for (const socket of sockets) socket.send(frame);
    }
  }

  return {
    url,
    sockets,
    sent,
    uploads,
    requests,
    acks,
    resources,
    messages,
    refusals,
    /** A person writes into a chat. */
    say(chat: string, content: object, options: SayOptions = {}): void {
      // The counter moves only if no `eventId` is given. Giving the same one twice repeats the
      // event and its message id, as in a second delivery.
      const { from = 'ou_ann', parts = 1, eventId = `e${++count}`, ...more } = options;
      const message = {
        message_id: `om_${eventId}`,
        chat_id: chat,
        chat_type: 'p2p',
        message_type: 'text',
        content: JSON.stringify(content),
        ...more,
      };
      const sender = { sender_type: 'user', sender_id: { open_id: from } };
      const header = { event_type: 'im.message.receive_v1', event_id: eventId, app_id: 'a', create_time: '1' };
      emit({ schema: '2.0', header, event: { message, sender } }, parts);
    },
    /** What the bot has shown, whatever the form. */
    texts: () =>
      sent.map(({ content }) => {
        // A post is a list of rows of elements; their texts are joined without a separator, so
        // rows "a" and "b" read "ab".
        const { text: plain, zh_cn: post } = content as { text?: string; zh_cn?: { content: { text?: string }[][] } };
        return (
          plain ??
          post?.content
            .flat()
            .map((element) => element.text ?? '')
            .join('') ??
          ''
        );
      }),
  };
}
