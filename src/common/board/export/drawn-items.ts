/*
 * Turns shapes and connectors, whose geometry has been worked out beforehand, into drawing items
 * for an export scene. A shape gives its outline or picture first and its text after it, so the
 * text lies on top; both are then turned, and a faded shape is wrapped once more as a whole. A
 * connector gives its line, then its filled heads, then its label on a paper-coloured pill that
 * hides the line beneath.
 */
import type { LinkLine } from '../geometry/link-line.ts';
import { geoPath } from '../geometry/outlines.ts';
import type { ShapeDrawing } from '../geometry/shape-drawing.ts';
import { CONNECTOR_COLOR, CONNECTOR_LABEL, CONNECTOR_WIDTH, NOTE_TINT, SHAPE_TEXT } from '../look.ts';
import { DEFAULT_INK } from '../model/records.ts';
import { PAPER } from './colors.ts';
import type { SceneItem, Turn } from './scene-items.ts';
import { textItem } from './text-item.ts';
import type { Measure } from './text-lines.ts';

/** A longer label is cut off. */
const MAX_LABEL = 200;

/** The path of a polygon in the notation of SVG's `points`. */
const polygon = (points: string) => `M ${points.trim().replaceAll(',', ' ').split(/\s+/).join(' ')} Z`;

export function shapeItems(shape: ShapeDrawing, measure: Measure): SceneItem[] {
  const { left, top, boxW, boxH, angle, flipX, flipY, opacity } = shape;
  // The pivot is the centre of the box, shared by outline and text, so they stay together when
  // turned.
  const middle = { x: left + boxW / 2, y: top + boxH / 2, angle };
  const turned = (items: SceneItem[], turn: Turn): SceneItem[] =>
    turn.angle || turn.flipX || turn.flipY ? [{ kind: 'part', turn, items }] : items;
  // A mirrored shape keeps a readable text.
  const items = [
    ...turned(outlineItems(shape), { ...middle, flipX, flipY }),
    ...turned(shapeTextItems(shape, measure), middle),
  ];
  // Opacity counts in percent: 40 becomes a part with 0.4, and 100 needs no part.
  return opacity === 100 ? items : [{ kind: 'part', opacity: opacity / 100, items }];
}

function outlineItems(shape: ShapeDrawing): SceneItem[] {
  const { x, y, width, height, strokeColor: stroke, strokeWidth, dash } = shape;
  if (shape.type === 'image') {
    const frame = { x: shape.left, y: shape.top, w: shape.boxW, h: shape.boxH };
    return [{ kind: 'image', ...frame, href: shape.imageHref, box: shape.imageBox }];
  }

  const line = { stroke, width: strokeWidth, dash };
  // A shape with its own path gets no fill, and its heads are filled with the stroke's colour.
  // `polygon` writes "0,0 8,4 0,8" as "M 0 0 8 4 0 8 Z", where the pairs after the first read as
  // lines.
  if (shape.d) {
    const heads = shape.lineHeads.map((points): SceneItem => ({
      kind: 'path',
      x,
      y,
      d: polygon(points),
      fill: stroke,
    }));
    return [{ kind: 'path', x, y, d: shape.d, ...line }, ...heads];
  }
  // The lower limit of 1 gives even a flat shape an outline with some extent.
  const outline = shape.geo || geoPath(shape.type, Math.max(1, width), Math.max(1, height));
  return [{ kind: 'path', x, y, d: outline, fill: shape.geoFill ? shape.fill : '', ...line }];
}

function shapeTextItems(shape: ShapeDrawing, measure: Measure): SceneItem[] {
  const look = { ...SHAPE_TEXT, size: shape.fontSize ?? SHAPE_TEXT.size };
  return textItem(shape.text ?? '', shape, look, { measure, color: shape.fontColor ?? DEFAULT_INK, centered: true });
}

export function connectorItems(line: LinkLine, measure: Measure): SceneItem[] {
  const { edge, pts, heads } = line;
  // A key of the palette gives its tint; another value is taken as a colour itself, and none gives
  // the default.
  const color = NOTE_TINT[edge.color ?? ''] ?? edge.color ?? CONNECTOR_COLOR;
  const d = `M ${pts.map(({ x, y }) => `${x} ${y}`).join(' L ')}`;
  return [
    { kind: 'path', x: 0, y: 0, d, stroke: color, width: CONNECTOR_WIDTH },
    ...heads.map((points): SceneItem => ({ kind: 'path', x: 0, y: 0, d: polygon(points), fill: color })),
    ...labelItems(line, measure),
  ];
}

function labelItems({ edge: { label }, middle }: LinkLine, measure: Measure): SceneItem[] {
  if (!label) return [];
  const { size, weight, pad } = CONNECTOR_LABEL;
  const width = Math.min(MAX_LABEL, measure(label, size, weight) + 2 * pad[1] + 1);
  const height = size * CONNECTOR_LABEL.line + 2 * pad[0];
  // Half the size is taken off on both axes, so a label 40 wide begins 20 left of the line's
  // middle.
  const box = { x: middle.x - width / 2, y: middle.y - height / 2, width, height };
  return [
    { kind: 'rect', x: box.x, y: box.y, w: width, h: height, fill: PAPER, radius: height / 2 },
    ...textItem(label, box, CONNECTOR_LABEL, { measure, centered: true, oneLine: true }),
  ];
}
