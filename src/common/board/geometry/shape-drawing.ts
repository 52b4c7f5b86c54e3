import { imageView } from '../editing/cropping.ts';
import { isFrameShape } from '../model/frame-shapes.ts';
import type { Box, Drawing, DrawingElement } from '../model/records.ts';
import { boundsOf, elementFrame, grow } from './boxes.ts';
import { lineGeometry, strokePath } from './lines.ts';
import { geoPath, shapeDash } from './outlines.ts';

/** These are drawn as the SVG element of their own. */
const PLAIN_SHAPES = ['rectangle', 'square', 'ellipse', 'circle', 'line'];

/** How an element is drawn: in the SVG view box `viewBox`, which lies over `left`, `top`, `boxW` and `boxH` of the board. */
export interface ShapeDrawing extends DrawingElement {
  /** The path of a line or stroke, in the element's own coordinates. */
  d: string;
  /** The `points` of an SVG polygon for each arrowhead. */
  lineHeads: string[];
  /** The outline path of a shape that is neither a plain rectangle nor an ellipse. */
  geo: string;
  geoFill: boolean;
  /** Empty for none. */
  fill: string;
  dash: string;
  frame: boolean;
  left: number;
  top: number;
  boxW: number;
  boxH: number;
  viewBox: string;
  /** A CSS transform about the middle of the box; empty for none. */
  transform: string;
  imageHref: string;
  imageBox?: Box;
}

export function drawShape(el: DrawingElement, files: Drawing['files']): ShapeDrawing {
  const line = lineGeometry(el);
  const lineBox = line && grow(boundsOf(line.poly.map(([x, y]) => ({ x, y }))), line.heads.length > 0 ? 14 : 2);
  const isImage = el.type === 'image';
  return {
    ...el,
    d: line?.d ?? strokePath(el),
    lineHeads: line?.heads ?? [],
    geo: PLAIN_SHAPES.includes(el.type) ? '' : geoPath(el.type, Math.max(1, el.width), Math.max(1, el.height)),
    geoFill: el.type !== 'braceLeft' && el.type !== 'braceRight',
    fill: el.backgroundColor === 'transparent' ? '' : el.backgroundColor,
    dash: shapeDash(el.strokeStyle),
    frame: isFrameShape(el.type),
    ...(lineBox ? boxOnBoard(el, lineBox) : ownBox(el)),
    transform: transformOf(el),
    imageHref: isImage ? (files[el.fileId ?? '']?.dataURL ?? '') : '',
    imageBox: isImage ? imageView(el) : undefined,
  };
}

function boxOnBoard(el: DrawingElement, view: Box) {
  const [boxW, boxH] = [Math.max(1, view.width), Math.max(1, view.height)];
  return { left: el.x + view.x, top: el.y + view.y, boxW, boxH, viewBox: `${view.x} ${view.y} ${boxW} ${boxH}` };
}

function ownBox(el: DrawingElement) {
  const { x: left, y: top, width, height } = elementFrame(el);
  const [boxW, boxH] = [Math.max(1, width), Math.max(1, height)];
  const least = (axis: 0 | 1) => (el.points ?? []).reduce((min, point) => Math.min(min, point[axis]), 0);
  return { left, top, boxW, boxH, viewBox: `${least(0)} ${least(1)} ${boxW} ${boxH}` };
}

function transformOf({ angle, flipX, flipY }: DrawingElement): string {
  const turn = angle ? `rotate(${angle}rad)` : '';
  const mirror = flipX || flipY ? `scale(${flipX ? -1 : 1}, ${flipY ? -1 : 1})` : '';
  return [turn, mirror].filter(Boolean).join(' ');
}
