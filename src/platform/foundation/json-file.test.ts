/*
 * Runs the JSON reader and writer against real files in temporary directories, so modes, links and
 * inodes are those of the file system. The tests write through `writeJson` and then look at the
 * disk with plain `node:fs` calls. The failure test also sets the process-wide error handler,
 * which it has to remove again.
 */
import { chmodSync, lstatSync, mkdirSync, readdirSync, readFileSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { readJsonSafe, setWriteErrorHandler, writeJson } from './json-file.ts';

test('what is written is read back, and what cannot be read gives the fallback', () => {
  const dir = writeTree(tempDir(), { 'broken.json': '{' });
  // The directory `new` does not exist yet, so this passes only if the write creates it.
  expect(writeJson(join(dir, 'new/a.json'), { a: 1 })).toBe(true);
  expect(readFileSync(join(dir, 'new/a.json'), 'utf8')).toBe('{\n  "a": 1\n}');
  expect(readJsonSafe(join(dir, 'broken.json'), [])).toEqual([]);
  expect(readJsonSafe(join(dir, 'missing.json'))).toBeNull();
});

test('a file is replaced, not truncated, and stays as private and as linked as it was', () => {
  const dir = writeTree(tempDir(), { 'real.json': '1' });
  const [real, link] = [join(dir, 'real.json'), join(dir, 'link.json')];
  chmodSync(real, 0o600);
  symlinkSync(real, link);
  // Writing in place would keep this inode number; renaming a draft over the file gives the path
  // another one.
  const { ino } = statSync(real);

  writeJson(link, 2);

  expect(readJsonSafe(real)).toBe(2);
  expect(lstatSync(link).isSymbolicLink()).toBe(true);
  expect(statSync(real).mode & 0o777).toBe(0o600);
  expect(statSync(real).ino).not.toBe(ino);
});

test('a failed write is reported, gives false and leaves no draft', () => {
  const dir = tempDir();
  const file = join(dir, 'taken.json');
  // A directory in the file's place makes the write fail, since no file can be renamed over it.
  mkdirSync(file);
  const handler = vi.fn();
  setWriteErrorHandler(handler);
  // The handler is module state and would otherwise outlive this test, even one that fails
  // halfway.
  onTestFinished(() => setWriteErrorHandler(null));

  expect(writeJson(file, {})).toBe(false);
  expect(handler).toHaveBeenCalledExactlyOnceWith(expect.any(Error), { file, op: 'writeJson' });
  // The full listing is compared, so a draft under any name would show.
  expect(readdirSync(dir)).toEqual(['taken.json']);
});
