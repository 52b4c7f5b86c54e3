import { errorMessage } from '../../../common/errors.ts';
import { publishFile } from '../atomic-file.ts';
import { ensureDir } from '../paths.ts';
import { pidAlive } from '../process/liveness.ts';
import { readRestartLock, releaseRestartLock, type RestartLock, runDir, runFile, type RunPaths } from './run-files.ts';

/** A lock this old is stale even if its pid is alive, since ids are reused. */
const STALE_MS = 30 * 60_000;
const ATTEMPTS = 2;

export type LockResult =
  | { ok: true }
  | { ok: false; reason: 'owned' | 'held'; holder?: RestartLock }
  | { ok: false; reason: 'error'; error: string };

/** Lets one restart run at a time among all processes of a data root. A stale lock is taken over. */
export function acquireRestartLock(paths: RunPaths, { pid = process.pid, isAlive = pidAlive } = {}): LockResult {
  try {
    ensureDir(runDir(paths));
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      // Published whole, or a rival could find it still empty and take it for stale.
      if (publishFile(runFile(paths, 'lock'), JSON.stringify({ pid, ts: Date.now() }, null, 2))) return { ok: true };
      const holder = readRestartLock(paths);
      if (holder?.pid && isAlive(holder.pid) && Date.now() - holder.ts <= STALE_MS) {
        return { ok: false, reason: holder.pid === pid ? 'owned' : 'held', holder };
      }
      releaseRestartLock(paths);
    }
    return { ok: false, reason: 'held' };
  } catch (error) {
    return { ok: false, reason: 'error', error: errorMessage(error) };
  }
}
