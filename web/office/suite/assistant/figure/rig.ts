import { type Point, radians } from '../timing.ts';
import type { Vec3 } from '../drawing/vec3.ts';

/** How far the body is turned from the viewer, to the left, and how far one looks down on it. */
const YAW = radians(24);
const PITCH = radians(11);
const [cosYaw, sinYaw] = [Math.cos(YAW), Math.sin(YAW)];
const [cosPitch, sinPitch] = [Math.cos(PITCH), Math.sin(PITCH)];

/** Bodies and things with depth are seen by one fixed eye. Axes: forward from the dog, up, and to his left. */
const cam = {
  F: [-sinYaw, cosYaw * sinPitch],
  U: [0, -cosPitch],
  L: [cosYaw, sinYaw * sinPitch],
  O: [103, 174],
  D: [cosYaw * cosPitch, sinPitch, sinYaw * cosPitch],
  floor: 178,
} as const satisfies Record<string, Point | Vec3 | number>;

export interface HindLeg {
  side: 1 | -1;
  /** Degrees that the leg points outwards at rest. */
  splay: number;
  /** Degrees that it tilts sideways while it scratches. */
  roll: number;
  /** Where it scratches the head; a leg without it never does. */
  ear?: Point;
  lz: number;
  slot: 'front' | 'back';
}

const hind3: Record<Side, HindLeg> = {
  L: { side: -1, splay: 34, roll: 0, lz: -17, slot: 'back' },
  R: { side: 1, splay: 40, roll: 24, ear: [134, 78], lz: 19, slot: 'front' },
};

export type Side = 'L' | 'R';

/** The figure's proportions, which the drawing of each frame builds on. */
export const scoutRig = {
  /** Centre and radius of the shadow. */
  shadow: [102, 46] as Point,
  hr: -2,
  turn: -0.28,
  head: -2,
  d: { L: [0, 0], R: [0, 0] } as Record<Side, Point>,
  scene: 0,
  sh: { L: [87, 119], R: [112, 119] } as Record<Side, Point>,
  cam,
  hind3,
  tailAdd: 4,
  tail: [128, 160] as Point,
};

export const ARM = { upper: 25.6, lower: 25.6 };
export const RESTING_PAWS: Record<Side, Point> = { L: [88, 168], R: [110, 169] };

export const hindLegRig = {
  hipY: 21,
  reach: 12,
  ball: 19,
  metR: 4.5,
  sitHock: 172,
  standHock: 118,
  hangHock: 100,
  femur: 25,
  tibia: 23,
  meta: 16,
  wK: 18,
  wH: 11,
  wM: 10,
  gas: 8,
  thA: 9,
  thW: 12,
  thS: 13.5,
};
