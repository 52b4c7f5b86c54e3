// A sealed value is "enc:v1:" and the base64 of IV, tag and ciphertext under AES-256-GCM.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const PREFIX = 'enc:v1:';
const SEALED = /^enc:v1:[A-Za-z0-9+/]+={0,2}$/;
const IV_BYTES = 12;
const HEADER_BYTES = IV_BYTES + 16;

function payload(sealed: string): Buffer {
  return Buffer.from(sealed.slice(PREFIX.length), 'base64');
}

export function isSealed(text: string): boolean {
  return SEALED.test(text) && payload(text).length > HEADER_BYTES;
}

export function seal(plain: string, key: Buffer): string {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  const ciphertext = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()]);
  return PREFIX + Buffer.concat([iv, cipher.getAuthTag(), ciphertext]).toString('base64');
}

/** The plain text, or undefined when the key is not the right one or the value was altered. */
export function unseal(sealed: string, key: Buffer): string | undefined {
  const bytes = payload(sealed);
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, IV_BYTES));
    decipher.setAuthTag(bytes.subarray(IV_BYTES, HEADER_BYTES));
    return Buffer.concat([decipher.update(bytes.subarray(HEADER_BYTES)), decipher.final()]).toString('utf8');
  } catch {
    return undefined;
  }
}
