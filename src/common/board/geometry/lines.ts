import { clamp } from '../../clamp.ts';
import { present } from '../model/fields.ts';
import { isLineType } from '../model/frame-shapes.ts';
import type { DrawingElement, Pair } from '../model/records.ts';
import { distToSeg } from './boxes.ts';

/** The toolbar's line menu: a row for each setting of arrowheads, a column for each route. */
export const LINE_MENU = [
  { id: 'line', route: 'straight', heads: 'none' },
  { id: 'elbow', route: 'elbow', heads: 'none' },
  { id: 'curve', route: 'curve', heads: 'none' },
  { id: 'arrow', route: 'straight', heads: 'end' },
  { id: 'elbowArrow', route: 'elbow', heads: 'end' },
  { id: 'curveArrow', route: 'curve', heads: 'end' },
  { id: 'doubleArrow', route: 'straight', heads: 'both' },
  { id: 'elbowDoubleArrow', route: 'elbow', heads: 'both' },
  { id: 'curveDoubleArrow', route: 'curve', heads: 'both' },
] as const;

export const lineItem = (id: string) => LINE_MENU.find((item) => item.id === id);

/** The size at which a line of the menu is placed; null for other kinds. */
export function lineStamp(kind: string): { w: number; h: number } | null {
  const item = lineItem(kind);
  return item ? { w: 160, h: item.route === 'elbow' ? 80 : 0 } : null;
}

/** The menu item that a line element looks like; empty for other elements. */
export function lineKindOf(el: DrawingElement): string {
  if (!isLineType(el.type)) return '';
  const heads = headsOf(el) === 'start' ? 'end' : headsOf(el);
  return LINE_MENU.find((item) => item.route === (el.route ?? 'straight') && item.heads === heads)?.id ?? 'line';
}

export function restyleLine(el: DrawingElement, id: string): DrawingElement {
  const item = lineItem(id);
  if (!item || !isLineType(el.type)) return el;
  return present({
    ...el,
    type: 'line',
    points: el.points?.map(([x, y]): Pair => [x, y]),
    route: item.route === 'straight' ? undefined : item.route,
    heads: item.heads === 'none' ? undefined : item.heads,
  });
}

export interface LineGeometry {
  /** An SVG path. */
  d: string;
  /** The same as a polyline, for hit tests. */
  poly: Pair[];
  /** The `points` of an SVG polygon for each arrowhead. */
  heads: string[];
}

/** How a line is drawn, in the element's own coordinates; null for other elements. */
export function lineGeometry(el: DrawingElement, headSize = 12): LineGeometry | null {
  const [a, ...rest] = el.points ?? [];
  const b = rest.at(-1);
  if (!isLineType(el.type) || !a || !b) return null;

  const { d, poly } = routeOf(el.route, a, b, headSize);
  const wanted = headsOf(el);
  const heads: string[] = [];
  if (wanted === 'end' || wanted === 'both') heads.push(arrowHead(poly.at(-2) ?? a, b, headSize));
  if (wanted === 'start' || wanted === 'both') heads.push(arrowHead(poly[1] ?? b, a, headSize));
  return { d, poly, heads };
}

/** The SVG path of a freehand stroke. */
export function strokePath({ points = [] }: Pick<DrawingElement, 'points'>): string {
  return points.map(([x, y], index) => `${index === 0 ? 'M' : 'L'}${x} ${y}`).join(' ');
}

const headsOf = ({ type, heads }: DrawingElement) => heads ?? (type === 'arrow' ? 'end' : 'none');

function routeOf(route: string | undefined, a: Pair, b: Pair, headSize: number): Omit<LineGeometry, 'heads'> {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const length = Math.hypot(dx, dy) || 1;
  const besideMiddle = (offset: number): Pair => [
    a[0] + dx / 2 - (offset * dy) / length,
    a[1] + dy / 2 + (offset * dx) / length,
  ];
  const through = (...poly: Pair[]) => ({ d: `M ${poly.map((point) => point.join(' ')).join(' L ')}`, poly });

  if (route === 'elbow') {
    const corner: Pair = Math.abs(dx) >= Math.abs(dy) ? [b[0], a[1]] : [a[0], b[1]];
    // On a level or upright line the corner would not show, so the line is tented instead.
    return through(a, distToSeg(...corner, ...a, ...b) < 1 ? besideMiddle(clamp(0.28 * length, 24, 48)) : corner, b);
  }
  if (route !== 'curve') return through(a, b);

  const c = besideMiddle(Math.min(4 * headSize, 0.35 * length));
  const poly = Array.from({ length: 9 }, (_, step): Pair => {
    const [t, u] = [step / 8, 1 - step / 8];
    const at = (axis: 0 | 1) => u * u * a[axis] + 2 * u * t * c[axis] + t * t * b[axis];
    return [at(0), at(1)];
  });
  return { d: `M ${a.join(' ')} Q ${c.join(' ')} ${b.join(' ')}`, poly };
}

function arrowHead([fromX, fromY]: Pair, [x, y]: Pair, size: number): string {
  const length = Math.hypot(x - fromX, y - fromY) || 1;
  const [ux, uy] = [(x - fromX) / length, (y - fromY) / length];
  const [baseX, baseY] = [x - size * ux, y - size * uy];
  const [ox, oy] = [-0.45 * size * uy, 0.45 * size * ux];
  return `${x},${y} ${baseX + ox},${baseY + oy} ${baseX - ox},${baseY - oy}`;
}
