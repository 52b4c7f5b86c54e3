/*
 * Covers the depth limit of parseArguments: 50 nested lists are accepted, while 100,000 come back
 * as text under `__raw`.
 */
import { expect, test } from 'vitest';
import { parseArguments } from './tool-calls.ts';

test('arguments that could not be written down again stay text', () => {
  const nested = (levels: number) => `{"a":${'['.repeat(levels)}${']'.repeat(levels)}}`;
  expect(parseArguments(nested(50))).toHaveProperty('a');
  expect(parseArguments(nested(100_000))).toEqual({ __raw: nested(100_000) });
});
