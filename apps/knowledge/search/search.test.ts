/*
 * Checks the parts of the search that work on plain values: marking, related words, merging and
 * grouping of hits, their places and passages, and suggestions. No window, model or stored data is
 * needed. Most expectations spell out whole lists, because the order of the results matters as
 * much as their content.
 */
import { expect, test, vi } from 'vitest';
import { firstOrTimeout, parseExpandTerms } from './expansion.ts';
import { galleryPreviewLimit, sliceGalleryItems } from './gallery.ts';
import { highlightSegments } from './highlight.ts';
import { appendHitsById, blockIndexOfId, groupSearchHits, hitMeta, hitSnippet, mergeHitsById } from './hits.ts';
import { buildTitleSearchSuggestions, type SuggestionSources } from './suggestions.ts';

test('what the query finds is marked, and the pieces give the text back', () => {
  const segments = highlightSegments('先装 NVM，再装 Node 24', 'nvm node');
  expect(segments.filter(({ m }) => m).map(({ t }) => t)).toEqual(['NVM', 'Node']);
  expect(segments.map(({ t }) => t).join('')).toBe('先装 NVM，再装 Node 24');
  // In NFD the accents are characters of their own. The word is found as one piece only because
  // the text is composed first, and the piece comes back composed.
  expect(highlightSegments('Résumé'.normalize('NFD'), 'résumé')).toEqual([{ t: 'Résumé', m: true }]);
});

test('related words are read from the first line of an answer', async () => {
  expect(parseExpandTerms('内蒙 | 内蒙古 | "Inner Mongolia"\nThese are…', '内蒙')).toEqual([
    '内蒙',
    '内蒙古',
    'Inner Mongolia',
  ]);
  // The query counts towards the six, so `f` and `g` fall away.
  expect(parseExpandTerms('a|b|c|d|e|f|g', 'q')).toHaveLength(6);

  // The fake clock must be in place before `firstOrTimeout` sets its timer. The promise never
  // settles, so only the timeout can answer.
  vi.useFakeTimers();
  const late = firstOrTimeout(new Promise<string>(() => {}), 100, 'none');
  vi.advanceTimersByTime(100);
  vi.useRealTimers();
  expect(await late).toBe('none');
});

test('hits of further searches come after those that are there, each document once', () => {
  const hit = (id: string, score: number) => ({ id, score });
  // `k` is found twice and keeps its better score, 1 over 0.1.
  expect(mergeHitsById([[hit('k', 1)], [hit('b', 0.2), hit('a', 0.9), hit('k', 0.1)]])).toEqual([
    hit('k', 1),
    hit('a', 0.9),
    hit('b', 0.2),
  ]);
  const shown = [hit('a', 0.2), hit('b', 0.1)];
  // The new `b` scores 9, but the one on show keeps its place and its 0.1.
  expect(appendHitsById(shown, [hit('c', 0.8), hit('b', 9)])).toEqual([...shown, hit('c', 0.8)]);
});

test('all pictures share one block, where the first of them was found', () => {
  const text = { id: 't', score: 1 };
  const [first, second] = ['x.png', 'y.webp'].map((name, at) => ({ id: name, attachments: [name], score: 0.8 - at }));
  // `u` has neither a score nor a picture, so it stays a block of its own with score 0.
  const blocks = groupSearchHits([text, first!, { id: 'u' }, second!]);
  expect(blocks.map(({ kind }) => kind)).toEqual(['hit', 'gallery', 'hit']);
  expect(blockIndexOfId(blocks, 'y.webp')).toBe(1);
  expect(galleryPreviewLimit(320)).toBe(9);
  // A limit of 0 falls back to one column of three rows.
  expect(sliceGalleryItems([1, 2, 3, 4], false, 0)).toEqual([1, 2, 3]);
});

// A heading whose last part is the title adds nothing and is left out whole, as in the third case.
test.each([
  [{ title: 'A', heading: 'A', path: 'docs/A.md' }, '', 'docs'],
  [{ title: 'A', heading: 'A', path: 'docs/A.md' }, '手册', '手册 · docs'],
  [{ title: '安装', heading: '简介 › 安装', path: 'guide/x.md' }, '', 'guide'],
  [{ title: '安装', heading: '步骤', path: 'guide/x.md' }, '', 'guide › 步骤'],
])('%o lies in %s %s', (hit, kbTitle, place) => {
  expect(hitMeta(hit, { kbTitle })).toBe(place);
});

test('a passage that only repeats the title is left out', () => {
  // Without the ellipses `Harb` remains, and the title starts with it.
  expect(hitSnippet({ title: 'Harbour', snippet: '…Harb…' })).toBe('');
  expect(hitSnippet({ title: 'Harbour', snippet: '…the sea…' })).toBe('…the sea…');
});

test('suggestions are few, each once, and lead to queries, filters and documents', () => {
  const labels = { searchTyped: '搜索 “{q}”' };
  const rows = (sources: SuggestionSources) => buildTitleSearchSuggestions({ labels, ...sources }).map(({ id }) => id);

  const sources: SuggestionSources = {
    history: ['安装', '安心'],
    terms: ['安装', '安全'],
    entries: Array.from({ length: 9 }, (_, at) => ({ id: `e${at}`, title: `安装说明 ${at}` })),
    parents: [{ id: 'g1', title: '安装指南' }],
    tags: ['安'],
  };
  // 安装 is also among the terms, but the history came first. Six rows are in before the documents,
  // so only two of the nine fit.
  expect(rows({ q: '安', ...sources })).toEqual([
    'typed',
    'hist:安装',
    'hist:安心',
    'hot:安全',
    'under:g1',
    'tag:安',
    'entry:e0',
    'entry:e1',
  ]);
  // No title contains these letters, so it is found by its pinyin.
  expect(rows({ q: 'anzhuang', ...sources })).toContain('entry:e0');
  // `r` is refused as a favourite because it is there as recent, which leaves the one place to
  // `f`.
  expect(rows({ ...sources, recent: [{ id: 'r' }], favorites: [{ id: 'r' }, { id: 'f' }] })).toEqual([
    'hist:安装',
    'hist:安心',
    'hot:安全',
    'recent:r',
    'fav:f',
  ]);
  expect(rows({})).toEqual(['empty']);
});
