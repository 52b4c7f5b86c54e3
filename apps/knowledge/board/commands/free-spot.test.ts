/*
 * Checks spotIn with plain boxes, from an empty view to one without room anywhere.
 */
import { expect, test } from 'vitest';
import { overlaps } from '../../../../src/common/board/geometry/boxes.ts';
import { spotIn } from './free-spot.ts';

const view = { x: 0, y: 0, width: 1000, height: 800 };
const memo = { width: 200, height: 100 };
const around = { x: -1000, y: -1000, width: 3000, height: 2800 };

test('what is placed lies in view and covers nothing while there is room', () => {
  const taken = [{ x: 300, y: 250, width: 400, height: 300 }];
  expect(spotIn(view, [], memo, around)).toEqual({ x: 400, y: 350 });
  const spot = spotIn(view, taken, memo, around);
  expect(taken.some((box) => overlaps(box, { ...spot, ...memo }))).toBe(false);
  // Below the full view, 800 + 24 gives 824, which is nearer than beside it. Once that is taken
  // too, the right side is next, and at last a step of 24 from the middle.
  expect(spotIn(view, [view], memo, around)).toEqual({ x: 400, y: 824 });
  expect(spotIn(view, [view, { ...view, y: 810 }], memo, around)).toEqual({ x: 1024, y: 350 });
  expect(spotIn(view, [around, { x: 400, y: 350, ...memo }], memo, around)).toEqual({ x: 424, y: 374 });
});
