/*
 * Gives each upload a state file and an archive on disk, so that one that broke off can go on.
 * Opening a session clears out expired ones, hashes everything that identifies the upload into a
 * file name, and reads the state stored there. The archive is then reused if its bytes still
 * match, or built again. The caller gets a live state object, which it changes through save so
 * that memory and disk stay in step.
 */
import { renameSync, rmSync } from 'node:fs';
import type { MarketMeta, MarketProgress } from '../../../common/market.ts';
import { isWholeNumber } from '../../../common/numbers.ts';
import { nowIso } from '../../../common/time.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { throwIfAborted } from '../abort.ts';
import { type ArchiveEntry, digestChunks, withSource } from '../archive/chunks.ts';
import { ARCHIVE_KIND, isSha256, MARKET_ARCHIVE_MAX_BYTES } from '../archive/format.ts';
import { canonicalManifest, type FileDigest, type MarketManifest } from '../archive/manifest.ts';
import { createMarketArchive } from '../archive/writer.ts';
import { hasStatus } from '../service/answers.ts';
import type { ApiRequest, MarketService } from '../service/api.ts';
import { isPartSize, type MarketUploadFeature } from './preflight.ts';
import type { PreparedScreenshot } from './screenshots.ts';
import {
  cleanupExpiredUploadSessions,
  cleanupUploadSession,
  type MarketUploadState,
  readUploadState,
  type UploadFiles,
  uploadSessionPaths,
  writeUploadState,
} from './upload-store.ts';

export interface UploadJob {
  /** The folder of unfinished uploads. */
  store: string;
  entries: readonly ArchiveEntry[];
  manifest: MarketManifest;
  signature: string;
  meta: MarketMeta;
  screenshots: readonly PreparedScreenshot[];
  feature: MarketUploadFeature;
  publishProvider?: string;
  signal?: AbortSignal;
  pollIntervalMs?: number;
  /** 0 waits for as long as the market takes. */
  pollTimeoutMs?: number;
  report: (progress: Omit<MarketProgress, 'id' | 'version'>) => void;
}

/** One upload's place in the store. */
export interface UploadSession {
  /**
   * The same object for the whole session: save changes it in place, so a reference taken early
   * sees later values.
   */
  readonly state: Readonly<MarketUploadState>;
  readonly archiveFile: string;
  /** Writes the state. The archive goes as soon as the market has all of it. */
  save(changes?: Partial<MarketUploadState>): void;
  /**
   * Removes the local files only. The market is not told.
   */
  discard(): void;
}

export const uploadRoute = (uploadId: string) => `/uploads/${encodeURIComponent(uploadId)}`;

export async function deleteRemoteUpload({ api }: MarketService, uploadId: string, request: ApiRequest): Promise<void> {
  try {
    await api(uploadRoute(uploadId), { ...request, method: 'DELETE', authMode: 'required' });
  } catch (error) {
    // An upload that the market no longer knows counts as deleted, so deleting twice does no harm.
    if (!hasStatus(error, 404)) throw error;
  }
}

/**
 * Decides whether the stored archive can serve as it is. The size is compared first, which spares
 * the hashing when it already differs.
 */
async function isReusable(stored: MarketUploadState, file: string, signal?: AbortSignal): Promise<boolean> {
  const { archiveSize, archiveSha256, completed } = stored;
  // These values come from a file that may be damaged. A missing size or a malformed digest leads
  // to a new archive.
  if (!isWholeNumber(archiveSize, 0, MARKET_ARCHIVE_MAX_BYTES) || !isSha256(archiveSha256)) return false;
  // A completed upload has no archive left to compare, because save removes it. Without this line
  // it would be packed again for nothing.
  if (completed) return true;
  try {
    return await withSource(
      { path: file, file },
      async ({ size, chunks }) => size === archiveSize && (await digestChunks(chunks, signal)).sha256 === archiveSha256,
    );
  } catch {
    // An abort during the hashing must not pass for an unreadable archive, or a cancelled job
    // would start to pack.
    throwIfAborted(signal);
    // An archive that cannot be read is built again.
    return false;
  }
}

