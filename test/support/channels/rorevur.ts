/*
 * Plays the gateway and checks each request strictly. A client fetches a code, polls its status
 * until `confirm` has queued an agreement, and then uses the assigned address with the new token:
 * `notifystart` first, then `getupdates` for messages and `sendmessage` for answers. Media takes a
 * detour: `beginUpload` notes the sizes and key, `takeUpload` decrypts the bytes, and `checkMedia`
 * compares the message with both. A failed check throws, `serve`'s handler records it as a slip,
 * and the end of the test reports the slips.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { whenDone } from '../lifetime.ts';
import { sendJson, serve } from '../loopback.ts';

type Fields = Record<string, unknown>;

/**
 * Made by `beginUpload` without `bytes`, which `takeUpload` adds once the content has passed its
 * checks. Its index in `uploads` is its id in the upload address and in `sent-0`, `sent-1` and so
 * on.
 */
interface Upload {
  to: unknown;
  itemType: number;
  key: string;
  md5: unknown;
  size: number;
  cipherSize: number;
  bytes?: Buffer;
}

/** What kind of message item an upload's `media_type` is for. */
const ITEM_TYPES: Readonly<Record<string, number>> = { 1: 2, 2: 5, 3: 4 };
/**
 * 32 lower-case hex digits, thus the 16 bytes of an AES-128 key.
 */
const HEX_KEY = /^[\da-f]{32}$/;
/**
 * After the prefix comes a random UUID: the fixed 4 is its version, and one of 8, 9, a or b its
 * variant.
 */
