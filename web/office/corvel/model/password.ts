/*
 * Makes and checks password records. One that names an algorithm is compared by a salted digest,
 * hashed again as often as the record says; one with an empty name falls back to the 16-bit sum.
 */
import { sha } from '../../suite/crypto/sha.ts';
import type { PasswordHash } from './workbook.ts';

/** Passwords of protected sheets, as files keep them. They keep nobody from reading: the cells are not encrypted. */

const SPINS = 100_000;

/**
 * Null for an algorithm that `sha` doesn't have, which equals no stored hash, so `isPassword` then
 * answers false.
 */
function digest(text: string, { algorithm, salt = '', spins = 0 }: PasswordHash): string | null {
  const hash = sha.get(algorithm);
  if (!hash) return null;
  const bytes = new Uint8Array(text.length * 2);
  const view = new DataView(bytes.buffer);
  // Two bytes for each UTF-16 unit, low byte first.
  for (let i = 0; i < text.length; i++) view.setUint16(i * 2, text.charCodeAt(i), true);
  const start = Uint8Array.from(atob(salt), (char) => char.charCodeAt(0));
  const joined = new Uint8Array(start.length + bytes.length);
  joined.set(start);
  joined.set(bytes, start.length);
  let result = hash(joined);
  const next = new Uint8Array(result.length + 4);
  const counter = new DataView(next.buffer);
  // Each round hashes the last result followed by the round's number, counted from 0.
  for (let i = 0; i < spins; i++) {
    next.set(result);
    counter.setUint32(result.length, i, true);
    result = hash(next);
  }
  return encoded(result);
}

const encoded = (bytes: Uint8Array): string => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));

/** The 16-bit sum of old files. */
function oldHash(text: string): string {
  let sum = 0;
  for (let i = text.length - 1; i >= 0; i--) {
    // Rotates 15 bits left by one. For "a" the sum goes 0x61, 0xC2, and the last line gives
    // "CE88".
    sum = ((sum >> 14) & 1) | ((sum << 1) & 0x7fff);
    sum ^= text.charCodeAt(i) & 0xff;
  }
  sum = ((sum >> 14) & 1) | ((sum << 1) & 0x7fff);
  return (sum ^ text.length ^ 0xce4b).toString(16).toUpperCase().padStart(4, '0');
}

export function hashPassword(text: string): PasswordHash {
  const salt = encoded(crypto.getRandomValues(new Uint8Array(16)));
  const record = { algorithm: 'SHA-512', hash: '', salt, spins: SPINS };
  return { ...record, hash: digest(text, record) ?? '' };
}

export function isPassword(text: string, password: PasswordHash): boolean {
  if (password.algorithm) return digest(text, password) === password.hash;
  // The stored text may be in small letters or lack leading zeros.
  return oldHash(text) === password.hash.toUpperCase().padStart(4, '0');
}
