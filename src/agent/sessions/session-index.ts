import { existsSync } from 'node:fs';
import type { SessionSummary } from '../../common/session-summary.ts';
import { flushAllSessionWrites } from './entry-writer.ts';
import { parseEntries, readSessionText, type SessionEntry } from './entries.ts';
import { type SessionPaths, storedSessionIds } from './files.ts';
import {
  compactSessionIndex,
  findIndexedSummary,
  hotIndexFile,
  type IndexRows,
  readRows,
  rebuildSessionIndex,
  scanSession,
  SESSION_INDEX_COMPACT_TRIGGER,
  shardFiles,
  writeRows,
} from './index-files.ts';
import { applyEntryToSummary, summarizeEntries, summaryOf } from './summary.ts';

const INDEX_FLUSH_MS = 500;
const INDEX_FLUSH_RETRY_MS = 30_000;

/** The rows of one sessions directory that wait to be written. Each is complete, never a delta. */
interface Bucket {
  paths: SessionPaths;
  rows: IndexRows;
  flushTimer?: NodeJS.Timeout;
  retryTimer?: NodeJS.Timeout;
}

const pendingIndex = new Map<string, Bucket>();

/**
 * Folds an appended entry into the session's row and schedules a flush.
 * `buffered` says that the entry has not reached the session file yet.
 */
export function updateSessionIndex(
  paths: SessionPaths,
  id: string,
  entry: SessionEntry,
  { buffered = false } = {},
): void {
  const bucket = bucketOf(paths);
  const isNew = entry.type === 'meta' && entry.key === 'start';
  const known = bucket.rows.get(id) ?? (isNew ? undefined : findIndexedSummary(paths, id));
  bucket.rows.set(id, known ? applyEntryToSummary(known, entry) : firstRow(paths, id, entry, buffered));
  bucket.flushTimer ??= setTimeout(() => flushIndexBucket(bucket), INDEX_FLUSH_MS).unref();
}

/** Recomputes a row after its file was rewritten, which no incremental update can follow. */
export function replaceSessionIndexFromFile(paths: SessionPaths, id: string): void {
  const row = scanSession(paths, id);
  if (!row) return;
  const bucket = bucketOf(paths);
  bucket.rows.set(id, row);
  flushIndexBucket(bucket);
}

export function flushSessionIndex(paths: SessionPaths): void {
  const bucket = pendingIndex.get(paths.sessions);
  if (bucket) flushIndexBucket(bucket);
}

export function flushAllSessionIndex(): void {
  for (const bucket of pendingIndex.values()) flushIndexBucket(bucket);
}

/** Makes the index fit for reading (flushed, rebuilt when lost, compacted when large) and returns its hot rows. */
export function ensureSessionIndex(paths: SessionPaths): IndexRows {
  if (!existsSync(paths.sessions)) return new Map();
  flushSessionIndex(paths);
  const rows = readRows(hotIndexFile(paths));
  if (rows.size === 0 && storedSessionIds(paths).length > 0) rebuildSessionIndex(paths);
  else if (rows.size > SESSION_INDEX_COMPACT_TRIGGER) compactSessionIndex(paths, rows);
  else return rows;
  return readRows(hotIndexFile(paths));
}

export function removeFromSessionIndex(paths: SessionPaths, id: string): void {
  pendingIndex.get(paths.sessions)?.rows.delete(id);
  for (const file of [hotIndexFile(paths), ...shardFiles(paths)]) {
    const rows = readRows(file);
    if (rows.delete(id)) writeRows(file, rows);
  }
}

/** The row of a session that the index doesn't know, be it new or the index lost, with `entry` counted once. */
function firstRow(paths: SessionPaths, id: string, entry: SessionEntry, buffered: boolean): SessionSummary {
  const text = readSessionText(paths, id);
  if (text === null) return applyEntryToSummary(summaryOf(id), entry);
  const row = summarizeEntries(id, parseEntries(text));
  return buffered ? applyEntryToSummary(row, entry) : row;
}

function bucketOf(paths: SessionPaths): Bucket {
  if (pendingIndex.size === 0) process.once('exit', flushAtExit);
  const bucket = pendingIndex.get(paths.sessions) ?? { paths, rows: new Map() };
  pendingIndex.set(paths.sessions, bucket);
  return bucket;
}

function flushIndexBucket(bucket: Bucket): void {
  clearTimeout(bucket.flushTimer);
  bucket.flushTimer = undefined;
  if (bucket.rows.size === 0) return;

  if (savePending(bucket)) {
    bucket.rows.clear();
    clearTimeout(bucket.retryTimer);
    bucket.retryTimer = undefined;
  } else {
    bucket.retryTimer ??= setTimeout(() => {
      bucket.retryTimer = undefined;
      flushIndexBucket(bucket);
    }, INDEX_FLUSH_RETRY_MS).unref();
  }
}

function savePending({ paths, rows }: Bucket): boolean {
  // Read afresh, so that the rows of other processes survive.
  const stored = readRows(hotIndexFile(paths));
  // An index of the pending rows alone would pass for complete and hide every other session for good.
  if (stored.size === 0) return rebuildSessionIndex(paths, rows);
  // A turn writes it several times, and a hot index that is lost is made anew from the sessions.
  return writeRows(hotIndexFile(paths), new Map([...stored, ...rows]), { flush: false });
}

function flushAtExit(): void {
  flushAllSessionWrites();
  flushAllSessionIndex();
}
