// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { cropOf, parseBorderRadii } from './tab-capture.ts';

test.each([
  ['12px', [12, 12, 12, 12]],
  ['50%', [100, 100, 100, 100]],
  ['10px 20px', [10, 20, 10, 20]],
  ['1px 2px 500px', [1, 2, 100, 2]],
])('the border radius %s gives the corners %j', (borderRadius, radii) => {
  // Percentages count from the shorter side, 200, and half of it is the ceiling, so 500px becomes
  // 100.
  expect(parseBorderRadii({ borderRadius }, 300, 200)).toEqual(radii);
});

test('the crop is scaled, sits at the bottom of a taller frame and stays inside it', () => {
  const box = { left: 100, top: 50, width: 1300, height: 200 };
  const crop = cropOf(box, { width: 1280, height: 700 }, { width: 2560, height: 1500 });
  // Scale is 2560 / 1280 = 2 and the page starts at 1500 - 1400 = 100, so top is 100 + 100; width
  // 2600 is cut to 2560 - 200.
  expect(crop).toEqual({ left: 200, top: 200, width: 2360, height: 400 });
});
