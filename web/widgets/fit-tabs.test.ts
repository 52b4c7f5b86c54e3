/*
 * Tries `fitTabs` at exact, narrow and unusable widths.
 */
import { expect, test } from 'vitest';
import { fitTabs } from './fit-tabs.ts';

// Five need 4 × 66 + 112 = 376. At 300 three fit, and the current one replaces the third.
test.each([
  [376, [1, 2, 3, 4, 5]],
  [300, [1, 2, 5]],
  [20, [5]],
  [0, [1, 2, 3, 4, 5]],
  [NaN, [1, 2, 3, 4, 5]],
])('%d px show the tabs %j, the current one among them', (width, shown) => {
  expect(fitTabs([1, 2, 3, 4, 5], (tab) => tab === 5, width)).toEqual(shown);
});
