import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { errorCode } from '../../../common/errors.ts';
import { publishFile } from '../atomic-file.ts';

const KEY_FILE = '.logkey';
const KEY_BYTES = 32;
const LOG_FILE = /^(?:ostrel|cli|security)-.*\.jsonl$/;
const SIGNATURE = /"(?:hash|mac)"\s*:\s*"[0-9a-fA-F]{64}"/;

export const CHECKPOINT_DIR = '.logckpt.d';
export const LEGACY_CHECKPOINT = '.logckpt';

export type KeyResult = { ok: true; key: Buffer } | { ok: false; code: string; missing: boolean };

function unusable(code: string): KeyResult {
  return { ok: false, code, missing: code === 'missing' };
}

/** The key that chains the main logs and the security logs of a directory. */
export function readKey(dir: string): KeyResult {
  const file = join(dir, KEY_FILE);
  try {
    const stats = statSync(file);
    if (!stats.isFile()) return unusable(stats.isDirectory() ? 'EISDIR' : 'ENOTFILE');
    const key = readFileSync(file);
    return key.length < KEY_BYTES ? unusable('corrupt') : { ok: true, key };
  } catch (error) {
    const code = errorCode(error) || 'ERR';
    return unusable(code === 'ENOENT' ? 'missing' : code);
  }
}

/** Makes the key, or reads that of a process that was quicker. */
export function createKey(dir: string): KeyResult {
  try {
    publishFile(join(dir, KEY_FILE), randomBytes(KEY_BYTES));
  } catch (error) {
    return unusable(errorCode(error) || 'ERR');
  }
  return readKey(dir);
}

/** Whether anything in the directory, `currentFile` aside, was ever signed. */
export function hasSignedHistory(dir: string, currentFile: string): boolean {
  try {
    return readdirSync(dir, { withFileTypes: true }).some((entry) => {
      const path = join(dir, entry.name);
      if (entry.name === LEGACY_CHECKPOINT) return true;
      if (entry.name === CHECKPOINT_DIR) return readdirSync(path).length > 0;
      if (!entry.isFile() || !LOG_FILE.test(entry.name) || entry.name === basename(currentFile)) return false;
      return SIGNATURE.test(readFileSync(path, 'utf8'));
    });
  } catch {
    // In doubt there is a history, so that a new key cannot pass for the old one.
    return true;
  }
}
