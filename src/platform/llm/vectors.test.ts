import { expect, test } from 'vitest';
import { cosine, normalize } from './vectors.ts';

test('compares over the shared length, and never divides by zero', () => {
  expect(cosine([1, 2, 3], [2, 4, 6, 9, 9])).toBeCloseTo(1);
  expect(cosine([0, 0], [1, 1])).toBe(0);
  expect(normalize([3, 4])).toEqual([0.6, 0.8]);
  expect(normalize([0, 0])).toEqual([0, 0]);
});
