/*
 * Covers masking and grading of whole texts first, then the stream, whose joined answers must
 * equal the mask of the whole. The fixed cases pin down single rules, and the random ones look for
 * cuts that split a finding.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createPiiStream, maskPiiStable } from './pii-stream.ts';
import { classifyText, maskPii } from './pii.ts';

// In the last row the key outranks the overlapping address, so the domain stays. The 19-digit card
// keeps four digits at each end and is then regrouped in fours, hence `***0 000`.
test.each([
  ['138-1234-5678', '138****5678', 'internal'],
  ['call 8613812345678.', 'call +86 138****5678.', 'internal'],
  ['+86 138 1234 5678', '+86 138****5678', 'internal'],
  ['jane.doe@example.com, a@b.cn', 'j*******@example.com, *@b.cn', 'internal'],
  ['11010519491231002x', '110***********002x', 'secret'],
  ['4111111111111111', '4111********1111', 'secret'],
  ['4111 1111-1111 1111', '4111-****-****-1111', 'secret'],
  ['6200 0000 0000 0000 000', '6200 **** **** ***0 000', 'secret'],
  ['SK-abcd_1234@example.com', 'SK-*********@example.com', 'secret'],
])('%s is masked as %s and graded %s', (text, masked, grade) => {
  expect([maskPii(text), classifyText(text)]).toEqual([masked, grade]);
});

// Near misses: a letter before the number, full-width digits, a wrong check digit, and 29 February
// 1900, which rolls over to 1 March.
test.each([
  '',
  'a13812345678',
  '１３８１２３４５６７８',
  '4111111111111112',
  '110105194912310021',
  '110105190002290017',
  'git clone git@github.com:o/r.git && ssh root@db.example.com',
  'task-0123456789 at 2026-01-02 10:11:12 from 10.0.0.1',
])('%j is public', (text) => {
  expect([maskPii(text), classifyText(text)]).toEqual([text, 'public']);
});

// "138 " is held back because more digits could still complete a mobile number across the blank.
test.each([
  ['Version v1.2.3 is', 'Version v1.2.3 '],
  ['tel 138 ', 'tel '],
  ['8613812345678', ''],
  ['13812345678 1391234567', ''],
  ['电话13812345678，谢谢', '电话138****5678，谢谢'],
])('of the growing text %j, %j is safe to show', (text, shown) => {
  expect(maskPiiStable(text)).toBe(shown);
});

test('however a text is cut into deltas, its stream is masked as the whole is', async () => {
  const fragments = ['138', '1234', '86', '+', '1', '4111 1111 1111 1111', '6200 0000 0000 0000 000', '13812345678'];
  const piece = fc.constantFrom(...fragments, 'sk-', 'abcdefgh', '@', 'qq.com', '.', '-', ' ', ' ', '\n', '，');
  const cuts = fc.array(fc.integer({ min: 0, max: 6 }), { minLength: 100 });
  await fc.assert(
    fc.property(fc.string({ unit: piece, maxLength: 30 }), cuts, (text, sizes) => {
      const stream = createPiiStream();
      let shown = '';
      let at = 0;
      // The last size takes whatever the random cuts left over.
      for (const size of [...sizes, text.length]) shown += stream.push(text.slice(at, (at += size)));
      expect(shown + stream.end()).toBe(maskPii(text));
    }),
    { numRuns: 2000 },
  );
});
