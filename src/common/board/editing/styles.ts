import { nodeById } from '../model/canvas.ts';
import { fontSizeOf } from '../model/drawing.ts';
import { numberOf, present } from '../model/fields.ts';
import { isFrameShape } from '../model/frame-shapes.ts';
import { normalizeLayers } from '../model/layers.ts';
import {
  type BoardLayers,
  type Canvas,
  DEFAULT_INK,
  type Drawing,
  type DrawingElement,
  type Ids,
} from '../model/records.ts';
import { changeNodes } from './cards.ts';
import { changeElements } from './elements.ts';

export interface ShapePatch {
  type?: string;
  /** Empty, "none" and "transparent" all remove the fill. */
  fill?: string;
  stroke?: 'solid' | 'dash' | 'dot';
  width?: number;
  strokeColor?: string;
  /** Lets the outline follow the fill again. */
  auto?: boolean;
  fontSize?: number;
  fontColor?: string;
}

/** Restyles a frame shape; other elements come back as they are. */
export function restyleShape(el: DrawingElement, patch: ShapePatch = {}): DrawingElement {
  if (!isFrameShape(el.type)) return el;
  const shape = { ...el };
  if (isFrameShape(patch.type)) shape.type = patch.type;
  if (patch.fill !== undefined) {
    shape.backgroundColor = patch.fill && patch.fill !== 'none' ? patch.fill : 'transparent';
    shape.strokeAuto ??= true;
  }
  if (patch.stroke) shape.strokeStyle = patch.stroke === 'solid' ? undefined : patch.stroke;
  shape.strokeWidth = numberOf(patch.width) || el.strokeWidth;
  if (patch.strokeColor) Object.assign(shape, { strokeColor: patch.strokeColor, strokeAuto: false });
  if (patch.auto) shape.strokeAuto = true;
  shape.fontSize = fontSizeOf(patch.fontSize) ?? el.fontSize;
  shape.fontColor = patch.fontColor || el.fontColor;
  if (shape.strokeAuto && shape.backgroundColor !== 'transparent') shape.strokeColor = hexDark(shape.backgroundColor);
  return present(shape);
}

function hexDark(fill: string): string {
  if (!/^#[\da-f]{6}$/i.test(fill)) return DEFAULT_INK;
  const darken = (channel: string) =>
    Math.round(Number.parseInt(channel, 16) * 0.55)
      .toString(16)
      .padStart(2, '0');
  return fill.replace(/[\da-f]{2}/gi, darken);
}

/** Mirrors left to right ("x") or top to bottom ("y"); a second flip undoes the first. */
export function flipShape(el: DrawingElement, axis: 'x' | 'y'): DrawingElement {
  const field = axis === 'x' ? 'flipX' : 'flipY';
  return present({ ...el, [field]: el[field] ? undefined : true });
}

/** The format painter. A card's colour goes to memos and sections, an element's style to elements, and never across. */
export function paintStyle(doc: Canvas, drawing: Drawing, fromId: string, toIds: Ids): BoardLayers {
  const board = normalizeLayers(doc, drawing);
  const card = nodeById(board.doc, fromId);
  if (card) {
    const painted = changeNodes(board.doc, toIds, (node) =>
      node.type === 'text' || node.type === 'group' ? { ...node, color: card.color } : node,
    );
    return { ...board, doc: painted };
  }
  const element = board.drawing.elements.find(({ id }) => id === fromId);
  if (!element) return board;
  const { strokeColor, strokeWidth, backgroundColor, strokeStyle, strokeAuto, fontSize, fontColor } = element;
  const style = { strokeColor, strokeWidth, backgroundColor, strokeStyle, strokeAuto, fontSize, fontColor };
  return { ...board, drawing: changeElements(board.drawing, toIds, (el) => ({ ...el, ...style })) };
}
