import { parseCanvasText } from '../../../../src/common/board/body/board-files.ts';
import { addFileNode, applyPatch, translateNodes } from '../../../../src/common/board/editing/cards.ts';
import { mergeCanvas } from '../../../../src/common/board/editing/copies.ts';
import { dropBucket } from '../../../../src/common/board/editing/input-rules.ts';
import { boundsOf, rightOf } from '../../../../src/common/board/geometry/boxes.ts';
import { drawioToCanvas } from '../../../../src/common/board/import/drawio.ts';
import { outlineToCanvas, parseOutlineXml } from '../../../../src/common/board/import/outline.ts';
import type { Point } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { BoardState } from '../session/board-state.ts';
import type { Edit } from '../session/edits.ts';

/** From one imported file to the next, unless the first is too wide for that. */
const STEP = 248;
const GAP = 48;

/** Puts content on the board and names what is new. */
type Placing = (board: BoardState) => { changed: Partial<BoardState>; ids: readonly string[] };

const placeCanvas =
  (text: string, at: Point): Placing =>
  ({ doc }) => {
    const { created, ...merged } = mergeCanvas(doc, parseCanvasText(text), at);
    return { changed: { doc: merged }, ids: created };
  };

function placeOutline(text: string, name: string, at: Point): Placing {
  const kind = name.toLowerCase().endsWith('.opml') ? 'opml' : 'mm';
  const { nodes, edges } = outlineToCanvas(parseOutlineXml(text, kind), at);
  if (nodes.length === 0) throw new Error(`no outline in ${name}`);
  return ({ doc, sidecars }) => ({
    changed: { doc: applyPatch(doc, { nodes, edges }), sidecars: { ...sidecars, [name]: text } },
    ids: nodes.map(({ id }) => id),
  });
}

async function placeDiagram(text: string, at: Point): Promise<Placing> {
  const diagram = await drawioToCanvas(text, at);
  if (diagram.nodes.length === 0) throw new Error('no diagram');
  return ({ doc }) => ({ changed: { doc: applyPatch(doc, diagram) }, ids: diagram.nodes.map(({ id }) => id) });
}

/** A drawing stays what it is, and shows on a card of its own. */
function placeDrawing(text: string, at: Point): Placing {
  const name = `import-${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}.excalidraw`;
  return ({ doc, sidecars }) => {
    const added = addFileNode(doc, { ...at, width: 360, height: 240, file: name });
    return { changed: { doc: added.doc, sidecars: { ...sidecars, [name]: text } }, ids: [added.id] };
  };
}

async function read(file: File, at: Point): Promise<Placing> {
  const text = await file.text();
  switch (dropBucket(file.name)) {
    case 'canvas':
      parseCanvasText(text);
      return placeCanvas(text, at);
    case 'outline':
      return placeOutline(text, file.name, at);
    case 'drawio':
      return placeDiagram(text, at);
    case 'drawing':
      return placeDrawing(text, at);
    case 'image':
    case 'file':
      throw new Error(`${file.name} is no board file`);
  }
}

/** Whether a file's content goes onto the board, rather than the file itself. */
export const isBoardFile = ({ name }: Pick<File, 'name'>): boolean => !['image', 'file'].includes(dropBucket(name));

/**
 * Puts the content of board files beside one another, from a point on, as one step to undo. Gives the names of those that
 * can't be read.
 */
export async function importBoardFiles({ board }: BoardSurface, files: readonly File[], at: Point): Promise<string[]> {
  const failed: string[] = [];
  const placings: Placing[] = [];
  for (const file of files) {
    try {
      placings.push(await read(file, at));
    } catch {
      failed.push(file.name);
    }
  }
  const ids: string[] = [];
  const edit: Edit = (before) => {
    let { x } = at;
    return placings.reduce((now, place) => {
      const { changed, ids: placed } = place(now);
      ids.push(...placed);
      const next = { ...now, ...changed };
      const doc = translateNodes(next.doc, placed, x - at.x, 0);
      const isNew = new Set(placed);
      x = Math.max(x + STEP, rightOf(boundsOf(doc.nodes.filter(({ id }) => isNew.has(id)))) + GAP);
      return { ...next, doc };
    }, before);
  };
  if (placings.length > 0) board.change(edit);
  if (ids.length > 0) board.selection.value = ids;
  return failed;
}
