import { customParts } from './path-data.ts';
import { getPreset, hasPreset } from './presets.ts';
import type { Adjustments, ConnectionSite, HandleSpec, ShapeDescriptor, SubPath, TextRect } from './types.ts';

const SMALLEST = 0.01;

/** The preset's own adjustments, overlaid with the shape's. */
export function adj(shape: Pick<ShapeDescriptor, 'geom' | 'adj'>): Adjustments {
  return { ...getPreset(shape.geom).adj, ...shape.adj };
}

/** The figures that make up a shape, in the order in which they are painted. */
export function parts(shape: Pick<ShapeDescriptor, 'geom' | 'adj' | 'path'>, w: number, h: number): SubPath[] {
  const [width, height] = [Math.max(SMALLEST, w), Math.max(SMALLEST, h)];
  if (shape.geom === 'custom' && shape.path) return customParts(shape.path, width, height);
  return getPreset(shape.geom).fn(width, height, adj(shape));
}

/** How far a shape that a document draws itself has been stretched since its geometry was read. */
function stretch({ path, w, h }: ShapeDescriptor): [x: number, y: number] {
  const { size } = path ?? {};
  return [size?.w ? w / size.w : 1, size?.h ? h / size.h : 1];
}

/** Where a shape's text goes. */
export function textRect(shape: ShapeDescriptor): TextRect {
  const { w, h } = shape;
  if (shape.txRect) return shape.txRect;
  if (shape.path?.text) {
    const [left, top, right, bottom] = shape.path.text;
    const [sx, sy] = stretch(shape);
    return [left * sx, top * sy, right * sx, bottom * sy];
  }
  return hasPreset(shape.geom) ? (getPreset(shape.geom).text?.(w, h, adj(shape)) ?? [0, 0, w, h]) : [0, 0, w, h];
}

export function handles(shape: Pick<ShapeDescriptor, 'geom'>): HandleSpec[] {
  return hasPreset(shape.geom) ? (getPreset(shape.geom).handles ?? []) : [];
}

/** Where connectors can be tied to a shape. */
export function connectionSites(shape: ShapeDescriptor): ConnectionSite[] {
  if (shape.path) {
    const [sx, sy] = stretch(shape);
    return (shape.path.sites ?? []).map(({ x, y, angle }) => ({ x: x * sx, y: y * sy, angle }));
  }
  return getPreset(shape.geom).sites?.(shape.w, shape.h, adj(shape)) ?? [];
}

export function isLine(name: string): boolean {
  return hasPreset(name) && getPreset(name).isLine === true;
}

type Ends = [start: [x: number, y: number], end: [x: number, y: number]];

/** Start and end of a line on its page. */
export function lineEnds({ x = 0, y = 0, w, h, flipH, flipV }: ShapeDescriptor): Ends {
  const [left, right, top, bottom] = [x, x + w, y, y + h];
  return [
    [flipH ? right : left, flipV ? bottom : top],
    [flipH ? left : right, flipV ? top : bottom],
  ];
}

/** The place, size and direction of a line between two points. */
export function lineBetween([[x0, y0], [x1, y1]]: Ends) {
  return {
    x: Math.min(x0, x1),
    y: Math.min(y0, y1),
    w: Math.abs(x1 - x0),
    h: Math.abs(y1 - y0),
    flipH: x0 > x1,
    flipV: y0 > y1,
  };
}

const PREVIEW_BOX = 14;
const PREVIEW_STROKE = '#1f3f7a';

/** A small drawing of the shape for galleries. */
export function preview(name: string, size = 18): string {
  const side = size || 18;
  const margin = (side - PREVIEW_BOX) / 2;
  const line = isLine(name);
  const figures = parts({ geom: name }, PREVIEW_BOX, PREVIEW_BOX).map(({ d, fill, stroke, rule }) => {
    const shade = fill.startsWith('darken') ? '#5b7fc0' : fill.startsWith('lighten') ? '#dfe9fb' : '#a9c3ef';
    const paint = `fill="${fill === 'none' || line ? 'none' : shade}"${rule ? ` fill-rule="${rule}"` : ''}`;
    const edge = stroke ? `stroke="${PREVIEW_STROKE}" stroke-width="${line ? 1.2 : 0.8}"` : 'stroke="none"';
    return `<path d="${d}" transform="translate(${margin} ${margin})" ${paint} ${edge}/>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${side} ${side}">${figures.join('')}</svg>`;
}
