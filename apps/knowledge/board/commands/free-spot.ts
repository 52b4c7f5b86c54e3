import { centerOf, overlaps } from '../../../../src/common/board/geometry/boxes.ts';
import type { Box, Point, Size } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';

/** The view is searched in so many steps each way. */
const STEPS = 24;
/** From one thing to the next when there is no room. */
const SHIFT = 32;
/** The height on screen that the bars cover, at the top and at the bottom. */
const BARS = { top: 64, bottom: 56 };

/** Where something of that size comes to lie that no pointer placed. */
export function freeSpot({ board, view, scene }: BoardSurface, size: Size): Point {
  const { zoom } = board.camera.value;
  const { x, y, width, height } = view.value;
  const area = { x, y: y + BARS.top / zoom, width, height: height - (BARS.top + BARS.bottom) / zoom };
  const taken = scene.value.index.inside(area).flatMap(({ kind, bounds }) => (kind === 'edge' ? [] : bounds));
  return spotIn(area, taken, size);
}

/** In view, and as near to the middle as it can be without covering anything. */
export function spotIn(view: Box, taken: readonly Box[], { width, height }: Size): Point {
  const [wide, high] = [view.width - width, view.height - height];
  const middle = { x: view.x + wide / 2, y: view.y + high / 2 };
  const spots: Point[] = [middle];
  for (let column = 1; column < STEPS; column++) {
    for (let row = 1; row < STEPS; row++) {
      spots.push({ x: view.x + (wide * column) / STEPS, y: view.y + (high * row) / STEPS });
    }
  }
  const distance = ({ x, y }: Point) => Math.hypot(x - middle.x, y - middle.y);
  const isFree = ({ x, y }: Point) => !taken.some((box) => overlaps(box, { x, y, width, height }));
  const free = wide > 0 && high > 0 ? spots.sort((a, b) => distance(a) - distance(b)).find(isFree) : undefined;
  return rounded(free ?? besideOthers(middle, taken, { width, height }));
}

const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) });

/** A little further on for each thing that lies just there, so that none is hidden by the next. */
function besideOthers({ x, y }: Point, taken: readonly Box[], size: Size): Point {
  const middleOf = (shift: number) => centerOf({ x: x + shift, y: y + shift, ...size });
  let shift = 0;
  const isHidden = (box: Box) => {
    const [a, b] = [centerOf(box), middleOf(shift)];
    return Math.hypot(a.x - b.x, a.y - b.y) < SHIFT / 2;
  };
  while (taken.some(isHidden)) shift += SHIFT;
  return { x: x + shift, y: y + shift };
}
