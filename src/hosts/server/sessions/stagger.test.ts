/*
 * Checks with a limit of two that free places are given without a wait, that waiting callers go on
 * in order, and that places free up again.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createStagger } from './stagger.ts';

test('callers go on at once while a round has room, and the others in order in the rounds that follow', async () => {
  const stagger = createStagger(2);
  const started: number[] = [];
  expect([stagger(), stagger()]).toEqual([undefined, undefined]);
  for (const caller of [1, 2, 3]) void stagger()?.then(() => started.push(caller));

  await setImmediate();
  expect(started).toEqual([1, 2]);
  await setImmediate();
  expect(started).toEqual([1, 2, 3]);
  // This round releases nobody, so the count is back at zero.
  await setImmediate();
  expect([stagger(), stagger()]).toEqual([undefined, undefined]);
});
