/*
 * Checks the pure parts of the statistics: scales and series, the ring of folders, the headline,
 * the word cloud and the skins. Plain objects go in and the finished numbers, texts or chart
 * options are compared, without a page or a server. Where the present time matters, a fixed one is
 * passed in. Many expected values follow from small sums of the input, so a change to either has
 * to be made with the other in mind.
 */
import { expect, test } from 'vitest';
import { activitySeries, buildQueueOption, recencyBuckets, recentQueryTerms, valueAxisScale } from './chart-options.ts';
import { dashChartSkin, statChartSkin } from './chart-skin.ts';
import { buildTreeOption, formatShare, pickFolderSlices, treeSunburst } from './folder-ring.ts';
import { buildStatHero, type HeroTexts } from './hero.ts';
import { indexQueueForView } from './index-queue.ts';
import { filterCloudByPos, normalizeCloudPos, parsePosTags, trimPosCache } from './parts-of-speech.ts';
import { padDays, padMonths } from './series.ts';
import { buildCloudOption, cloudWordAngle, indexTermsFromStats, layoutCloudWords, termColor } from './word-cloud.ts';

// Each row holds the largest value, the unit, the top of the axis and its ticks as printed. The
// top is in full numbers while the ticks are divided by the unit: 12,043 ends at 15,000 with ticks
// up to 15.
test.each([
  [0, '', 0.5, [0, 0.5]],
  [7, '', 10, [0, 5, 10]],
  [999, '', 1000, [0, 500, 1000]],
  [1500, '×1,000', 1500, [0, 0.5, 1, 1.5]],
  [12_043, '×1,000', 15_000, [0, 5, 10, 15]],
  [2_400_000, '×1,000,000', 3_000_000, [0, 1, 2, 3]],
])('an axis up to %d has short ticks', (largest, unit, top, ticks) => {
  expect(valueAxisScale(largest)).toMatchObject({ unit, top, ticks });
});

test('months and days are those of UTC, as the server counts them', () => {
  // Half an hour into March by UTC is still February in zones to the west of it, so code that used
  // local dates would fail there.
  const evening = new Date('2026-03-01T00:30:00Z');
  expect(padDays({ '2026-03-01': 2 }, 2, evening)).toEqual([
    { day: '2026-02-28', value: 0 },
    { day: '2026-03-01', value: 2 },
  ]);
  // Two months would begin with February, but the value in December moves the start back, and the
  // empty months after it are filled in.
  expect(padMonths({ '2025-12': 1 }, 2, evening).map(({ month }) => month)).toEqual([
    '2025-12',
    '2026-01',
    '2026-02',
    '2026-03',
  ]);
  // The series has twelve months with the present one last, so March is at 11 and February at 10.
  expect(activitySeries({ '2026-03': 1 }, { '2026-02': 4 }, evening)).toMatchObject({ updated: { 10: 4, 11: 0 } });
});

test('documents are grouped by their last change, and queries by their words', () => {
  const labels = { d7: '7', d30: '30', d90: '90', old: 'old' };
  // The counts overlap and the buckets do not: 5 within thirty days less the 2 within seven leaves
  // 3, and 10 less 5 less 1 leaves 4 for those between.
  const buckets = recencyBuckets({ entries: 10, recent7: 2, recent30: 5, stale90: 1 }, labels);
  expect(buckets.map(({ value }) => value)).toEqual([2, 3, 4, 1]);
  // Spaces and capitals do not tell queries apart, so both fall into one term. Its count is 1, not
  // the 5 hits.
  expect(
    recentQueryTerms([
      { query: 'a  b', hits: 0 },
      { query: 'A B', hits: 5 },
    ]),
  ).toEqual([{ term: 'a b', count: 1 }]);
});

test('a job shows how far it is, and what others wrote stays text', () => {
  const states = { failed: 'f', running: 'r', pending: 'p' };
  const job = { kb: 'k', title: '', phase: 'extract', state: 'pending', error: '', queuedAt: '' } as const;
  const jobs = [
    { ...job, id: 'k1', title: '<img>', state: 'failed', error: 'boom' } as const,
    ...[1, 0.01, 0, 9].map((done) => ({ ...job, id: '*', done, total: 3 })),
  ];
  const { series, tooltip } = buildQueueOption(jobs, { phases: { extract: 'Reading' }, states, colors: states });
  const [first, ...others] = series[0]?.data ?? [];
  expect(first).toMatchObject({ id: 'k1', value: 1, progress: '' });
  // The title is escaped, while the breaks between the lines stay markup.
  expect(first && tooltip.formatter({ data: first })).toBe('&lt;img&gt;<br/>f<br/>boom');
  // Without a title the name of the phase stands in, and the id * comes out empty so that a click
  // leads nowhere. A share of 0.01 in 3 keeps one decimal, and 9 of 3 stops at 100%.
  expect(others.map(({ id, name, progress }) => [id, name, progress])).toEqual(
    ['33%', '0.3%', '0%', '100%'].map((progress) => ['', 'Reading', progress]),
  );
});

