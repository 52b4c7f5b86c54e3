import { isGroup, normalizeCanvas } from '../model/canvas.ts';
import { drawingElements } from '../model/drawing.ts';
import { isFrameShape } from '../model/frame-shapes.ts';
import type { Box, Canvas, Drawing, DrawingElement, Pair, Point, TurnedBox } from '../model/records.ts';
import { centerOf, distToSeg, grow, holdsBox, holdsPoint, neighbours, overlaps, turnWith } from './boxes.ts';
import { lineGeometry } from './lines.ts';
import { geoPoints, shapeFamily } from './outlines.ts';

/** The ids of the frames that a marquee overlaps or, when `strict`, holds whole. */
export function marqueeHits(frames: readonly (Box & { id: string })[], box: Box, strict = false): string[] {
  return frames.filter((frame) => (strict ? holdsBox(box, frame) : overlaps(box, frame))).map(({ id }) => id);
}

/** The card under a point; a card wins over the section around it. Empty for none. */
export function hitNode(doc: Canvas, x: number, y: number): string {
  const under = normalizeCanvas(doc).nodes.filter((node) => pointInNode(node, { x, y }));
  return (under.findLast((node) => !isGroup(node)) ?? under.at(-1))?.id ?? '';
}

/** The topmost drawing element within `tol` of a point. Empty for none. */
export function hitElement(drawing: Drawing, x: number, y: number, tol = 8): string {
  const isHit = (el: DrawingElement) => {
    if (el.points?.length) return nearPolyline(lineGeometry(el)?.poly ?? el.points, [x - el.x, y - el.y], tol);
    return isFrameShape(el.type) ? hitHollowShape(el, x, y, tol) : pointInNode(el, { x, y });
  };
  return drawingElements(drawing).findLast(isHit)?.id ?? '';
}

/** The topmost freehand stroke within `tol` of a point, for the eraser. Empty for none. */
export function hitStroke(drawing: Drawing, x: number, y: number, tol = 8): string {
  const isHit = (el: DrawingElement) =>
    el.type === 'freedraw' && nearPolyline(el.points ?? [], [x - el.x, y - el.y], tol);
  return drawingElements(drawing).findLast(isHit)?.id ?? '';
}

export function pointInShapeFrame(el: DrawingElement, x: number, y: number): boolean {
  return isFrameShape(el.type) && el.width >= 1 && el.height >= 1 && withinShape(el, shapeLocal(el, x, y), 0);
}

/** Whether a point lies inside a shape or near its outline. */
export function hitHollowShape(el: DrawingElement, x: number, y: number, tol: number): boolean {
  if (shapeFamily(el.type) === 'ellipse' && Math.min(el.width, el.height) < 2) return false;
  return withinShape(el, shapeLocal(el, x, y), Math.max(tol, (el.strokeWidth || 2) / 2 + 4));
}

const pointInNode = (node: TurnedBox, point: Point) => holdsPoint(node, turnWith(node, point, -1));

/** Where a board point would be if the shape were neither rotated nor mirrored. */
function shapeLocal(el: DrawingElement, x: number, y: number): Point {
  const point = turnWith(el, { x, y }, -1);
  const center = centerOf(el);
  return { x: el.flipX ? 2 * center.x - point.x : point.x, y: el.flipY ? 2 * center.y - point.y : point.y };
}

function withinShape(el: DrawingElement, point: Point, band: number): boolean {
  const { type, width, height } = el;
  const polygon = geoPoints(type, width, height);
  if (polygon) {
    const ring = [...polygon, ...polygon.slice(0, 1)];
    const local: Pair = [point.x - el.x, point.y - el.y];
    return nearPolyline(ring, local, band) || pointInPoly(local, ring);
  }
  if (shapeFamily(type) !== 'ellipse') return holdsPoint(grow(el, band), point);
  const [center, rx, ry] = [centerOf(el), width / 2, height / 2];
  return Math.hypot((point.x - center.x) / rx, (point.y - center.y) / ry) <= 1 + band / Math.min(rx, ry);
}

function nearPolyline(points: readonly Pair[], point: Pair, tol: number): boolean {
  return neighbours(points).some(([a, b]) => distToSeg(...point, ...a, ...b) <= tol);
}

/** By the even-odd rule; `ring` ends on its first vertex. */
function pointInPoly([x, y]: Pair, ring: readonly Pair[]): boolean {
  const crossings = neighbours(ring).filter(
    ([[ax, ay], [bx, by]]) => ay > y !== by > y && x < ax + ((bx - ax) * (y - ay)) / (by - ay),
  );
  return crossings.length % 2 === 1;
}
