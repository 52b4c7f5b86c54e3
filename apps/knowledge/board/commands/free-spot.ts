import { centerOf } from '../../../../src/common/board/geometry/boxes.ts';
import type { Point, Size } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';

const SHIFT = 32;

/** Where something of that size comes to lie in the middle of the view, beside what was placed there before. */
export function freeSpot({ board, view }: BoardSurface, { width, height }: Size): Point {
  const middle = centerOf(view.value);
  const [x, y] = [Math.round(middle.x - width / 2), Math.round(middle.y - height / 2)];
  const { doc, drawing } = board.state.value;
  const corners = [...doc.nodes, ...drawing.elements];
  let shift = 0;
  while (corners.some((item) => Math.hypot(item.x - x - shift, item.y - y - shift) < SHIFT / 2)) shift += SHIFT;
  return { x: x + shift, y: y + shift };
}
