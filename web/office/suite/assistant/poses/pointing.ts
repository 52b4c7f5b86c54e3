/*
 * Builds the poses that show a direction, either with a paw or with the head and eyes alone. The
 * two entry builders fix the direction when the table is made, and the function they return then
 * writes to the state from the time alone. In a direction, negative x is left and negative y is
 * up.
 */
import type { Side } from '../figure/rig.ts';
import { bump, plateau, type Point } from '../timing.ts';
import { addPair, blink, look, openMouth, reach, wagTail } from './gestures.ts';
import type { Pose, PoseEntry } from './pose-entry.ts';

/** He points with a paw, looks there, and back at the user to see whether they have understood. */
function pointing(side: Side, paw: Point, [x, y]: Point): Pose {
  return (t, s) => {
    const main = plateau(t, 0.05, 0.4, 2, 2.4);
    // The glance lies within the main stretch and takes its share of the gaze off the target, so
    // the paw stays out while the eyes leave it.
    const glance = plateau(t, 1.05, 1.2, 1.5, 1.65);
    // One push comes before the glance and one after it.
    const push = bump(t, 0.45, 0.7) + bump(t, 1.7, 1.95);
    reach(s, side, [paw[0] + 5 * x * push, paw[1] + 5 * y * push], main);
    look(s, x, y, main * (1 - glance));
    s.lean += 3.5 * x * main;
    addPair(s, 'brow', 0.5 * main);
    addPair(s, 'ear', 8 * push);
    s.smile += 0.6 * main;
    openMouth(s, 0.3 * glance);
    wagTail(s, 10 * main);
  };
}

const looking =
  (x: number, y: number): Pose =>
  (t, s) => {
    const main = plateau(t, 0, 0.3, 1.6, 1.95);
    look(s, x, y, main);
    addPair(s, 'brow', (y < 0 ? 0.6 : 0.15) * main);
    addPair(s, 'ear', 6 * bump(t, 0.05, 0.4));
    s.hx += 5 * x * main;
    // The head dips twice as far as it rises: at full strength y = 1 gives 6, y = -1 gives -3.
    s.hy += (y > 0 ? 6 : 3) * y * main;
    s.hr += 4 * x * main;
    s.lean += 3 * x * main;
    s.smile += 0.2 * main;
    blink(s, t, 0.06);
  };

/**
 * The gesture is over at 2.4 s, just inside `dur`, and `key` falls between the reach and the
 * glance.
 */
const point = (side: Side, paw: Point, direction: Point, desc: string): PoseEntry => ({
  pose: pointing(side, paw, direction),
  dur: 2.45,
  cat: 'pointing',
  key: 0.8,
  desc,
});

const lookTo = (x: number, y: number, desc: string): PoseEntry => ({
  pose: looking(x, y),
  dur: 2,
  cat: 'pointing',
  key: 1,
  desc,
});

export const pointers = {
  GestureRight: point('R', [164, 108], [0.9, 0], 'Points right'),
  GestureDown: point('L', [58, 150], [-0.35, 0.9], 'Points down'),
  GestureUp: point('R', [136, 70], [0.3, -0.95], 'Points up'),
  GestureLeft: point('L', [35, 108], [-0.9, 0], 'Points left'),
  LookRight: lookTo(1, 0, 'Looks right'),
  LookDownRight: lookTo(0.8, 0.75, 'Looks down to the right'),
  LookDown: lookTo(0, 1, 'Looks down'),
  LookDownLeft: lookTo(-0.8, 0.75, 'Looks down to the left'),
  LookLeft: lookTo(-1, 0, 'Looks left'),
  LookUpLeft: lookTo(-0.8, -0.85, 'Looks up to the left'),
  LookUp: lookTo(0, -1, 'Looks up'),
  LookUpRight: lookTo(0.8, -0.85, 'Looks up to the right'),
} satisfies Record<string, PoseEntry>;
