/*
 * Poses each hind leg in a flat plane of its own and projects the result onto the screen. The
 * height of the figure decides between sitting, standing and hanging, and a leg with an ear target
 * can blend into scratching. The ball of the foot is placed first, the hock follows from it, and
 * the two-bone solver then finds the knee. Drawing turns these joints into outlines and ellipses,
 * and also moves the leg between the front and back slots.
 */
import { solveLimb, strokeOutline } from '../figure/outlines.ts';
import { type HindLeg, hindLegRig as rig, scoutRig, type Side } from '../figure/rig.ts';
import { polylinePath } from '../figure/strokes.ts';
import { along, minus, unit } from '../figure/vectors.ts';
import type { PoseState } from '../poses/pose-state.ts';
import type { Parts } from '../props/prop.ts';
import { clamp, ease, lerp, lerpPoint, type Point, radians } from '../timing.ts';
import { applyEllipse, type Ellipse, ellipseFromAxes, setAttr } from './attributes.ts';
import { project, projectPoint } from './projection.ts';
import { type Vec3, vec3 } from './vec3.ts';

const HIP: Point = [0, rig.hipY];

const heading = (angle: number): Point => [Math.cos(radians(angle)), Math.sin(radians(angle))];
const quarterTurn = ([x, y]: Point): Point => [-y, x];

/** The upright plane that a leg bends in, x forward and y up, turned outwards by `splay` and sideways by `roll`. */
function legPlane({ side, lz }: HindLeg, splay: number, roll: number) {
  // Without splay and roll the plane is simply x and y, and its normal is [0, 0, 1]. `side`
  // mirrors the sideways parts, so the same angles turn both legs outwards.
  const [cosS, sinS] = [Math.cos(radians(splay)), Math.sin(radians(splay))];
  const [cosR, sinR] = [Math.cos(radians(roll)), Math.sin(radians(roll))];
  const inSpace = ([x, y]: Point): Vec3 => [x * cosS, y * cosR - x * sinS * sinR, side * (x * sinS * cosR + y * sinR)];
  const normal: Vec3 = [-side * sinS, -side * cosS * sinR, cosS * cosR];
  return {
    direction: (direction: Point) => project(inSpace(direction)),
    normal: project(normal),
    // Plane coordinates are measured from the hip, which itself lands at [0, hipY, lz] whatever
    // the angles are.
    point: (point: Point) => projectPoint(vec3.add([0, rig.hipY, lz], inSpace(minus(point, HIP)))),
  };
}

type LegPlane = ReturnType<typeof legPlane>;

/** The place in the plane that is seen at `target`. */
function placeSeenAt(target: Point, plane: LegPlane): Point {
  const [x, y] = minus(target, plane.point([0, 0]));
  const [ax, ay] = plane.direction([1, 0]);
  const [bx, by] = plane.direction([0, 1]);
  // Projection is linear, so a place is the seen origin plus x and y times the two seen axes, and
  // Cramer's rule solves for x and y. The plane must not be seen edge-on: the axes would then be
  // parallel and the determinant zero.
  const determinant = ax * by - ay * bx;
  return [(x * by - y * bx) / determinant, (ax * y - ay * x) / determinant];
}

/** How high the figure is above the floor, in its own units. A small one counts as sitting. */
function liftOf({ y, sy, scale }: PoseState): number {
  const { floor } = scoutRig.cam;
  // With sy and scale at 1 this reduces to -y, so a figure at y -20 is lifted by 20. The `|| 1`
  // keeps a figure squashed to nothing from dividing by zero.
  return scale > 0.6 ? clamp((floor - y - 178) / (sy * scale || 1) + 178 - floor, 0, 60) : 0;
}

interface Pose {
  plane: LegPlane;
  size: number;
  knee: Point;
  hock: Point;
  ball: Point;
  foot: Point;
}

/** Sits, stands or hangs by how high the figure is, or scratches behind the ear. */
function poseOf(leg: HindLeg, state: PoseState, toHead: (point: Point) => Point): Pose {
  const lift = liftOf(state);
  const scratch = leg.ear ? ease.io(clamp(state.kR)) : 0;
  // Standing is complete when the lift equals the leg's reach; hanging starts there and is
  // complete 8 units higher. Scratching suppresses hanging.
  const stand = ease.out(clamp(lift / rig.reach));
  const hang = clamp((lift - rig.reach) / 8) * (1 - scratch);
  const plane = legPlane(leg, lerp(lerp(leg.splay, 5, stand), 8, scratch), leg.roll * scratch);
  const size = 1 + 0.22 * scratch;

  // Lowers the ball against the hip by as much as the figure rises, so the paw stays on the floor
  // until the reach is used up. Beyond that it rises with the body.
  let ball: Point = [rig.ball, rig.metR - Math.min(lift, rig.reach)];
  let angle = lerp(rig.sitHock, rig.standHock, stand);
  let foot: Point = [1, 0];
  if (leg.ear && scratch > 0) {
    const raised = heading(58);
    const target = along(toHead(leg.ear), [1.4, 4.5], state.scrR);
    // The paw is drawn 7.5 units ahead of the ball, so the ball stops 7 units short to bring the
    // paw's centre onto the ear.
    ball = lerpPoint(ball, along(placeSeenAt(target, plane), raised, -7), scratch);
    angle = lerp(angle, 250, scratch);
    foot = lerpPoint(foot, raised, scratch);
  }
  angle = lerp(angle, rig.hangHock, hang);

  const wanted = along(ball, heading(angle), rig.meta * size);
  const { E: knee, W: reached } = solveLimb(HIP, wanted, 1, rig.femur * size, rig.tibia * size);
  // The solver shortens a reach that the bones cannot span. Small differences are ignored so that
  // the ball keeps its exact place; otherwise the ball is pulled after the hock, or the last bone
  // would stretch.
  const isTooFar = Math.hypot(...minus(reached, wanted)) > 0.3;
  const hock = isTooFar ? reached : wanted;
  if (isTooFar) ball = along(hock, heading(angle), -rig.meta * size);
  foot = lerpPoint(foot, lerpPoint([1, 0], heading(angle + 180), 0.7), hang);
  // Blending two directions shortens them, so the result is brought back to length 1 for the
  // distances measured along it.
  return { plane, size, knee, hock, ball, foot: unit(foot) };
}

