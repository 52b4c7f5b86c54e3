/*
 * Turns a canvas and its drawing into one flat list of draw items plus the box that holds them.
 * Everything is read from a normalized copy of the layers, and looked up by id in one map of cards
 * and one of shapes. The wanted groups, connectors and stacked things each become items, while
 * their boxes and routes give the bounds.
 */
import { bottomOf, boundsOf, rightOf, turnWith } from '../geometry/boxes.ts';
import { linkLine } from '../geometry/link-line.ts';
import { drawShape } from '../geometry/shape-drawing.ts';
import { isGroup } from '../model/canvas.ts';
import { isFrameShape } from '../model/frame-shapes.ts';
import { normalizeLayers, stackOrder } from '../model/layers.ts';
import type { Canvas, Drawing, Point, TurnedBox } from '../model/records.ts';
import { type CardFace, cardItems } from './card-items.ts';
import { connectorItems, shapeItems } from './drawn-items.ts';
import type { Scene, SceneItem } from './scene-items.ts';
import { estimateWidth, type Measure } from './text-lines.ts';

interface SceneOptions {
  measure?: Measure;
  faceOf?: (id: string) => CardFace | undefined;
}

interface Placed {
  box: TurnedBox;
  items: SceneItem[];
}

/** The listed cards, elements and connectors, or the whole board without a list. */
export function exportScene(
  doc: Canvas,
  drawing: Drawing,
  ids: readonly string[] = [],
  { measure = estimateWidth, faceOf = () => undefined }: SceneOptions = {},
): Scene {
  const board = normalizeLayers(doc, drawing);
  const wanted = new Set(ids);
  const isWanted = ({ id }: { id: string }) => wanted.size === 0 || wanted.has(id);
  const cards = new Map(board.doc.nodes.map((node) => [node.id, node]));
  const shapes = new Map(board.drawing.elements.map((el) => [el.id, drawShape(el, board.drawing.files)]));

  const groups = board.doc.nodes
    .filter((node) => isGroup(node) && isWanted(node))
    .map((group): Placed => ({ box: group, items: cardItems(group, measure) }));

  // Looks among all cards and shapes, not just the wanted ones, so a listed connector is drawn
  // even when its ends are not listed. A group or a shape that is no frame gives no end, and then
  // the connector is dropped.
  const endOf = (id: string): TurnedBox | undefined => {
    const [card, shape] = [cards.get(id), shapes.get(id)];
    if (card) return isGroup(card) ? undefined : card;
    return shape && isFrameShape(shape.type) ? shape : undefined;
  };
  const links = board.doc.edges.filter(isWanted).flatMap((edge) => {
    const [from, to] = [endOf(edge.fromNode), endOf(edge.toNode)];
    return from && to ? [linkLine(edge, from, to)] : [];
  });

  const place = (id: string): Placed[] => {
    const [card, shape] = [cards.get(id), shapes.get(id)];
    // Groups are skipped here because they were already placed beneath everything.
    if (card) return isGroup(card) || card.unknown ? [] : [{ box: card, items: cardItems(card, measure, faceOf(id)) }];
    if (!shape) return [];
    const { left: x, top: y, boxW: width, boxH: height, angle } = shape;
    return [{ box: { x, y, width, height, angle }, items: shapeItems(shape, measure) }];
  };
  const stacked = stackOrder(board.doc, board.drawing).filter((id) => isWanted({ id }));
  const placed = stacked.flatMap(place);

  // Turned corners are needed because a rotated box reaches beyond its plain one: 100 by 20 at the
  // origin, turned a quarter, spans x 40 to 60 and y -40 to 60.
  const corners = [...groups, ...placed].flatMap(({ box }) => cornersOf(box));
  const bounds = boundsOf([...corners, ...links.flatMap(({ pts }) => pts)]);
  // The order is the painting order: groups at the bottom, connectors over them, then cards and
  // elements in stack order.
  return {
    items: [
      ...groups.flatMap(({ items }) => items),
      ...links.flatMap((line) => connectorItems(line, measure)),
      ...placed.flatMap(({ items }) => items),
    ],
    bounds: bounds.width > 0 && bounds.height > 0 ? bounds : { x: 0, y: 0, width: 240, height: 140 },
  };
}

function cornersOf(box: TurnedBox): Point[] {
  return [box.x, rightOf(box)].flatMap((x) => [box.y, bottomOf(box)].map((y) => turnWith(box, { x, y })));
}
