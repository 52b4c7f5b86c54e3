/*
 * Sends files to a peer and fetches the ones that people send, by way of a media store that holds
 * them under AES-128-ECB. On the way out, a file gets a fresh key, the gateway hands out an upload
 * address, and the store answers with a parameter that goes into the message item together with
 * the key. On the way in, the address and key come from the message, and the body is decrypted
 * while it is being received. Both directions must agree on how keys are written, which mediaKey
 * settles for reading.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { asText, asTrimmed, type JsonObject } from '../../../../common/json.ts';
import type { DeliveredFile } from '../../../../common/message/record.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import type { PluginContext } from '../../contract.ts';
import { isPicture } from '../shared/pictures.ts';
import { receiveFile } from '../shared/received-files.ts';
import { fetchWithin, sendFailure } from '../shared/requests.ts';
import { type Gateway, gatewayError, isRealAddress, withoutSlash } from './gateway.ts';

/**
 * 50 MiB for files that go out. They are held in memory twice, plain and encrypted, whereas
 * received ones are passed on as a stream.
 */
const MAX_MEDIA_BYTES = 52_428_800;
const MAX_RECEIVED_MB = 1024;
const TRANSFER_MS = 120_000;
const VIDEO_EXTS = new Set(['.mp4', '.mov', '.m4v', '.avi', '.mkv']);
/**
 * These are the media types for getuploadurl, not the item types in a message: a video is 2 here,
 * but its item has type 5.
 */
const [UPLOAD_IMAGE, UPLOAD_VIDEO, UPLOAD_FILE] = [1, 2, 3];

/** A picture, file or video that somebody sent. */
export interface MediaEntry {
  kind: 'image' | 'file' | 'video';
  media: JsonObject;
  /** Some pictures bring their key beside the rest. */
  topAeskey: string;
  fileName: string;
}

/** The key of one file; nothing for a file that is not encrypted. */
export function mediaKey(topAeskey: string, aesKey: string): Buffer | undefined {
  // A key in plain hex comes first, and aesKey isn't even looked at then.
  if (/^[\da-f]{32}$/i.test(topAeskey)) return Buffer.from(topAeskey, 'hex');
  if (!aesKey) return undefined;
  // The base64 text may hold the 16 raw bytes or the 32 hex digits that spell them. The decoded
  // length tells them apart, and anything else is an error, since decrypting with a wrong key
  // would yield rubbish.
  const decoded = Buffer.from(aesKey, 'base64');
  if (decoded.length === 16) return decoded;
  const hex = decoded.toString('latin1');
  if (/^[\da-f]{32}$/i.test(hex)) return Buffer.from(hex, 'hex');
  throw new Error(`bad aes_key (${decoded.length} bytes)`);
}

/**
 * Looks at the first bytes: 89 50 is PNG, "GI" is GIF, and "WEBP" at offset 8 is WebP. Whatever
 * else comes, even an empty head, is named .jpg.
 */
function imageExtension(head: Buffer): string {
  if (head.toString('hex', 0, 2) === '8950') return '.png';
  if (head.toString('latin1', 0, 2) === 'GI') return '.gif';
  return head.toString('latin1', 8, 12) === 'WEBP' ? '.webp' : '.jpg';
}

/**
 * Names for media that come without one. They are functions because a picture's ending depends on
 * its content.
 */
const USUAL_NAMES = {
  image: (head: Buffer) => `image${imageExtension(head)}`,
  video: () => 'video.mp4',
  file: () => 'file.bin',
};

