/*
 * Joins cards and shapes with connectors, and prepares what grows where a connector is dropped on
 * blank board. `memoAtLinkDrop` only computes the place, size and colour; for a shape,
 * `linkedShape` can then take that spot and add the element, whose id `connectNodes` needs for the
 * arrow.
 */
import { edgeOf, normalizeCanvas } from '../model/canvas.ts';
import { drawingElements, normalizeDrawing } from '../model/drawing.ts';
import { numberOf, whole } from '../model/fields.ts';
import { isFrameShape } from '../model/frame-shapes.ts';
import type { Box, Canvas, CanvasNode, Drawing, Point, Side, Size } from '../model/records.ts';
import { type AddedElement, appendElement } from './elements.ts';

const MIN_SHAPE = 16;

/** Adds an arrow between two cards or frame shapes. */
export function connectNodes(
  doc: Canvas,
  fromId: string,
  toId: string,
  { fromSide = 'right', toSide = 'left' } = {},
): Canvas {
  const { nodes, edges } = normalizeCanvas(doc);
  // Joining a card to itself gives no edge, and the list stays as it was. Whether the ids exist is
  // not checked, because an end may be a shape, which is not among `nodes`.
  const edge = fromId !== toId && edgeOf({ fromNode: fromId, toNode: toId, fromSide, toSide, toEnd: 'arrow' });
  return { nodes, edges: edge ? [...edges, edge] : edges };
}

export interface LinkDrop extends Box {
  color: string;
  /** The side that faces the source. */
  toSide: Side;
  /** The size is the source's. */
  inherited: boolean;
}

/** The place of the card that appears where a connector, having left `source` at `from`, is released on blank board. */
export function memoAtLinkDrop(
  source: CanvasNode,
  from: Point,
  point: Point,
  fallback: Partial<Size> & { color?: string } = {},
): LinkDrop {
  const plainMemo = source.type === 'text' && !source.diagram && !source.material;
  const inherited = plainMemo || isFrameShape(source.type);
  const { width, height } = inherited
    ? source
    : { width: numberOf(fallback.width, 240), height: numberOf(fallback.height, 140) };

  const [dx, dy] = [point.x - from.x, point.y - from.y];
  // The longer way decides, and a tie counts as horizontal. Dragging to the right makes the new
  // card's left side face the source.
  const toSide = Math.abs(dx) >= Math.abs(dy) ? (dx >= 0 ? 'left' : 'right') : dy >= 0 ? 'top' : 'bottom';
  const { across, down } = SIDE_MIDDLES[toSide];
  // Only a plain memo passes on its own colour; a shape passes on just its size.
  const color = (plainMemo && source.color) || fallback.color || '1';
  return {
    x: whole(point.x - across * width),
    y: whole(point.y - down * height),
    width,
    height,
    color,
    toSide,
    inherited,
  };
}

/**
 * Where the middle of each side lies, as shares of the card's size. A card of 240 by 140 whose
 * right side is dropped at 500,300 starts at 260,230.
 */
const SIDE_MIDDLES = {
  left: { across: 0, down: 0.5 },
  right: { across: 1, down: 0.5 },
  top: { across: 0.5, down: 0 },
  bottom: { across: 0.5, down: 1 },
};

/** Adds an upright, empty shape in the style of `source`. */
export function linkedShape(drawing: Drawing, source: { id: string }, spot: Point & Partial<Size>): AddedElement {
  const shape = frameShapeOf(drawing, source.id);
  if (!shape) return { drawing: normalizeDrawing(drawing), id: '' };
  // The source's id and layer are spread in as well, but `appendElement` replaces both.
  return appendElement(drawing, {
    ...shape,
    x: whole(spot.x),
    y: whole(spot.y),
    width: Math.max(MIN_SHAPE, whole(spot.width ?? shape.width)),
    height: Math.max(MIN_SHAPE, whole(spot.height ?? shape.height)),
    text: undefined,
    angle: 0,
    points: undefined,
  });
}

function frameShapeOf(drawing: Drawing, id: string) {
  return drawingElements(drawing).find((el) => el.id === id && isFrameShape(el.type));
}
