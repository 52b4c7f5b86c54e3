/** Crockford's base 32. */
const DIGITS = '0123456789abcdefghjkmnpqrstvwxyz';

/** The id of a document that is not stored yet, and that it keeps when it is: the time, then 80 random bits. */
export function pendingId(now = Date.now()): string {
  const time = Array.from({ length: 10 }, (_, place) => DIGITS[Math.floor(now / 32 ** (9 - place)) % 32]);
  const random = [...crypto.getRandomValues(new Uint8Array(16))].map((byte) => DIGITS[byte % 32]);
  return `k_${[...time, ...random].join('')}`;
}
