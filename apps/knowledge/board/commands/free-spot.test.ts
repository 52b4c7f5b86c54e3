import { expect, test } from 'vitest';
import { overlaps } from '../../../../src/common/board/geometry/boxes.ts';
import { spotIn } from './free-spot.ts';

const view = { x: 0, y: 0, width: 1000, height: 800 };
const memo = { width: 200, height: 100 };

test('what is placed lies in view and covers nothing while there is room', () => {
  const taken = [{ x: 300, y: 250, width: 400, height: 300 }];
  expect(spotIn(view, [], memo)).toEqual({ x: 400, y: 350 });
  const spot = spotIn(view, taken, memo);
  expect(taken.some((box) => overlaps(box, { ...spot, ...memo }))).toBe(false);
  expect(spotIn(view, [view], memo)).toEqual({ x: 400, y: 824 });
  expect(spotIn(view, [view, { ...view, y: 810 }], memo)).toEqual({ x: 1024, y: 350 });
});