test('a base that is busy beyond the listed jobs is busy all the same', () => {
  const idle = { pending: 0, running: 0, failed: 0, items: [] };
  // The list of items is empty throughout, so the numbers can only come from the counts: 3 for the
  // base b, none for c, which has no entry, and 40 for all.
  const queue = { ...idle, pending: 40, byKb: { b: { ...idle, pending: 3 } } };
  expect(indexQueueForView(queue, { kbId: 'b' }).pending).toBe(3);
  expect(indexQueueForView(queue, { kbId: 'c' }).pending).toBe(0);
  expect(indexQueueForView(queue, { kbId: 'b', all: true }).pending).toBe(40);
});

test('folders are parts of a ring, and of two when their own parts are large', () => {
  const small = Array.from({ length: 8 }, (_, at) => ({ name: `s${at}`, value: 5 }));
  const { inner, outer, mode } = pickFolderSlices(
    [{ name: 'big', value: 30, children: [{ name: 'child', value: 10 }] }, ...small],
    { otherLabel: 'other' },
  );
  expect(mode).toBe('nest');
  // The whole is 70. Six of the eight small folders keep a slice, and the other two are put
  // together as the last one with 10.
  expect(inner.map(({ value }) => value)).toEqual([30, 5, 5, 5, 5, 5, 5, 10]);
  // The child takes 10 of the 30 of its folder, and the remaining 20 are a gap, so that the outer
  // ring stays in line with the inner one.
  expect(outer.slice(0, 2)).toEqual([
    { name: 'child', value: 10 },
    { name: 'big', value: 20, gap: true },
  ]);

  // A folder whose only child has the same value adds nothing, so the child takes its place. The
  // sum stays 10 + 8 = 18.
  const wrapper = { name: 'P', value: 10, children: [{ name: 'C', value: 10 }] };
  const wrapped = pickFolderSlices([wrapper, ...small.map((node) => ({ ...node, value: 1 }))], { otherLabel: 'other' });
  expect(wrapped.inner[0]).toEqual({ name: 'C', value: 10 });
  expect(wrapped.inner.reduce((sum, { value }) => sum + value, 0)).toBe(18);

  // Without given numbers a folder counts itself and what is below it, here 1 + 1.
  expect(treeSunburst({ children: [{ id: 'a', children: [{ id: 'b' }] }] })[0]?.value).toBe(2);
  // 10 of 120 is rounded to one decimal, a share too small for that is still told from nothing,
  // and a whole of zero does not divide.
  expect([formatShare(10, 120), formatShare(0.09, 100), formatShare(1, 0)]).toEqual(['8.3%', '<0.1%', '0%']);
  expect(buildTreeOption([{ name: 'empty', value: 0 }])).toBeNull();
});

test('the headline names what has failed before what waits', () => {
  // Stands in for the translator by joining the name of the text and its values, so an expected
  // string shows which text was chosen and in which order it got its numbers.
  const told = (name: string) => (vars?: object) => `${name} ${Object.values(vars ?? {}).join(' ')}`.trim();
  const names = ['tagsN', 'ready', 'pendingN', 'failedN', 'tidySub', 'zeroSub'];
  const texts = Object.fromEntries(names.map((name) => [name, told(name)])) as unknown as HeroTexts;
  const store = { entries: 10, untagged: 4, isolated: 1 };
  const index = [{ type: 'bm25', entries: 8, pending: 2 }];
  const stats = { store, index, query: { total: 20, zeroHits: 5 }, indexQueue: { failed: 3 } };
  // 8 of 10 documents are indexed, which gives 80%. Failed jobs are named although 2 entries are
  // pending; 4 and 1 of 10 are 40 and 10 percent, and 5 of 20 searches are 25.
  expect(buildStatHero(stats, texts)).toMatchObject({
    size: { value: 10 },
    health: { display: '80%', sub: 'failedN 3', warn: true, busy: false },
    tidy: { value: 4, sub: 'tidySub 4 40 1 10' },
    search: { sub: 'zeroSub 5 25' },
  });
  expect(buildStatHero(null, texts).health).toMatchObject({ display: '0%', sub: 'ready' });
});

