/*
 * Pins the rounding: 999,999 stays in thousands, and text counts as 0.
 */
import { expect, test } from 'vitest';
import { fmtTokens } from './token-count.ts';

test.each([
  [59_500, '60K'],
  [999_999, '1000K'],
  [1_000_000, '1M'],
  [1_250_000, '1.3M'],
  ['many', '0K'],
])('%s tokens read %s', (count, text) => {
  expect(fmtTokens(count)).toBe(text);
});
