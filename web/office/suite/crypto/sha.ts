import { sha1 } from '@noble/hashes/legacy.js';
import { sha256, sha384, sha512 } from '@noble/hashes/sha2.js';

type Digest = (bytes: Uint8Array) => Uint8Array;

const BY_NAME = new Map<string, Digest>([
  ['SHA-1', sha1],
  ['SHA-256', sha256],
  ['SHA-384', sha384],
  ['SHA-512', sha512],
]);

/** Digests that need no waiting, which a password that is hashed 100,000 times could not afford. */
export const sha = {
  sha1,
  sha256,
  sha384,
  sha512,
  /** By the browser's name for the algorithm, spelled exactly so. */
  get: (name: string): Digest | null => BY_NAME.get(name) ?? null,
} satisfies Record<string, Digest | ((name: string) => Digest | null)>;
