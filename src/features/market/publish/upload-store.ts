// Unfinished uploads on disk: a state file and an archive for each, both named by the upload's key.
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { asText, isRecord, parseJson } from '../../../common/json.ts';
import { DAY_MS, nowIso } from '../../../common/time.ts';
import { writeFileAtomic } from '../../../platform/foundation/atomic-file.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { discardDir } from '../../app-package/staging.ts';
import { toNumber } from '../archive/format.ts';
import { PACKING_DIR_PREFIX } from '../archive/writer.ts';

const MARKET_UPLOAD_STALE_SESSION_MS = 7 * DAY_MS;

export interface MarketUploadState {
  format: string;
  archiveVersion: number;
  manifestLocation: string;
  id: string;
  version: string;
  /** Empty until the market has opened the upload. */
  uploadId: string;
  archiveSha256: string;
  archiveSize: number;
  /** For whoever reads the file. It is never followed: a planted state could name any file for deletion. */
  archiveFile: string;
  manifestSha256: string;
  screenshotsSha256: string;
  signature: string;
  /** NaN when a stored state names none. */
  partSize: number;
  expiresAt: string;
  /** "local", then whatever the market said last. */
  status: string;
  /** The market has the whole archive. */
  completed: boolean;
  /** The request to complete is on its way or beyond, so it is too late to withdraw. */
  completeStarted: boolean;
  publishProvider: string;
  createdAt: string;
  updatedAt: string;
}

export interface UploadFiles {
  stateFile: string;
  archiveFile: string;
}

export function uploadSessionPaths(store: string, key: string): UploadFiles {
  return { stateFile: join(store, `${key}.json`), archiveFile: join(store, `${key}.zip`) };
}

function readJson(file: string): unknown {
  try {
    return parseJson(readFileSync(file, 'utf8'));
  } catch {
    // Missing or unreadable: either way there is nothing to resume from.
    return undefined;
  }
}

export function readUploadState({ stateFile }: UploadFiles): MarketUploadState | null {
  const stored = readJson(stateFile);
  if (stored === undefined) rmSync(stateFile, { force: true, recursive: true });
  if (!isRecord(stored)) return null;
  const text = (key: keyof MarketUploadState) => asText(stored[key]);
  return {
    format: text('format'),
    archiveVersion: toNumber(stored.archiveVersion),
    manifestLocation: text('manifestLocation'),
    id: text('id'),
    version: text('version'),
    uploadId: text('uploadId'),
    archiveSha256: text('archiveSha256'),
    archiveSize: toNumber(stored.archiveSize),
    archiveFile: text('archiveFile'),
    manifestSha256: text('manifestSha256'),
    screenshotsSha256: text('screenshotsSha256'),
    signature: text('signature'),
    partSize: toNumber(stored.partSize),
    expiresAt: text('expiresAt'),
    status: text('status'),
    completed: stored.completed === true,
    completeStarted: stored.completeStarted === true,
    publishProvider: text('publishProvider'),
    createdAt: text('createdAt'),
    updatedAt: text('updatedAt'),
  };
}

export function writeUploadState({ stateFile }: UploadFiles, state: MarketUploadState): void {
  writeFileAtomic(stateFile, `${JSON.stringify({ ...state, updatedAt: nowIso() }, null, 2)}\n`, { mode: 0o600 });
}

export function cleanupUploadSession({ stateFile, archiveFile }: UploadFiles): void {
  rmSync(archiveFile, { force: true });
  rmSync(stateFile, { force: true });
}

/** A state without any readable time never expires. */
function hasExpired({ expiresAt, updatedAt, createdAt }: MarketUploadState): boolean {
  const expiry = Date.parse(expiresAt);
  const end = Number.isNaN(expiry) ? Date.parse(updatedAt || createdAt) + MARKET_UPLOAD_STALE_SESSION_MS : expiry;
  return end <= Date.now();
}

export function cleanupExpiredUploadSessions(store: string): void {
  for (const name of readdirSync(store).filter((name) => name.endsWith('.json'))) {
    const files = uploadSessionPaths(store, basename(name, '.json'));
    const state = readUploadState(files);
    if (state && hasExpired(state)) cleanupUploadSession(files);
  }
  // A process that was killed while it packed has left its folder. No packing takes a day.
  for (const name of readdirSync(store).filter((name) => name.startsWith(PACKING_DIR_PREFIX))) {
    const dir = join(store, name);
    if (Date.now() - (probe(dir)?.mtimeMs ?? Infinity) > DAY_MS) discardDir(dir);
  }
}
