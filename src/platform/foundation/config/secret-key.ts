import { randomBytes } from 'node:crypto';
import { chmodSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { hasErrorCode } from '../../../common/errors.ts';
import { publishFile } from '../atomic-file.ts';
import { ensureDir } from '../paths.ts';

export const KEY_BYTES = 32;

export function secretKeyFile(configPath: string): string {
  return join(dirname(resolve(configPath)), '.secretkey');
}

/** The key beside a configuration file. One that is unreadable or of the wrong length is broken. */
export function readConfigKey(configPath: string): Buffer | 'missing' | 'broken' {
  const file = secretKeyFile(configPath);
  try {
    const key = readFileSync(file);
    makePrivate(file);
    return key.length === KEY_BYTES ? key : 'broken';
  } catch (error) {
    return hasErrorCode(error, 'ENOENT') ? 'missing' : 'broken';
  }
}

/** The key, created when there is none yet. Null when it is broken: it may yet be repaired, so it is never replaced. */
export function configKey(configPath: string): Buffer | null {
  if (readConfigKey(configPath) === 'missing') createKey(secretKeyFile(configPath));
  const key = readConfigKey(configPath);
  return typeof key === 'string' ? null : key;
}

function createKey(file: string): void {
  try {
    ensureDir(dirname(file));
    publishFile(file, randomBytes(KEY_BYTES));
  } catch {
    // The caller reads the key back, and so finds ours, that of a quicker process, or none.
  }
}

function makePrivate(file: string): void {
  try {
    chmodSync(file, 0o600);
  } catch {
    // A key on a read-only volume is still a good key.
  }
}
