// Arrangements that the editor previews before they are applied.
import { selectedNodes } from '../editing/cards.ts';
import { bottomOf, boundsOf, inReadingOrder, neighbours, rightOf } from '../geometry/boxes.ts';
import { isGroup, labelOf, nodeOf, normalizeCanvas } from '../model/canvas.ts';
import { numberOf, whole } from '../model/fields.ts';
import type { Box, Canvas, CanvasNode, Ids, LayoutPatch, Point } from '../model/records.ts';
import { LAYOUT_CAP } from './alignment.ts';
import { createFlow } from './flow.ts';

const GAP = 24;
const MIN_GUTTER = 8;

export interface GridPatch extends LayoutPatch {
  kind: 'grid';
  /** What took part, so that the patch can be made again with other gaps. */
  ids: string[];
  gapX: number;
  gapY: number;
}

/** A strip between cards ("x") or rows ("y"), by which the gap can be dragged. */
export interface Gutter extends Point {
  axis: 'x' | 'y';
  w: number;
  h: number;
}

/** The patch that moves cards to where `placed` has them. */
export function movePatch(placed: CanvasNode[]): LayoutPatch {
  return { nodes: placed, edges: [], moves: placed.map(({ id, x, y }) => ({ id, x, y })) };
}

/** Flows cards, in reading order, into even rows as wide as the selection. */
export function gridPatch(doc: Canvas, ids: Ids, gap: number | Partial<Point> = GAP): GridPatch {
  const gapOf = (axis: keyof Point) => Math.max(0, whole(numberOf(typeof gap === 'number' ? gap : gap[axis], GAP)));
  const [gapX, gapY] = [gapOf('x'), gapOf('y')];
  const known = new Map(normalizeCanvas(doc).nodes.flatMap((node) => (node.type === 'lane' ? [] : [[node.id, node]])));
  const cards = [...new Set(ids)].flatMap((id) => known.get(id) ?? []).slice(0, LAYOUT_CAP);

  const { x, y, width } = boundsOf(cards);
  const flow = createFlow({ x, y, maxWidth: width + 1, gap: gapX, gapY });
  const placed =
    cards.length < 2 ? [] : cards.toSorted(inReadingOrder).map((card) => ({ ...card, ...flow.next(card) }));
  return { ...movePatch(placed), kind: 'grid', ids: cards.map(({ id }) => id), gapX, gapY };
}

export function gridGutters(cards: readonly Box[]): Gutter[] {
  const sorted = cards.filter(({ x, y }) => Number.isFinite(x + y)).sort(inReadingOrder);
  const rows = [...Map.groupBy(sorted, ({ y }) => y).values()];
  const withinRows = rows.flatMap(neighbours).map(([left, right]): Gutter => {
    const [x, w] = strip(rightOf(left), right.x);
    return { axis: 'x', x, y: left.y, w, h: Math.max(MIN_GUTTER, left.height, right.height) };
  });
  const betweenRows = neighbours(rows).map(([upper, lower]): Gutter => {
    const [y, h] = strip(bottomOf(boundsOf(upper)), boundsOf(lower).y);
    const { x, width } = boundsOf([...upper, ...lower]);
    return { axis: 'y', x, y, w: Math.max(MIN_GUTTER, width), h };
  });
  return [...withinRows, ...betweenRows];
}

/** The gap between two edges, widened about its middle when it is too thin to grab. */
function strip(from: number, to: number): [start: number, size: number] {
  return to - from >= MIN_GUTTER ? [from, to - from] : [(from + to - MIN_GUTTER) / 2, MIN_GUTTER];
}

/** Proposes one memo with the labels of the selected cards, beside them unless a place is given. */
export function summaryPatch(doc: Canvas, ids: Ids, at: Partial<Point> = {}): LayoutPatch {
  const cards = selectedNodes(doc, ids).filter((node) => !isGroup(node));
  const bounds = boundsOf(cards);
  const text = cards.map(labelOf).filter(Boolean).join('\n\n');
  const memo = nodeOf({
    type: 'text',
    x: at.x ?? rightOf(bounds) + 48,
    y: at.y ?? bounds.y,
    width: 280,
    height: 160,
    color: '2',
    text,
  });
  return { nodes: [memo], edges: [], moves: [], mm: '' };
}

/** Sorts the selected cards into columns: one for each colour of memo, and one for each other kind of card. */
export function regroupPatch(doc: Canvas, ids: Ids): LayoutPatch {
  const cards = selectedNodes(doc, ids)
    .filter((node) => !isGroup(node))
    .sort(inReadingOrder);
  if (cards.length < 2) return movePatch([]);
  const corner = boundsOf(cards);
  let { x } = corner;
  const columns = [...Map.groupBy(cards, ({ type, color }) => `${type} ${color}`).values()].map((column) => {
    const flow = createFlow({ x, y: corner.y, maxWidth: 0, gap: GAP });
    const placed = column.map((card) => ({ ...card, ...flow.next(card) }));
    x = rightOf(boundsOf(placed)) + 2 * GAP;
    return placed;
  });
  return movePatch(columns.flat());
}
