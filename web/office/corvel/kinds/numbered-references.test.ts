/*
 * Checks that references turn into the numbered form and back, while quoted sheet names and
 * strings keep their text.
 */
import { expect, test } from 'vitest';
import { fromNumbered, toNumbered } from './numbered-references.ts';

test.each([
  ['A1+$B$2*C$3', 'R[-4]C[-2]+R2C2*R3C'],
  ["SUM('R1C1 data'!A:A,$5:$6)", "SUM('R1C1 data'!C[-2],R5:R6)"],
  ['IF(C5="R1C1",B5:D6,Rate)', 'IF(RC="R1C1",RC[-1]:R[1]C[1],Rate)'],
])('%s is %s from C5, and back', (usual, numbered) => {
  // Row 4 and column 2 count from zero and mean C5, so A1 lies at R[-4]C[-2].
  expect(toNumbered({ text: usual, r: 4, c: 2 }, 4, 2)).toBe(numbered);
  const back = fromNumbered(numbered, 4, 2);
  expect(toNumbered({ text: back, r: 4, c: 2 }, 4, 2)).toBe(numbered);
  expect(fromNumbered('R1C1:R[1]C', 4, 2)).toBe('$A$1:C6');
});
