/*
 * Checks the fingerprint on inputs small enough to work out by hand, then the verdict on one reply
 * against one passage at a time.
 */
import { hash } from 'node:crypto';
import { expect, test } from 'vitest';
import { outputCopiesKnowledge, simhash64 } from './knowledge-copy.ts';

const PASSAGE =
  'The quarterly review found that regional warehouses shipped twelve percent more orders than planned, ' +
  'while returns fell for the third period running and two suppliers renewed their contracts early.';

test('a single gram has its own digest as the fingerprint, whatever the case and spacing', () => {
  expect(simhash64(' A b\nC')).toBe(hash('sha256', 'abc').slice(0, 16));
  // Blank text has no grams, so no bit gets the positive vote it needs to be set.
  expect(simhash64(' ')).toBe('0000000000000000');
});

// Without white space, the 80-character quotation falls below the minimum of 80, and the doubled
// passage has a length ratio of 0.5, below 0.85.
test.each([
  [
    'a near-verbatim copy',
    PASSAGE.toUpperCase().replace('.', '!'),
    { snippet: PASSAGE, hash: simhash64(PASSAGE) },
    true,
  ],
  ['a copy of a passage with a malformed hash', PASSAGE, { snippet: PASSAGE, hash: 'F00' }, true],
  ['a short quotation', PASSAGE.slice(0, 80), PASSAGE.slice(0, 80), false],
  ['a much longer answer', PASSAGE.repeat(2), PASSAGE, false],
  ['another text of the same length', PASSAGE.split('').reverse().join(''), PASSAGE, false],
])('%s', (_, reply, print, copies) => {
  expect(outputCopiesKnowledge(reply, [print])).toBe(copies);
});
