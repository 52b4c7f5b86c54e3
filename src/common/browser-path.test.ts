/*
 * Checks path handling with tables of inputs and expected results: normalising, going up, joining,
 * resolving and containment. The functions work on text alone, so no folder named here has to
 * exist.
 */
import { expect, test } from 'vitest';
import {
  isWithin,
  joinBrowserPath,
  normPath,
  parentBrowserPath,
  resolveBrowserPath,
  splitBrowserPath,
} from './browser-path.ts';

// Nothing at all means the workspace, while slashes alone mean the root, though both are empty
// once stripped.
test.each([
  ['', '.'],
  ['/', '/'],
  ['\\\\', '/'],
  ['docs/', 'docs'],
  ['C:\\Users\\x', 'C:/Users/x'],
  ['C:/', 'C:'],
])('%j is written as %j', (path, normal) => expect(normPath(path)).toBe(normal));

test.each([
  ['.', null],
  ['~/.ostrel', null],
  ['~/.ostrel/uploads', '~/.ostrel'],
  ['~/notes', '~'],
  ['docs', '.'],
  ['docs/a', 'docs'],
  ['/', '@computer'],
  ['/usr', '/'],
  ['C:/', '@computer'],
  ['C:/a', 'C:/'],
  ['C:/a/b', 'C:/a'],
])('above %j is %j', (path, parent) => expect(parentBrowserPath(path)).toBe(parent));

test.each([
  ['@computer', 'D:', 'D:/'],
  ['@computer', 'home', '/home'],
  ['/', 'usr', '/usr'],
  ['C:', 'Users', 'C:/Users'],
  ['.', 'a', 'a'],
  ['~/.ostrel', 'a', '~/.ostrel/a'],
])('in %j, %j is %j', (base, name, path) => {
  expect(joinBrowserPath(base, name)).toBe(path);
  // Splitting drops the slash that a drive root ends in, so "D:/" still gives back "D:".
  expect(splitBrowserPath(path).at(-1)).toBe(name);
});

// At the top there is no parent, so ".." stays put: "../a.png" in "." is "a.png".
test.each([
  ['docs', './a.png', 'docs/a.png'],
  ['docs/x', '../img/a.png', 'docs/img/a.png'],
  ['.', '../a.png', 'a.png'],
  ['/usr', 'a/../b', '/usr/b'],
])('a document in %j means by %j the file %j', (folder, relative, path) =>
  expect(resolveBrowserPath(folder, relative)).toBe(path),
);

test('a folder holds itself and what lies below it, and no neighbour of a similar name', () => {
  // "ab" fails because the folder is compared with its slash, "a/".
  const inside = ['a', 'a/b', '.', 'ab', '~/.ostrel/a', '/a'].map((path) => [isWithin(path, 'a'), isWithin(path, '.')]);
  expect(inside).toEqual([
    [true, true],
    [true, true],
    [false, true],
    [false, true],
    [false, false],
    [false, false],
  ]);
});
