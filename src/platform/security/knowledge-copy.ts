import { hash } from 'node:crypto';

const GRAM_LENGTH = 3;
const MAX_DISTANCE = 6;
/** Shorter texts are never judged: quoting a sentence or two is not copying. */
const MIN_LENGTH = 80;
const MIN_LENGTH_RATIO = 0.85;

/** A passage that a knowledge search returned, with its fingerprint where that is already known. */
export type KnowledgePrint = string | { snippet: string; hash?: string };

/** A 64-bit SimHash over character trigrams, as 16 hex digits. Letter case and white space make no difference. */
export function simhash64(text: string): string {
  const plain = normalize(text);
  const grams = plain ? Math.max(1, plain.length - GRAM_LENGTH + 1) : 0;
  let votes = Array.from({ length: 64 }, () => 0);
  for (let at = 0; at < grams; at++) {
    const digest = hash('sha256', plain.slice(at, at + GRAM_LENGTH), 'buffer');
    votes = votes.map((vote, bit) => vote + (digest.readUInt8(bit >> 3) & (0x80 >> (bit & 7)) ? 1 : -1));
  }
  const bits = votes.map((vote) => (vote > 0 ? '1' : '0')).join('');
  return BigInt(`0b${bits}`).toString(16).padStart(16, '0');
}

/** Whether a reply is a near-verbatim copy of one of the passages. */
export function outputCopiesKnowledge(reply: string, snippets: readonly KnowledgePrint[] = []): boolean {
  const { length } = normalize(reply);
  if (length < MIN_LENGTH) return false;
  let fingerprint: string | undefined;
  return snippets.some((entry) => {
    const { snippet, hash: stored = '' } = typeof entry === 'string' ? { snippet: entry } : entry;
    const other = normalize(snippet).length;
    if (other < MIN_LENGTH || Math.min(length, other) / Math.max(length, other) < MIN_LENGTH_RATIO) return false;
    fingerprint ??= simhash64(reply);
    return distance(fingerprint, /^[0-9a-f]{16}$/.test(stored) ? stored : simhash64(snippet)) <= MAX_DISTANCE;
  });
}

function normalize(text: string): string {
  return text.toLowerCase().replace(/\s+/g, '');
}

/** The number of bits in which two fingerprints differ. */
function distance(a: string, b: string): number {
  return (BigInt(`0x${a}`) ^ BigInt(`0x${b}`)).toString(2).replaceAll('0', '').length;
}
