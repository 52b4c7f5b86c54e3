import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { isPlainObject } from '../../common/json.ts';
import type { SessionSummary } from '../../common/session-summary.ts';
import { nowIso } from '../../common/time.ts';
import type { WriteOptions } from '../../platform/foundation/atomic-file.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { readJsonSafe, writeJson } from '../../platform/foundation/json-file.ts';
import { parseEntries, readSessionText } from './entries.ts';
import { namesEndingIn, sessionFile, type SessionPaths, storedSessionIds } from './files.ts';
import { datedByFile, summarizeEntries, summaryOf } from './summary.ts';

// The index on disk: `index.json` holds the recent sessions and stays small however many there are;
// older rows move to one shard per month under `index/`. Where both hold a row, the hot one wins.

const SESSION_INDEX_VERSION = 1;
const SESSION_INDEX_HOT_LIMIT = 500;
export const SESSION_INDEX_COMPACT_TRIGGER = 600;

export type IndexRows = Map<string, SessionSummary>;

export const hotIndexFile = (paths: SessionPaths) => join(paths.sessions, 'index.json');
const shardDir = (paths: SessionPaths) => join(paths.sessions, 'index');

export function shardFiles(paths: SessionPaths): string[] {
  return namesEndingIn(shardDir(paths), '.json').map((name) => join(shardDir(paths), name));
}

/** The rows of the hot index or a shard; none when the file is missing or damaged. */
export function readRows(file: string): IndexRows {
  const stored = readJsonSafe(file);
  const rows: IndexRows = new Map();
  if (!isPlainObject(stored) || !isPlainObject(stored.sessions)) return rows;
  for (const [id, row] of Object.entries(stored.sessions)) {
    if (isPlainObject(row)) rows.set(id, summaryOf(id, row));
  }
  return rows;
}

export function writeRows(file: string, rows: IndexRows, options?: WriteOptions): boolean {
  const sessions = Object.fromEntries(rows);
  return writeJson(file, { version: SESSION_INDEX_VERSION, updatedAt: nowIso(), sessions }, options);
}

/** The stored row of a session. The shards are read only when the hot index cannot tell its channel. */
export function findIndexedSummary(
  paths: SessionPaths,
  id: string,
  hotRows = readRows(hotIndexFile(paths)),
): SessionSummary | undefined {
  const hot = hotRows.get(id);
  if (hot?.channel) return hot;
  for (const shard of shardFiles(paths)) {
    const archived = readRows(shard).get(id);
    if (archived) return hot ? { ...hot, channel: archived.channel } : archived;
  }
  return hot;
}

/** A session's row from its whole file, dated by the file where the entries don't date it. */
export function scanSession(paths: SessionPaths, id: string): SessionSummary | undefined {
  const stats = probe(sessionFile(paths, id));
  if (!stats?.isFile()) return undefined;
  try {
    const text = readSessionText(paths, id);
    return text === null ? undefined : datedByFile(summarizeEntries(id, parseEntries(text)), stats.mtime);
  } catch {
    // One unreadable file must not keep every other session out of the list.
    return undefined;
  }
}

/** Recomputes the index from the session files; rows in `known` are taken as they are. False when it wasn't saved. */
export function rebuildSessionIndex(paths: SessionPaths, known: IndexRows = new Map()): boolean {
  const rows = new Map(known);
  for (const id of storedSessionIds(paths)) {
    const row = known.get(id) ?? scanSession(paths, id);
    if (row) rows.set(id, row);
  }
  for (const shard of shardFiles(paths)) {
    try {
      rmSync(shard);
    } catch {
      // A stale shard does little harm: hot rows win, and rows without a session file are never listed.
    }
  }
  if (!writeRows(hotIndexFile(paths), rows)) return false;
  compactSessionIndex(paths, rows);
  return true;
}

/** Moves all but the most recent rows of the hot index to their shards. */
export function compactSessionIndex(paths: SessionPaths, hotRows: IndexRows): void {
  if (hotRows.size <= SESSION_INDEX_HOT_LIMIT) return;
  const newestFirst = [...hotRows.values()].sort((a, b) => b.lastTime.localeCompare(a.lastTime, 'en'));
  const kept = newestFirst.slice(0, SESSION_INDEX_HOT_LIMIT);

  for (const [month, spilled] of Map.groupBy(newestFirst.slice(SESSION_INDEX_HOT_LIMIT), monthOf)) {
    const shard = join(shardDir(paths), `${month}.json`);
    // Rows that could not be archived stay hot rather than vanish.
    if (!writeRows(shard, new Map([...readRows(shard), ...byId(spilled)]))) kept.push(...spilled);
  }
  writeRows(hotIndexFile(paths), byId(kept));
  dropOlderCopies(paths, byId(newestFirst.slice(SESSION_INDEX_HOT_LIMIT)));
}

/** A session that was reopened and is archived again must not be found by the row of its earlier month. */
function dropOlderCopies(paths: SessionPaths, archived: IndexRows): void {
  for (const shard of shardFiles(paths)) {
    const rows = readRows(shard);
    const current = [...rows.values()].filter((row) => monthOf(archived.get(row.id) ?? row) === monthOf(row));
    if (current.length < rows.size) writeRows(shard, byId(current));
  }
}

function byId(rows: SessionSummary[]): IndexRows {
  return new Map(rows.map((row) => [row.id, row]));
}

function monthOf({ lastTime, startTime }: SessionSummary): string {
  return /^\d{4}-\d{2}/.exec(lastTime || startTime)?.[0] ?? 'unknown';
}
