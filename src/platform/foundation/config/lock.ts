import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { tDetected } from '../i18n/i18n.ts';
import { ensureDir, getPaths } from '../paths.ts';
import { type ReleaseLock, tryProcessLock } from '../process/lock.ts';

const WAIT_LIMIT_MS = 5000;
const POLL_MS = 20;

const held = new Set<string>();

/** The given configuration file, or the default one. */
export function configFile(configPath?: string): string {
  return configPath || getPaths().config;
}

/**
 * Runs the synchronous `work` while no other process may write the file. The lock is re-entrant, so savers may call
 * each other. Waiting blocks the thread, for five seconds at most.
 */
export function withConfigLock<T>(configPath: string | undefined, work: () => T): T {
  const file = resolve(configFile(configPath));
  ensureDir(dirname(file));
  const key = join(realpathSync(dirname(file)), basename(file));
  if (held.has(key)) return work();

  const release = waitForLock(`${key}.lock`);
  held.add(key);
  try {
    return work();
  } finally {
    held.delete(key);
    release();
  }
}

function waitForLock(dir: string): ReleaseLock {
  const deadline = performance.now() + WAIT_LIMIT_MS;
  for (;;) {
    const release = tryProcessLock(dir);
    if (release) return release;
    if (performance.now() >= deadline) throw new Error(tDetected('config.errors.configBusy'));
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, POLL_MS);
  }
}
