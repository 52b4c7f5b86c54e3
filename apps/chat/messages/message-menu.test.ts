/*
 * Pins the exact text and coordinates that the quoting and placing helpers return.
 */
import { expect, test } from 'vitest';
import { placeMenu, withQuote } from './message-menu.ts';

test.each([
  ['Look:\n\n\n', 'Look:\n\n> one\n> two\n\n'],
  ['  ', '> one\n> two\n\n'],
])('a selection is quoted after the input %j', (input, expected) => {
  expect(withQuote(input, 'one\ntwo')).toBe(expected);
});

test('the menu stays inside the window', () => {
  expect(placeMenu({ x: 590, y: 390 }, { width: 600, height: 400 }, 1)).toEqual({ x: 394, y: 246 });
  // A menu larger than the window would land at -106 and -20, so the margin wins.
  expect(placeMenu({ x: 50, y: 50 }, { width: 100, height: 100 }, 0)).toEqual({ x: 6, y: 6 });
});