/** A round body part around `centre`, with its half lengths along `direction`, across the plane, and upright to both. */
function bodyPart(
  plane: LegPlane,
  centre: Point,
  direction: Point,
  lengths: readonly [number, number, number],
): Ellipse {
  const scaled = ([x, y]: Point, k: number): Point => [x * k, y * k];
  // The two axes in the plane go through `direction`, but the normal is already projected and is
  // only scaled.
  return ellipseFromAxes(plane.point(centre), [
    plane.direction(scaled(direction, lengths[0])),
    scaled(plane.normal, lengths[1]),
    plane.direction(scaled(quarterTurn(direction), lengths[2])),
  ]);
}

/** The light on the thigh's upper outer edge. */
function highlight({ cx, cy, rx, ry, ang }: Ellipse, side: number): string {
  const [cos, sin] = heading(ang);
  const at = (angle: number): Point => {
    const [x, y] = [0.74 * rx * Math.cos(angle), 0.74 * ry * Math.sin(angle)];
    return [cx + x * cos - y * sin, cy + x * sin + y * cos];
  };
  // Screen y grows downwards, so the smallest value is the highest point, drawn towards x in the
  // direction of `side`.
  const height = (angle: number) => at(angle)[1] - 0.45 * side * at(angle)[0];
  const angles = Array.from({ length: 24 }, (_, i) => (i / 24) * 2 * Math.PI);
  // Tries 24 angles 15 degrees apart, then lays five points around the best one at 74% of the
  // radii.
  const top = angles.reduce((best, angle) => (height(angle) < height(best) ? angle : best));
  return polylinePath([-0.42, -0.21, 0, 0.21, 0.42].map((more) => at(top + more)));
}

/** Draws a hind leg. `toHead` carries a point of the resting head to where it is now. */
export function drawHindLeg(P: Parts, side: Side, state: PoseState, toHead: (point: Point) => Point): void {
  const leg = scoutRig.hind3[side];
  const group = P[`leg${side}`];
  if (!group) return;
  const part = (name: string) => P[`leg${side}${name}`];
  const { plane, knee, hock, ball, foot } = poseOf(leg, state, toHead);

  setAttr(part('Low'), 'd', strokeOutline([knee, hock, ball].map(plane.point), [rig.wK, rig.wH, rig.wM]));

  const shin = minus(hock, knee);
  // Centre and half length are both 34% of the shin: on a shin of 20 the calf runs from the knee
  // to 13.6.
  const calf = [0.34 * Math.hypot(...shin), 6.5, rig.gas] as const;
  applyEllipse(part('Gas'), bodyPart(plane, along(knee, shin, 0.34), unit(shin), calf));

  const femur = minus(knee, HIP);
  const middle = along(along(HIP, femur, 0.36), quarterTurn(unit(femur)), 3);
  const thigh = [0.5 * Math.hypot(...femur) + rig.thA, rig.thW, rig.thS] as const;
  const thighShape = bodyPart(plane, middle, unit(femur), thigh);
  applyEllipse(part('Th'), thighShape);
  setAttr(part('Hi'), 'd', highlight(thighShape, leg.side));

  const paw = along(ball, foot, 7.5);
  applyEllipse(part('Paw'), bodyPart(plane, paw, foot, [10.6, 8.4, 4.8]));
  const [x, y] = plane.point(paw);
  const [forward, across, up] = [plane.direction(foot), plane.normal, plane.direction(quarterTurn(foot))];
  // Works in screen points, adding projected directions, so the toe lines foreshorten together
  // with the paw.
  const toe = (j: number, reach: number, height: number): Point =>
    along(along(along([x, y], forward, reach), across, 2.7 * j), up, height);
  setAttr(part('Toes'), 'd', [-1, 1].map((j) => polylinePath([toe(j, 8, 2.2), toe(j, 8.9, -0.8)])).join(''));

  // A scratching leg must cover the head and therefore changes slot once `kR` passes 0.2.
  // Appending only on a change keeps the DOM untouched in other frames.
  const slot = leg.slot === 'front' || (leg.ear && state.kR > 0.2) ? P.slotFront : P.slotBack;
  if (slot && group.parentNode !== slot) slot.append(group);
}