test('words keep their place in the cloud, and none lies on another', () => {
  const words = Array.from({ length: 80 }, (_, at) => ({ text: `词语${at}号`, count: 80 - at }));
  const placed = layoutCloudWords(words, { width: 600, height: 300 });
  // Only a lower bound, since words that find no room are left out.
  expect(placed.length).toBeGreaterThan(15);
  expect(layoutCloudWords(words, { width: 600, height: 300 })).toEqual(placed);
  const touches = placed.some((a, at) =>
    placed.slice(at + 1).some((b) => {
      // Two boxes overlap when their middles are closer than half the sum of their sides in both
      // directions. Doubling the distance saves the halving.
      return 2 * Math.abs(a.x - b.x) < a.bw + b.bw && 2 * Math.abs(a.y - b.y) < a.bh + b.bh;
    }),
  );
  expect(touches).toBe(false);
  // With a margin of 12, half of 40 leaves a radius of 8, which is just too little for any word.
  expect(layoutCloudWords(words, { width: 600, height: 40 })).toEqual([]);
  expect([cloudWordAngle('安装'), cloudWordAngle('node')]).toEqual([0, -12]);
  expect(termColor('安装', ['#111', '#222'])).toBe('#111');
});

test('the cloud shows what says something, and its words as text', () => {
  // The second term is too common and the third a single character, so both are dropped. Markup is
  // a word like others until it is shown.
  const topTerms = ['安装', '的', '文', '<b>x</b>'].map((term) => ({ term, count: 2 }));
  const { series, tooltip } = buildCloudOption(indexTermsFromStats({ index: [{ topTerms }] }), { hint: 'click' });
  expect(series[0]?.data.map(({ name }) => name)).toEqual(['安装', '<b>x</b>']);
  expect(tooltip.formatter({ name: '<b>x</b>', value: ['', 2] })).toBe('&lt;b&gt;x&lt;/b&gt; · ×2<br/>click');
});

test('parts of speech are read from any answer, and unknown words stay', () => {
  // The object is found within other text. Capitals and names in Chinese or in short are
  // understood, while a word that was not asked for and a value that is no text are passed over.
  expect(parsePosTags('Sure: {"Node": "名词", "run": "V", "else": "noun", "x": 1}', ['node', 'run', 'x'])).toEqual({
    node: 'noun',
    run: 'verb',
  });
  expect(parsePosTags('[1]', ['a'])).toEqual({});
  const terms = ['node', 'run', 'new'].map((term) => ({ term, count: 1 }));
  expect(filterCloudByPos(terms, { node: 'noun', run: 'verb' }, ['noun']).map(({ term }) => term)).toEqual([
    'node',
    'new',
  ]);
  // Only a real true switches the filter on, and the kept kinds come back in a fixed order without
  // unknown ones.
  expect(normalizeCloudPos({ on: 1, keep: ['adj', 'noun', 'x'] })).toEqual({ on: false, keep: ['noun', 'adj'] });
  // The entries that came first are the ones to go when there are too many.
  expect(trimPosCache({ a: 'noun', b: 'verb', c: 'adj' }, 2)).toEqual({ b: 'verb', c: 'adj' });
});

test('a skin colours a copy', () => {
  const option = { series: [{ type: 'pie', label: { color: 'red' } }], xAxis: { name: 'n' }, tooltip: {} };
  // Taken before the skins run, since the last check compares the option with what it was.
  const before = structuredClone(option);
  const theme = { colors: ['#1', '#2'], ink: 'ink', axis: 'a', split: 's', accent: '', accent2: '', warn: '' };
  // The red that the series brought along wins over the colours of the theme, which only fill what
  // is not set.
  expect(statChartSkin(option, theme)).toMatchObject({
    color: ['#1', '#2'],
    series: [{ label: { color: 'red' } }],
    xAxis: { nameTextStyle: { color: 'ink' } },
  });
  expect(dashChartSkin(option)).toMatchObject({ tooltip: { backgroundColor: '#071422' } });
  expect(option).toEqual(before);
});
