/*
 * Pins the pure arithmetic behind window placement, tiling and the minimise flight with exact
 * pixel values, so it needs no DOM and no store.
 */
import { expect, test } from 'vitest';
import { minimizeFrames } from './flight-path.ts';
import { cascadeRect } from './geometry.ts';
import { tileRects } from './tiling.ts';

// The first window is offset by (1 - 3) * 26 = -52, so x is 220 - 52 = 168. On the small desktop
// the margin of 8 takes over.
test.each([
  [1, 1000, 700, { x: 168, y: 49, w: 560, h: 480 }],
  [6, 1000, 700, { x: 298, y: 127 }],
  [7, 1000, 700, { x: 142, y: 33 }],
  [1, 500, 400, { x: 8, y: 8, w: 484, h: 314 }],
])('window %i on a desktop of %i × %i opens at %o', (nth, width, height, rect) => {
  expect(cascadeRect({ width: 560, height: 480 }, { width, height }, nth)).toMatchObject(rect);
});

test.each([
  [1, '1420×852', ['10,10']],
  [3, '466×852', ['11,10', '487,10', '963,10']],
  [5, '466×421', ['11,10', '487,10', '963,10', '249,441', '725,441']],
])('%i windows tile as %s, in the order in which they lay', (count, size, places) => {
  // All share one y and each lies a pixel further left, so reading order is the list reversed.
  const rightToLeft = Array.from({ length: count }, (_, index) => ({ x: 500 - index, y: 0, w: 400, h: 300 }));
  const cells = tileRects(rightToLeft, { width: 1440, height: 872 });
  expect(cells.map(([win]) => win)).toEqual(rightToLeft.toReversed());
  expect(cells.map(([, { x, y, w, h }]) => `${x},${y} ${w}×${h}`)).toEqual(places.map((place) => `${place} ${size}`));
});

test('a window shrinks into its icon and fades only at the end', () => {
  const frames = minimizeFrames({ left: 100, top: 100, width: 600, height: 400 }, { x: 700, y: 880, w: 48, h: 48 });
  // Frame 55 is at 55/64 = 0.859, just short of the 0.86 where fading starts.
  expect([frames[32], frames[55]?.opacity, frames[64]]).toEqual([
    { transform: 'translate3d(150.00px, 290.00px, 0) scale(0.5400, 0.5600)', opacity: 1 },
    1,
    { transform: 'translate3d(300.00px, 580.00px, 0) scale(0.0800, 0.1200)', opacity: 0 },
  ]);
});
