/*
 * Checks `fitPopBox` with plain rectangles instead of measured elements, using its defaults: a
 * margin of 8 and the side above. `toMatchObject` compares only the fields that a case names.
 */
import { expect, test } from 'vitest';
import { fitPopBox } from './pop-fit.ts';

const rect = (left: number, top: number, width: number, height: number) => {
  return { left, top, width, height, right: left + width, bottom: top + height };
};
const WINDOW = rect(0, 0, 400, 600);

// In the third case the popover ends at 400, with 392 pixels above that edge and 192 below, so it
// stays.
test.each([
  ['fits', rect(50, 200, 200, 300), { flip: false, dx: 0, maxHeight: 492 }],
  ['is cut off above, with room below', rect(50, -200, 200, 300), { flip: true, maxHeight: 492 }],
  ['is cut off above, with less room below', rect(50, -100, 200, 500), { flip: false, maxHeight: 392 }],
  ['sticks out on the left', rect(-12, 200, 200, 100), { dx: 20 }],
  ['sticks out on the right', rect(300, 200, 200, 100), { dx: -108, maxWidth: 384 }],
])('a popover that %s', (_, popover, fit) => {
  expect(fitPopBox(popover, WINDOW)).toMatchObject(fit);
});

test('a tiny window still leaves a popover a usable size', () => {
  expect(fitPopBox(rect(0, -50, 200, 80), rect(0, 0, 100, 50))).toMatchObject({ maxWidth: 120, maxHeight: 80 });
});
