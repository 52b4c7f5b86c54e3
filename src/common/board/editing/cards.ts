/*
 * Builds changed canvases instead of editing the one passed in. Single new cards go through
 * `appendCard`, which gives them their id, while edits in place go through `changeNodes`, which
 * hands the listed cards to a callback and runs the results through `nodeOf` again. Ids that match
 * no card are passed over without an error.
 */
import { oneOf, whole } from '../model/fields.ts';
import { isGroup, nodeOf, normalizeCanvas } from '../model/canvas.ts';
import { canvasId, nextLayer } from '../model/ids.ts';
import { asMade } from '../model/made.ts';
import { nodeImageUrl } from '../model/pictures.ts';
import {
  type Canvas,
  type CanvasNode,
  type Ids,
  type LayoutPatch,
  MEMO_COLORS,
  type Move,
  type Point,
  type Size,
} from '../model/records.ts';

const PICTURE_MIN_HEIGHT = 120;

/** `id` is empty when nothing was added. */
export interface AddedCard {
  doc: Canvas;
  id: string;
}

type Placed = Point & Partial<Size>;

/** Appends a card made of `fields`, under a new id. */
export function appendCard(doc: Canvas, fields: Partial<CanvasNode>): AddedCard {
  const { nodes, edges } = normalizeCanvas(doc);
  // The id comes after the spread, so an id among `fields` cannot take the place of the new one.
  const node = nodeOf({ ...fields, id: canvasId() });
  return { doc: { nodes: [...nodes, node], edges }, id: node.id };
}

export function addTextNode(
  doc: Canvas,
  { x, y, width, height, text, author, color }: Placed & { text?: string; color?: string; author?: string },
): AddedCard {
  // A missing colour turns into the text "undefined", which is no memo colour, so it ends as '1'
  // just like an unknown one such as '7'.
  const memoColor = oneOf(MEMO_COLORS, String(color)) ?? '1';
  return appendCard(doc, { type: 'text', x, y, width, height, text, author, color: memoColor, z: nextLayer() });
}

export function addFileNode(
  doc: Canvas,
  { x, y, width = 220, height = 120, file, entry }: Placed & { file?: string; entry?: string },
): AddedCard {
  return appendCard(doc, { type: 'file', x, y, width, height, file, entry, z: nextLayer() });
}

export function addLinkNode(
  doc: Canvas,
  { x, y, width = 280, height = 120, url }: Placed & { url: string },
): AddedCard {
  return appendCard(doc, { type: 'link', x, y, width, height, url, z: nextLayer() });
}

/** The canvas with `change` applied to the listed cards. */
export function changeNodes(doc: Canvas, ids: Ids, change: (node: CanvasNode) => CanvasNode): Canvas {
  const canvas = normalizeCanvas(doc);
  const { nodes, edges } = canvas;
  // `ids` may be an iterator that can be read only once, like the `places.keys()` that
  // `applyMoves` passes, so it is read into a set here and not looped over again.
  const wanted = new Set(ids);
  if (!nodes.some(({ id }) => wanted.has(id))) return canvas;
  const changed = nodes.map((node) => (wanted.has(node.id) ? nodeOf({ ...change(node) }) : node));
  return asMade({ nodes: asMade(changed), edges });
}

/** The listed cards, in board order. */
export function selectedNodes(doc: Canvas, ids: Ids): CanvasNode[] {
  const wanted = new Set(ids);
  return normalizeCanvas(doc).nodes.filter(({ id }) => wanted.has(id));
}

/** Removes cards with their connectors. Locked cards stay. */
export function removeNodes(doc: Canvas, ids: Ids): Canvas {
  const { nodes, edges } = normalizeCanvas(doc);
  const gone = new Set(selectedNodes(doc, ids).flatMap(({ id, locked }) => (locked ? [] : id)));
  // One removed end is enough to take a connector away. Ends are compared with the removed ids
  // only, so a connector to a shape of the drawing stays.
  return {
    nodes: nodes.filter(({ id }) => !gone.has(id)),
    edges: edges.filter(({ fromNode, toNode }) => !gone.has(fromNode) && !gone.has(toNode)),
  };
}

export function setLocked(doc: Canvas, ids: Ids, locked: boolean): Canvas {
  return changeNodes(doc, ids, (node) => ({ ...node, locked: locked || undefined }));
}

export function translateNodes(doc: Canvas, ids: Ids, dx: number, dy: number): Canvas {
  // The lock is not looked at, so a caller that wants locked cards to stay put must leave them out
  // of `ids`.
  return changeNodes(doc, ids, (node) => ({ ...node, x: whole(node.x + dx), y: whole(node.y + dy) }));
}

export function applyMoves(doc: Canvas, moves: readonly Move[]): Canvas {
  // When an id occurs twice, its last move wins.
  const places = new Map(moves.map(({ id, x, y }) => [id, { x, y }]));
  return changeNodes(doc, places.keys(), (node) => ({ ...node, ...places.get(node.id) }));
}

/** Adds a patch's connectors and cards, the cards on top of everything. */
export function applyPatch(doc: Canvas, patch: Pick<LayoutPatch, 'nodes' | 'edges'>): Canvas {
  const added = patch.nodes.map((node) => (isGroup(node) ? node : { ...node, z: nextLayer() }));
  // The patch's own ids are kept, so its connectors still find its cards.
  return normalizeCanvas({ nodes: [...doc.nodes, ...added], edges: [...doc.edges, ...patch.edges] });
}

/** Sets the picture of a structure card, or removes it without an address. A refused address changes nothing. */
export function setNodeImage(doc: Canvas, id: string, dataURL?: string | null): Canvas {
  const image = nodeImageUrl(dataURL);
  return changeNodes(doc, [id], (node) => {
    // An address that was given but refused must stop here, or it would fall through to the branch
    // that removes the picture.
    if (!node.diagram || (dataURL && !image)) return node;
    return image
      ? { ...node, image, height: Math.max(PICTURE_MIN_HEIGHT, node.height) }
      : { ...node, image: undefined };
  });
}
