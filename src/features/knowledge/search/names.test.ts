/*
 * Checks on random titles and words that the laid-out name search returns the same ids, scores and
 * order as scoring every entry in turn, so a prefilter that drops a true match fails here.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { normalizeEntry } from '../../../common/knowledge/entry.ts';
import { entryNameTexts, nameMatchScore } from '../../../common/knowledge/name-match.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { namesOf } from './names.ts';

/**
 * 重, 行 and 长 have several readings, such as zhong and chong for 重.
 */
const piece = fc.constantFrom(
  '知',
  '识',
  '重',
  '庆',
  '行',
  '长',
  '库',
  'a',
  'z',
  'shi',
  'chong',
  'q',
  '1',
  'zh',
  'K',
  '-',
  ' ',
);
const title = fc.string({ unit: piece, minLength: 1, maxLength: 6 });
/**
 * Units join without a gap: z, h and i make "zhi", a reading of 知.
 */
const word = fc.string({
  unit: fc.constantFrom('z', 'h', 'i', 's', 'chong', 'zhong', 'qing', 'hang', 'zhang', 'ku', '知', '庆', 'a', 'k', '1'),
  minLength: 1,
  maxLength: 4,
});

test('the names that are laid out give what a look at every entry would', async () => {
  await fc.assert(
    fc.property(fc.array(title, { maxLength: 12 }), fc.array(word, { minLength: 1, maxLength: 2 }), (titles, words) => {
      const entries = titles.map((name, at) => normalizeEntry({ id: `e${at}`, title: name, source: `/x/${name}.md` }));
      const store = { allEntries: () => entries } as Pick<KbStore, 'allEntries'> as KbStore;
      const expected = entries.flatMap((entry) => {
        const score = nameMatchScore(entryNameTexts(entry), words);
        return score > 0 ? [{ id: entry.id, score }] : [];
      });
      // With at most 12 entries, the limit of 100 never cuts the list short.
      expect(namesOf(store).matching(words, 100, null)).toEqual(expected);
    }),
    { numRuns: 500 },
  );
});
