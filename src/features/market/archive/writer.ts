/*
 * Packs a package's files, its manifest and its screenshots into one ZIP file in a temporary
 * folder. The plan is tested against the manifest before the folder is made. Entries are then
 * streamed one after another from their sources through measuring and compression into a sink,
 * whose running length gives each entry its offset. The measurements are kept for the central
 * directory, which must come after the last entry. On success the folder belongs to the caller,
 * who removes it through the returned cleanup.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import { SCREENSHOT_MAX_BYTES, SCREENSHOT_MAX_COUNT } from '../../../common/market.ts';
import { discardDir } from '../../app-package/staging.ts';
import { throwIfAborted } from '../abort.ts';
import { type ArchiveEntry, type Source, withSource } from './chunks.ts';
import { deflateChunks } from './codec.ts';
import {
  CENTRAL_DIRECTORY_MAX_BYTES,
  MANIFEST_MAX_BYTES,
  MARKET_ARCHIVE_MAX_BYTES,
  MARKET_MANIFEST_PATH,
  MARKET_PACKAGE_MAX_BYTES,
  type Watch,
  ZIP_MAX_16,
  ZIP_MAX_32,
  zipError,
} from './format.ts';
import { canonicalManifest, type FileDigest, type MarketManifest, validateManifest } from './manifest.ts';
import { canonicalPath, isScreenshotPath, uniquePaths } from './paths.ts';
import { centralHeader, dataDescriptor, endRecords, localHeader, type WrittenEntry } from './records.ts';
import { type ByteSink, createByteSink } from './sink.ts';

export const PACKING_DIR_PREFIX = 'ostrel-market-';

export interface ArchiveOptions extends Watch {
  /** The package's files: exactly those of the manifest. */
  entries: readonly ArchiveEntry[];
  manifest: MarketManifest;
  screenshots?: readonly ArchiveEntry[];
  /**
   * Must exist already, since mkdtemp() makes no parent folders.
   */
  tempRoot?: string;
  compressionLevel?: number;
  maxArchiveBytes?: number;
}

export interface MarketArchive extends FileDigest {
  file: string;
  /** Removes the folder that was made for the file. */
  cleanup(this: void): void;
}

/** Only a package file has a `declared` digest. */
type PlannedEntry = ArchiveEntry & { declared?: FileDigest };

/**
 * Fixes the order in the archive: the manifest, the files as given, then the screenshots.
 */
function planEntries({ entries, manifest, screenshots = [] }: ArchiveOptions): PlannedEntry[] {
  const declared = validateManifest(manifest);
  const addUniquePath = uniquePaths();
  const files = entries.map((entry) => {
    const path = addUniquePath(entry.path);
    return { ...entry, path, declared: declared.get(path) };
  });
  // Paths are unique by now, so equal counts and a digest for each file prove that the two sets
  // are the same. For a manifest of a and b and entries a and c, the counts agree but c has no
  // digest.
  const matches =
    files.length === declared.size &&
    files.every((file) => file.declared) &&
    screenshots.length <= SCREENSHOT_MAX_COUNT &&
    screenshots.every(({ path }) => isScreenshotPath(canonicalPath(path)));
  if (!matches) throw zipError('entries do not match manifest');
  const shots = screenshots.map((shot) => ({ ...shot, path: addUniquePath(shot.path) }));
  // The manifest's own path goes through the same check, so a package file that claims it is
  // refused as a duplicate.
  return [{ path: addUniquePath(MARKET_MANIFEST_PATH), data: canonicalManifest(manifest) }, ...files, ...shots];
}

/**
 * Judges the size that the source reports, before the entry's header is written. writeEntry() then
 * holds the data to that size.
 */
function checkSourceSize({ path, declared }: PlannedEntry, size: number): void {
  if (size >= ZIP_MAX_32) throw zipError(`entry exceeds ZIP32 size (${path})`);
  if (declared) {
    if (size !== declared.size) throw zipError(`file changed (${path})`);
  } else if (path === MARKET_MANIFEST_PATH) {
    if (size > MANIFEST_MAX_BYTES) throw zipError('embedded manifest is too large');
  } else if (size > SCREENSHOT_MAX_BYTES) throw zipError(`screenshot exceeds limit (${path})`);
}

