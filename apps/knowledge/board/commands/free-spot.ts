import { grow, holdsBox, overlaps } from '../../../../src/common/board/geometry/boxes.ts';
import type { Box, Point, Size } from '../../../../src/common/board/model/records.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import { clearView } from '../gestures/navigating.ts';
import type { BoardSurface } from '../gestures/surface.ts';

/** The view is searched in so many steps each way. */
const STEPS = 24;
/** Between two things when there is no room in view. */
const GAP = 24;

/** Where something of that size comes to lie that no pointer placed. It may have to be brought into view. */
export function freeSpot(surface: BoardSurface, size: Size): Point {
  const area = clearView(surface);
  const around = grow(area, Math.max(area.width, area.height));
  const taken = surface.scene.value.index.inside(around).flatMap(({ kind, bounds }) => (kind === 'edge' ? [] : bounds));
  return spotIn(area, taken, size, around);
}

/**
 * As near to the middle of the view as it can be without covering anything, and in view if there is room. What lies
 * outside of `around` is not known.
 */
export function spotIn(view: Box, taken: readonly Box[], { width, height }: Size, around: Box): Point {
  const [wide, high] = [view.width - width, view.height - height];
  const middle = { x: view.x + wide / 2, y: view.y + high / 2 };
  const distance = ({ x, y }: Point) => Math.hypot(x - middle.x, y - middle.y);
  const isFree = ({ x, y }: Point) => {
    const spot = { x, y, width, height };
    return holdsBox(around, spot) && !taken.some((box) => overlaps(box, spot));
  };
  const nearest = (spots: Point[]) => spots.sort((a, b) => distance(a) - distance(b)).find(isFree);

  const inView: Point[] = [middle];
  for (let column = 1; column < STEPS && wide > 0; column++) {
    for (let row = 1; row < STEPS && high > 0; row++) {
      inView.push({ x: view.x + (wide * column) / STEPS, y: view.y + (high * row) / STEPS });
    }
  }
  const beside = (box: Box): Point[] => [
    { x: box.x + box.width + GAP, y: along(middle.y, box.y, box.height - height) },
    { x: along(middle.x, box.x, box.width - width), y: box.y + box.height + GAP },
  ];
  const { x, y } = nearest(inView) ?? nearest(taken.flatMap(beside)) ?? notHiding(taken, middle);
  return { x: Math.round(x), y: Math.round(y) };
}

/** A little further on for each thing that begins about there. */
function notHiding(taken: readonly Box[], { x, y }: Point): Point {
  const isHidden = (box: Box) => Math.hypot(box.x - x, box.y - y) < GAP;
  return taken.some(isHidden) ? notHiding(taken, { x: x + GAP, y: y + GAP }) : { x, y };
}

/** As near to `wanted` as something that is that much shorter than a side can lie along it. */
const along = (wanted: number, from: number, spare: number) => clamp(wanted, from, from + Math.max(spare, 0));
