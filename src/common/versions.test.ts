/*
 * Pins the order of segments: "10" beats "9", and "3-beta" follows "3".
 */
import { expect, test } from 'vitest';
import { compareVersions } from './versions.ts';

test.each([
  ['2.0', '2', 0],
  ['1.0.10', '1.0.9', 1],
  ['a', 'b', -1],
  ['1.2.3-beta', '1.2.3', 1],
])('%s against %s is %i', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});
