import { clamp } from '../../clamp.ts';
import type { Box, Canvas, Drawing, DrawingElement, Point, TurnedBox } from '../model/records.ts';
import { normalizeLayers } from '../model/layers.ts';

export const rightOf = ({ x, width }: Box): number => x + width;
export const bottomOf = ({ y, height }: Box): number => y + height;
export const centerOf = ({ x, y, width, height }: Box): Point => ({ x: x + width / 2, y: y + height / 2 });

/** Top to bottom, then left to right. */
export const inReadingOrder = (a: Point, b: Point): number => a.y - b.y || a.x - b.x;
export const leftToRight = (a: Point, b: Point): number => a.x - b.x || a.y - b.y;

/** The smallest box that holds all the boxes or points; the zero box for none. */
export function boundsOf(boxes: readonly (Point & Partial<Box>)[]): Box {
  if (boxes.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y, width = 0, height = 0 } of boxes) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + width);
    bottom = Math.max(bottom, y + height);
  }
  return { x: left, y: top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) };
}

export function grow({ x, y, width, height }: Box, margin: number): Box {
  return { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin };
}

/** Edges included. */
export function holdsPoint(box: Box, { x, y }: Point): boolean {
  return x >= box.x && x <= rightOf(box) && y >= box.y && y <= bottomOf(box);
}

/** Edges included. */
export function holdsBox(outer: Box, inner: Box): boolean {
  return holdsPoint(outer, inner) && holdsPoint(outer, { x: rightOf(inner), y: bottomOf(inner) });
}

/** Boxes that only touch do not overlap. */
export function overlaps(a: Box, b: Box): boolean {
  return a.x < rightOf(b) && a.y < bottomOf(b) && rightOf(a) > b.x && bottomOf(a) > b.y;
}

export function rotateAround(x: number, y: number, cx: number, cy: number, angle = 0): Point {
  const [dx, dy, cos, sin] = [x - cx, y - cy, Math.cos(angle), Math.sin(angle)];
  return { x: cx + dx * cos - dy * sin, y: cy + dx * sin + dy * cos };
}

/** Where a point of the unrotated box lies on the board or, with `direction` -1, the reverse. */
export function turnWith(box: TurnedBox, { x, y }: Point, direction: 1 | -1 = 1): Point {
  if (!box.angle) return { x, y };
  const center = centerOf(box);
  return rotateAround(x, y, center.x, center.y, direction * box.angle);
}

/** The distance from a point to the nearest point of the segment from a to b. */
export function distToSeg(px: number, py: number, ax: number, ay: number, bx: number, by: number): number {
  const [dx, dy] = [bx - ax, by - ay];
  const along = ((px - ax) * dx + (py - ay) * dy) / (dx * dx + dy * dy) || 0;
  const t = clamp(along, 0, 1);
  return Math.hypot(px - ax - t * dx, py - ay - t * dy);
}

/** Each two neighbours of a list. */
export function neighbours<T>(list: readonly T[]): [T, T][] {
  return list.slice(1).map((item, index) => [list[index] as T, item]);
}

/** The box that an element takes up, never without extent. */
export function elementFrame({ x, y, width, height, points }: DrawingElement): Box {
  if (!points?.length) return { x, y, width: width || 1, height: height || 1 };
  const box = boundsOf(points.map(([px, py]) => ({ x: x + px, y: y + py })));
  return { ...box, width: Math.max(1, box.width), height: Math.max(1, box.height) };
}

/** The box around everything on a board. */
export function contentBounds(doc: Canvas, drawing: Drawing): Box {
  const board = normalizeLayers(doc, drawing);
  return boundsOf([...board.doc.nodes, ...board.drawing.elements.map(elementFrame)]);
}
