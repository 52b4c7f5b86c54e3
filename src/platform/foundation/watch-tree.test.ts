/*
 * Runs the directory-by-directory watcher on real temporary trees, with native watching off.
 * `watched` collects the reported paths, and `reported` polls until a given path is among them.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { type WatchOptions, watchTree } from './watch-tree.ts';

function watched(files: Record<string, string>, options: WatchOptions = {}) {
  const root = writeTree(tempDir(), files);
  const seen = new Set<string>();
  const watcher = watchTree(root, (_, path) => seen.add(path), { native: false, ...options });
  whenDone(() => watcher.close());
  const reported = (path: string) => vi.waitFor(() => expect(seen).toContain(path));
  return { root, seen, reported };
}

test('new directories are watched too', async () => {
  const { root, reported } = watched({});
  mkdirSync(join(root, 'a/b'), { recursive: true });
  // By the time 'a' is reported, the directories below it are watched too, so the file written
  // next cannot be missed.
  await reported('a');
  writeTree(root, { 'a/b/file': '' });
  await reported('a/b/file');
});

test('a directory that is replaced at once stays watched', async () => {
  const { root, reported } = watched({ 'app/old': '' });
  rmSync(join(root, 'app'), { recursive: true });
  // Written right after the removal, so the watcher finds a new directory under the old name.
  // `mark` comes last to show that the changes have been noticed.
  writeTree(root, { 'app/new': '', mark: '' });
  await reported('mark');
  writeTree(root, { 'app/later': '' });
  await reported('app/later');
});

test('hidden and ignored names, packages and whatever lies beyond the limit are left out', async () => {
  const files = { '.git/x': '', '.hidden': '', 'build/x': '', 'node_modules/x': '', 'src/deep/x': '', 'src/x': '' };
  // The limit of two is used up by the root and `src`, which leaves `src/deep` unwatched.
  const { root, seen, reported } = watched(files, { ignore: (path) => path === 'build', max: 2 });
  writeTree(root, files);
  await reported('src/x');
  expect([...seen]).toEqual(['src/x']);
});

test('a missing root is no failure', () => {
  const root = join(tempDir(), 'missing');
  // The failed watch is caught inside, which leaves a watcher with nothing to close.
  expect(() => watchTree(root, () => {}, { native: false }).close()).not.toThrow();
});
