/*
 * Checks the pickers' path rules as tables of plain strings, with no server or page. The same
 * inputs run through normalising, parent, base name and writability together, so that the rules
 * agree on roots, drives and backslashes.
 */
import { expect, test } from 'vitest';
import {
  pickAcceptMatch,
  pickBasename,
  pickIsWritableRoot,
  pickJoin,
  pickNormPath,
  pickParent,
  pickParseAccept,
} from './pick-paths.ts';

test.each([
  ['', '.', null, '.', true],
  ['docs/', 'docs', '.', 'docs', true],
  ['docs\\a.txt', 'docs/a.txt', 'docs', 'a.txt', true],
  ['~/.ostrel', '~/.ostrel', null, '~/.ostrel', true],
  ['~/.ostrel/uploads', '~/.ostrel/uploads', '~/.ostrel', 'uploads', true],
  ['@computer', '@computer', null, '@computer', false],
  ['//', '/', '@computer', '/', false],
  ['/Users', '/Users', '/', 'Users', false],
  ['C:', 'C:/', '@computer', 'C:/', false],
  ['C:\\Users\\', 'C:/Users', 'C:/', 'Users', false],
])('%j is %j in %j, named %j, writable: %s', (path, ...expected) => {
  expect([pickNormPath, pickParent, pickBasename, pickIsWritableRoot].map((rule) => rule(path))).toEqual(expected);
});

test.each([
  ['@computer', 'C:', 'C:/'],
  ['@computer', 'Users', '/Users'],
  ['/', 'etc', '/etc'],
  ['.', 'a', 'a'],
  ['docs/', 'a', 'docs/a'],
])('%s and %s make %s', (base, name, path) => {
  expect(pickJoin(base, name)).toBe(path);
});

test('a filter is a list of extensions in any case', () => {
  expect([pickParseAccept(' .TXT, md  json'), pickParseAccept(' , ')]).toEqual([['.txt', '.md', '.json'], null]);
  // Only the end of the name counts, so '.tar.gz' rejects 'a.gz'.
  expect(['A.TAR.GZ', 'a.gz'].map((name) => pickAcceptMatch(name, ['.tar.gz']))).toEqual([true, false]);
});
