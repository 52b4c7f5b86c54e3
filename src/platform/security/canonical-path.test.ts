/*
 * Checks path resolution on a real tree of symbolic links, including links that lead nowhere or
 * never end, and then that deny patterns are matched against resolved paths.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { canonicalizePath } from './canonical-path.ts';
import { pathDenied } from './deny-read.ts';

function linkedTree() {
  const dir = writeTree(tempDir(), { 'deep/real/file': '' });
  // Targets are relative to the link's own directory, so `deep/real/up` means `deep/new`, which
  // does not exist. `ping` and `pong` form a loop and `grow` gets longer with each step; neither
  // can be resolved, and such paths come back unchanged.
  const links = {
    alias: 'deep/real',
    'deep/real/up': '../new',
    detour: 'missing/../alias/x',
    'deep/top': '/',
    ping: 'pong',
    pong: 'ping',
    grow: 'grow/more',
  };
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(dir, name));
  return dir;
}

test.each([
  ['alias/missing/tail', 'deep/real/missing/tail'],
  ['alias/file/below', 'deep/real/file/below'],
  ['alias/up', 'deep/new'],
  ['detour', 'deep/real/x'],
  ['ping/x', 'ping/x'],
  ['grow', 'grow'],
])('%s is canonically %s', (path, real) => {
  const dir = linkedTree();
  expect(canonicalizePath(join(dir, path))).toBe(join(dir, real));
});

test('a missing path is found again through a link to the root', () => {
  const dir = linkedTree();
  // `deep/top` is the root, so appending the absolute `dir` leads back into the same tree.
  expect(canonicalizePath(join(dir, 'deep/top', dir, 'alias/x'))).toBe(join(dir, 'deep/real/x'));
});

test('a deny pattern written through a link catches the real path', () => {
  const home = linkedTree();
  const denied = (path: string) => pathDenied(join(home, path), { home, denyRead: ['~/alias/*.pem'] });
  // The pattern's `alias` stands for `deep/real`, and its star also spans the slash in `a/b.pem`.
  // `deep/b.pem` lies outside that directory.
  expect(['deep/real/a/b.pem', 'alias/b.pem', 'deep/b.pem'].map(denied)).toEqual([true, true, false]);
});
