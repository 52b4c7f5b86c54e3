import type { Point } from '../timing.ts';

export const minus = ([x, y]: Point, [dx, dy]: Point): Point => [x - dx, y - dy];

/** The point that lies `length` times the direction further on. */
export const along = ([x, y]: Point, [dx, dy]: Point, length: number): Point => [x + dx * length, y + dy * length];

/** The direction with a length of 1. */
export function unit([x, y]: Point): Point {
  const length = Math.hypot(x, y) || 1;
  return [x / length, y / length];
}
