import { createDecipheriv, type Decipheriv } from 'node:crypto';
import { closeSync, fstatSync, ftruncateSync, openSync, readSync } from 'node:fs';
import { basename, join } from 'node:path';
import { asNumber, asText, type JsonObject } from '../../../../common/json.ts';
import { attachmentName } from '../../../../platform/net/response-body.ts';
import type { PluginContext } from '../../contract.ts';
import { receiveFile } from '../shared/received-files.ts';
import { fetchWithin } from '../shared/requests.ts';

export type MediaKind = 'image' | 'file' | 'video';

const SIGNATURES: readonly (readonly [hex: string, extension: string])[] = [
  ['8950', '.png'],
  ['ffd8', '.jpg'],
  ['474946', '.gif'],
  ['25504446', '.pdf'],
];
const EXTENSIONS = { image: '.jpg', video: '.mp4', file: '.bin' } as const;

export const mediaLimitMb = ({ config }: Pick<PluginContext, 'config'>): number => asNumber(config.mediaMaxMb) || 20;

export function decodeAesKey(aeskey: string): Buffer {
  const text = aeskey.trim();
  const decoded = Buffer.from(text, 'base64');
  if (decoded.length === 32) return decoded;
  const literal = Buffer.from(text);
  if (text.length === 32 && literal.length === 32) return literal;
  throw new Error(`bad aeskey (decoded ${decoded.length} bytes)`);
}

function decipherWith(aeskey: string): Decipheriv {
  const key = decodeAesKey(aeskey);
  // The padding goes to 32 bytes, which the cipher itself doesn't know.
  return createDecipheriv('aes-256-cbc', key, key.subarray(0, 16)).setAutoPadding(false);
}

/** Drops the padding, whose length its last byte tells. */
function dropPadding(file: string): void {
  const fd = openSync(file, 'r+');
  try {
    const { size } = fstatSync(fd);
    const last = Buffer.alloc(1);
    readSync(fd, last, 0, 1, Math.max(0, size - 1));
    const [padding = 0] = last;
    if (padding >= 1 && padding <= 32 && padding <= size) ftruncateSync(fd, size - padding);
  } finally {
    closeSync(fd);
  }
}

function sniffExtension(head: Buffer, kind: MediaKind): string {
  const start = head.length >= 4 ? head.toString('hex') : '';
  return SIGNATURES.find(([signature]) => start.startsWith(signature))?.[1] ?? EXTENSIONS[kind];
}

/** Fetches, decrypts and saves a file that somebody sent. */
export async function downloadMedia(ctx: PluginContext, { url, aeskey }: JsonObject, kind: MediaKind) {
  if (!asText(url)) throw new Error(`${kind}: no url`);
  const response = await fetchWithin({ ms: 60_000 }, 'download', asText(url));
  if (!response.ok) throw new Error(`download: ${response.status}`);
  const given = attachmentName(response);
  const key = asText(aeskey);
  const path = await receiveFile(response.body, {
    folder: join(ctx.paths.ostrelRoot, 'uploads', 'wecom'),
    maxMb: mediaLimitMb(ctx),
    name: (head) => given || `${kind}${sniffExtension(head, kind)}`,
    ...(key && { decipher: decipherWith(key), finish: dropPadding }),
  });
  return { path, name: given || basename(path) };
}
