import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { buffer, json } from 'node:stream/consumers';
import { sendJson, serve } from '../loopback.ts';

type Body = Record<string, unknown>;

/** The WeChat gateway on loopback, with the store of its files. */
export async function rorevurGateway() {
  const requests: string[] = [];
  const sent: Body[] = [];
  const keys = new Map<string, Buffer>();
  const stored = new Map<string, Buffer>();
  const uploads: Buffer[] = [];
  /** What the phone does, answer by answer; then it waits. */
  const statuses: Body[] = [];
  const messages: Body[] = [];
  const refusals: { endpoint: string; answer: Body }[] = [];
  const news = new EventTarget();
  let isExpired = false;
  let count = 0;

  const { url } = await serve(async (req, res) => {
    const address = new URL(req.url ?? '', 'http://a.test');
    const endpoint = address.pathname.split('/ilink/bot/')[1] ?? '';
    requests.push(endpoint + address.search || address.pathname);
    if (address.pathname.startsWith('/store/')) {
      const bytes = stored.get(address.searchParams.get('encrypted_query_param') ?? '');
      return res.writeHead(bytes ? 200 : 404).end(bytes);
    }
    if (address.pathname.startsWith('/upload/')) {
      const decipher = createDecipheriv('aes-128-ecb', keys.get(address.pathname) ?? '', null);
      uploads.push(Buffer.concat([decipher.update(await buffer(req)), decipher.final()]));
      return res.writeHead(200, { 'x-encrypted-param': `p${uploads.length}` }).end();
    }
    const body = req.method === 'POST' ? ((await json(req)) as Body) : {};
    const refusal = refusals.findIndex((each) => each.endpoint === endpoint);
    if (refusal >= 0) return sendJson(res, refusals.splice(refusal, 1)[0]?.answer);
    if (endpoint === 'get_bot_qrcode') {
      return sendJson(res, { qrcode: `q${++count}`, qrcode_img_content: `https://scan.test/${count}` });
    }
    if (endpoint === 'get_qrcode_status') return sendJson(res, statuses.shift() ?? { status: 'wait' });
    if (req.headers.authorization !== 'Bearer bot-token') return sendJson(res, {}, 401);
    switch (endpoint) {
      case 'getupdates': {
        if (isExpired) return sendJson(res, { errcode: -14, errmsg: 'session timeout' });
        const from = Number(body.get_updates_buf);
        if (messages.length <= from)
          await once(news, 'message', { signal: AbortSignal.timeout(30_000) }).catch(() => {});
        if (isExpired) return sendJson(res, { errcode: -14 });
        return sendJson(res, { ret: 0, msgs: messages.slice(from), get_updates_buf: String(messages.length) });
      }
      case 'getconfig':
        return sendJson(res, { ret: 0, typing_ticket: 'ticket' });
      case 'getuploadurl': {
        const path = `/upload/${++count}`;
        keys.set(path, Buffer.from(String(body.aeskey), 'hex'));
        return sendJson(res, { upload_full_url: url + path });
      }
      case 'sendmessage':
        sent.push(body.msg as Body);
        return sendJson(res, {});
      default:
        return sendJson(res, { ret: 0 });
    }
  });

  const itemsSent = () => sent.flatMap(({ item_list: items }) => items as Body[]);

  return {
    url,
    requests,
    sent,
    uploads,
    statuses,
    refusals,
    itemsSent,
    texts: () => itemsSent().flatMap(({ text_item: item }) => (item ? [(item as { text: string }).text] : [])),
    /** The phone confirms. */
    confirm: (more = {}) =>
      statuses.push({
        status: 'confirmed',
        bot_token: 'bot-token',
        ilink_bot_id: 'bot',
        ilink_user_id: 'ann',
        ...more,
      }),
    expire(): void {
      isExpired = true;
      news.dispatchEvent(new Event('message'));
    },
    say(items: string | Body[], more: Body = {}): void {
      const list = typeof items === 'string' ? [{ type: 1, text_item: { text: items } }] : items;
      const common = { message_type: 1, message_state: 2, message_id: ++count, from_user_id: 'ann' };
      messages.push({ ...common, context_token: `c${count}`, item_list: list, ...more });
      news.dispatchEvent(new Event('message'));
    },
    /** Puts an encrypted file into the store, and gives what a message says of it. */
    store(bytes: Buffer) {
      const key = randomBytes(16);
      const cipher = createCipheriv('aes-128-ecb', key, null);
      const id = `s+${++count}`;
      stored.set(id, Buffer.concat([cipher.update(bytes), cipher.final()]));
      return { encrypt_query_param: id, aes_key: Buffer.from(key.toString('hex')).toString('base64') };
    },
  };
}