async function writeEntry(
  sink: ByteSink,
  entry: PlannedEntry,
  source: Source,
  { signal, compressionLevel = 6 }: ArchiveOptions,
): Promise<WrittenEntry> {
  const { path, declared } = entry;
  // The offset is taken before the header is written, so it points to the header. The other
  // numbers are filled in as the data passes.
  const written = { name: Buffer.from(path), crc: 0, compressedSize: 0, size: 0, offset: sink.length };
  // Counts UTF-8 bytes, as the 2-byte length field does, so an "é" takes two.
  if (written.name.length > ZIP_MAX_16) throw zipError(`path is too long (${path})`);
  checkSourceSize(entry, source.size);

  const hash = createHash('sha256');
  // Runs only as the compressor pulls, so the size, checksum and hash are complete once the loop
  // below has ended, not before.
  async function* measured(): AsyncGenerator<Buffer> {
    for await (const chunk of source.chunks) {
      throwIfAborted(signal);
      written.size += chunk.length;
      if (written.size > source.size) throw zipError(`actual data exceeds ${MARKET_PACKAGE_MAX_BYTES} bytes`);
      written.crc = crc32(chunk, written.crc);
      hash.update(chunk);
      yield chunk;
    }
  }

  // Goes out without checksum or sizes, which the data descriptor supplies after the data.
  await sink.write(localHeader(written.name));
  for await (const piece of deflateChunks(measured(), source.size, compressionLevel)) {
    written.compressedSize += piece.length;
    await sink.write(piece);
  }
  // The loop has stopped a source that grew. This catches one that came up short and, for a
  // package file, one whose content changed at the same length.
  if (written.size !== source.size || (declared && declared.sha256 !== hash.digest('hex'))) {
    throw zipError(`file changed (${path})`);
  }
  // Needed besides the test of the source size, because data that does not compress comes out
  // slightly larger.
  if (written.compressedSize >= ZIP_MAX_32) throw zipError(`compressed entry is too large (${path})`);
  await sink.write(dataDescriptor(written));
  return written;
}

async function writeDirectory(sink: ByteSink, entries: readonly WrittenEntry[]): Promise<void> {
  const offset = sink.length;
  for (const entry of entries) {
    // The offset field has 4 bytes. The archive itself may grow past 4 GiB, as long as its last
    // entry begins before that limit.
    if (entry.offset >= ZIP_MAX_32) throw zipError('local header offset requires unsupported per-entry Zip64 extra');
    await sink.write(centralHeader(entry));
  }
  // Taken before the end records are written, which are not part of the directory's size.
  const size = sink.length - offset;
  if (size > CENTRAL_DIRECTORY_MAX_BYTES) {
    throw zipError(`central directory exceeds ${CENTRAL_DIRECTORY_MAX_BYTES} bytes`);
  }
  await sink.write(endRecords(entries.length, size, offset));
}

/** Writes the archive into a new folder under `tempRoot`. A failure leaves nothing behind. */
export async function createMarketArchive(options: ArchiveOptions): Promise<MarketArchive> {
  const { tempRoot = tmpdir(), maxArchiveBytes = MARKET_ARCHIVE_MAX_BYTES } = options;
  const plan = planEntries(options);
  const dir = await mkdtemp(join(tempRoot, PACKING_DIR_PREFIX));
  const file = join(dir, 'package.zip');
  const cleanup = () => discardDir(dir);
  try {
    const handle = await open(file, 'wx', 0o600);
    try {
      const sink = createByteSink(handle, maxArchiveBytes, options);
      const written: WrittenEntry[] = [];
      // One at a time, because the offset of an entry is the sink's length when its turn comes.
      for (const entry of plan) {
        written.push(await withSource(entry, (source) => writeEntry(sink, entry, source, options)));
      }
      await writeDirectory(sink, written);
      // finish() writes out what is pending, so it must be awaited here, before the handle is
      // closed.
      return { file, sha256: await sink.finish(), size: sink.length, cleanup };
    } finally {
      await handle.close();
    }
  } catch (error) {
    // The inner finally has closed the handle by now, which matters on Windows, where an open file
    // can block the removal of its folder.
    cleanup();
    throw error;
  }
}
