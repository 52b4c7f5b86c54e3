// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { accelLabel, eventAccel, normalizeAccel } from './accelerators.ts';
import { findAccelHandler, normalizeMenus } from './app-menus.ts';

// Each row holds what an app declares, its signature, and its label on a Mac and elsewhere.
// Splitting “mod++” at the plus signs leaves two empty pieces, and the last one stands for the
// plus key. In “a+b” the last key wins. Off the Mac `mod` and `ctrl` are both called Ctrl, so
// “cmd+ctrl+k” shows it once.
test.each([
  ['Shift+Mod+E', 'mod+shift+e', '⇧⌘E', 'Ctrl+Shift+E'],
  ['Ctrl+Alt+Del', 'ctrl+alt+delete', '⌃⌥⌦', 'Ctrl+Alt+⌦'],
  ['cmd+ctrl+k', 'mod+ctrl+k', '⌃⌘K', 'Ctrl+K'],
  ['shift+1', '1', '1', '1'],
  ['shift+up', 'shift+arrowup', '⇧↑', 'Shift+↑'],
  ['a+b', 'b', 'B', 'B'],
  ['+', '+', '+', '+'],
  ['mod+plus', 'mod++', '⌘+', 'Ctrl++'],
  ['mod++', 'mod++', '⌘+', 'Ctrl++'],
  ['mod+-', 'mod+-', '⌘-', 'Ctrl+-'],
  ['mod+ ', 'mod+space', '⌘Space', 'Ctrl+Space'],
  ['   ', 'space', 'Space', 'Space'],
  ['page_down', 'pagedown', 'PgDn', 'PgDn'],
  ['f5', 'f5', 'F5', 'F5'],
  ['mod+shift', '', '', ''],
  ['dead', '', '', ''],
  ['', '', '', ''],
])('"%s" is the accelerator "%s"', (declared, signature, onMac, elsewhere) => {
  // The platform is passed in, so the result does not depend on the machine running the test.
  expect([normalizeAccel(declared), accelLabel(declared, true), accelLabel(declared, false)]).toEqual([
    signature,
    onMac,
    elsewhere,
  ]);
});

// Control is `mod` off the Mac but `ctrl` on it, and the Meta key is ignored off the Mac. The dead
// key is resolved from its code: KeyE gives “e”.
test.each([
  [{ key: 'E', shiftKey: true }, false, 'shift+e'],
  [{ key: '!', shiftKey: true }, false, '!'],
  [{ key: 's', ctrlKey: true }, false, 'mod+s'],
  [{ key: 's', ctrlKey: true }, true, 'ctrl+s'],
  [{ key: 'e', metaKey: true }, false, 'e'],
  [{ key: 'Dead', code: 'KeyE', altKey: true }, true, 'alt+e'],
  [{ key: 'Shift', shiftKey: true }, false, ''],
])('the press %o (on a Mac: %s) is "%s"', (press, mac, signature) => {
  expect(eventAccel(new KeyboardEvent('keydown', press), mac)).toBe(signature);
});

test('a shortcut wins over a menu item, a disabled item has no key, and Shift falls back to the bare letter', () => {
  const [save, own, bare] = [vi.fn(), vi.fn(), vi.fn()];
  const items = [
    { label: 'Save', accel: 'Cmd+S', onClick: save },
    { label: 'Open', accel: 'mod+o', onClick: save },
    { label: 'Print', accel: 'mod+p', onClick: save, enabled: false },
    '-',
    { accel: 'x' },
  ];
  // Only File survives: the second menu loses its one item, and “junk” has no label.
  const menus = normalizeMenus([{ label: 'File', items }, { label: 'Empty', items: [null] }, 'junk']);
  const win = { menus, shortcuts: new Map(Object.entries({ 'mod+o': own, s: bare })) };

  // Three labelled items and the separator; the item without a label is dropped.
  expect(menus.map((menu) => menu.items.length)).toEqual([4]);
  const found = ['mod+s', 'mod+o', 'mod+p', 'shift+s', 'x'].map((signature) => findAccelHandler(win, signature));
  // “shift+s” matches nothing itself, so it is tried again as “s”. “mod+p” has no such second try.
  expect(found).toEqual([save, own, null, bare, null]);
});
