import { imageView } from '../editing/cropping.ts';
import { boundsOf, elementFrame } from '../geometry/boxes.ts';
import { sideAnchor } from '../geometry/connectors.ts';
import { isGroup } from '../model/canvas.ts';
import { isLineType } from '../model/frame-shapes.ts';
import { normalizeLayers } from '../model/layers.ts';
import {
  type Box,
  type Canvas,
  type CanvasNode,
  DEFAULT_INK,
  type Drawing,
  type DrawingElement,
  type Pair,
  type Point,
} from '../model/records.ts';

export const EXPORT_SCALES = { large: 3, medium: 2, small: 1 };
export const CONNECTOR_GREY = '#868e96';
/** Added to the font size from one line of a text to the next. */
export const LEADING = 4;

const NOTE_FILL = new Map([
  ['1', '#f8d4d4'],
  ['2', '#fde0c0'],
  ['3', '#fde8c4'],
  ['4', '#d3edda'],
  ['5', '#d0e2f8'],
  ['6', '#ecd4f4'],
]);

export interface Frame extends Point {
  w: number;
  h: number;
}

export type SceneItem =
  | ({ kind: 'rect'; fill: string; stroke: string; width?: number } & Frame)
  | ({ kind: 'ellipse'; stroke: string; width: number } & Frame)
  | { kind: 'line'; points: Pair[]; color: string; width: number }
  /** The point is the baseline of the first line. */
  | ({ kind: 'text'; text: string; size: number; color?: string } & Point)
  /** `box` is where the whole picture lies inside the frame. */
  | ({ kind: 'image'; href: string; box?: Box } & Frame);

/** A board flattened to simple things to draw, the later over the earlier. */
export interface Scene {
  items: SceneItem[];
  bounds: Box;
}

/** The part of the board that an export shows, and its size in pixels. */
export interface ExportPlan extends Box {
  scale: number;
  /** Empty for none. */
  background: string;
  pixelWidth: number;
  pixelHeight: number;
}

/** The listed cards, elements and connectors, or the whole board without a list. */
export function exportScene(doc: Canvas, drawing: Drawing, ids: readonly string[] = []): Scene {
  const board = normalizeLayers(doc, drawing);
  const wanted = new Set(ids);
  const isWanted = ({ id }: { id: string }) => wanted.size === 0 || wanted.has(id);
  const byId = new Map(board.doc.nodes.map((node) => [node.id, node]));

  const cards = board.doc.nodes.filter((node) => isWanted(node) && !node.unknown);
  const elements = board.drawing.elements.filter(isWanted);
  const connectors = board.doc.edges
    .filter(isWanted)
    .flatMap(({ fromNode, toNode, fromSide = 'right', toSide = 'left' }) => {
      const [from, to] = [byId.get(fromNode), byId.get(toNode)];
      return from && to ? [[sideAnchor(from, fromSide), sideAnchor(to, toSide)]] : [];
    });

  const connectorFrames = connectors
    .map(boundsOf)
    .map((box) => ({ ...box, width: box.width || 1, height: box.height || 1 }));
  const bounds = boundsOf([...cards, ...elements.map(elementFrame), ...connectorFrames]);
  return {
    items: [
      ...cards.flatMap(cardItems),
      ...elements.flatMap((el) => elementItems(el, board.drawing.files)),
      ...connectors.map((ends): SceneItem => ({
        kind: 'line',
        points: ends.map(({ x, y }) => [x, y]),
        color: CONNECTOR_GREY,
        width: 1.5,
      })),
    ],
    bounds: bounds.width > 0 && bounds.height > 0 ? bounds : { x: 0, y: 0, width: 240, height: 140 },
  };
}

export function exportPlan(bounds: Box, { size = 'medium', transparent = false, pad = 32 } = {}): ExportPlan {
  const scale = EXPORT_SCALES[size === 'large' || size === 'small' ? size : 'medium'];
  const padded = (length: number) => Math.max(1, Math.ceil((length || 1) + 2 * pad));
  const [width, height] = [padded(bounds.width), padded(bounds.height)];
  const background = transparent ? '' : '#ffffff';
  return {
    scale,
    background,
    x: bounds.x - pad,
    y: bounds.y - pad,
    width,
    height,
    pixelWidth: width * scale,
    pixelHeight: height * scale,
  };
}

function cardItems(node: CanvasNode): SceneItem[] {
  const { x, y, width: w, height: h, author } = node;
  const text = node.text || node.label || node.file || node.url;
  const items: SceneItem[] = [{ kind: 'rect', x, y, w, h, fill: fillOf(node), stroke: '#d0d5dd' }];
  if (text) items.push({ kind: 'text', x: x + 12, y: y + 28, text, size: isGroup(node) ? 12 : 15 });
  if (author) items.push({ kind: 'text', x: x + 12, y: y + h - 8, text: author, size: 11 });
  return items;
}

function fillOf(node: CanvasNode): string {
  if (node.type === 'text') return NOTE_FILL.get(node.color ?? '') ?? '#fff8dc';
  return isGroup(node) ? '#f4f6f8' : '#ffffff';
}

function elementItems(el: DrawingElement, files: Drawing['files']): SceneItem[] {
  const { type, strokeColor: stroke, strokeWidth: width, text } = el;
  const { x, y, width: w, height: h } = elementFrame(el);
  if (type === 'freedraw' || isLineType(type)) {
    const points = (el.points ?? []).map(([px, py]): Pair => [el.x + px, el.y + py]);
    return points.length < 2 ? [] : [{ kind: 'line', points, color: stroke, width }];
  }
  if (type === 'image')
    return [{ kind: 'image', x, y, w, h, href: files[el.fileId ?? '']?.dataURL ?? '', box: imageView(el) }];

  const round = type === 'ellipse' || type === 'circle';
  const items: SceneItem[] = [
    round ? { kind: 'ellipse', x, y, w, h, stroke, width } : { kind: 'rect', x, y, w, h, fill: 'none', stroke, width },
  ];
  if (text)
    items.push({
      kind: 'text',
      x: x + 8,
      y: y + h / 2,
      text,
      size: el.fontSize ?? 14,
      color: el.fontColor ?? DEFAULT_INK,
    });
  return items;
}
