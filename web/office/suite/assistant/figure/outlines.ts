/*
 * Computes the outlines of the figure's soft parts as SVG path strings, and solves the two-bone
 * limbs that some of them follow. A limb is solved into its three joints first, and the outline
 * functions then lay widths around such points, rounding corners with quadratic curves. Nothing is
 * kept between calls, so equal input gives equal paths.
 */
import { clamp, fmtPoint, lerpPoint, type Point, radians } from '../timing.ts';
import { polylinePath } from './strokes.ts';
import { ARM } from './rig.ts';
import { along, minus, unit } from './vectors.ts';

/** The head's outline, its jaw and crown shifted; `map` carries every point elsewhere. */
export function skullPath(dx: number, down: number, up: number, map?: (x: number, y: number) => Point): string {
  const p = (x: number, y: number) => fmtPoint(map?.(x, y) ?? [x, y]);
  // The jaw takes the whole sideways shift and the crown half of it, while the points at (66, 70)
  // and (134, 70) stay put. With dx 4 the jaw's middle is at 104 and the crown's at 102.
  const half = dx / 2;
  const [crown, jaw] = [37 + up, 104 + down];
  return [
    `M${p(100 + half, crown)}`,
    `C${p(123 + half, crown)} ${p(135, 52 + up / 2)} ${p(134, 70)}`,
    `C${p(133 + half, 88 + down / 2)} ${p(121 + dx, jaw)} ${p(100 + dx, jaw)}`,
    `C${p(79 + dx, jaw)} ${p(67 + half, 88 + down / 2)} ${p(66, 70)}`,
    `C${p(65, 52 + up / 2)} ${p(77 + half, crown)} ${p(100 + half, crown)}Z`,
  ].join('');
}

export interface Limb {
  S: Point;
  E: Point;
  /**
   * The end actually reached, which differs from the target when that is too far away or too
   * close.
   */
  W: Point;
}

/** A limb of two bones that reaches for `target` as far as it can, its joint out on the side of `bend`. */
export function solveLimb(
  start: Point,
  target: Point,
  bend: number,
  upper: number = ARM.upper,
  lower: number = ARM.lower,
): Limb {
  // Together with the upper limit below, this keeps the limb from folding flat or stretching fully
  // straight. Bones of 20 and 15 can reach from 5.6 to 34.6, so a target 50 away ends at 34.6.
  const shortest = Math.abs(upper - lower) + 0.6;
  const wanted = minus(target, start);
  const distance = Math.hypot(...wanted);
  const reach = clamp(distance, shortest, upper + lower - 0.4);
  // A target on the start point has no direction, so the limb then points along positive y.
  const direction: Point = distance < 0.001 ? [0, 1] : unit(wanted);
  const W = along(start, direction, reach);
  const heading = Math.atan2(direction[1], direction[0]);
  // The law of cosines gives the angle between the upper bone and the line to W. With bones 20 and
  // 15 and reach 25 it is acos(800 / 1000), about 37 degrees. The clamp stops rounding from
  // pushing the value outside what `acos` accepts.
  const opening = Math.acos(clamp((upper ** 2 + reach ** 2 - lower ** 2) / (2 * upper * reach), -1, 1));
  const joint = (angle: number) => along(start, [Math.cos(angle), Math.sin(angle)], upper);
  const [middleX, middleY] = along(start, direction, reach / 2);
  // The sign of `bend` picks the side in x. For a level limb both joints have the same x, and the
  // small weight on y decides.
  const score = ([x, y]: Point) => (x - middleX) * bend + (y - middleY) * 0.35;
  const [one, other] = [joint(heading + opening), joint(heading - opening)];
  return { S: start, E: score(one) >= score(other) ? one : other, W };
}