const CLIENT_ID = /^ostrel-[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/;
/** The platform takes no longer text. */
const MAX_TEXT_BYTES = 4096;

/**
 * Turns a missing object into an empty one, so that a check further on fails with its own message
 * instead of a type error.
 */
const fieldsOf = (value: unknown) => (value ?? {}) as Fields;

/**
 * ECB has no initialization vector, hence the null. The default padding adds 1 to 16 bytes.
 */
function encrypt(bytes: Buffer, key: Buffer): Buffer {
  const cipher = createCipheriv('aes-128-ecb', key, null);
  return Buffer.concat([cipher.update(bytes), cipher.final()]);
}

function decrypt(bytes: Buffer, key: Buffer): Buffer {
  const decipher = createDecipheriv('aes-128-ecb', key, null);
  return Buffer.concat([decipher.update(bytes), decipher.final()]);
}

/**
 * The gateway on loopback: its login entry, the message gateway that it assigns to a bot, and the media store. It holds
 * its clients to the protocol; the first slip is refused, and fails the test.
 */
export async function rorevurGateway() {
  const slips: string[] = [];
  const requests: string[] = [];
  /** What becomes of the code that is on show; without more it waits to be scanned. */
  const statuses: Fields[] = [];
  /** Answers in place of the gateway's own, each used once. */
  const refusals: { endpoint: string; answer: Fields }[] = [];
  // Only ever grows, because a cursor is a position in it.
  const messages: Fields[] = [];
  const sent: Fields[] = [];
  const uploads: Upload[] = [];
  const files = new Map<string, Buffer>();
  // The context tokens handed out with each user's messages. A user without an entry has never
  // written, and can be sent nothing.
  const contexts = new Map<unknown, Set<unknown>>();
  // Shared by the header values, client ids and file keys.
  const used = new Set<unknown>();
  const news = new EventTarget();
  let codes = 0;
  // Counts the logins. The number is part of the token, so a new login makes the previous token
  // invalid.
  let bindings = 0;
  let isBound = false;
  let isPolled = false;

  // The assertion signature lets the compiler narrow the checked value in the lines after a call.
  function must(isSo: unknown, what: string): asserts isSo {
    if (!isSo) throw new Error(what);
  }

  function onlyOnce(value: unknown, what: string): void {
    must(!used.has(value), `${what} is used again`);
    used.add(value);
  }

  function checkHeaders({ headers, method }: IncomingMessage, isLogin: boolean): void {
    must(headers['ilink-app-id'] === 'bot' && headers['ilink-app-clientversion'] === '132099', 'client headers');
    // A login request must carry no authorization at all: the header has to be undefined.
    const credential = isLogin ? undefined : `Bearer token-${bindings}`;
    must(headers.authorization === credential, 'authorization');
    if (method !== 'POST') return;
    must(headers['content-type'] === 'application/json', 'content type');
    must(headers.authorizationtype === 'ilink_bot_token', 'authorization type');
    // The header is the base64 form of a decimal number below 2^32: `MTIz` stands for 123. A
    // missing header fails the pattern.
    const uin = Buffer.from(String(headers['x-wechat-uin']), 'base64').toString();
    must(/^\d{1,10}$/.test(uin) && Number(uin) < 2 ** 32, 'x-wechat-uin');
    // The prefix keeps these numbers apart from the other values in `used`, and each POST needs a
    // fresh one.
    onlyOnce(`uin ${uin}`, 'x-wechat-uin');
  }

  const knows = (user: unknown, context: unknown) => contexts.get(user)?.has(context) === true;

  function checkMedia(type: number, to: unknown, item: Fields, size: unknown): void {
    const { encrypt_query_param: id, aes_key: key, encrypt_type: kind } = fieldsOf(item.media);
    // `sent-3` leads to `uploads[3]`. A missing or malformed id gives NaN, finds no upload and
    // fails the next check.
    const upload = uploads[Number(String(id).replace('sent-', ''))];
    must(upload?.bytes && upload.to === to && upload.itemType === type, 'an item without its upload');
    // The key is the base64 form of the 32 hex digits as text, not of the 16 bytes they denote.
    must(kind === 1 && key === Buffer.from(upload.key).toString('base64'), 'media key');
    // A file states its plain size, as a string; an image or a video states its encrypted size, as
    // a number. The comparison is strict about the type.
    must(size === (type === 4 ? String(upload.size) : upload.cipherSize), 'media size');
  }

  function takeMessage(message: Fields): void {
    const { to_user_id: to, client_id: id, item_list: items } = message;
    must(message.from_user_id === '' && message.message_type === 2 && message.message_state === 2, 'message fields');
    must(CLIENT_ID.test(String(id)), 'client_id');
    onlyOnce(id, 'client_id');
    // The token must come from a message by the very user who is being answered.
    must(knows(to, message.context_token), 'context token');
    must(Array.isArray(items) && items.length === 1, 'a message has one item');
    const item = fieldsOf(items[0]);
    const [text, image, file, video] = [item.text_item, item.image_item, item.file_item, item.video_item].map(fieldsOf);
    if (item.type === 1) {
      // Counted in bytes, not characters: 4096 ASCII letters fit, but only 1365 characters of
      // three bytes.
      const bytes = Buffer.byteLength(String(text?.text));
      must(text?.text && bytes <= MAX_TEXT_BYTES, 'length of a text');
    } else if (item.type === 2) checkMedia(2, to, image ?? {}, image?.mid_size);
    else if (item.type === 5) checkMedia(5, to, video ?? {}, video?.video_size);
    else {
      must(item.type === 4 && file?.file_name, 'kind of item');
      checkMedia(4, to, file, file.len);
    }
    // Reached after the checks have passed, so a rejected message never shows in `sent`.
    sent.push(message);
  }

  function beginUpload(body: Fields): Fields {
    const { filekey, media_type: type, rawsize, filesize, aeskey } = body;
    must(HEX_KEY.test(String(filekey)) && HEX_KEY.test(String(aeskey)) && filekey !== aeskey, 'upload keys');
    onlyOnce(filekey, 'filekey');
    const [size, cipherSize] = [Number(rawsize), Number(filesize)];
    // The padding is there even when the size is a multiple of 16: 15 bytes become 16, and 16
    // become 32.
    must(cipherSize === 16 * Math.floor(size / 16 + 1), 'filesize');
    must(body.no_need_thumb === true && contexts.has(body.to_user_id), 'upload fields');
    const itemType = ITEM_TYPES[String(type)];
    must(itemType, 'media_type');
    uploads.push({ to: body.to_user_id, itemType, key: String(aeskey), md5: body.rawfilemd5, size, cipherSize });
    // The address has a space at either end, which the client has to cope with.
    return { upload_full_url: ` ${url}/store/upload/${uploads.length - 1} ` };
  }

  function takeUpload(res: ServerResponse, { headers }: IncomingMessage, index: number, body: Buffer): void {
    const upload = uploads[index];
    // The store takes no bot token: an authorization header is a slip here.
    must(upload && headers['content-type'] === 'application/octet-stream' && !headers.authorization, 'upload request');
    must(body.length === upload.cipherSize, 'length of the upload');
    const bytes = decrypt(body, Buffer.from(upload.key, 'hex'));
    // The digest is that of the plain bytes, so this also shows that the right key was used.
    must(createHash('md5').update(bytes).digest('hex') === upload.md5, 'md5 of the upload');
    upload.bytes = bytes;
    res.setHeader('x-encrypted-param', `sent-${index}`).end();
  }

  /** A cursor stands for all that came before it, so a client that loses one gets the messages again. */
  async function updatesSince(cursor: unknown): Promise<Fields> {
    must(isPolled, 'getupdates before notifystart');
    // An empty cursor starts at the beginning, and `after-2` skips two messages. Anything else
    // becomes NaN, which fails the next comparison.
    const from = cursor === '' ? 0 : Number(/^after-(\d+)$/.exec(String(cursor))?.[1]);
    must(from <= messages.length, 'cursor');
    // Remembered so that a login during the wait can be noticed afterwards.
    const binding = bindings;
    if (from === messages.length && isBound) {
      // A long poll: it ends with a message, with `expire`, or after 30 seconds, when the abort is
      // swallowed and the answer is an empty list with the same cursor.
      await once(news, 'news', { signal: AbortSignal.timeout(30_000) }).catch(() => {});
    }
    if (!isBound || binding !== bindings) {
      // After a lost session the client has to send `notifystart` again before it polls.
      isPolled = false;
      return { errcode: -14, errmsg: 'session timeout' };
    }
    return { ret: 0, msgs: messages.slice(from), get_updates_buf: `after-${messages.length}` };
  }

  function logIn(endpoint: string, query: URLSearchParams, body: Fields): Fields {
    if (endpoint === 'get_bot_qrcode') {
      must(query.get('bot_type') === '3' && Array.isArray(body.local_token_list), 'the request for a code');
      codes++;
      return { qrcode: `code/${codes}`, qrcode_img_content: `https://scan.test/${codes}` };
    }
    must(endpoint === 'get_qrcode_status', `${endpoint} at the login entry`);
    // Only the newest code counts; asking for another makes the earlier ones expire.
    if (query.get('qrcode') !== `code/${codes}`) return { status: 'expired' };
    // Each status request uses up one entry.
    const status = statuses.shift() ?? { status: 'wait' };
    if (status.status !== 'confirmed') return status;
    bindings++;
    isBound = true;
    // `status` is spread last, so it adds the user's id and may replace any of the fields before
    // it.
    return { bot_token: `token-${bindings}`, ilink_bot_id: 'bot', baseurl: `${url}/assigned/`, ...status };
  }

  function answer(endpoint: string, body: Fields): Fields | Promise<Fields> {
    const { channel_version: version, bot_agent: agent } = fieldsOf(body.base_info);
    // Checked ahead of the refusals, so a request that is to be refused must be well-formed too.
    must(version === '2.4.3' && /^\S+\/\S+/.test(String(agent)), 'base_info');
    const refusal = refusals.findIndex((each) => each.endpoint === endpoint);
    if (refusal >= 0) return refusals.splice(refusal, 1)[0]!.answer;
    const user = body.ilink_user_id;
    // Derived from the user, so `sendtyping` can be checked against `getconfig` without storing
    // anything.
    const ticket = `ticket of ${String(user)}`;
    switch (endpoint) {
      case 'msg/notifystart':
      case 'msg/notifystop':
        isPolled = endpoint === 'msg/notifystart';
        return {};
      case 'getupdates':
        return updatesSince(body.get_updates_buf);
      case 'getconfig':
        must(knows(user, body.context_token), 'context token');
        return { ret: 0, typing_ticket: ticket };
      case 'sendtyping':
        must(body.typing_ticket === ticket && (body.status === 1 || body.status === 2), 'typing');
        return { ret: 0 };
      case 'getuploadurl':
        return beginUpload(body);
      case 'sendmessage':
        takeMessage(fieldsOf(body.msg));
        return {};
      default:
        throw new Error(`no endpoint ${endpoint}`);
    }
  }

  async function handle(req: IncomingMessage, res: ServerResponse, body: Buffer): Promise<unknown> {
    const { pathname, search, searchParams } = new URL(req.url ?? '', 'http://a.test');
    // `/store/upload/0` fills both groups, while `/store/download` fills just the id and falls
    // through to the download.
    const [, store, id = ''] = /^\/store\/(upload\/)?(.*)$/.exec(pathname) ?? [];
    if (store) return takeUpload(res, req, Number(id), body);
    if (id) {
      const file = id === 'download' && files.get(searchParams.get('encrypted_query_param') ?? '');
      return res.writeHead(file ? 200 : 404).end(file || undefined);
    }
    // The prefix from `baseurl` tells the two entries apart: with it the request goes to `answer`,
    // without it to `logIn`.
    const [, assigned, endpoint = ''] = /^(\/assigned)?\/ilink\/bot\/(.+)$/.exec(pathname) ?? [];
    requests.push(endpoint + search);
    checkHeaders(req, !assigned);
    const fields = body.length > 0 ? JSON.parse(body.toString()) : {};
    return sendJson(res, await (assigned ? answer(endpoint, fields) : logIn(endpoint, searchParams, fields)));
  }

  const { url } = await serve(async (req, res) => {
    const body = await buffer(req);
    try {
      await handle(req, res, body);
    } catch (error) {
      // Kept besides the 400, because a client may swallow an error answer and the test would pass
      // unnoticed.
      slips.push(`${String(error)} in ${req.method} ${req.url}: ${body.toString().slice(0, 500)}`);
      res.writeHead(400).end(String(error));
    }
  });
  whenDone(() => {
    if (slips.length > 0) throw new Error(`The gateway was misused:\n${slips.join('\n')}`);
  });

  const itemsSent = () => sent.flatMap((message) => message.item_list as Fields[]);

  return {
    url,
    requests,
    statuses,
    refusals,
    sent,
    itemsSent,
    texts: () => itemsSent().flatMap((item) => (item.type === 1 ? [String(fieldsOf(item.text_item).text)] : [])),
    /** What has been uploaded, decrypted. */
    uploads: () => uploads.flatMap(({ bytes }) => bytes ?? []),

    /** The user "ann" scans the code and agrees. */
    confirm: () => void statuses.push({ status: 'confirmed', ilink_user_id: 'ann' }),

    /** The gateway forgets the bot. */
    expire(): void {
      isBound = false;
      // Wakes a waiting poll, which then reports the lost session at once.
      news.dispatchEvent(new Event('news'));
    },

    /** Somebody writes a text, or sends items; without more it is "ann". */
    say(content: string | Fields[], more: Fields = {}): void {
      const item_list = typeof content === 'string' ? [{ type: 1, text_item: { text: content } }] : content;
      const id = messages.length + 1;
      const message = { message_id: id, message_type: 1, message_state: 2, from_user_id: 'ann', item_list, ...more };
      const context = `context-${id}`;
      const known = contexts.get(message.from_user_id) ?? new Set();
      // The token is known before the message goes out, so even an immediate answer passes the
      // check.
      contexts.set(message.from_user_id, known.add(context));
      messages.push({ ...message, context_token: context });
      news.dispatchEvent(new Event('news'));
    },

    /** Puts a file into the store, encrypted. Its key is written in one of the two ways, by turns. */
    store(bytes: Buffer): Fields {
      const [id, key] = [`stored/${files.size}`, randomBytes(16)];
      files.set(id, encrypt(bytes, key));
      // `files` already holds the new entry: the first file makes the size 1 and gets its key as
      // hex text, the second gets the raw bytes.
      const written = files.size % 2 === 0 ? key : Buffer.from(key.toString('hex'));
      return { encrypt_query_param: id, aes_key: written.toString('base64') };
    },
  };
}