async function buildArchive(job: UploadJob, { archiveFile }: UploadFiles): Promise<FileDigest> {
  const { store, entries, manifest, screenshots, signal, report } = job;
  rmSync(archiveFile, { force: true });
  // Packing takes place inside the store, so the rename below stays on one file system.
  const { file, size, sha256, cleanup } = await createMarketArchive({
    entries,
    manifest,
    screenshots,
    tempRoot: store,
    signal,
    onProgress: (progress) => report({ ...progress, status: 'preparing' }),
  });
  try {
    renameSync(file, archiveFile);
    return { size, sha256 };
  } finally {
    // Runs after a failed rename too, so the packing folder does not stay behind.
    cleanup();
  }
}

/** Takes up the stored upload of exactly this package, key and market, or begins one. Its archive is then ready. */
export async function openUploadSession(service: MarketService, job: UploadJob): Promise<UploadSession> {
  const { store, manifest, signature, meta, screenshots, feature, publishProvider = '', signal } = job;
  // The folder has to exist first, as the cleanup lists it.
  ensureDir(store);
  cleanupExpiredUploadSessions(store);

  const manifestSha256 = sha256Hex(canonicalManifest(manifest));
  const shotDigests = screenshots.map(({ path, data }) => `${path}\0${sha256Hex(data)}`);
  // Sorted, so that the same pictures under the same paths give the same digest in any order.
  const screenshotsSha256 = sha256Hex(shotDigests.sort().join('\0'));
  // A change to any of these gives other file names, and with them a separate upload.
  const key = [service.baseURL(), publishProvider, meta.id, meta.version, manifestSha256, screenshotsSha256, signature];
  const files = uploadSessionPaths(store, sha256Hex(key.join('\0')));

  let stored = readUploadState(files);
  const fits =
    stored?.format === ARCHIVE_KIND.format &&
    stored.archiveVersion === ARCHIVE_KIND.archiveVersion &&
    stored.manifestSha256 === manifestSha256 &&
    stored.screenshotsSha256 === screenshotsSha256;
  if (stored && !fits) {
    cleanupUploadSession(files);
    stored = null;
  }

  const archive =
    stored && (await isReusable(stored, files.archiveFile, signal))
      ? { size: stored.archiveSize, sha256: stored.archiveSha256 }
      : await buildArchive(job, files);
  // A rebuilt archive normally has the same bytes, and then the parts that were sent still count.
  if (stored?.uploadId && (archive.size !== stored.archiveSize || archive.sha256 !== stored.archiveSha256)) {
    // Once completion has begun, the market may already be working on the old bytes, so the upload
    // can no longer be swapped for another.
    if (stored.completeStarted || stored.completed) {
      throw new Error('local archive changed after upload completion started');
    }
    // The parts sent so far belong to other bytes. The stored state is still untouched here, so if
    // the deletion fails, the next call finds the old id and tries again.
    await deleteRemoteUpload(service, stored.uploadId, { publishProvider, signal });
    stored = { ...stored, uploadId: '', expiresAt: '', status: 'local' };
  }

  // The stored size wins over a new offer, because the parts already sent were cut by it. With 8
  // MiB stored and 16 MiB now offered, it stays at 8.
  const partSize = stored && !Number.isNaN(stored.partSize) ? stored.partSize : feature.partSize;
  if (!isPartSize(partSize)) throw new Error(`invalid upload partSize: ${partSize}`);
  const state: MarketUploadState = {
    ...ARCHIVE_KIND,
    id: meta.id,
    version: meta.version,
    uploadId: stored?.uploadId ?? '',
    archiveSha256: archive.sha256,
    archiveSize: archive.size,
    archiveFile: files.archiveFile,
    manifestSha256,
    screenshotsSha256,
    signature,
    partSize,
    expiresAt: stored?.expiresAt ?? '',
    status: stored?.status || 'local',
    completed: stored?.completed ?? false,
    completeStarted: stored?.completeStarted ?? false,
    publishProvider,
    createdAt: stored?.createdAt || nowIso(),
    updatedAt: '',
  };

  function save(changes: Partial<MarketUploadState> = {}): void {
    Object.assign(state, changes);
    // The size and digest stay in the state after the archive is gone, and a later call relies on
    // them.
    if (state.completed) {
      rmSync(files.archiveFile, { force: true });
      state.archiveFile = '';
    }
    writeUploadState(files, state);
  }

  // Puts the digest on disk before any request, so the next call can compare the archive with it.
  save();
  return { state, archiveFile: files.archiveFile, save, discard: () => cleanupUploadSession(files) };
}
