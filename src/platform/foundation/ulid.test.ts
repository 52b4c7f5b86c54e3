/*
 * Checks the form, order and distinctness of generated ids under a fixed clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { genId } from '../../common/ids.ts';
import { genKbId, genUlid } from './ulid.ts';

afterEach(() => vi.useRealTimers());

test('ULIDs of one millisecond are distinct and sort in the order of their making', () => {
  // In base 32 this is a 1 in the ninth place from the right, plus 33 as '11', hence the padded
  // time 0100000011.
  vi.setSystemTime(32 ** 8 + 33);
  const ids = Array.from({ length: 2000 }, () => genUlid('k'));
  expect([...new Set(ids)].sort()).toEqual(ids);
  for (const id of ids) expect(id).toMatch(/^k_0100000011[0-9a-hjkmnp-tv-z]{16}$/);
  expect(genUlid('')).toHaveLength(26);
});

test('a short id shows the local time, and the id of a base does not', () => {
  // Months count from 0, so this is January.
  vi.setSystemTime(new Date(2026, 0, 21, 8, 30, 2));
  expect(genId('task')).toMatch(/^task_260121083002_[0-9a-z]{6}$/);
  expect(genKbId()).toMatch(/^b_[0-9a-hjkmnp-tv-z]{10}$/);
  expect(genKbId()).not.toBe(genKbId());
});
