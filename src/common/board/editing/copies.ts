/*
 * Copies cards and drawing elements under new ids, and works out the offsets for placing such
 * copies. Both `cloneNodes` and `mergeCanvas` prepare their originals and leave the rest to
 * `withCopies`, which renames the cards first and then points the connectors at the new ids. The
 * originals stay in the result, with the copies after them.
 */
import { boundsOf, centerOf } from '../geometry/boxes.ts';
import { isGroup, normalizeCanvas } from '../model/canvas.ts';
import { elementOf, normalizeDrawing } from '../model/drawing.ts';
import { cloneGen } from '../model/generation.ts';
import { canvasId, nextLayer } from '../model/ids.ts';
import type { Box, Canvas, CanvasEdge, CanvasNode, Drawing, Ids, Point, Side } from '../model/records.ts';
import { selectedNodes } from './cards.ts';

const COPY_OFFSET = 24;
const BESIDE_GAP = 48;

interface Offset {
  dx: number;
  dy: number;
}

/** Copies cards, unlocked and on top, with the connectors between them. */
export function cloneNodes(
  doc: Canvas,
  ids: Ids,
  { dx = COPY_OFFSET, dy = COPY_OFFSET } = {},
): { doc: Canvas; ids: string[] } {
  const canvas = normalizeCanvas(doc);
  // Copies follow the board order, not the order of `ids`, and so do the ids that are returned.
  // Locked cards are copied too, but the copy starts unlocked.
  const nodes = selectedNodes(canvas, ids).map((node) => ({
    ...node,
    locked: undefined,
    z: isGroup(node) ? undefined : nextLayer(),
  }));
  // All connectors are handed over, because `withCopies` drops those that do not have both ends
  // among the copies.
  const { created, ...merged } = withCopies(canvas, { nodes, edges: canvas.edges }, { dx, dy });
  return { doc: merged, ids: created };
}

/** Adds another canvas, with its top left corner at the given point. */
export function mergeCanvas(doc: Canvas, incoming: Canvas, { x = 0, y = 0 } = {}): Canvas & { created: string[] } {
  const { nodes, edges } = normalizeCanvas(incoming);
  // With cards at 500,300 and 600,400 and the target 0,0, the offset is -500,-300, so they land at
  // 0,0 and 100,100.
  const corner = boundsOf(nodes);
  const plainEdges = edges.map((edge) => ({ ...edge, color: undefined }));
  return withCopies(normalizeCanvas(doc), { nodes, edges: plainEdges }, { dx: x - corner.x, dy: y - corner.y });
}

function withCopies(canvas: Canvas, originals: Canvas, { dx, dy }: Offset): Canvas & { created: string[] } {
  // Maps each original id to that of its copy. It must be filled by the cards before the
  // connectors are read.
  const copyIds = new Map<string, string>();
  const nodes = originals.nodes.map((node): CanvasNode => {
    const id = canvasId(isGroup(node) ? 'g' : 'n');
    copyIds.set(node.id, id);
    return { ...node, id, x: node.x + dx, y: node.y + dy, ...(node.gen && { gen: cloneGen(node.gen) }) };
  });
  const edges = originals.edges.flatMap((edge): CanvasEdge[] => {
    const [fromNode, toNode] = [copyIds.get(edge.fromNode), copyIds.get(edge.toNode)];
    return fromNode && toNode ? [{ ...edge, id: canvasId('e'), fromNode, toNode }] : [];
  });
  const merged = normalizeCanvas({ nodes: [...canvas.nodes, ...nodes], edges: [...canvas.edges, ...edges] });
  return { ...merged, created: nodes.map(({ id }) => id) };
}

/** Copies elements. A copied picture shares its file. */
export function cloneElements(
  drawing: Drawing,
  ids: Ids,
  { dx = COPY_OFFSET, dy = COPY_OFFSET } = {},
): { drawing: Drawing; ids: string[] } {
  const before = normalizeDrawing(drawing);
  const wanted = new Set(ids);
  const copies = before.elements
    .filter(({ id }) => wanted.has(id))
    .map((el) => elementOf({ ...el, id: canvasId('d'), x: el.x + dx, y: el.y + dy, z: nextLayer() }));
  return { drawing: { ...before, elements: [...before.elements, ...copies] }, ids: copies.map(({ id }) => id) };
}

/** The offset that centres the boxes on a point, plus `stagger` for a repeated paste. */
export function pasteDelta(boxes: readonly Box[], at: Point, stagger = 0): Offset {
  // Boxes that span 0,0 to 100,50 have their middle at 50,25; pasted at 200,100 with a stagger of
  // 24 they move by 174,99.
  const { x, y } = centerOf(boundsOf(boxes));
  return { dx: at.x - x + stagger, dy: at.y - y + stagger };
}

/** The offset of a copy that stands next to a frame, with room for a connector between them. */
export function copyBeside({ width, height }: Box, side: Side): Offset {
  // For a frame of 100 by 50, "left" gives a dx of -148 and "bottom" a dy of 98.
  const sign = side === 'left' || side === 'top' ? -1 : 1;
  return side === 'left' || side === 'right'
    ? { dx: sign * (width + BESIDE_GAP), dy: 0 }
    : { dx: 0, dy: sign * (height + BESIDE_GAP) };
}
