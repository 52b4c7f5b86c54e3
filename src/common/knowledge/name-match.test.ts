/*
 * Checks the matching of typed words against names, from single matches through scores to
 * highlights, and then the splitting of a word into pinyin units. The match tests fix positions
 * and qualities together, because ranking uses both.
 */
import { expect, test } from 'vitest';
import { entryNameTexts, matchSpans, nameMatchScore, pinyinMatch, queryTokens } from './name-match.ts';
import { pinyinUnits, unitAccepts, unitChars } from './pinyin-units.ts';

test.each([
  ['知识库', 'zhishiku', 0, 3, 0.9],
  ['知识库', 'zsk', 0, 3, 0.7],
  ['知识库', 'zhsk', 0, 3, 0.65],
  ['我的知识库', '知shiku', 2, 3, 2.8 / 3],
  ['重庆银行', 'chongqingyinhang', 0, 4, 0.9],
  ['绿色战略', 'lvsezhanlue', 0, 4, 0.9],
  ['第3季度', 'di3ji', 0, 3, 2.8 / 3],
  ['My Report', 'report', 3, 6, 1],
])('%s is found by %s', (text, word, at, len, quality) => {
  // Quality is the mean over the matched characters: `知shiku` reads one literally (1) and two in
  // full (0.9 each), hence 2.8 / 3.
  expect(pinyinMatch(text, word)).toEqual({ at, len, quality: expect.closeTo(quality) });
});

test('a name scores only when every word hits one of its texts', () => {
  const texts = entryNameTexts({ title: '知识库指南', path: 'a/知识库指南', source: 'C:\\docs\\my-guide.pdf' });
  expect(texts).toEqual(['知识库指南', 'my-guide.pdf', 'my-guide']);
  // The initials score 0.7 in the title, plus 0.1 for matching at the start.
  expect(nameMatchScore(texts, ['zsk'])).toBeCloseTo(0.8);
  // The full-width comma separates two equal words, which count once. The match lies in a later
  // text and not at its start, so 1 × 0.9 remains.
  expect(nameMatchScore(texts, queryTokens('Guide， guide'))).toBeCloseTo(0.9);
  expect(nameMatchScore(texts, ['zsk', 'other'])).toBe(0);
});

test('a name is found whether or not a file system has decomposed it', () => {
  for (const title of ['Résumé', '회의록']) {
    // Both sides are composed before comparison, and the start bonus is capped at 1.
    expect(nameMatchScore(entryNameTexts({ title: title.normalize('NFD') }), queryTokens(title))).toBe(1);
  }
});

test('highlights cover literal and pinyin matches, merged where they touch', () => {
  expect(matchSpans('知识库 zsk', ['zsk'])).toEqual([
    { at: 0, len: 3 },
    { at: 4, len: 3 },
  ]);
  // The pinyin span ends at 3, where the literal one starts, so they join; the space above kept
  // them apart.
  expect(matchSpans('知识库zsk', ['zsk', 'shi'])).toEqual([{ at: 0, len: 6 }]);
});

test.each([
  ['zhishiku', ['zhi shi ku']],
  ['zsk', ['z s k']],
  ['ssfa', ['s s fa', 's s f a']],
  ['知shi', ['知 shi']],
  ['zs1', []],
  ['zhi'.repeat(11), []],
])('%s splits into %j', (word, splits) => {
  const spelled = pinyinUnits(word).map((units) =>
    units.map((unit) => (unit.kind === 'lit' ? unit.lit : unit.py)).join(' '),
  );
  expect(spelled).toEqual(splits);
});

test('a full unit stands for its own reading only, an initial for every reading it begins', () => {
  expect(unitChars({ kind: 'full', py: 'xi' })).not.toContain('先');
  expect(unitChars({ kind: 'initial', py: 'x' })).toContain('先');
  expect(unitAccepts({ kind: 'full', py: 'hang' }, '行')).toBe(true);
});
