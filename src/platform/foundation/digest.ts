import { createHash, createHmac, createSecretKey, type KeyObject } from 'node:crypto';

/** SHA-256 as 64 lower-case hexadecimal digits; a text is hashed as UTF-8. */
export function sha256Hex(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

/** Taking in a key costs more than signing a line with it, so a key that is kept is taken in once. */
const keys = new WeakMap<Uint8Array, KeyObject>();

export function hmacSha256Hex(key: string | Uint8Array, text: string): string {
  return createHmac('sha256', typeof key === 'string' ? key : keyObject(key))
    .update(text)
    .digest('hex');
}

function keyObject(bytes: Uint8Array): KeyObject {
  const known = keys.get(bytes) ?? createSecretKey(bytes);
  keys.set(bytes, known);
  return known;
}
