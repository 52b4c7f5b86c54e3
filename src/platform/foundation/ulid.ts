import { randomBytes } from 'node:crypto';

/** Crockford's base 32, in lower case because the patterns that find ids in text accept nothing else. */
const ALPHABET = '0123456789abcdefghjkmnpqrstvwxyz';

function encode(value: bigint, length: number): string {
  let text = '';
  for (let rest = value; text.length < length; rest >>= 5n) text = ALPHABET.charAt(Number(rest & 31n)) + text;
  return text;
}

function random80Bits(): bigint {
  return BigInt(`0x${randomBytes(10).toString('hex')}`);
}

let last = { time: -1, random: 0n };

/** A 26-character id; those of one process sort in the order in which they were made. */
export function genUlid(prefix?: string): string {
  const time = Date.now();
  last = { time, random: time === last.time ? last.random + 1n : random80Bits() };
  const id = encode(BigInt(time), 10) + encode(last.random, 16);
  return prefix ? `${prefix}_${id}` : id;
}

/** The id of a knowledge base: all random, so that bases made in the same millisecond differ. */
export function genKbId(): string {
  return `b_${encode(random80Bits(), 10)}`;
}
