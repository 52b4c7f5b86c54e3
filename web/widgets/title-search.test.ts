/*
 * Checks the popover's geometry when centred, near either edge and in a small window.
 */
import { expect, test } from 'vitest';
import { layoutTitleSearchPop } from './title-search.ts';

test.each([
  [1000, 700, 400, {}, { left: 280, top: 4, width: 440 }],
  [1000, 700, 900, {}, { left: 552 }],
  [1000, 700, 0, { safeLeft: 90 }, { left: 90 }],
  [250, 100, 20, {}, { width: 234, maxHeight: 80 }],
  [1000, 700, 0, { center: true }, { left: 280, top: 190, width: 440 }],
])('in a window of %d by %d, a trigger at %d with %j', (width, height, left, options, box) => {
  // The window starts at 50, so a trigger at 400 has its centre at 500, giving 500 - 440 / 2 =
  // 280.
  const trigger = { left: 50 + left, top: 34, width: 200 };
  expect(layoutTitleSearchPop({ left: 50, top: 30, width, height }, trigger, options)).toMatchObject(box);
});
