import { isGroup, normalizeCanvas } from './canvas.ts';
import { normalizeDrawing } from './drawing.ts';
import { finite } from './fields.ts';
import type { BoardLayers, Canvas, Drawing, Ids } from './records.ts';

/** Both halves of a board, normalised. */
export function normalizeLayers(doc: unknown, drawing: unknown): BoardLayers {
  return { doc: normalizeCanvas(doc), drawing: normalizeDrawing(drawing) };
}

/** The ids of all cards and elements, bottom to top. Items without a layer lie on top: groups, elements, then cards. */
export function stackOrder(doc: Canvas, drawing: Drawing): string[] {
  const board = normalizeLayers(doc, drawing);
  const items = [
    ...board.doc.nodes.map((node) => ({ id: node.id, z: finite(node.z), tier: isGroup(node) ? 0 : 2 })),
    ...board.drawing.elements.map(({ id, z }) => ({ id, z, tier: 1 })),
  ];
  const layered = items.filter(({ z }) => z !== undefined).sort((a, b) => (a.z ?? 0) - (b.z ?? 0));
  const rest = items.filter(({ z }) => z === undefined).sort((a, b) => a.tier - b.tier);
  return [...layered, ...rest].map(({ id }) => id);
}

/** Numbers a whole board 1 to n when any item lacks a layer, so that it keeps its look and new items go on top. */
export function fillZ({ doc, drawing }: BoardLayers): BoardLayers {
  const complete = [...doc.nodes, ...drawing.elements].every(({ z }) => finite(z) !== undefined);
  return complete ? { doc, drawing } : renumber({ doc, drawing }, stackOrder(doc, drawing));
}

/** Moves items above or below all others, and sorts both lists into drawing order. */
export function bringTo(doc: Canvas, drawing: Drawing, ids: Ids, where: 'front' | 'back'): BoardLayers {
  const wanted = new Set(ids);
  const { chosen = [], rest = [] } = Object.groupBy(stackOrder(doc, drawing), (id) =>
    wanted.has(id) ? 'chosen' : 'rest',
  );
  const board = renumber({ doc, drawing }, where === 'back' ? [...chosen, ...rest] : [...rest, ...chosen]);
  for (const list of [board.doc.nodes, board.drawing.elements]) list.sort((a, b) => (a.z ?? 0) - (b.z ?? 0));
  return board;
}

function renumber({ doc, drawing }: BoardLayers, order: readonly string[]): BoardLayers {
  const layers = new Map(order.map((id, index) => [id, index + 1]));
  const numbered = <T extends { id: string }>(item: T): T =>
    layers.has(item.id) ? { ...item, z: layers.get(item.id) } : item;
  return {
    doc: { ...doc, nodes: doc.nodes.map(numbered) },
    drawing: { ...drawing, elements: drawing.elements.map(numbered) },
  };
}
