import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { tDetected } from '../i18n/i18n.ts';
import { ensureDir, getPaths } from '../paths.ts';
import { waitForProcessLock } from '../process/lock.ts';

const WAIT_LIMIT_MS = 5000;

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

  const release = waitForProcessLock(`${key}.lock`, WAIT_LIMIT_MS);
  if (!release) throw new Error(tDetected('config.errors.configBusy'));
  held.add(key);
  try {
    return work();
  } finally {
    held.delete(key);
    release();
  }
}
