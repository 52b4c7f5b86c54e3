import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { tryProcessLock } from './lock.ts';

const deadOwner = `${spawnSync(process.execPath, ['-e', '']).pid}-abc`;

test('a lock has one holder, and a second release does not free it for a third', () => {
  const dir = tempDir();
  const lock = join(dir, 'x.lock');
  const first = tryProcessLock(lock);
  expect(tryProcessLock(lock)).toBeNull();
  first?.();
  const second = tryProcessLock(lock);
  first?.();
  expect(tryProcessLock(lock)).toBeNull();
  second?.();
  expect(readdirSync(dir)).toEqual([]);
});

test.each([
  ['an owner that has exited', [deadOwner], true],
  ['nothing', [], true],
  ['a live owner', [`${process.ppid}-abc`], false],
  ['a stranger', ['notes.txt'], false],
  ['two entries', [deadOwner, `${deadOwner}d`], false],
])('a lock that holds %s', (_, entries, takenOver) => {
  const dir = tempDir();
  const lock = join(dir, 'x.lock');
  mkdirSync(lock);
  writeTree(lock, Object.fromEntries(entries.map((name) => [name, ''])));

  expect(tryProcessLock(lock) !== null).toBe(takenOver);
  expect(readdirSync(lock).sort()).toEqual(takenOver ? [expect.stringMatching(`^${process.pid}-`)] : entries);
  expect(readdirSync(dir)).toEqual(['x.lock']);
});

test('a lock of an earlier run that had our process id, as in a container, is taken over', () => {
  const lock = join(tempDir(), 'x.lock');
  const entry = join(writeTree(lock, { [`${process.pid}-abc`]: '' }), `${process.pid}-abc`);
  expect(tryProcessLock(lock)).toBeNull();
  utimesSync(entry, 1, 1);
  expect(tryProcessLock(lock)).not.toBeNull();
});
