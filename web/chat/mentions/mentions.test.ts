/*
 * Pins the mention menu's ranking with tables of inputs and results, and the catalogue's caching
 * by counting how often its two loaders run. The ranking cases stand alone, while the catalogue
 * test is one sequence on a fake clock, where a search starts from what the one before it left
 * cached.
 */
import { expect, test, vi } from 'vitest';
import { createMentionCatalog, flattenListDirEntries } from './catalog.ts';
import { extractAtQuery, groupMentionItems, scoreMention } from './ranking.ts';

test.each([
  ['hello @sk', { start: 6, end: 9, query: 'sk' }],
  ['@', { start: 0, end: 1, query: '' }],
  ['mail@x', null],
  ['@a b', null],
  ['no sign', null],
])('the query of %j is %j', (text, query) => {
  expect(extractAtQuery(text)).toEqual(query);
});

// Match, favour and brevity add up: 80 + 0 + 4 for a label of nine characters, 50 + 15 + 8 for a
// file name, 30 + 0 + 8 for a hint.
test.each([
  [{ id: 'readme.md' }, 84],
  [{ path: 'docs/report.txt', label: 'Weekly', recent: true }, 73],
  [{ id: 'x', hint: 'More' }, 38],
  [{ id: 'x' }, -1],
])('%j scores %d for "re"', (candidate, score) => {
  expect(scoreMention({ kind: 'file', ...candidate }, 'Re')).toBe(score);
});

test('groups come in the order of the kinds, and only files and entries are capped', () => {
  const candidates = ['skill', 'file'].flatMap((kind) => Array.from({ length: 20 }, (_, n) => ({ kind, id: `n${n}` })));
  const groups = groupMentionItems(candidates, ['file', 'mcp', 'skill']);
  expect(groups.map(({ kind, items }) => `${kind} ${items.length}`)).toEqual(['file 16', 'skill 20']);
});

test('the catalogue keeps its lists for half a minute or until told otherwise, but not a failure', async () => {
  // Real timers come back when the scope ends, even after a failed expectation.
  using _clock = { [Symbol.dispose]: vi.useFakeTimers().useRealTimers };
  const skills = vi.fn(() => [{ kind: 'skill', name: 's' }]);
  const files = vi.fn(() => flattenListDirEntries([{ type: 'dir', path: 'a' }, { path: 'a/b.txt' }]));
  const search = createMentionCatalog({ skills, files });
  const loadsAfter = async (ms: number, found = ['s', 'b.txt']) => {
    vi.advanceTimersByTime(ms);
    expect((await search('')).map(({ label }) => label)).toEqual(found);
    return [skills.mock.calls.length, files.mock.calls.length];
  };
  // The lists are still served at exactly 30,000 ms and loaded anew one millisecond later.
  expect([await loadsAfter(0), await loadsAfter(30_000), await loadsAfter(1)]).toEqual([
    [1, 1],
    [1, 1],
    [2, 2],
  ]);
  search.invalidate('skill');
  skills.mockImplementationOnce(() => {
    throw new Error('busy');
  });
  // Only the skills load again. The throw costs that one search its skills, and the next search
  // retries.
  expect([await loadsAfter(0, ['b.txt']), await loadsAfter(0)]).toEqual([
    [3, 2],
    [4, 2],
  ]);
});
