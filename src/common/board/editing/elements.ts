import { boundsOf } from '../geometry/boxes.ts';
import { lineItem } from '../geometry/lines.ts';
import { elementOf, normalizeDrawing, pairOf } from '../model/drawing.ts';
import { numberOf } from '../model/fields.ts';
import { isFrameShape, isLineType } from '../model/frame-shapes.ts';
import { canvasId, nextLayer } from '../model/ids.ts';
import { asMade } from '../model/made.ts';
import type { Box, Drawing, DrawingElement, Ids, Pair } from '../model/records.ts';

/** `id` is empty when nothing was added. */
export interface AddedElement {
  drawing: Drawing;
  id: string;
}

/** Appends an element made of `fields`, under a new id and on top of everything. */
export function appendElement(drawing: Drawing, fields: Partial<DrawingElement>): AddedElement {
  const before = normalizeDrawing(drawing);
  const element = elementOf({ ...fields, id: canvasId('d'), z: nextLayer() });
  return { drawing: { ...before, elements: [...before.elements, element] }, id: element.id };
}

interface ShapeOptions extends Partial<Box> {
  /** A frame shape, or an item of the line menu. */
  type?: string;
  color?: string;
  strokeWidth?: number;
  route?: string;
  heads?: string;
}

/** For a line, `x` and `y` are its start, and `width` and `height` the signed way to its end. */
export function addShape(
  drawing: Drawing,
  { type = 'rectangle', width, height, color, route, heads, ...rest }: ShapeOptions = {},
): AddedElement {
  const item = lineItem(type);
  const kind = item ? { type: 'line', route: route || item.route, heads: heads || item.heads } : { type, route, heads };
  return appendElement(drawing, {
    ...rest,
    ...kind,
    width: Math.abs(numberOf(width, 80)),
    height: Math.abs(numberOf(height, 48)),
    strokeColor: color,
    points: isLineType(kind.type)
      ? [
          [0, 0],
          [numberOf(width), numberOf(height)],
        ]
      : undefined,
  });
}

/** The kind that becomes the active tool after a stamp of it was dropped; empty when it is no shape or line. */
export const droppedShape = (kind: string): string => (isFrameShape(kind) || lineItem(kind) ? kind : '');

interface StrokeOptions {
  points: readonly Pair[];
  color?: string;
  width?: number;
  opacity?: number;
}

/** Adds a freehand stroke through two or more board points. */
export function addStroke(drawing: Drawing, { points, color, width, opacity }: StrokeOptions): AddedElement {
  const drawn = points.map(pairOf);
  const [start] = drawn;
  if (!start || drawn.length < 2) return { drawing: normalizeDrawing(drawing), id: '' };
  const [x, y] = start;
  return appendElement(drawing, {
    ...boundsOf(drawn.map(([px, py]) => ({ x: px, y: py }))),
    type: 'freedraw',
    x,
    y,
    points: drawn.map(([px, py]) => [px - x, py - y]),
    strokeColor: color,
    strokeWidth: width,
    opacity,
  });
}

/** The drawing with `change` applied to the listed elements. */
export function changeElements(drawing: Drawing, ids: Ids, change: (el: DrawingElement) => DrawingElement): Drawing {
  const before = normalizeDrawing(drawing);
  const wanted = new Set(ids);
  if (!before.elements.some(({ id }) => wanted.has(id))) return before;
  const changed = before.elements.map((el) => (wanted.has(el.id) ? elementOf({ ...change(el) }) : el));
  return asMade({ ...before, elements: asMade(changed) });
}

export function translateElements(drawing: Drawing, ids: Ids, dx: number, dy: number): Drawing {
  return changeElements(drawing, ids, (el) => ({ ...el, x: el.x + dx, y: el.y + dy }));
}

/** Removes elements, and the pictures that only they showed. */
export function removeElements(drawing: Drawing, ids: Ids): Drawing {
  const before = normalizeDrawing(drawing);
  const wanted = new Set(ids);
  const { gone = [], kept = [] } = Object.groupBy(before.elements, ({ id }) => (wanted.has(id) ? 'gone' : 'kept'));
  const shows = (elements: DrawingElement[], fileId: string) => elements.some((el) => el.fileId === fileId);
  const files = Object.entries(before.files).filter(([fileId]) => !shows(gone, fileId) || shows(kept, fileId));
  return { ...before, elements: kept, files: Object.fromEntries(files) };
}
