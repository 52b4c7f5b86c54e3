/*
 * Checks the percent label for an empty prompt, one-decimal rounding, a whole number and the cap
 * at 100.
 */
import { expect, test } from 'vitest';
import { cacheHitPctLabel } from './llm-usage.ts';

test.each([
  [0, 0, ''],
  [1, 3, '33.3'],
  [1, 2, '50'],
  [9, 3, '100'],
])('%d cached tokens of %d read "%s"', (cachedTokens, promptTokens, label) => {
  expect(cacheHitPctLabel({ cachedTokens, promptTokens, completionTokens: 0 })).toBe(label);
});
