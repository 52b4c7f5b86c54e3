/*
 * Computes the lines that a pen or brush has drawn so far, as points that grow with a progress
 * from 0 to 1. Handwriting steps along a baseline, painting samples one of three curves, and
 * polylinePath turns points into SVG path data. The results depend on the arguments alone, so a
 * frame needs none before it.
 */
import { clamp, fmtPoint, lerp, lerpPoint, type Point } from '../timing.ts';

/** Straight lines through the points; nothing for fewer than two. */
export const polylinePath = (points: readonly Point[]): string =>
  points.length < 2 ? '' : `M${points.map(fmtPoint).join('L')}`;

export const notepadBaselines: readonly number[] = [-6.6, -0.6, 5.4];

/** The height of a pen at `x`: loops on a line, with pauses between the words. */
export function handwriting(x: number, base: number, seed: number): number {
  // The sine repeats every 11.4 units of x and stays below -0.75 for about 2.6 of them, which
  // makes the gap between words.
  const isWriting = Math.sin(0.55 * x + 2 * seed) > -0.75;
  return base + (isWriting ? 1.3 * Math.sin(2.1 * x + seed) : 0) - 0.5 * Math.sin(0.8 * x + seed);
}

export function handwritingPoints(x0: number, x1: number, base: number, progress: number, seed: number): Point[] {
  // From -10 to 11 there are 30 steps of 0.7, so a progress of 0.5 gives 15 steps and 16 points.
  // Progress 0 leaves one point, which polylinePath draws as nothing.
  const count = Math.max(0, Math.round(((x1 - x0) / 0.7) * clamp(progress)));
  return Array.from({ length: count + 1 }, (_, i) => [x0 + 0.7 * i, handwriting(x0 + 0.7 * i, base, seed)]);
}

type Cubic = readonly [Point, Point, Point, Point];

function cubicAt([a, b, c, d]: Cubic, u: number): Point {
  const [ab, bc, cd] = [lerpPoint(a, b, u), lerpPoint(b, c, u), lerpPoint(c, d, u)];
  return lerpPoint(lerpPoint(ab, bc, u), lerpPoint(bc, cd, u), u);
}

const BONE: readonly Cubic[] = [
  [
    [-7, -1.7],
    [-8.6, -4.9],
    [-12.4, -3.1],
    [-10.6, -0.4],
  ],
  [
    [-10.6, -0.4],
    [-12.6, 2],
    [-9.6, 4.9],
    [-7, 2.7],
  ],
  [
    [-7, 2.7],
    [-1.5, 2.7],
    [-1.5, 2.7],
    [4, 2.7],
  ],
  [
    [4, 2.7],
    [6.6, 4.9],
    [9.6, 2],
    [7.6, -0.4],
  ],
  [
    [7.6, -0.4],
    [9.4, -3.1],
    [5.6, -4.9],
    [4, -1.7],
  ],
  [
    [4, -1.7],
    [-1.5, -1.7],
    [-1.5, -1.7],
    [-7, -1.7],
  ],
];

/** The outline of a bone, what a dog paints. */
export const boneCurve: readonly Point[] = [
  ...BONE.flatMap((part) => Array.from({ length: 10 }, (_, i) => cubicAt(part, i / 10))),
  [-7, -1.7],
];

function boneAt(u: number): Point {
  const at = clamp(u) * 60;
  // The curve has 61 points. Stopping at 59 lets u = 1 land on the last one, with a remainder of
  // 1.
  const index = Math.min(59, Math.floor(at));
  const [from = [0, 0], to = from] = boneCurve.slice(index, index + 2);
  return lerpPoint(from, to, at - index);
}

/** A meadow, a bone and a sun. */
export const paintStrokes: readonly ((u: number) => Point)[] = [
  (u) => [lerp(-13, 13, u), 9.5 - 2.6 * Math.sin(2 * Math.PI * u)],
  boneAt,
  (u) => [9 + 3.4 * Math.cos(6.283 * u - 1.57), -7 + 3.4 * Math.sin(6.283 * u - 1.57)],
];

export function paintedStroke(stroke: number, progress: number): string {
  const pointAt = paintStrokes[stroke];
  if (progress <= 0 || !pointAt) return '';
  const count = Math.max(2, Math.round(42 * progress));
  return polylinePath(Array.from({ length: count + 1 }, (_, i) => pointAt((progress * i) / count)));
}
