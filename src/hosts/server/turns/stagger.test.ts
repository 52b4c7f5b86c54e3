/*
 * Lets event loop rounds pass one by one and notes which callers have gone on.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createStagger } from './stagger.ts';

test('callers who come together go on in order, one in each round, and one alone does not wait', async () => {
  const stagger = createStagger();
  const started: number[] = [];
  expect(stagger()).toBeUndefined();
  for (const caller of [1, 2, 3]) void stagger()?.then(() => started.push(caller));

  // The fourth round starts nobody: it ends the one that caller 3 opened.
  for (const expected of [[1], [1, 2], [1, 2, 3], [1, 2, 3]]) {
    await setImmediate();
    expect(started).toEqual(expected);
  }
  expect(stagger()).toBeUndefined();
});
