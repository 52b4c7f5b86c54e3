/*
 * Checks how a search takes its limit, how an abort or a failing consumer ends it, and where a
 * folder count stops; every file in the test folder matches the query, so a search left alone
 * would deliver something.
 */
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { collectDirInfo } from './listing.ts';
import { resolveSearchLimit } from './search-walk.ts';
import { runFilesSearch } from './search.ts';

const denyRoots = { prefixes: [], globs: [] };
const input = () => ({
  rootAbs: writeTree(tempDir(), { a1: '', a2: '', a3: '' }),
  rootRel: '.',
  query: 'a',
  denyRoots,
});

test('a limit is a whole number, 0 for none, and 5000 when it makes no sense', () => {
  // Number('') is 0, which would mean no limit, so the empty string has to be caught first; '12.9'
  // is rounded down to 12.
  expect([null, '', 'many', -3, '0', '12.9'].map(resolveSearchLimit)).toEqual([5000, 5000, 5000, 5000, 0, 12]);
});

test('an abort ends the search, before its start or after', async () => {
  const onMatch = () => expect.unreachable();
  expect(await runFilesSearch({ ...input(), signal: AbortSignal.abort(), onMatch })).toMatchObject({ aborted: true });

  const stop = new AbortController();
  const search = runFilesSearch({ ...input(), signal: stop.signal, onMatch });
  // By now the call has run up to its first wait, so the worker exists and the listener is set:
  // this ends the thread instead of returning early.
  stop.abort();
  expect(await search).toMatchObject({ aborted: true, matches: 0 });
});

test('a consumer that fails fails the search', async () => {
  await expect(runFilesSearch({ ...input(), onMatch: () => Promise.reject(new Error('full')) })).rejects.toThrow(
    'full',
  );
});

test('counting stops one entry past its limit', () => {
  expect(collectDirInfo(input().rootAbs, denyRoots, 2)).toMatchObject({ truncated: true, nodes: 3, files: 2 });
});
