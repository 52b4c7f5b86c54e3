/*
 * Checks how menu items are cleaned up: which separators survive and how deep nesting is
 * flattened.
 */
import { expect, test } from 'vitest';
import { normalizeMenuItems } from './rows.ts';

test('separators stand singly between rows, and empty items vanish', () => {
  const [a, b] = [{ label: 'A' }, { label: 'B' }];
  expect(normalizeMenuItems(['-', a, '-', null, { sep: true }, {}, b, 'separator'])).toEqual([a, { sep: true }, b]);
  expect(normalizeMenuItems(['-', false])).toEqual([]);
});

test('a third level is folded into the second', () => {
  // D has no icon and takes "c" from its parent, while E keeps its own.
  const third = { label: 'C', icon: 'c', children: [{ label: 'D' }, { label: 'E', icon: 'e' }] };
  expect(normalizeMenuItems([{ label: 'More', children: [third, '-', { label: 'F' }] }])[0]?.children).toEqual([
    { label: 'C · D', icon: 'c' },
    { label: 'C · E', icon: 'e' },
    { label: 'F' },
  ]);
});
