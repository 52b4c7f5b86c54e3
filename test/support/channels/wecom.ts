/*
 * Plays the WeCom gateway for a test: a WebSocket server that answers commands and pushes
 * callbacks, and an HTTP store for encrypted files on the same port. Each incoming frame is
 * recorded, pings excepted, and answered by `respond`; `say` and `event` push to the sockets that
 * are open at that moment. `store` encrypts a file and returns the address and key to put into a
 * message. `shown` works out from the recorded frames what the chats display.
 */
import { createCipheriv, createHash, randomBytes } from 'node:crypto';
import { type WebSocket, WebSocketServer } from 'ws';
import { serve } from '../loopback.ts';

interface Frame {
  cmd: string;
  headers: { req_id: string };
  body: Record<string, unknown>;
}

interface Upload {
  filename: string;
  md5: string;
  chunks: Buffer[];
}

/** The gateway of the AI bots on loopback, and the store of the files that people send. */
export async function wecomPlatform({ secret = 's' } = {}) {
  const sockets = new Set<WebSocket>();
  const frames: Frame[] = [];
  const uploads: Upload[] = [];
  const downloads: string[] = [];
  const files = new Map<string, { bytes: Buffer; name: string }>();
  /** Commands that are refused, each once. */
  const refusals: { cmd: string; errcode: number }[] = [];
  let count = 0;

  const { url, port, server } = await serve((req, res) => {
    const id = (req.url ?? '').slice(1);
    downloads.push(id);
    const file = files.get(id);
    if (!file) return res.writeHead(404).end();
    if (file.name) res.setHeader('content-disposition', `attachment; filename="${encodeURIComponent(file.name)}"`);
    return res.end(file.bytes);
  });

  function respond({ cmd, body }: Frame): object {
    const refusal = refusals.findIndex((each) => each.cmd === cmd);
    // Comes first, so any command can be refused, the subscription included. A refused frame has
    // already been recorded in `frames`.
    if (refusal >= 0) return { errcode: refusals.splice(refusal, 1)[0]?.errcode, errmsg: 'refused' };
    if (cmd === 'aibot_subscribe' && body.secret !== secret) return { errcode: 40001, errmsg: 'invalid secret' };
    // The upload id is the same each time, so chunks belong to the upload begun last, and uploads
    // must not overlap.
    const upload = uploads.at(-1);
    switch (cmd) {
      case 'aibot_upload_media_init':
        uploads.push({ filename: String(body.filename), md5: String(body.md5), chunks: [] });
        return { errcode: 0, body: { upload_id: 'u' } };
      case 'aibot_upload_media_chunk':
        upload?.chunks.push(Buffer.from(String(body.base64_data), 'base64'));
        return { errcode: 0 };
      case 'aibot_upload_media_finish': {
        const whole = createHash('md5')
          .update(Buffer.concat(upload?.chunks ?? []))
          .digest('hex');
        // The chunks are joined in order of arrival, so one that is lost or out of place changes
        // the digest and fails the upload.
        return whole === upload?.md5 ? { errcode: 0, body: { media_id: 'm', type: 'file' } } : { errcode: 1 };
      }
      default:
        return { errcode: 0, errmsg: 'ok' };
    }
  }

  new WebSocketServer({ server }).on('connection', (socket, req) => {
    // The gateway finds these names in this letter case only.
    if (!['Sec-WebSocket-Key', 'Upgrade', 'Connection'].every((name) => req.rawHeaders.includes(name))) {
      return socket.close();
    }
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    socket.on('message', (bytes: Buffer) => {
      const frame = JSON.parse(bytes.toString()) as Frame;
      if (frame.cmd !== 'ping') frames.push(frame);
      // The answer repeats the request's id, by which the client can match the two.
      socket.send(JSON.stringify({ headers: { req_id: frame.headers.req_id }, ...respond(frame) }));
    });
  });

  const callback = (cmd: string, body: object) => {
    const frame = JSON.stringify({ cmd, headers: { req_id: `req-${++count}` }, body });
    for (const socket of sockets) socket.send(frame);
  };

  return {
    url: `ws://127.0.0.1:${port}`,
    sockets,
    frames,
    uploads,
    downloads,
    refusals,
    // The id is formed before `callback` raises the counter: a first event is `e0` in the frame
    // `req-1`.
    event: (eventtype: string) => callback('aibot_event_callback', { msgid: `e${count}`, event: { eventtype } }),
    /** Somebody writes; without more, Ann in her own chat. */
    say(message: Record<string, unknown> | string, msgid = `m${++count}`): void {
      const given = typeof message === 'string' ? { msgtype: 'text', text: { content: message } } : message;
      // `given` comes last, so a message may name another sender or chat type.
      callback('aibot_msg_callback', { msgid, chattype: 'single', from: { userid: 'ann' }, ...given });
    },
    /** Encrypts a file as the platform does, and gives what a message says of it. */
    store(bytes: Buffer, name = '') {
      const key = randomBytes(32);
      // The vector is the first half of the key. Automatic padding is off because it would fill to
      // 16 bytes, while this format fills to 32.
      const cipher = createCipheriv('aes-256-cbc', key, key.subarray(0, 16)).setAutoPadding(false);
      // Between 1 and 32 bytes, each holding the count: 30 bytes get two of value 2, and 32 bytes
      // get a whole block more.
      const padding = 32 - (bytes.length % 32);
      const padded = Buffer.concat([bytes, Buffer.alloc(padding, padding)]);
      const id = `f${++count}`;
      files.set(id, { bytes: Buffer.concat([cipher.update(padded), cipher.final()]), name });
      // 32 bytes make 44 base64 characters, the last an equals sign; without it the key has 43.
      return { url: `${url}/${id}`, aeskey: key.toString('base64').replace(/=+$/, '') };
    },
    /** What shows in the chats: each stream once, as it ended or stands, and every message. */
    shown(): string[] {
      const streams = new Map<unknown, string>();
      for (const { cmd, body } of frames) {
        const { id, content } = (body.stream ?? body.markdown ?? {}) as { id?: string; content?: string };
        // A later frame of a stream overwrites its text but keeps its place in the map. A message
        // without an id is keyed by its own body object, so two equal texts both show.
        if (cmd === 'aibot_respond_msg' || cmd === 'aibot_send_msg') streams.set(id ?? body, content ?? '');
      }
      return [...streams.values()];
    },
  };
}
