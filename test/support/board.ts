import { normalizeCanvas } from '../../src/common/board/model/canvas.ts';
import { normalizeDrawing } from '../../src/common/board/model/drawing.ts';

/** A memo of 100 by 50 whose text is its id. */
export const memo = (id: string, x = 0, y = 0, more: object = {}) => ({
  id,
  type: 'text',
  text: id,
  x,
  y,
  width: 100,
  height: 50,
  ...more,
});

/** A canvas whose connectors are written "from>to", which is also their id. */
export function canvasOf(nodes: object[], links: string[] = []) {
  const edges = links.map((id) => ({ id, fromNode: id.split('>')[0], toNode: id.split('>')[1] }));
  return normalizeCanvas({ nodes, edges });
}

export const drawingOf = (elements: object[] = [], files: object = {}) => normalizeDrawing({ elements, files });

/** Each item's place, as "id x,y". */
export const places = (items: readonly { id: string; x: number; y: number }[]) =>
  items.map(({ id, x, y }) => `${id} ${x},${y}`);
