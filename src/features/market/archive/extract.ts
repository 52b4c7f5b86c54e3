/*
 * Unpacks a market archive into a folder and checks its bytes against a manifest on the way. The
 * directory is read first, then the manifest, and each must account for the other: a declared file
 * without an entry is refused before anything is written, an undeclared entry when the loop
 * reaches it. Package files stream from the handle through decoding into a hashing write. The
 * manifest, the package and the screenshots have separate byte budgets, which hold whatever the
 * headers claim. Files written before a failure stay in the folder, so the caller must discard it.
 */
import { createHash } from 'node:crypto';
import { type FileHandle, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { crc32 } from 'node:zlib';
import { asList, asRecord, asText, parseJson } from '../../../common/json.ts';
import { SCREENSHOT_MAX_BYTES, SCREENSHOT_MAX_COUNT } from '../../../common/market.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { STORED } from '../../../common/zip-format.ts';
import { throwIfAborted } from '../abort.ts';
import { digestChunks, readChunks } from './chunks.ts';
import { inflateChunks } from './codec.ts';
import { type DirectoryEntry, readDirectory } from './directory.ts';
import {
  MANIFEST_MAX_BYTES,
  MARKET_MANIFEST_PATH,
  MARKET_PACKAGE_MAX_BYTES,
  toNumber,
  type Watch,
  zipError,
} from './format.ts';
import { canonicalManifest, type ManifestLimits, type MarketManifest, validateManifest } from './manifest.ts';
import { isScreenshotPath } from './paths.ts';

export interface ExtractOptions extends ManifestLimits, Watch {
  /** One that the archive must match. It also serves an archive that has none, unless that is `required`. */
  manifest?: MarketManifest;
  /**
   * Hex digest of the embedded manifest's exact bytes, in either letter case.
   */
  manifestSha256?: string;
  requireEmbeddedManifest?: boolean;
}

export interface Extracted {
  /** How many were written. */
  files: number;
  manifest: MarketManifest;
  /**
   * Decoded bytes of the package's files alone, since the manifest and the screenshots are charged
   * to other budgets.
   */
  extractedBytes: number;
}

/** The bytes that entries of one kind have decoded to, and how many they may. */
interface Budget {
  /**
   * Raised by decodeEntry() chunk by chunk. Entries that share the object share the cap.
   */
  used: number;
  cap: number;
}

/** The entry's bytes. A bomb ends at its first chunk too many; size and checksum are tested after the last. */
async function* decodeEntry(
  handle: FileHandle,
  entry: DirectoryEntry,
  budget: Budget,
  { signal, onProgress }: Watch,
): AsyncGenerator<Buffer> {
  const { path } = entry;
  const packed = readChunks(handle, entry.dataOffset, entry.compressedSize);
  let size = 0;
  let crc = 0;
  // The bytes of a stored entry are already its content, so they skip the inflater.
  for await (const chunk of entry.method === STORED ? packed : inflateChunks(packed, entry.size)) {
    throwIfAborted(signal);
    size += chunk.length;
    budget.used += chunk.length;
    // Comes before the yield, so the consumer gets no chunk that passes a limit. With an entry
    // size of 10 and chunks of 8 and 4, the first goes out and the second throws at 12.
    if (size > entry.size || budget.used > budget.cap) throw zipError(`actual data exceeds limit (${path})`);
    crc = crc32(chunk, crc);
    yield chunk;
    // Runs when the consumer asks for the next chunk, so progress counts what has been taken.
    onProgress?.({ phase: 'install', path, bytes: chunk.length, loaded: budget.used, total: budget.cap });
  }
  // Reached only by a consumer that drains the generator; one that stops early skips this test and
  // the checksum. Too much data has thrown in the loop, so what is left to catch here is too
  // little.
  if (size !== entry.size) throw zipError(`size mismatch (${path})`);
  if (crc !== entry.crc32) throw zipError(`CRC32 mismatch (${path})`);
}

function parseEmbeddedManifest(bytes: Buffer, { manifest: given, manifestSha256 }: ExtractOptions): MarketManifest {
  if (manifestSha256 && sha256Hex(bytes) !== manifestSha256.toLowerCase()) {
    throw zipError('embedded manifest sha256 mismatch');
  }
  const text = bytes.toString();
  const { id, version, files } = asRecord(parseJson(text));
  if (!Array.isArray(files)) throw zipError('invalid embedded manifest');
  const manifest = {
    id: asText(id),
    version: asText(version),
    files: files
      .map(asList)
      .map(([path, sha256, size]) => ({ path: asText(path), sha256: asText(sha256), size: toNumber(size) })),
  };
  // Serialising the parsed values again must give back the same text. That refuses white space,
  // extra keys, files out of order, and a size written as "5", which comes back as 5.
  if (canonicalManifest(manifest) !== text) throw zipError('embedded manifest is not canonical');
  // Both sides are in canonical form, so the order of files in the given manifest does not matter.
  if (given && canonicalManifest(given) !== text) throw zipError('embedded manifest mismatch');
  return manifest;
}

/**
 * The embedded manifest is joined in memory, under a cap of its own, and takes nothing from the
 * package's budget.
 */
async function effectiveManifest(handle: FileHandle, entry: DirectoryEntry | undefined, options: ExtractOptions) {
  if (entry) {
    const chunks = await Array.fromAsync(decodeEntry(handle, entry, { used: 0, cap: MANIFEST_MAX_BYTES }, options));
    return parseEmbeddedManifest(Buffer.concat(chunks), options);
  }
  if (options.requireEmbeddedManifest || !options.manifest) throw zipError('embedded manifest missing');
  return options.manifest;
}

/** Gives the digest of what it wrote. */
async function writeNewFile(file: string, chunks: AsyncIterable<Buffer>): Promise<string> {
  const hash = createHash('sha256');
  async function* hashed(): AsyncGenerator<Buffer> {
    for await (const chunk of chunks) {
      hash.update(chunk);
      yield chunk;
    }
  }
  // The wx flag makes the write fail if the file exists, so no entry can overwrite another. The
  // digest may be taken only after this await, when the whole stream has passed through the hash.
  await writeFile(file, hashed(), { flag: 'wx', mode: 0o600 });
  return hash.digest('hex');
}

/** Writes the manifest's files into `dir`, verifying each. The manifest and the screenshots are only verified. */
export async function extractArchive(
  handle: FileHandle,
  fileSize: number,
  dir: string,
  options: ExtractOptions,
): Promise<Extracted> {
  const { signal, maxBytes = MARKET_PACKAGE_MAX_BYTES } = options;
  const entries = new Map((await readDirectory(handle, fileSize)).map((entry) => [entry.path, entry]));
  const manifest = await effectiveManifest(handle, entries.get(MARKET_MANIFEST_PATH), options);
  // Left in the map, it would be refused below as an unexpected file.
  entries.delete(MARKET_MANIFEST_PATH);
  const declared = validateManifest(manifest, options);
  for (const path of declared.keys()) {
    if (!entries.has(path)) throw zipError(`manifest file missing (${path})`);
  }

  const packageBytes = { used: 0, cap: maxBytes };
  const screenshotBytes = { used: 0, cap: SCREENSHOT_MAX_COUNT * SCREENSHOT_MAX_BYTES };
  const folders = new Set<string>();
  let screenshots = 0;
  for (const [path, entry] of entries) {
    throwIfAborted(signal);
    const expected = declared.get(path);
    if (!expected) {
      if (!isScreenshotPath(path)) throw zipError(`unexpected file (${path})`);
      if (++screenshots > SCREENSHOT_MAX_COUNT || entry.size > SCREENSHOT_MAX_BYTES) {
        throw zipError('screenshots exceed limit');
      }
      // Draining the entry is what sets off its size and checksum tests. The digest itself is
      // dropped.
      await digestChunks(decodeEntry(handle, entry, screenshotBytes, options), signal);
      continue;
    }
    // decodeEntry() holds the data to the entry's size, so this ties the written length to the
    // manifest before the file is created.
    if (entry.size !== expected.size) throw zipError(`size mismatch (${path})`);
    const file = join(dir, path);
    if (!folders.has(dirname(file))) await mkdir(dirname(file), { recursive: true });
    folders.add(dirname(file));
    const sha256 = await writeNewFile(file, decodeEntry(handle, entry, packageBytes, options));
    // The file is already on disk when this throws.
    if (sha256 !== expected.sha256) throw zipError(`sha256 mismatch (${path})`);
  }
  // The declared count is the written count: each declared path was found among the entries, and
  // the loop wrote it once.
  return { files: declared.size, manifest, extractedBytes: packageBytes.used };
}
