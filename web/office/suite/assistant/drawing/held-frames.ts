/*
 * Turns the held items of a pose into frames for drawing: a centre on the screen, a scale and
 * three projected axes. Each item first gets a normal, then an upright and a width axis derived
 * from it in space, and last a centre, because an anchored item needs the projected axes to hang
 * from a limb's end. A book yields a frame for each page and a spine between them. The arms must
 * be solved beforehand, since their W points place whatever has no position of its own.
 */
import type { Limb } from '../figure/outlines.ts';
import { scoutRig, type Side } from '../figure/rig.ts';
import type { PoseState } from '../poses/pose-state.ts';
import type { HeldItemState } from '../props/held-items.ts';
import { clamp, degrees, ease, lerp, lerpPoint, type Point, radians } from '../timing.ts';
import { project } from './projection.ts';
import { type Vec3, vec3 } from './vec3.ts';

/** Where a held thing is and how it is turned. `pw`, `pu` and `pn` are its axes as they are seen. */
export interface HeldFrame {
  C2: Point;
  s: number;
  st: HeldItemState;
  n: Vec3;
  pw: Point;
  pu: Point;
  pn: Point;
  layer: 'F' | 'B';
  /** The screen point of a place on the thing: to the right, down, and off its face. */
  pt: (u: number, v: number, w?: number) => Point;
}

/** The back of an open book. */
export interface SpineFrame {
  C2: Point;
  s: number;
  pu: Point;
  pn: Point;
}

export interface HeldFrames {
  items: Map<string, HeldFrame>;
  spine?: SpineFrame;
}

const { D } = scoutRig.cam;
const UP: Vec3 = [0, 1, 0];
const PAGE_ANGLE = 17;

function normalOf({ facing, yaw = 45, tilt }: HeldItemState): Vec3 {
  // The default tilt of 35 gives about [-0.82, 0.57, 0]: backwards and up, with no sideways part.
  if (facing === 'dog') return [-Math.cos(radians(tilt ?? 35)), Math.sin(radians(tilt ?? 35)), 0];
  // Yaw counts from the compass angle of D, so 0 turns the face along D and the default 45 turns
  // it aside.
  const around = radians(degrees(Math.atan2(D[2], D[0])) + yaw);
  const raised = radians(tilt ?? 0);
  return vec3.norm([Math.cos(around) * Math.cos(raised), Math.sin(raised), Math.sin(around) * Math.cos(raised)]);
}

function centreOf(
  { pos, t = 0, anchor, at = [0, 0], lift = 0 }: HeldItemState,
  s: number,
  pw: Point,
  pu: Point,
  arms: Record<Side, Limb>,
): Point {
  if (pos) return [pos[0] + 0.8 * Math.sin(1.7 * t), pos[1] + 1.8 * Math.sin(2.3 * t)];
  if (anchor) {
    const { W } = arms[anchor];
    // Solves `pt` backwards: the centre goes where the place `at` on the thing falls exactly on W.
    return [W[0] - (pw[0] * at[0] - pu[0] * at[1]) * s, W[1] - (pw[1] * at[0] - pu[1] * at[1]) * s];
  }
  const [x, y] = lerpPoint(arms.L.W, arms.R.W, 0.5);
  return [x + pu[0] * lift * s, y + pu[1] * lift * s];
}

function frameAt(
  C2: Point,
  s: number,
  st: HeldItemState,
  axes: Record<'n' | 'up' | 'wd', Vec3>,
  layer: 'F' | 'B',
): HeldFrame {
  const [pw, pu, pn] = [project(axes.wd), project(axes.up), project(axes.n)];
  const pt = (u: number, v: number, w = 0): Point => [
    C2[0] + (pw[0] * u - pu[0] * v + pn[0] * w) * s,
    C2[1] + (pw[1] * u - pu[1] * v + pn[1] * w) * s,
  ];
  return { C2, s, st, n: axes.n, pw, pu, pn, layer, pt };
}

/** Works out where everything is that the paws or the air hold. */
export function heldFrames({ held }: PoseState, arms: Record<Side, Limb>): HeldFrames {
  const frames: HeldFrames = { items: new Map() };
  if (!held) return frames;
  const layer = held.layer ?? 'F';
  for (const [name, st] of Object.entries(held.items)) {
    const s = st.s ?? 1;
    if (s < 0.02) continue;
    const n = normalOf(st);
    // Removes the part of UP that runs along the normal. For a thing lying almost flat hardly
    // anything remains, so the forward axis takes over below 0.2 and the width axis stays defined.
    const upright = vec3.sub(UP, vec3.mul(n, n[1]));
    const up: Vec3 = vec3.len(upright) < 0.2 ? [1, 0, 0] : vec3.norm(upright);
    const wd = vec3.norm(vec3.cross(n, up));
    const C2 = centreOf(st, s, project(wd), project(up), arms);
    if (name !== 'book') {
      frames.items.set(name, frameAt(C2, s, st, { n, up, wd }, layer));
      continue;
    }

    const page = (direction: Vec3, isLeft: boolean): HeldFrame => {
      const [x, y] = project(direction);
      // The left page runs against the width axis, so its direction is negated; otherwise its
      // content would be mirrored.
      const axes = isLeft
        ? { n: vec3.cross(direction, up), up, wd: vec3.mul(direction, -1) }
        : { n: vec3.cross(up, direction), up, wd: direction };
      return frameAt([C2[0] + x * 11 * s, C2[1] + y * 11 * s], s, st, axes, layer);
    };
    const leaning = (angle: number) =>
      vec3.norm(vec3.add(vec3.mul(wd, Math.cos(radians(angle))), vec3.mul(n, Math.sin(radians(angle)))));
    frames.items.set('bookL', page(leaning(180 - PAGE_ANGLE), true));
    frames.items.set('bookR', page(leaning(PAGE_ANGLE), false));
    if (st.flip !== undefined && st.flip >= 0) {
      // Past the upright the turning page's normal swings away from the reader, which is how its
      // back comes to be shown. A negative `flip` means no turning page.
      const angle = lerp(PAGE_ANGLE, 180 - PAGE_ANGLE, ease.io(clamp(st.flip)));
      frames.items.set('bookP', page(leaning(angle), false));
    }
    frames.spine = { C2, s, pu: project(up), pn: project(n) };
  }
  return frames;
}
