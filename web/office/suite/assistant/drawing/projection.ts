import { scoutRig } from '../figure/rig.ts';
import type { Point } from '../timing.ts';
import type { Vec3 } from './vec3.ts';

const { F, U, L, O } = scoutRig.cam;

/** How a direction with depth is seen. */
export const project = ([forward, up, left]: Vec3): Point => [
  F[0] * forward + U[0] * up + L[0] * left,
  F[1] * forward + U[1] * up + L[1] * left,
];

/** Where a place is seen. */
export function projectPoint(place: Vec3): Point {
  const [x, y] = project(place);
  return [O[0] + x, O[1] + y];
}
