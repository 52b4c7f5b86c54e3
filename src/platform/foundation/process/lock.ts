import { randomUUID } from 'node:crypto';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { hasErrorCode, tolerating } from '../../../common/errors.ts';
import { isProcessAlive } from './liveness.ts';

/** Gives a lock up. Only the first call has an effect. */
export type ReleaseLock = () => void;

const ATTEMPTS = 3;
const POLL_MS = 20;
/** Changing a small file takes milliseconds, so whoever holds its lock for longer is not at work on it. */
const CHANGE_LIMIT_MS = 2000;
const OWNER_NAME = /^\d+-[0-9a-f-]+$/;

/** The owner entries of the locks that are held here now. */
const held = new Set<string>();

/** How a removal fails when another process has released or taken the lock in the meantime. */
const OVERTAKEN = ['ENOENT', 'ENOTEMPTY', 'EEXIST'];

/**
 * Takes the lock `dir` without waiting, or answers null while another live process holds it.
 *
 * The lock is a directory whose only entry names its owner. It appears by one rename with that entry inside, so
 * nobody sees it half made; it never expires, and is taken over only once its owner has exited.
 */
export function tryProcessLock(dir: string): ReleaseLock | null {
  mkdirSync(dirname(dir), { recursive: true, mode: 0o700 });
  const owner = `${process.pid}-${randomUUID()}`;
  const claim = mkdtempSync(`${dir}.claim-`);
  try {
    writeFileSync(join(claim, owner), '', { mode: 0o600 });
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      if (publishClaim(claim, dir)) {
        held.add(owner);
        return releaser(dir, owner);
      }
      if (!clearIfAbandoned(dir)) break;
    }
    return null;
  } finally {
    rmSync(claim, { recursive: true, force: true });
  }
}

/** As `tryProcessLock`, but waits for the other process. That blocks the thread, for `limitMs` at most. */
export function waitForProcessLock(dir: string, limitMs: number): ReleaseLock | null {
  const deadline = performance.now() + limitMs;
  for (;;) {
    const release = tryProcessLock(dir);
    if (release || performance.now() >= deadline) return release;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, POLL_MS);
  }
}

/**
 * Runs `change`, which reads a small file and writes it back, while no other process does so under the same lock: one
 * of the two changes would be lost. A lock that is not to be had holds nothing up.
 */
export function withChangeLock<T>(dir: string, change: () => T): T {
  let release: ReleaseLock | null = null;
  try {
    release = waitForProcessLock(dir, CHANGE_LIMIT_MS);
  } catch {
    // A folder that takes no lock takes no file either, and the write says why.
  }
  try {
    return change();
  } finally {
    release?.();
  }
}

function publishClaim(claim: string, dir: string): boolean {
  try {
    renameSync(claim, dir);
    return true;
  } catch (error) {
    if (hasErrorCode(error, 'ENOTEMPTY', 'EEXIST', 'EPERM', 'EACCES')) return false;
    throw error;
  }
}

/**
 * Answers whether the way is free for another attempt. Only the dead owner's own file and an empty directory are
 * ever removed, so a slow reclaimer cannot delete the lock of a newer holder.
 */
function clearIfAbandoned(dir: string): boolean {
  const entries = tolerating(['ENOENT'], () => readdirSync(dir));
  if (!entries) return true;
  const [owner] = entries;
  if (owner !== undefined) {
    if (entries.length > 1 || !OWNER_NAME.test(owner) || isOwnerAlive(dir, owner)) return false;
    tolerating(['ENOENT'], () => unlinkSync(join(dir, owner)));
  }
  tolerating(OVERTAKEN, () => rmdirSync(dir));
  return true;
}

/**
 * In a container the program has the same process id after every start, and a killed run may have left its locks. They
 * are told from those of this run, which other threads may hold too, by being older than it.
 */
function isOwnerAlive(dir: string, owner: string): boolean {
  const pid = Number.parseInt(owner, 10);
  if (pid !== process.pid) return isProcessAlive(pid);
  if (held.has(owner)) return true;
  const takenAt = statSync(join(dir, owner), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  return takenAt >= Date.now() - process.uptime() * 1000;
}

function releaser(dir: string, owner: string): ReleaseLock {
  let released = false;
  return () => {
    if (released) return;
    released = true;
    held.delete(owner);
    tolerating(OVERTAKEN, () => {
      unlinkSync(join(dir, owner));
      rmdirSync(dir);
    });
  };
}
