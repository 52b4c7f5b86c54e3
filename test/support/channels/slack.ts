/*
 * Plays Slack for a test on one loopback port: the Web API, the file store and the socket on which
 * events arrive. A client opens a connection through `apps.connections.open`, gets a `hello` and
 * then the events that `say` wraps in envelopes. Calls without a case of their own are recorded in
 * `posted` and succeed. An event goes to the sockets open at that moment, so a test has to wait
 * for one.
 */
import { buffer, text } from 'node:stream/consumers';
import { type WebSocket, WebSocketServer } from 'ws';
import { sendJson, serve } from '../loopback.ts';

/** The platform on loopback: its Web API, and "Socket Mode", on which an app hears of messages. */
export async function slackPlatform() {
  const sockets = new Set<WebSocket>();
  const posted: Record<string, unknown>[] = [];
  const uploads: Buffer[] = [];
  const downloads: string[] = [];
  const acks: string[] = [];
  /** One that is still to come is a promise. */
  const files = new Map<string, string | Promise<string>>();
  /** Answers in place of the platform's own, each used once. */
  const refusals: { method: string; error: string; status?: number; retryAfter?: string }[] = [];
  let count = 0;

  const { url, port, server } = await serve(async (req, res) => {
    // `/api/auth.test` gives the area `api` and the name `auth.test`.
    const [, area = '', name = ''] = (req.url ?? '').split('/');
    if (area === 'files') {
      // The authorization is noted with the name, so a test can tell which token a download used.
      downloads.push(`${name} ${req.headers.authorization}`);
      // A file that is still a promise holds the response open until it resolves.
      return res.writeHead(files.has(name) ? 200 : 404).end(await files.get(name));
    }
    if (area === 'upload') return void (uploads.push(await buffer(req)), res.end('OK'));
    // Comes after files and uploads, which therefore can't be refused this way.
    const refusal = refusals.findIndex(({ method }) => method === name);
    if (refusal >= 0) {
      const [{ error, status = 200, retryAfter = '' } = { error: '' }] = refusals.splice(refusal, 1);
      if (retryAfter) res.setHeader('retry-after', retryAfter);
      return sendJson(res, { ok: false, error }, status);
    }
    const body = await text(req);
    switch (name) {
      case 'auth.test':
        return sendJson(res, { ok: true, user_id: 'UBOT', bot_id: 'BBOT', team: 'T', user: 'helper' });
      case 'apps.connections.open':
        return req.headers.authorization === 'Bearer xapp-1'
          ? sendJson(res, { ok: true, url: `ws://127.0.0.1:${port}/link?ticket=1` })
          : sendJson(res, { ok: false, error: 'invalid_auth' });
      case 'files.getUploadURLExternal':
        return sendJson(res, { ok: true, upload_url: `http://127.0.0.1:${port}/upload/1`, file_id: 'F1' });
      default: {
        // Clients may send JSON or a form; both end up as plain fields in `posted`.
        const isJson = req.headers['content-type']?.startsWith('application/json');
        posted.push({ method: name, ...(isJson ? JSON.parse(body) : Object.fromEntries(new URLSearchParams(body))) });
        // The counter makes each timestamp unique, as a message is known by its `ts`.
        return sendJson(res, { ok: true, ts: `${++count}.0`, channel: 'C1' });
      }
    }
  });

  new WebSocketServer({ server }).on('connection', (socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    socket.on('message', (bytes: Buffer) => acks.push(String(bytes)));
    socket.send(JSON.stringify({ type: 'hello', num_connections: 1, connection_info: { app_id: 'A' } }));
  });

  const send = (frame: object) => sockets.forEach((socket) => socket.send(JSON.stringify(frame)));

  return {
    url: `${url}/api`,
    origin: url,
    sockets,
    posted,
    uploads,
    downloads,
    acks,
    files,
    refusals,
    send,
    /** A person writes; without more, in a direct message. */
    say(words: string, event: Record<string, unknown> = {}, eventId = `Ev${++count}`): void {
      // The counter serves all three ids: a first call with defaults gives `Ev1`, `2.1` and
      // `env-3`. Repeating an `eventId` sends the event again in a new envelope.
      const message = {
        type: 'message',
        channel_type: 'im',
        channel: 'D1',
        user: 'UANN',
        ts: `${++count}.1`,
        text: words,
      };
      const payload = { type: 'event_callback', event_id: eventId, event: { ...message, ...event } };
      send({ type: 'events_api', envelope_id: `env-${++count}`, accepts_response_payload: false, payload });
    },
    // Other methods, such as edits of a message, are left out.
    texts: () => posted.flatMap((message) => (message.method === 'chat.postMessage' ? [String(message.text)] : [])),
  };
}
