/*
 * Installs a market archive in place of a folder, or just lists its entries. An install hashes the
 * whole archive, extracts it into a staging folder, tests the manifest's identity and the required
 * files there, and swaps the result in as its last step. Until that swap the work happens beside
 * the destination, so an abort or a failed test needs no rollback.
 */
import { type FileHandle, mkdir, open, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { discardDir, stageFor, swapIn } from '../../app-package/staging.ts';
import { throwIfAborted } from '../abort.ts';
import { digestChunks, readChunks } from './chunks.ts';
import { type DirectoryEntry, readDirectory } from './directory.ts';
import { extractArchive, type Extracted, type ExtractOptions } from './extract.ts';
import { isSha256, MARKET_ARCHIVE_MAX_BYTES, zipError } from './format.ts';
import type { FileDigest } from './manifest.ts';

export interface InstallOptions extends ExtractOptions {
  archivePath: string;
  destDir: string;
  /** What the archive file is expected to be. */
  sha256: string;
  /**
   * When absent, the file's own length stands in for it and the size test passes.
   */
  size?: number;
  maxArchiveBytes?: number;
  expectedManifestId?: string;
  expectedManifestVersion?: string;
  /** Without these the package is of no use, and what is installed stays. */
  requiredFiles?: readonly string[];
}

/** One handle serves every pass, so the file that was hashed is the one that is extracted. */
async function withArchive<T>(path: string, use: (handle: FileHandle, size: number) => Promise<T>): Promise<T> {
  // Comes before the open, because opening a named pipe would wait for a writer.
  const file = await stat(path);
  if (!file.isFile()) throw zipError('archive is not a regular file');
  const handle = await open(path, 'r');
  try {
    // Without the await, the handle would be closed while the callback was still reading.
    return await use(handle, file.size);
  } finally {
    await handle.close();
  }
}

/**
 * Both size tests come before the first read, so an archive of the wrong length is refused without
 * being hashed.
 */
async function hashArchive(handle: FileHandle, total: number, options: InstallOptions): Promise<string> {
  const { size = total, maxArchiveBytes = MARKET_ARCHIVE_MAX_BYTES, signal, onProgress } = options;
  if (total > maxArchiveBytes) throw zipError(`archive exceeds ${maxArchiveBytes} bytes`);
  if (total !== size) throw zipError('archive size mismatch');
  const report = (bytes: number, loaded: number) => onProgress?.({ phase: 'verify', bytes, loaded, total });
  return (await digestChunks(readChunks(handle, 0, total), signal, report)).sha256;
}

/** Replaces `destDir` with the archive's package, once every byte is verified. A failure leaves it as it was. */
export async function installMarketArchive(options: InstallOptions): Promise<Extracted & FileDigest> {
  const { archivePath, destDir, signal, requiredFiles = [] } = options;
  const { expectedManifestId: id, expectedManifestVersion: version } = options;
  throwIfAborted(signal);
  // isSha256() takes lower case only, so a digest given in capitals must be lowered first.
  const sha256 = options.sha256.toLowerCase();
  if (!isSha256(sha256)) throw zipError('invalid expected sha256');

  return withArchive(archivePath, async (handle, size) => {
    if ((await hashArchive(handle, size, options)) !== sha256) throw zipError('sha256 mismatch');
    const stage = stageFor(destDir);
    await mkdir(dirname(destDir), { recursive: true });
    // Not recursive, unlike the call above, so it throws if the staging folder already exists
    // instead of mixing old files with new.
    await mkdir(stage.staging, { mode: 0o700 });
    try {
      const extracted = await extractArchive(handle, size, stage.staging, options);
      // An absent or empty expectation skips its test.
      if (id && extracted.manifest.id !== id) throw zipError('manifest id mismatch');
      if (version && extracted.manifest.version !== version) throw zipError('manifest version mismatch');
      // A path that does not exist and one that is a folder both count as missing.
      const missing = requiredFiles.find((rel) => !probe(join(stage.staging, rel))?.isFile());
      if (missing) throw zipError(`the package has no ${missing}`);
      // The last point at which an abort is heeded; the swap that follows is synchronous.
      throwIfAborted(signal);
      swapIn(stage);
      return { ...extracted, size, sha256 };
    } finally {
      discardDir(stage.staging);
    }
  });
}

/** Reads and checks the directory alone. */
export function inspectMarketArchive(archivePath: string): Promise<{ entries: DirectoryEntry[]; size: number }> {
  return withArchive(archivePath, async (handle, size) => ({ entries: await readDirectory(handle, size), size }));
}
