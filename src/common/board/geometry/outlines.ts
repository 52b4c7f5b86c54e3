import type { Pair } from '../model/records.ts';

const STAR = Array.from({ length: 10 }, (_, index): Pair => {
  const [angle, radius] = [-Math.PI / 2 + (index * Math.PI) / 5, index % 2 === 0 ? 0.5 : 0.2];
  return [0.5 + radius * Math.cos(angle), 0.5 + radius * Math.sin(angle)];
});

/** Reads "x,y x,y …", the notation of an SVG polygon. */
const vertices = (text: string) => text.split(' ').map((pair) => pair.split(',').map(Number) as Pair);

/** The polygon shapes, in the unit box. */
const GEO_POLY = new Map<string, Pair[]>([
  ['diamond', vertices('0.5,0 1,0.5 0.5,1 0,0.5')],
  ['chevron', vertices('0,0 0.62,0 1,0.5 0.62,1 0,1 0.38,0.5')],
  ['parallelogram', vertices('0.22,0 1,0 0.78,1 0,1')],
  ['trapezoid', vertices('0.2,0 0.8,0 1,1 0,1')],
  ['rightTriangle', vertices('0,0 0,1 1,1')],
  ['triangle', vertices('0.5,0 1,1 0,1')],
  ['hexagon', vertices('0.25,0 0.75,0 1,0.5 0.75,1 0.25,1 0,0.5')],
  ['pentagon', vertices('0.5,0 1,0.38 0.82,1 0.18,1 0,0.38')],
  ['octagon', vertices('0.3,0 0.7,0 1,0.3 1,0.7 0.7,1 0.3,1 0,0.7 0,0.3')],
  ['arrowLeft', vertices('0,0.5 0.42,0 0.42,0.28 1,0.28 1,0.72 0.42,0.72 0.42,1')],
  ['arrowRight', vertices('0,0.28 0.58,0.28 0.58,0 1,0.5 0.58,1 0.58,0.72 0,0.72')],
  ['arrowBoth', vertices('0,0.5 0.28,0 0.28,0.28 0.72,0.28 0.72,0 1,0.5 0.72,1 0.72,0.72 0.28,0.72 0.28,1')],
  ['plus', vertices('0.36,0 0.64,0 0.64,0.36 1,0.36 1,0.64 0.64,0.64 0.64,1 0.36,1 0.36,0.64 0,0.64 0,0.36 0.36,0.36')],
  ['star', STAR],
]);

/** The other outlines that scale with their box, as paths in the unit box. */
const UNIT_PATHS = new Map<string, string>([
  ['rectangle', 'M 0,0 L 1,0 L 1,1 L 0,1 Z'],
  [
    'ellipse',
    'M 0,0.5 C 0,0.224 0.224,0 0.5,0 C 0.776,0 1,0.224 1,0.5 C 1,0.776 0.776,1 0.5,1 C 0.224,1 0,0.776 0,0.5 Z',
  ],
  [
    'cylinder',
    'M 0,0.14 C 0,0.063 0.224,0 0.5,0 C 0.776,0 1,0.063 1,0.14 L 1,0.86 C 1,0.937 0.776,1 0.5,1 C 0.224,1 0,0.937 0,0.86 Z ' +
      'M 1,0.14 C 1,0.217 0.776,0.28 0.5,0.28 C 0.224,0.28 0,0.217 0,0.14',
  ],
  [
    'bubble',
    'M 0.2,0.74 C 0.08,0.66 0,0.55 0,0.41 C 0,0.18 0.224,0 0.5,0 C 0.776,0 1,0.18 1,0.41 ' +
      'C 1,0.64 0.776,0.82 0.5,0.82 C 0.46,0.82 0.42,0.816 0.38,0.81 L 0.12,1 Z',
  ],
  ['bubbleRect', 'M 0,0 L 1,0 L 1,0.8 L 0.4,0.8 L 0.16,1 L 0.2,0.8 L 0,0.8 Z'],
  [
    'cloud',
    'M 0.22,1 C 0.05,1 0,0.72 0.16,0.58 C 0.08,0.32 0.28,0.18 0.38,0.32 C 0.46,0.08 0.70,0.08 0.74,0.34 ' +
      'C 0.92,0.28 1,0.55 0.82,0.70 C 0.96,1 0.70,1 0.55,1 Z',
  ],
  ['braceLeft', 'M 1,0 Q 0.5,0 0.5,0.14 L 0.5,0.36 Q 0.5,0.5 0,0.5 Q 0.5,0.5 0.5,0.64 L 0.5,0.86 Q 0.5,1 1,1'],
  ['braceRight', 'M 0,0 Q 0.5,0 0.5,0.14 L 0.5,0.36 Q 0.5,0.5 1,0.5 Q 0.5,0.5 0.5,0.64 L 0.5,0.86 Q 0.5,1 0,1'],
]);

export function shapeFamily(type: string): string {
  if (type === 'square') return 'rectangle';
  return type === 'circle' ? 'ellipse' : type;
}

/** A point of the unit box in a shape's box, inset by 1 so that the stroke is not clipped. */
function fitNorm(w: number, h: number, nx: number, ny: number): Pair {
  return [1 + Math.max(w - 2, 1) * nx, 1 + Math.max(h - 2, 1) * ny];
}

/** The vertices of a polygon shape in its box; null for other shapes. */
export function geoPoints(type: string, w: number, h: number): Pair[] | null {
  return GEO_POLY.get(type)?.map((vertex) => fitNorm(w, h, ...vertex)) ?? null;
}

/** A shape's outline in its box, as an SVG path; empty for a type that has none. */
export function geoPath(type: string, w: number, h: number): string {
  const polygon = geoPoints(type, w, h);
  if (polygon) return `M ${polygon.map((vertex) => vertex.join(' ')).join(' L ')} Z`;
  if (type === 'roundRect') return roundRectPath(w, h);
  const unitPath = UNIT_PATHS.get(shapeFamily(type)) ?? '';
  return unitPath.replace(/([\d.]+),([\d.]+)/g, (_pair, nx: string, ny: string) => fitNorm(w, h, +nx, +ny).join(' '));
}

/** Its corners keep their radius when the box is stretched. */
function roundRectPath(w: number, h: number): string {
  const [right, bottom] = fitNorm(w, h, 1, 1);
  const r = Math.min(16, (right - 1) / 2, (bottom - 1) / 2);
  const corner = (x: number, y: number) => `A ${r} ${r} 0 0 1 ${x} ${y}`;
  return [
    `M ${1 + r} 1 H ${right - r} ${corner(right, 1 + r)}`,
    `V ${bottom - r} ${corner(right - r, bottom)}`,
    `H ${1 + r} ${corner(1, bottom - r)}`,
    `V ${1 + r} ${corner(1 + r, 1)} Z`,
  ].join(' ');
}

/** The SVG dash pattern of a stroke style; empty for solid. */
export function shapeDash(style: string | undefined): string {
  if (style === 'dash') return '8 6';
  return style === 'dot' ? '2 4' : '';
}
