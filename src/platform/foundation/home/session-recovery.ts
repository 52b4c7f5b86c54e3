import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { tolerating } from '../../../common/errors.ts';
import { jsonLine } from '../../../common/json.ts';
import { publishFile } from '../atomic-file.ts';
import { sha256Hex } from '../digest.ts';
import { directoryExists, entryAt, homeConflict } from './entries.ts';

type Settled = 'copied' | 'existing' | 'conflicts';

/** How many sessions ended in each way. A pending one is in use, and is tried again at the next start. */
export type SessionRecovery = Record<Settled | 'pending', number>;

const ACCOUNT_PROFILE = /^[0-9a-f]{64}$/;

/**
 * Copies the sessions of the legacy data root that have not been dealt with, replacing nothing. A journal keeps a
 * marker for each, so that a session which the user deletes afterwards does not come back.
 */
export function recoverLegacySessions(legacy: string, target: string): SessionRecovery {
  const counts = { copied: 0, existing: 0, conflicts: 0, pending: 0 };
  if (!directoryExists(legacy) || !directoryExists(target)) return counts;
  const journal = ensureDirectory(join(target, 'session-migration-v1'));

  for (const root of ['.', ...accountProfiles(legacy, target)]) {
    const sessions = join(root, 'sessions');
    if (!directoryExists(join(legacy, sessions))) continue;
    ensureDirectory(join(target, sessions));

    for (const name of readdirSync(join(legacy, sessions))) {
      const source = join(sessions, name);
      const marker = join(journal, `${sha256Hex(source)}.json`);
      if (!name.endsWith('.jsonl') || entryAt(marker)) continue;

      const bytes = readIdleSession(join(legacy, source));
      const status = bytes ? placeSession(bytes, join(target, source)) : 'pending';
      counts[status]++;
      // Without an index, the list of sessions is drawn up anew from the files, and so shows this one too.
      if (status === 'copied') rmSync(join(target, sessions, 'index.json'), { force: true });
      if (bytes) publishFile(marker, jsonLine({ source, sha256: sha256Hex(bytes), status }));
    }
  }
  return counts;
}

function ensureDirectory(path: string): string {
  // Another start may be creating it at this very moment.
  if (!directoryExists(path)) tolerating(['EEXIST'], () => mkdirSync(path, { mode: 0o700 }));
  return path;
}

/** The directories of signed-in accounts, relative to either root; each is created under the target. */
function accountProfiles(legacy: string, target: string): string[] {
  const profiles = 'desktop-profiles';
  if (!directoryExists(join(legacy, profiles))) return [];
  ensureDirectory(join(target, profiles));
  const found = readdirSync(join(legacy, profiles))
    .filter((name) => ACCOUNT_PROFILE.test(name))
    .map((name) => join(profiles, name))
    .filter((profile) => directoryExists(join(legacy, profile)));
  for (const profile of found) ensureDirectory(join(target, profile));
  return found;
}

/** The session's bytes, or undefined when an older program holds it open or wrote to it during the read. */
function readIdleSession(file: string): Buffer | undefined {
  const lock = file.replace(/\.jsonl$/, '.lock');
  const before = entryAt(file);
  if (before && !before.isFile()) throw homeConflict(file);
  if (!before || entryAt(lock)) return undefined;

  const bytes = tolerating(['ENOENT'], () => readFileSync(file));
  const after = entryAt(file);
  const unchanged = after?.ino === before.ino && after.size === before.size && after.mtimeMs === before.mtimeMs;
  return unchanged && !entryAt(lock) ? bytes : undefined;
}

function placeSession(bytes: Buffer, file: string): Settled {
  if (!entryAt(file) && publishFile(file, bytes)) return 'copied';
  if (!entryAt(file)?.isFile()) throw homeConflict(file);
  return readFileSync(file).equals(bytes) ? 'existing' : 'conflicts';
}
