/*
 * Builds, serialises, signs and validates the manifest that says which files a package holds, with
 * the size and SHA-256 of each. A single canonical text serves for signing and comparing, so
 * manifests that differ only in the order of their files count as equal. Validation turns the list
 * into a map by path, in which a caller can look up the entries of an archive.
 */
import { isWholeNumber } from '../../../common/numbers.ts';
import { compareText } from '../../../common/order.ts';
import { hmacSha256Hex, sha256Hex } from '../../../platform/foundation/digest.ts';
import { throwIfAborted } from '../abort.ts';
import { type ArchiveEntry, digestChunks, withSource } from './chunks.ts';
import { isSha256, MARKET_PACKAGE_MAX_BYTES, type Watch, zipError } from './format.ts';
import { canonicalPath, uniquePaths } from './paths.ts';

export interface FileDigest {
  sha256: string;
  size: number;
}

export interface MarketManifest {
  id: string;
  version: string;
  files: ({ path: string } & FileDigest)[];
}

export interface ManifestLimits {
  maxBytes?: number;
  /**
   * Gets the path in canonical form. A false answer refuses the whole manifest.
   */
  pathAllowed?: (path: string) => boolean;
}

/** The text that is signed, hashed and embedded. It must come out the same, to the byte, on every system. */
export function canonicalManifest({ id, version, files }: MarketManifest): string {
  // toSorted() copies, so the caller's list keeps its order.
  const sorted = files.toSorted((a, b) => compareText(a.path, b.path));
  return JSON.stringify({ id, version, files: sorted.map(({ path, sha256, size }) => [path, sha256, size]) });
}

/**
 * The signature covers the canonical text, so whoever verifies it must rebuild that text with the
 * files in the same order.
 */
export function signManifest(manifest: MarketManifest, apiKey: string): string {
  return hmacSha256Hex(apiKey, canonicalManifest(manifest));
}

/** The manifest of files that are in memory. */
export function buildManifest(id: string, version: string, files: ReadonlyMap<string, Buffer>): MarketManifest {
  return {
    id,
    version,
    files: [...files].map(([path, data]) => ({ path, sha256: sha256Hex(data), size: data.length })),
  };
}

export async function buildArchiveManifest(
  id: string,
  version: string,
  entries: readonly ArchiveEntry[],
  { maxBytes = MARKET_PACKAGE_MAX_BYTES, signal, onProgress }: { maxBytes?: number } & Watch = {},
): Promise<MarketManifest> {
  const addUniquePath = uniquePaths();
  const files: MarketManifest['files'] = [];
  let total = 0;
  for (const entry of entries) {
    throwIfAborted(signal);
    const path = addUniquePath(entry.path);
    const digest = await withSource(entry, ({ chunks }) =>
      digestChunks(chunks, signal, (bytes) => {
        onProgress?.({ phase: 'manifest', path, bytes });
        // The total runs across files and is tested per chunk, so an oversized package is refused
        // partway. With a cap of 100 and files of 60 and 50 bytes, the second throws once the sum
        // passes 100.
        if ((total += bytes) > maxBytes) throw zipError(`package exceeds ${maxBytes} bytes`);
      }),
    );
    files.push({ path, ...digest });
  }
  return { id, version, files };
}

/** What the manifest declares, by canonical path. */
export function validateManifest(
  { files }: MarketManifest,
  { maxBytes = MARKET_PACKAGE_MAX_BYTES, pathAllowed }: ManifestLimits = {},
): Map<string, FileDigest> {
  if (files.length === 0) throw zipError('empty manifest');
  const addUniquePath = uniquePaths();
  const declared = new Map<string, FileDigest>();
  let total = 0;
  for (const file of files) {
    const path = canonicalPath(file.path);
    if (pathAllowed && !pathAllowed(path)) throw zipError(`unsafe manifest path (${path})`);
    addUniquePath(path);
    const sha256 = file.sha256.toLowerCase();
    if (!isWholeNumber(file.size) || !isSha256(sha256)) throw zipError(`invalid manifest entry (${path})`);
    // Relies on the size test above: a NaN in the sum would make this comparison false for the
    // rest of the list.
    if ((total += file.size) > maxBytes) throw zipError(`package exceeds ${maxBytes} bytes`);
    // The digest is kept in lower case, so it can be compared directly with the hex output of a
    // hash.
    declared.set(path, { size: file.size, sha256 });
  }
  return declared;
}
