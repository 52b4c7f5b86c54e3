import { rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { isPlainObject } from '../../common/json.ts';
import type { SessionLock } from '../../common/session-summary.ts';
import { readJsonSafe, writeJson } from '../../platform/foundation/json-file.ts';
import { isProcessAlive } from '../../platform/foundation/process/liveness.ts';
import { metaText } from './entries.ts';
import { isValidSessionId, type SessionPaths } from './files.ts';

// Session locks are advisory: whoever is about to drive a session tests the lock first, and the user may steal it.

/** The owners of all locks that this process has written. */
const ownersHere = new Set<string>();

const lockFile = (paths: SessionPaths, id: string) => join(paths.sessions, `${id}.lock`);

export function readSessionLock(paths: SessionPaths, id: string): SessionLock | null {
  const stored = isValidSessionId(id) ? readJsonSafe(lockFile(paths, id)) : null;
  if (!isPlainObject(stored)) return null;
  return {
    pid: Number(stored.pid) || 0,
    hostname: metaText(stored, 'hostname'),
    owner: metaText(stored, 'owner'),
    workspaceRoot: metaText(stored, 'workspaceRoot'),
    startedAt: metaText(stored, 'startedAt'),
    updatedAt: metaText(stored, 'updatedAt'),
  };
}

export function writeSessionLock(paths: SessionPaths, id: string, lock: SessionLock): void {
  ownersHere.add(lock.owner);
  // With the machine, whoever held it is gone.
  writeJson(lockFile(paths, id), lock, { flush: false });
}

export function removeSessionLock(paths: SessionPaths, id: string): void {
  if (!isValidSessionId(id)) return;
  try {
    rmSync(lockFile(paths, id), { force: true });
  } catch {
    // A lock left behind goes stale with its process.
  }
}

/** Whether a live holder other than `owner` has the session. A stale lock is removed on the way. */
export function isSessionLocked(paths: SessionPaths, id: string, { owner = '' } = {}): boolean {
  const lock = readSessionLock(paths, id);
  if (!lock || (owner && lock.owner === owner)) return false;
  // We cannot see the processes of another machine, so its lock never goes stale.
  if (lock.hostname && lock.hostname !== hostname()) return true;
  // In a container every run has the same process id, so a lock with ours may be that of a run which was killed.
  const isHeld = lock.pid === process.pid ? ownersHere.has(lock.owner) : lock.pid > 0 && isProcessAlive(lock.pid);
  if (isHeld) return true;
  removeSessionLock(paths, id);
  return false;
}