/** The arm's skin around its bones. `line` leaves out the shoulder, which is inside the body. */
export function armRibbon(
  S: Point,
  E: Point,
  W: Point,
  widthS: number,
  widthE: number,
  widthW: number,
): { fill: string; line: string; shade: string } {
  const [upper, lower] = [minus(E, S), minus(W, E)];
  const [u1, u2] = [unit(upper), unit(lower)];
  // Rounds the elbow by at most 7 units and 40% of the shorter bone: bones of 20 and 15 give 6.
  const corner = Math.min(7, 0.4 * (Math.hypot(...upper) || 1), 0.4 * (Math.hypot(...lower) || 1));
  // Perpendicular to the average of both bones, so the skin at the elbow divides the bend evenly.
  const normal = unit([-u1[1] - u2[1], u1[0] + u2[0]]);
  const towards = (from: Point, to: Point) =>
    lerpPoint(from, to, Math.min(0.45, corner / (Math.hypot(...minus(to, from)) || 1)));

  const side = (sign: number, factor: number) => {
    const s0 = along(S, [-u1[1], u1[0]], (widthS / 2) * sign * factor);
    const e0 = along(E, normal, (widthE / 2) * sign * factor);
    const w0 = along(W, [-u2[1], u2[0]], (widthW / 2) * sign * factor);
    return { s0, e0, w0, a1: towards(e0, s0), b1: towards(e0, w0) };
  };
  // P and N are the two edges. Q lies at 45% of the half width on N's side and guides the shading
  // inside the arm.
  const [P, N, Q] = [side(1, 1), side(-1, 1), side(-1, 0.45)];
  const cap = widthW / 2;
  const f = fmtPoint;
  const run = [
    `L${f(P.a1)}Q${f(P.e0)} ${f(P.b1)}L${f(P.w0)}`,
    `Q${f(along(P.w0, u2, cap))} ${f(along(W, u2, cap))}Q${f(along(N.w0, u2, cap))} ${f(N.w0)}`,
    `L${f(N.b1)}Q${f(N.e0)} ${f(N.a1)}`,
  ].join('');
  // Negative, so the shoulder's curve bulges backwards, away from the elbow.
  const back = -0.75 * widthS;
  const shoulder = `Q${f(along(N.s0, u1, back))} ${f(along(S, u1, -0.6 * widthS))}Q${f(along(P.s0, u1, back))} ${f(P.s0)}`;
  return {
    fill: `M${f(P.s0)}${run}L${f(N.s0)}${shoulder}Z`,
    line: `M${f(lerpPoint(P.s0, P.a1, 0.6))}${run}L${f(lerpPoint(N.s0, N.a1, 0.6))}`,
    shade: `M${f(lerpPoint(Q.s0, Q.a1, 0.85))}L${f(Q.a1)}Q${f(Q.e0)} ${f(Q.b1)}L${f(lerpPoint(Q.b1, Q.w0, 0.8))}`,
  };
}

/** A closed outline around a line whose width differs from point to point. */
export function strokeOutline(points: readonly Point[], widths: readonly number[]): string {
  const at = (list: readonly Point[], i: number): Point => list[i] ?? [0, 0];
  const last = points.length - 1;
  const segments = Array.from({ length: last }, (_, i) => minus(at(points, i + 1), at(points, i)));
  const directions = segments.map(unit);
  const lengths = segments.map((segment) => Math.hypot(...segment) || 1);

  const side = (sign: number) =>
    points.map((point, i) => {
      // The end points have just one segment; the limits use it for both directions there.
      const before = at(directions, Math.max(0, i - 1));
      const after = at(directions, Math.min(last - 1, i));
      return along(point, unit([-before[1] - after[1], before[0] + after[0]]), ((widths[i] ?? 0) / 2) * sign);
    });
  const run = (list: readonly Point[]) => {
    // Only inner points are corners; the caps take care of the ends.
    const corners = list.slice(1, -1).map((point, index) => {
      const i = index + 1;
      const cut = Math.min(6, 0.4 * (lengths[i - 1] ?? 1), 0.4 * (lengths[i] ?? 1));
      const towards = (other: Point) =>
        lerpPoint(point, other, Math.min(0.45, cut / (Math.hypot(...minus(other, point)) || 1)));
      return `L${fmtPoint(towards(at(list, i - 1)))}Q${fmtPoint(point)} ${fmtPoint(towards(at(list, i + 1)))}`;
    });
    return `${corners.join('')}L${fmtPoint(at(list, last))}`;
  };
  const cap = (from: Point, to: Point, centre: Point, direction: Point, reach: number) =>
    `Q${fmtPoint(along(from, direction, reach))} ${fmtPoint(along(centre, direction, reach))}` +
    `Q${fmtPoint(along(to, direction, reach))} ${fmtPoint(to)}`;

  // The second side is reversed so that the path can go down one edge, round the end and back up
  // the other.
  const [right, left] = [side(1), side(-1).reverse()];
  const first = at(directions, 0);
  return [
    `M${fmtPoint(at(right, 0))}${run(right)}`,
    cap(at(right, last), at(left, 0), at(points, last), at(directions, last - 1), (widths[last] ?? 0) / 2),
    run(left),
    `${cap(at(left, last), at(right, 0), at(points, 0), [-first[0], -first[1]], (widths[0] ?? 0) / 2)}Z`,
  ].join('');
}

/** The tail, straight up at angle 0 and leaning right for more, and its last third. */
export function tailPath(angle: number, base: Point): { all: string; tip: string } {
  const [sin, cos] = [Math.sin(radians(angle)), Math.cos(radians(angle))];
  const end = along(base, [sin, -cos], 54);
  // Pushes the control point 9 units sideways, which bows the middle of the curve by half of that,
  // 4.5.
  const control = along(lerpPoint(base, end, 0.5), [cos, sin], 9);
  // Repeated blending traces a quadratic curve in 13 points, from 0/12 to 12/12.
  const points = Array.from({ length: 13 }, (_, i) =>
    lerpPoint(lerpPoint(base, control, i / 12), lerpPoint(control, end, i / 12), i / 12),
  );
  // Starts at point 8 of 12, two thirds of the way, and shares its points with the full line, so
  // the tip lies exactly on the tail.
  return { all: polylinePath(points), tip: polylinePath(points.slice(8)) };
}
