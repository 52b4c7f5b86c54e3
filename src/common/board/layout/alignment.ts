import { bottomOf, boundsOf, inReadingOrder, leftToRight, rightOf } from '../geometry/boxes.ts';
import { isGroup } from '../model/canvas.ts';
import { whole } from '../model/fields.ts';
import { isFrameShape } from '../model/frame-shapes.ts';
import { normalizeLayers } from '../model/layers.ts';
import type { BoardLayers, Box, Canvas, Drawing, DrawingElement, Ids, Size } from '../model/records.ts';

/** The most items that one layout takes. */
export const LAYOUT_CAP = 200;

export interface LayoutMember extends Size {
  kind: 'node' | 'draw';
  id: string;
}

type Item = Box & { id: string };

/** For each edge, the axis that it moves along and where on that axis the items meet. */
const EDGES = {
  left: ['x', 'width', 0],
  centerX: ['x', 'width', 0.5],
  right: ['x', 'width', 1],
  top: ['y', 'height', 0],
  centerY: ['y', 'height', 0.5],
  bottom: ['y', 'height', 1],
} as const;

/** Strokes and lines stay out: their points, not their box, say where they lie. */
export function isLayoutShape(el: DrawingElement | undefined): el is DrawingElement {
  return !!el && (isFrameShape(el.type) || el.type === 'text' || el.type === 'image');
}

/** The listed cards and shapes that take part in a layout, in the order of the list. */
export function layoutMembers(doc: Canvas, drawing: Drawing, ids: Ids): LayoutMember[] {
  const board = normalizeLayers(doc, drawing);
  const member =
    (kind: LayoutMember['kind']) =>
    ({ id, width, height }: Item) =>
      [id, { kind, id, width, height }] as const;
  const candidates = new Map([
    ...board.drawing.elements.filter(isLayoutShape).map(member('draw')),
    ...board.doc.nodes.filter((node) => !isGroup(node) && node.type !== 'lane').map(member('node')),
  ]);
  return [...new Set(ids)].flatMap((id) => candidates.get(id) ?? []).slice(0, LAYOUT_CAP);
}

/** Lets `place` move or resize the members, when there are at least `least` of them. */
export function placeLayout(
  doc: Canvas,
  drawing: Drawing,
  ids: Ids,
  least: number,
  place: (items: Item[]) => Item[],
): BoardLayers {
  const board = normalizeLayers(doc, drawing);
  const members = new Set(layoutMembers(board.doc, board.drawing, ids).map(({ id }) => id));
  if (members.size < least) return { doc: board.doc, drawing };

  const items = [...board.doc.nodes, ...board.drawing.elements].filter(({ id }) => members.has(id));
  const placed = new Map(place(items).map(({ id, x, y, width, height }) => [id, { x, y, width, height }]));
  const moved = <T extends Item>(item: T): T => ({ ...item, ...placed.get(item.id) });
  return {
    doc: { ...board.doc, nodes: board.doc.nodes.map(moved) },
    drawing: { ...board.drawing, elements: board.drawing.elements.map(moved) },
  };
}

export function alignLayout(doc: Canvas, drawing: Drawing, ids: Ids, edge: keyof typeof EDGES): BoardLayers {
  return placeLayout(doc, drawing, ids, 2, (items) => alignBoxes(items, edge));
}

export function distributeLayout(
  doc: Canvas,
  drawing: Drawing,
  ids: Ids,
  axis: 'horizontal' | 'vertical',
): BoardLayers {
  return placeLayout(doc, drawing, ids, 3, (items) => distributeBoxes(items, axis));
}

/** Gives every member the size of the first one listed. */
export function matchSize(
  doc: Canvas,
  drawing: Drawing,
  ids: readonly string[],
  mode: 'width' | 'height' | 'both',
): BoardLayers {
  const [pattern] = layoutMembers(doc, drawing, ids);
  const size = pattern && {
    ...(mode !== 'height' && { width: pattern.width }),
    ...(mode !== 'width' && { height: pattern.height }),
  };
  return placeLayout(doc, drawing, ids, 2, (items) => items.map((item) => ({ ...item, ...size })));
}

export function alignBoxes<T extends Box>(items: readonly T[], edge: keyof typeof EDGES): T[] {
  const [axis, extent, share] = EDGES[edge];
  const bounds = boundsOf(items);
  return items.map((item) => ({
    ...item,
    x: whole(item.x),
    y: whole(item.y),
    [axis]: whole(bounds[axis] + (bounds[extent] - item[extent]) * share),
  }));
}

/** Evens out the gaps between the first item and the last, which stay where they are. */
export function distributeBoxes<T extends Box>(items: readonly T[], direction: 'horizontal' | 'vertical'): T[] {
  const [axis, extent, order, endOf] =
    direction === 'horizontal'
      ? (['x', 'width', leftToRight, rightOf] as const)
      : (['y', 'height', inReadingOrder, bottomOf] as const);
  const sorted = items.toSorted(order);
  const [first, last] = [sorted[0], sorted.at(-1)];
  if (!first || !last) return [];
  const gap = (endOf(last) - first[axis] - sorted.reduce((sum, item) => sum + item[extent], 0)) / (sorted.length - 1);
  let cursor = first[axis];
  return sorted.map((item) => {
    const placed = { ...item, [axis]: whole(cursor) };
    cursor += item[extent] + gap;
    return placed;
  });
}
