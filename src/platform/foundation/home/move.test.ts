/*
 * Runs the first-start copy of `Ostrel` into `.ostrel/data`, and the session recovery that follows
 * it, on real files in temporary homes. Each test builds its own home, starts once or more, and
 * compares directory listings or file contents, so a stray staging directory or an unwanted copy
 * shows up as an extra name. The first three tests cover the copy: what is taken, what is left
 * behind, and what stops it. The last two cover the journal, whose markers decide on a later start
 * whether a legacy session is looked at again.
 */
import { existsSync, readdirSync, readFileSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { sha256Hex } from '../digest.ts';
import { readJsonSafe } from '../json-file.ts';
import { initializeDefaultHome } from './move.ts';
import { recoverLegacySessions } from './session-recovery.ts';

/**
 * Sixty-four hex digits, because recovery accepts only such names as account profiles; a name like
 * `guest` is passed over.
 */
const profile = `desktop-profiles/${'a'.repeat(64)}`;
/**
 * Sorted, since the order in which a directory is read is not guaranteed.
 */
const tree = (dir: string) => readdirSync(dir, { recursive: true, encoding: 'utf8' }).sort();

test('the first start copies what is ours, and leaves the old directory as it was', () => {
  const home = tempDir();
  const legacy = writeTree(join(home, 'Ostrel'), {
    'memory/USER.md': 'likes tea',
    'web/desktop.json': '{}',
    'workspace/notes.txt': '',
    'run/web.json': '{}',
    [`${profile}/workspace/big.bin`]: '',
  });
  // A link inside a copied entry is kept, while a link in place of the entry itself is a conflict.
  // The relative text must survive as written; without `verbatimSymlinks`, `cpSync` would resolve
  // it to a path in the old directory.
  symlinkSync('../elsewhere', join(legacy, 'memory/link'));
  const before = tree(legacy);

  const root = initializeDefaultHome(home);

  // `workspace` and `run` are not on the list of moved entries, and the profile's own `workspace`
  // is filtered out and replaced by a `workspace.json`. `web` stays but is empty, because
  // `desktop.json` is removed from the staging copy. The journal directory is there even though no
  // session was found.
  const expected = [
    'desktop-profiles',
    profile,
    `${profile}/workspace.json`,
    'memory',
    'memory/USER.md',
    'memory/link',
    'session-migration-v1',
    'web',
  ];
  expect(tree(root)).toEqual(expected);
  expect(readlinkSync(join(root, 'memory/link'))).toBe('../elsewhere');
  expect(readJsonSafe(join(root, profile, 'workspace.json'))).toEqual({
    workspaceRoot: join(legacy, profile, 'workspace'),
  });
  expect(tree(legacy)).toEqual(before);
  // The staging directory was made beside `data` and became it by the rename, so nothing else may
  // remain here.
  expect(readdirSync(join(home, '.ostrel'))).toEqual(['data']);
});

test('profiles are not tied to their old workspace when the shared one lies elsewhere', () => {
  // `/srv/work` is none of the default workspaces, so no `workspace.json` is written into the
  // profile.
  const home = writeTree(tempDir(), {
    '.ostrel/config.json': '{"security":{"workspaceRoot":"/srv/work"}}',
    [`Ostrel/${profile}/state.json`]: '{}',
  });
  expect(readdirSync(join(initializeDefaultHome(home), profile))).toEqual(['state.json']);
});

// The two links are caught at different moments: `.ostrel` before anything is written,
// `Ostrel/sessions` when `state.json` is already in staging, which the `finally` block then has to
// clear away.
test.each(['.ostrel', 'Ostrel/sessions'])('a link at %s stops the start and leaves nothing half done', (path) => {
  const home = writeTree(tempDir(), { 'Ostrel/state.json': '{}' });
  symlinkSync(tempDir(), join(home, path));
  expect(() => initializeDefaultHome(home)).toThrow(join(home, path));
  // For the first case this reads through the link, and so also shows that nothing was written to
  // the directory it points to.
  expect(readdirSync(join(home, '.ostrel'))).toEqual([]);
});

// Both sessions arrive with the copy of the whole directory, and the recovery right after it finds
// them as existing and marks them. Without that pass, the second start would find no marker for
// `a.jsonl` and copy it again.
test('a session that is deleted in the first run does not come back with the next start', () => {
  const home = writeTree(tempDir(), { 'Ostrel/sessions/a.jsonl': 'a', 'Ostrel/sessions/b.jsonl': 'b' });
  const sessions = join(initializeDefaultHome(home), 'sessions');
  rmSync(join(sessions, 'a.jsonl'));
  initializeDefaultHome(home);
  expect(readdirSync(sessions)).toEqual(['b.jsonl']);
});

test('later starts recover each legacy session once, and replace nothing', () => {
  const home = tempDir();
  // One session for each outcome, plus one in an account profile and one in `guest`, which does
  // not count as an account.
  const legacy = writeTree(join(home, 'Ostrel'), {
    'sessions/new.jsonl': 'new',
    'sessions/same.jsonl': 'same',
    'sessions/differs.jsonl': 'old',
    'sessions/open.jsonl': 'open',
    'sessions/open.lock': '{}',
    [`${profile}/sessions/mine.jsonl`]: 'mine',
    'desktop-profiles/guest/sessions/theirs.jsonl': '',
  });
  const root = writeTree(join(home, '.ostrel/data'), {
    'sessions/same.jsonl': 'same',
    'sessions/differs.jsonl': 'kept',
  });
  const read = (path: string) => readFileSync(join(root, path), 'utf8');

  // Copied are `new` and `mine`; `same` has equal bytes, `differs` has other bytes and keeps the
  // target's, and `open` waits because of its lock file.
  expect(recoverLegacySessions(legacy, root)).toEqual({ copied: 2, existing: 1, conflicts: 1, pending: 1 });
  expect([read('sessions/differs.jsonl'), read(`${profile}/sessions/mine.jsonl`)]).toEqual(['kept', 'mine']);
  // The marker is named after the hash of the relative path, while the hash inside it is that of
  // the legacy bytes, `old`, and not of the `kept` that stayed in place.
  expect(read(`session-migration-v1/${sha256Hex('sessions/differs.jsonl')}.json`)).toBe(
    `{"source":"sessions/differs.jsonl","sha256":"${sha256Hex('old')}","status":"conflicts"}\n`,
  );

  // `new.jsonl` has a marker and must stay deleted. `open.jsonl` was pending and got none, so once
  // its lock is gone the next start copies it.
  rmSync(join(root, 'sessions/new.jsonl'));
  rmSync(join(legacy, 'sessions/open.lock'));
  initializeDefaultHome(home);
  expect(readdirSync(join(root, 'sessions')).sort()).toEqual(['differs.jsonl', 'open.jsonl', 'same.jsonl']);

  // The link points to nothing, yet it must count as an entry: `lstatSync` sees the link itself,
  // so the start fails instead of treating the session as absent.
  symlinkSync(join(home, 'secret'), join(legacy, 'sessions/link.jsonl'));
  expect(() => initializeDefaultHome(home)).toThrow('link.jsonl');
  expect(existsSync(join(root, 'sessions/link.jsonl'))).toBe(false);
});
