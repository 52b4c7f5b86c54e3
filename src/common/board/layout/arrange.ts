/*
 * Rearranges selected cards while the corner of their common bounds stays put. Cards inside a
 * selected section are set aside first, and the rest are given places relative to that corner, by
 * the mosaic layout or in lines. Each place becomes a shift that is applied to the unit and to
 * whatever it carries, and the canvas is updated in one go at the end.
 */
import { changeNodes, selectedNodes } from '../editing/cards.ts';
import { nodesInside } from '../editing/sections.ts';
import { boundsOf, inReadingOrder, leftToRight } from '../geometry/boxes.ts';
import { isGroup, normalizeCanvas } from '../model/canvas.ts';
import { whole } from '../model/fields.ts';
import type { Box, Canvas, CanvasNode, Ids, Point } from '../model/records.ts';
import { bentoLayout } from './bento.ts';
import { createFlow } from './flow.ts';

type ArrangeMode = 'row' | 'column' | 'grid' | 'compact';

/** Places by card id, relative to the arrangement's top left corner. */
type Places = Map<string, Point & Partial<Box>>;

/** Arranges cards from the corner of their bounds. A section takes its cards along; `rigid` cards keep their shape. */
export function arrangeNodes(
  doc: Canvas,
  ids: Ids,
  mode: ArrangeMode,
  gap = mode === 'compact' ? 16 : 24,
  { rigid }: { rigid?: Ids } = {},
): Canvas {
  const canvas = normalizeCanvas(doc);
  const selected = selectedNodes(canvas, ids);
  const carried = (node: CanvasNode) => (isGroup(node) ? nodesInside(canvas, node) : []);
  const carriedIds = new Set(selected.flatMap(carried).map(({ id }) => id));
  // A card that is selected along with its section must not be placed by itself, or it would be
  // pulled out of the section.
  const units = selected.filter(({ id }) => !carriedIds.has(id));
  if (units.length < 2) return canvas;

  const corner = boundsOf(units);
  const places = mode === 'compact' ? bentoLayout(units, gap, { rigid }) : linedUp(units, mode, gap);
  const arranged = new Map<string, CanvasNode>();
  for (const unit of units) {
    // A place without a width or height leaves the unit's own size in force.
    const { x, y, width, height } = { ...unit, ...places.get(unit.id) };
    // Carried cards need a shift, not a position: with the corner at 100, a place at 224 and the
    // unit at 50, everything moves by 274.
    const [dx, dy] = [whole(corner.x + x) - unit.x, whole(corner.y + y) - unit.y];
    for (const node of [{ ...unit, width: whole(width), height: whole(height) }, ...carried(unit)]) {
      arranged.set(node.id, { ...node, x: node.x + dx, y: node.y + dy });
    }
  }
  return changeNodes(canvas, arranged.keys(), (node) => arranged.get(node.id) ?? node);
}

function linedUp(units: CanvasNode[], mode: ArrangeMode, gap: number): Places {
  const sorted = units.toSorted(mode === 'row' ? leftToRight : inReadingOrder);
  if (mode === 'row' || mode === 'column') {
    // The one flow serves both modes: unlimited width for a row, and none at all for a column.
    const flow = createFlow({ gap, maxWidth: mode === 'row' ? Infinity : 0 });
    return new Map(sorted.map((unit) => [unit.id, flow.next(unit)]));
  }
  // Five units make three columns, since the root of 5 is rounded up.
  const columns = Math.ceil(Math.sqrt(units.length));
  // With all boxes moved to 0,0, their bounds are the greatest width by the greatest height, so
  // 200 by 60 and 120 by 90 give cells of 200 by 90.
  const cell = boundsOf(units.map((unit) => ({ ...unit, x: 0, y: 0 })));
  const placeOf = (index: number) => ({
    x: (index % columns) * (cell.width + gap),
    y: Math.floor(index / columns) * (cell.height + gap),
  });
  return new Map(sorted.map(({ id }, index) => [id, placeOf(index)]));
}
