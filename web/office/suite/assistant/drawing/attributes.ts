import { fmtNum, type Point } from '../timing.ts';

const written = new WeakMap<Element, Map<string, string>>();

/** Writes only what changed since the last frame; a part that the figure doesn't have is left alone. */
export function setAttr(element: Element | undefined, name: string, value: string | number): void {
  if (!element) return;
  const text = typeof value === 'number' ? fmtNum(value) : value;
  const known = written.get(element) ?? new Map<string, string>();
  if (known.get(name) === text) return;
  known.set(name, text);
  written.set(element, known);
  element.setAttribute(name, text);
}

export const show = (element: Element | undefined, isShown: boolean): void =>
  setAttr(element, 'display', isShown ? 'inline' : 'none');

/** The transform that turns and stretches something about a point. */
export function about(
  [x, y]: Point,
  { turn = 0, sx = 1, sy = sx }: { turn?: number; sx?: number; sy?: number },
): string {
  const scale = sx === 1 && sy === 1 ? '' : ` scale(${fmtNum(sx)} ${fmtNum(sy)})`;
  return `translate(${fmtNum(x)} ${fmtNum(y)}) rotate(${fmtNum(turn)})${scale} translate(${fmtNum(-x)} ${fmtNum(-y)})`;
}

export const move = (x: number, y: number): string => `translate(${fmtNum(x)} ${fmtNum(y)})`;

export interface Ellipse {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
  ang: number;
}

/** The outline that an ellipsoid shows, from its centre and its three half axes as they are seen. */
export function ellipseFromAxes([cx, cy]: Point, axes: readonly Point[]): Ellipse {
  const sum = (part: (axis: Point) => number) => axes.reduce((total, axis) => total + part(axis), 0);
  const a = sum(([x]) => x * x);
  const b = sum(([x, y]) => x * y);
  const c = sum(([, y]) => y * y);
  const half = (a + c) / 2;
  const spread = Math.sqrt(Math.max(0, half * half - (a * c - b * b)));
  return {
    cx,
    cy,
    rx: Math.sqrt(half + spread),
    ry: Math.sqrt(Math.max(0.25, half - spread)),
    ang: (Math.atan2(2 * b, a - c) * 90) / Math.PI,
  };
}

export function applyEllipse(element: Element | undefined, { cx, cy, rx, ry, ang }: Ellipse): void {
  setAttr(element, 'cx', cx);
  setAttr(element, 'cy', cy);
  setAttr(element, 'rx', rx);
  setAttr(element, 'ry', ry);
  setAttr(element, 'transform', `rotate(${fmtNum(ang)} ${fmtNum(cx)} ${fmtNum(cy)})`);
}