/** Moves files through the store that lies beside the gateway, where all of them are encrypted. */
export function createMedia(ctx: PluginContext, gateway: Gateway, signal: AbortSignal) {
  async function uploadOnce(url: string, body: Uint8Array<ArrayBuffer>): Promise<string> {
    const headers = { 'Content-Type': 'application/octet-stream' };
    const response = await fetchWithin({ ms: TRANSFER_MS, signal }, 'cdn upload', url, {
      method: 'POST',
      headers,
      body,
    });
    const parameter = response.headers.get('x-encrypted-param');
    // The parameter is the only way to find the file again, so a 200 without it counts as a
    // failure too.
    if (response.status === 200 && parameter) return parameter;
    // A 4xx answer would be the same the next time, so it is marked as fatal and upload doesn't
    // repeat it.
    const isFinal = response.status >= 400 && response.status < 500;
    const reason = response.headers.get('x-error-message') ?? '';
    throw sendFailure(`cdn upload: status=${response.status} ${reason}`, { fatal: isFinal });
  }

  async function upload(peer: string, bytes: Buffer, mediaType: number | undefined) {
    // A new key for each upload. ECB takes no initialization vector, hence the null below.
    const key = randomBytes(16);
    const cipher = createCipheriv('aes-128-ecb', key, null);
    // Padding always adds 1 to 16 bytes, so 100000 bytes become 100016. The gateway is told both
    // sizes, but the checksum is that of the plain bytes.
    const encrypted = Buffer.concat([cipher.update(bytes), cipher.final()]);
    const aeskey = key.toString('hex');
    const answer = await gateway.post(
      'getuploadurl',
      {
        filekey: randomBytes(16).toString('hex'),
        media_type: mediaType,
        to_user_id: peer,
        rawsize: bytes.length,
        rawfilemd5: createHash('md5').update(bytes).digest('hex'),
        filesize: encrypted.length,
        no_need_thumb: true,
        aeskey,
        base_info: gateway.baseInfo(),
      },
      { signal },
    );
    const url = asTrimmed(answer.upload_full_url);
    if (!url) throw gatewayError('getuploadurl', answer);
    // One more try with the same address and bytes, unless the refusal was final or the channel is
    // stopping.
    const parameter = await uploadOnce(url, encrypted).catch((error: Error & { fatal?: boolean }) => {
      if (error.fatal === true || signal.aborted) throw error;
      return uploadOnce(url, encrypted);
    });
    // The key travels as base64 of its 32 hex digits, not of its 16 bytes. This is the second form
    // that mediaKey understands.
    const media = { encrypt_query_param: parameter, aes_key: Buffer.from(aeskey).toString('base64'), encrypt_type: 1 };
    return { media, size: encrypted.length };
  }

  return {
    /** Uploads a file and gives the message item that shows it. */
    async itemFor(peer: string, { path, name }: DeliveredFile): Promise<JsonObject> {
      const file = ctx.resolveFile(path);
      const { size } = await stat(file);
      // Checked before reading, so that a huge file never gets into memory. Exactly the limit
      // still passes.
      if (size > MAX_MEDIA_BYTES) throw new Error(`file too large (${size} bytes > ${MAX_MEDIA_BYTES})`);
      // The shown name, not the path, decides whether the file goes as a picture, a video or a
      // plain file.
      const shown = name || basename(file);
      const bytes = await readFile(file);
      if (isPicture(shown)) {
        const sent = await upload(peer, bytes, UPLOAD_IMAGE);
        return { type: 2, image_item: { media: sent.media, mid_size: sent.size } };
      }
      if (VIDEO_EXTS.has(extname(shown).toLowerCase())) {
        const sent = await upload(peer, bytes, UPLOAD_VIDEO);
        return { type: 5, video_item: { media: sent.media, video_size: sent.size } };
      }
      const { media } = await upload(peer, bytes, UPLOAD_FILE);
      // Here the length is that of the plain file, as text, while pictures and videos give the
      // encrypted size as a number.
      return { type: 4, file_item: { media, file_name: shown, len: String(bytes.length) } };
    },

    /** Fetches, decrypts and saves a file, and gives its path. */
    async download({ kind, media, topAeskey, fileName }: MediaEntry): Promise<string> {
      const parameter = asText(media.encrypt_query_param);
      // An address in the settings replaces the built-in one. It matters only when the message
      // brings no full_url.
      const store = withoutSlash(asTrimmed(ctx.config.cdnUrl) || SERVICE_ADDRESSES.rorevurMedia);
      const url =
        asTrimmed(media.full_url) ||
        (parameter && `${store}/download?encrypted_query_param=${encodeURIComponent(parameter)}`);
      if (!url) throw new Error('media has no url');
      if (!isRealAddress(url)) throw new Error('plugins.wechat-rorevur.cdnUrl is not set');
      const response = await fetchWithin({ ms: TRANSFER_MS, signal }, 'download', url);
      if (!response.ok) throw new Error(`download HTTP ${response.status}`);
      // A malformed key throws here, before anything is handed over for saving.
      const key = mediaKey(topAeskey, asText(media.aes_key));
      return receiveFile(response.body, {
        folder: join(ctx.paths.ostrelRoot, 'uploads', 'wechat'),
        maxMb: MAX_RECEIVED_MB,
        name: fileName || USUAL_NAMES[kind],
        ...(key && { decipher: createDecipheriv('aes-128-ecb', key, null) }),
      });
    },
  };
}
