/*
 * Checks the icon counts around the point where a full row no longer fits and one cell goes to the
 * overflow button.
 */
import { expect, test } from 'vitest';
import { fitAtBottom, fitInMenubar } from './fit.ts';

// At 106 px the room is 100, exactly 4 * 26 - 4. At 100 px it is 94, which leaves floor((94 - 26)
// / 26) = 2.
test.each([
  [4, 106, 4],
  [4, 100, 2],
  [4, 0, 0],
])('of %d icons a zone of %d px in the menu bar shows %d', (count, width, visible) => {
  expect(fitInMenubar(count, width)).toBe(visible);
});

// A tray of 150 px counts as 158, so at 1000 px the room is 1000 - 316 + 6 = 690: 18 * 38 = 684
// fits, 20 * 38 = 760 does not.
test.each([
  [18, { width: 1000, taskbar: true, narrow: false }, 18],
  [20, { width: 1000, taskbar: true, narrow: false }, 17],
  [5, { width: 390, taskbar: true, narrow: true }, 2],
  [9, { width: 390, taskbar: false, narrow: true }, 5],
  [40, { width: 0, taskbar: false, narrow: false }, 40],
])('of %d icons the bottom dock %j shows %d', (count, room, visible) => {
  expect(fitAtBottom(count, { ...room, trayWidth: 150 })).toBe(visible);
});
