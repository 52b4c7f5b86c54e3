import { existsSync, rmSync } from 'node:fs';
import { compareText } from '../../common/order.ts';
import type { SessionListItem, SessionSummary } from '../../common/session-summary.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { isUnattendedChannel, isValidSessionId, sessionFile, type SessionPaths } from './files.ts';
import { takeHalfAnswer } from './half-answer.ts';
import { findIndexedSummary, readRows, shardFiles } from './index-files.ts';
import { isSessionLocked, readSessionLock, removeSessionLock } from './lock.ts';
import { ensureSessionIndex, removeFromSessionIndex } from './session-index.ts';
import { latestSessionId } from './state-file.ts';
import { datedByFile, summaryOf } from './summary.ts';

export type SessionInfo = Pick<SessionListItem, 'id' | 'file' | 'model' | 'messageCount' | 'lastTime' | 'mtime'>;

/** The recent sessions, most recently active first; archived ones are left out. */
export function listSessionSummaries(paths: SessionPaths): SessionListItem[] {
  return [...ensureSessionIndex(paths).values()]
    .flatMap((row) => enrichSessionSummary(paths, row) ?? [])
    .sort(byRecentActivity);
}

/** Every session once, archived ones included; for search and deep paging. */
export function listAllSessionSummaries(paths: SessionPaths): SessionListItem[] {
  const items = new Map(listSessionSummaries(paths).map((item) => [item.id, item]));
  for (const row of shardFiles(paths).flatMap((shard) => [...readRows(shard).values()])) {
    const listed = items.get(row.id);
    if (listed) {
      listed.channel ||= row.channel;
      if (!listed.appId && row.appId) Object.assign(listed, { appId: row.appId, appTitle: row.appTitle });
    } else if (sessionExists(paths, row.id)) {
      items.set(row.id, archivedItem(paths, row));
    }
  }
  return [...items.values()].sort(byRecentActivity);
}

export function getSessionSummary(paths: SessionPaths, sessionId: string): SessionListItem | null {
  const id = sessionId.trim();
  if (!sessionExists(paths, id)) return null;
  return enrichSessionSummary(paths, findIndexedSummary(paths, id, ensureSessionIndex(paths)) ?? summaryOf(id));
}

/** The short facts of a recent session; null for an archived or missing one. */
export function sessionInfo(paths: SessionPaths, id: string): SessionInfo | null {
  const row = ensureSessionIndex(paths).get(id);
  const item = row && enrichSessionSummary(paths, row);
  return item ? infoOf(item) : null;
}

/**
 * The session to restore for a workspace. With both options, a workspace whose latest session is open elsewhere
 * gets none, rather than an older one.
 */
export function latestSession(
  paths: SessionPaths,
  workspaceRoot = '',
  { skipLocked = false, lockedStateReturnsNull = false } = {},
): SessionInfo | null {
  const recorded = sessionInfo(paths, latestSessionId(paths, workspaceRoot));
  if (recorded) {
    if (!skipLocked || !isSessionLocked(paths, recorded.id)) return recorded;
    if (lockedStateReturnsNull) return null;
  }
  const newest = listSessionSummaries(paths).find(
    ({ channel, locked }) => !isUnattendedChannel(channel) && !(skipLocked && locked),
  );
  return newest ? infoOf(newest) : null;
}

/** Deletes a session that nobody has open; false when there was no such file. */
export function deleteSessionFiles(paths: SessionPaths, sessionId: string): boolean {
  const id = sessionId.trim();
  removeSessionLock(paths, id);
  if (!sessionExists(paths, id)) return false;
  rmSync(sessionFile(paths, id));
  takeHalfAnswer(paths, id);
  removeFromSessionIndex(paths, id);
  return true;
}

function sessionExists(paths: SessionPaths, id: string): boolean {
  return isValidSessionId(id) && existsSync(sessionFile(paths, id));
}

function enrichSessionSummary(paths: SessionPaths, row: SessionSummary): SessionListItem | null {
  const file = sessionFile(paths, row.id);
  const stats = isValidSessionId(row.id) && probe(file);
  if (!stats) return null;
  const locked = isSessionLocked(paths, row.id);
  const lock = locked ? readSessionLock(paths, row.id) : null;
  const workspaceRoot = row.workspaceRoot || (lock?.workspaceRoot ?? '');
  return { ...datedByFile(row, stats.mtime), workspaceRoot, file, locked, lock, mtime: stats.mtimeMs };
}

/** There may be thousands of archived rows, so neither their status nor their lock is read. */
function archivedItem(paths: SessionPaths, row: SessionSummary): SessionListItem {
  const mtime = Date.parse(row.lastTime) || 0;
  return { ...datedByFile(row, undefined), file: sessionFile(paths, row.id), locked: false, lock: null, mtime };
}

function infoOf({ id, file, model, messageCount, lastTime, mtime }: SessionListItem): SessionInfo {
  return { id, file, model, messageCount, lastTime, mtime };
}

function byRecentActivity(a: SessionListItem, b: SessionListItem): number {
  const timeOf = ({ lastTime, mtime }: SessionListItem) => Date.parse(lastTime) || mtime;
  return timeOf(b) - timeOf(a) || compareText(a.id, b.id);
}
