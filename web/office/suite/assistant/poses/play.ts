/*
 * Games and idle habits, each a function of the seconds since its start that writes its changes
 * into the given state. Plateaus fade the movements in and out, and their windows overlap or
 * follow one another to tell a small story. Nothing is remembered between frames, so when a thing
 * changes hands, as the rope or the ball does, the time alone decides which prop is visible. The
 * table at the end gives each pose its duration and its place in the library.
 */
import { bump, ease, lerp, plateau, ramp, wave } from '../timing.ts';
import { addPair, blink, closeLids, hop, look, openMouth, reach, squash, wagTail } from './gestures.ts';
import type { Pose, PoseEntry } from './pose-entry.ts';
import { painting } from './work.ts';

const ropePile: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 2.5, 2.75);
  const tug = main * plateau(t, 0.6, 0.8, 2.2, 2.45);
  const proud = plateau(t, 3, 3.2, 3.95, 4.35);
  s.hr += 9 * wave(t, 2.2) * tug;
  s.lean += (4 + 4 * wave(t, 2.2, 0.2)) * tug;
  look(s, -0.4, 0.35, main);
  // He glances down at the dropped rope, then looks back at the viewer by 3.65, just as the happy
  // eyes appear.
  look(s, -0.8, 0.8, proud * (1 - ramp(t, 3.5, 3.65)));
  addPair(s, 'browT', -0.5 * tug);
  addPair(s, 'ear', 7 * Math.abs(wave(t, 2.2)) * tug);
  s.smile += 0.3 * main + 0.7 * proud;
  s.happy = 0.9 * plateau(t, 3.6, 3.7, 3.9, 4.2);
  wagTail(s, 14 * main + 16 * proud, 4.5);
  // At 2.6 seconds this rope vanishes and the pile's rope appears in the same frame. Both
  // conditions must use the same moment, or there would be two ropes or none.
  s.props.ropeMouth = {
    o: ramp(t, 0.15, 0.25) * (t < 2.6 ? 1 : 0),
    s: ease.back(ramp(t, 0.15, 0.45)),
    r: 5 * wave(t, 2.2, 0.1) * tug,
  };
  // Only the height is eased, while x moves evenly, so the rope falls in a curve. It lands at 2.9,
  // where `sq` has just begun to squash it.
  const fall = ease.in(ramp(t, 2.6, 2.9));
  s.props.ropePile = {
    o: (t >= 2.6 ? 1 : 0) * (1 - ramp(t, 4.1, 4.4)),
    x: lerp(74, 44, ramp(t, 2.6, 2.9)),
    y: lerp(112, 184, fall),
    coil: 0.15 + 0.85 * ramp(t, 2.62, 3.05),
    sq: bump(t, 2.88, 3.1),
  };
};

const fingerTap: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.45, 2.6, 3);
  // Two rounds of three taps. Each lasts 0.2 seconds and the next starts at least 0.25 after it,
  // so the sum never holds two taps at once.
  const taps = [0.5, 0.75, 1, 1.4, 1.65, 1.9].reduce((sum, at) => sum + bump(t, at, at + 0.2), 0);
  const sigh = plateau(t, 2, 2.2, 2.5, 2.8);
  s.wR = [s.wR[0] + 5 * main, s.wR[1] - 9 * taps];
  look(s, 0.75, -0.35 + 0.6 * sigh, main);
  closeLids(s, 0.42 * main);
  s.smile -= 0.45 * main;
  s.browL += 0.4 * main;
  s.hr += 4 * main;
  s.hy += 3 * sigh;
  s.breath += 1.6 * bump(t, 1.9, 2.25) - sigh;
  wagTail(s, 0.01);
  s.props.dust = { o: 0.9 * plateau(t, 0.65, 0.7, 1.95, 2.2), t, x: 116, y: 178 };
};

/** The stretch that is repeated holds one breath, and ends with the letters where they were. */
const snooze: Pose = (t, s) => {
  const yawn = plateau(t, 0.2, 0.55, 0.95, 1.25);
  const sleep = plateau(t, 1.15, 1.7, 4.05, 4.15);
  // One breath takes 2 seconds, exactly the length of the repeated stretch from 1.7 to 3.7. Sleep
  // is at full strength throughout it, the yawn is over and the start has yet to come. Changing
  // the rate or the stretch alone would make the loop jump.
  const breath = 0.5 + 0.5 * wave(t, 0.5, -0.1);
  const startled = plateau(t, 4.08, 4.16, 4.4, 4.75);
  openMouth(s, 0.95 * yawn);
  s.tongue = Math.max(s.tongue, 0.1 * yawn);
  s.hr += 5 * yawn - 7 * sleep;
  s.faceY -= 5 * yawn;
  // The half-closed lids bridge the gap between yawn and sleep. At 1.2 seconds the yawn is nearly
  // over and sleep has hardly begun, so without them his eyes would open for a moment.
  closeLids(s, Math.max(yawn, sleep, 0.5 * plateau(t, 0, 0.2, 1.2, 1.7)));
  s.hy += (7 + 2.2 * (1 - breath)) * sleep;
  s.faceY += 4 * sleep;
  s.breath += 2 * breath * sleep;
  s.smile += 0.2 * sleep;
  addPair(s, 'ear', -2 * sleep + 22 * startled);
  s.y -= 12 * bump(t, 4.1, 4.4);
  s.eyeS *= 1 + 0.16 * startled;
  addPair(s, 'brow', startled);
  s.tail += 45 * sleep;
  wagTail(s, 0.01 * sleep);
  s.props.zzz = { o: plateau(t, 1.5, 1.7, 3.9, 4.1), t };
  s.props.bubble = {
    o: ramp(t, 1.4, 1.7) * (1 - ramp(t, 4.25, 4.35)),
    k: (0.3 + 0.7 * breath) * ramp(t, 1.4, 1.7),
    pop: ramp(t, 4.05, 4.3),
  };
};

const fetch: Pose = (t, s) => {
  const caught = t >= 1.2;
  const held = plateau(t, 1.2, 1.25, 2.85, 2.95);
  const main = plateau(t, 0.05, 0.3, 3.4, 3.85);
  squash(s, t, 0.72, 0.26, 0.12);
  hop(s, t, 0.95, 1.5, 30);
  const air = bump(t, 0.95, 1.5);
  reach(s, 'L', [66, 100], air);
  reach(s, 'R', [130, 104], air);
  if (!caught) look(s, lerp(-1, -0.3, ramp(t, 0.3, 1.2)), 0.5 - 1.1 * ramp(t, 0.6, 1.1), main);
  // Opens for the ball and shuts around 1.2 seconds, when it arrives.
  openMouth(s, 0.8 * plateau(t, 0.85, 1.05, 1.18, 1.24));
  s.happy = 0.95 * plateau(t, 1.6, 1.75, 2.55, 2.7);
  s.smile += 0.9 * held + 0.5 * main;
  s.hr += 5 * wave(t, 1.2) * held;
  look(s, -0.5, 0.85, plateau(t, 2.85, 3, 3.4, 3.75));
  wagTail(s, 6 * main + 22 * held, 5.5);
  s.props.mouthBall = { o: held > 0.5 ? 1 : 0 };

  const inward = ramp(t, 0.1, 1.2);
  // The sine crosses zero when a third of the way is done, which puts the ball at about y 168,
  // near the floor. The factor (1 - inward) later takes the bounce away, so it arrives at exactly
  // 72.
  const bounce = Math.abs(Math.sin(Math.PI * (0.35 + 1.95 * inward)));
  const roll = ramp(t, 2.9, 3.8);
  const drop = ramp(t, 2.9, 3.15);
  const afterDrop = 98 + 74 * ease.in(drop) - 14 * bump(t, 3.15, 3.45);
  // One prop serves both journeys. Between 1.2 and 2.9 seconds its opacity is 0, and the ball in
  // the mouth stands in for it.
  s.props.ball = caught
    ? {
        o: (t >= 2.9 ? 1 : 0) * (1 - ramp(t, 3.6, 3.85)),
        x: lerp(94, 22, ease.out(roll)),
        y: afterDrop,
        r: -420 * roll,
      }
    : {
        o: ramp(t, 0.1, 0.2),
        x: lerp(-24, 94, inward),
        y: lerp(172, 72, inward ** 3) - 62 * bounce * (1 - inward),
        r: 520 * inward,
      };
};

const shake: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.4, 1.6, 2);
  s.rot += 3.5 * wave(t, 7) * main;
  s.hr += 11 * wave(t, 7, 0.15) * main;
  s.turn += 0.35 * wave(t, 7, 0.15) * main;
  // The ears swing against each other, each between 4 and 40, so one is up when the other is down.
  s.earL += (22 + 18 * wave(t, 7)) * main;
  s.earR += (22 - 18 * wave(t, 7)) * main;
  closeLids(s, main);
  s.mouth = Math.max(s.mouth, 0.2 * main);
  s.smile += 0.4 * main;
  wagTail(s, 26 * main, 6);
  s.props.drops = { o: plateau(t, 0.3, 0.45, 1.6, 1.95), t };
  s.happy = 0.9 * plateau(t, 1.7, 1.85, 2, 2.2);
};

const chaseTail: Pose = (t, s) => {
  const turn = ease.io(ramp(t, 0.3, 1.65));
  const spinning = plateau(t, 0.2, 0.35, 1.6, 1.7);
  const dizzy = plateau(t, 1.65, 1.85, 2.5, 2.8);
  // Two full turns seen from the side: 1 is facing as usual, -1 is mirrored. At turn 0.25 the
  // cosine is -1, and at 0.125 it is about 0, where the width is held at 0.42. `side || 1` keeps
  // an exact 0 from making the width 0.
  const side = Math.cos(4 * Math.PI * turn);
  // Never so thin that he looks like paper.
  s.sx *= Math.sign(side || 1) * Math.max(0.42, Math.abs(side));
  s.y -= 7 * Math.abs(wave(t, 3)) * spinning;
  s.lean += 7 * spinning;
  look(s, 0.9, 0.4, spinning);
  s.tongue = 0.5 * spinning;
  addPair(s, 'ear', 26 * spinning);
  s.tail += 14 * spinning;
  s.rot += 4 * wave(t, 1.1) * dizzy;
  s.hr += 8 * wave(t, 1.1, 0.2) * dizzy;
  s.lookX += 0.9 * wave(t, 1.6) * dizzy;
  // A quarter of a wave ahead of lookX, so the eyes roll in a circle and don't just slide along a
  // line.
  s.lookY += 0.9 * wave(t, 1.6, 0.25) * dizzy;
  closeLids(s, 0.2 * dizzy);
  addPair(s, 'browT', 0.5 * dizzy);
  s.smile += 0.4 * dizzy;
  openMouth(s, 0.22 * dizzy);
  wagTail(s, 8 * dizzy, 2);
  s.props.dizzy = { o: dizzy, t };
};

const scratch: Pose = (t, s) => {
  const main = plateau(t, 0.15, 0.5, 2.3, 2.65);
  const scratching = main * plateau(t, 0.5, 0.65, 2.1, 2.3);
  s.kR = main;
  s.scrR = wave(t, 6) * scratching;
  s.hr += (12 + 1.5 * wave(t, 6)) * main;
  s.lean -= 4 * main;
  closeLids(s, main);
  // The ear shakes at the same six strokes a second as `scrR`, and must keep that rate to stay in
  // time with it.
  s.earR += 5 * wave(t, 6) * scratching;
  s.tongue = 0.35 * scratching;
  s.smile += 0.7 * main;
  wagTail(s, 6 * main, 6);
};

const lookAround: Pose = (t, s) => {
  const left = plateau(t, 0.1, 0.45, 1.1, 1.4);
  const right = plateau(t, 1.35, 1.7, 2.3, 2.7);
  look(s, -0.9, -0.1, left);
  look(s, 0.85, -0.35, right);
  s.earR += 14 * bump(t, 1.75, 1.95) + 14 * bump(t, 2, 2.2);
  s.sniff = Math.max(0, wave(t, 4)) * left;
  s.browR += 0.5 * right;
  // Covers the moment when the look to the left gives way to the one to the right.
  blink(s, t, 1.3);
  s.breath += 0.8 * wave(t, 0.4);
};

/** The balls go round by themselves. He only conducts. */
const juggle: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.3, 3.75);
  // An angle in radians, so one round takes about 1.85 seconds. Eyes and head use the same angle
  // as the balls and therefore follow them.
  const a = 3.4 * t;
  reach(s, 'L', [62, 112 + 6 * wave(t, 1.1)], main);
  reach(s, 'R', [138, 112 + 6 * wave(t, 1.1, 0.5)], main);
  s.padsL = main;
  s.padsR = main;
  s.lookX += 0.9 * Math.cos(a) * main;
  s.lookY += 0.5 * Math.sin(a) * main;
  s.turn += 0.35 * Math.cos(a) * main;
  addPair(s, 'brow', 0.5 * main);
  s.smile += 0.9 * main;
  openMouth(s, 0.3 * main);
  wagTail(s, 14 * main, 3);
  const orbit = { o: main, k: ramp(t, 0.1, 0.6), a };
  s.props.ballsBack = orbit;
  s.props.ballsFront = orbit;
};

const sketch: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.7, 4.1);
  const busy = plateau(t, 0.6, 0.75, 2.95, 3.1);
  // Springs up from 0 and shrinks back to 0 by 4.1 seconds, so canvas and palette need no fading.
  const size = ease.back(ramp(t, 0.1, 0.42)) * (1 - ease.in(ramp(t, 3.75, 4.1)));
  look(s, -0.75, 0.2, main);
  s.hr += (-3 + 11 * plateau(t, 3.05, 3.3, 3.6, 4)) * main;
  reach(s, 'L', [62 + 4 * wave(t, 1.3) * busy, 126 + 4 * wave(t, 1.9) * busy], main);
  s.tongue = 0.28 * busy;
  s.tongueX = 3;
  s.smile += 0.3 * main + 0.6 * ramp(t, 3, 3.3) * main;
  wagTail(s, 8 * main, 2.5);
  const [x, y] = [24, 98];
  // The function carries points of the painting to their place around the canvas: [-13, 9.5],
  // where the meadow starts, becomes about [7.1, 110.4]. It uses the same x and y as the canvas,
  // so both move together.
  const { strokes, brush } = painting(t, 0.7, 1.1 * size, ([u, v]) => [x + 1.3 * u, y + 1.3 * v]);
  const common = { t, yaw: 14, tilt: 4, float: true };
  s.held = {
    items: {
      canvas: { ...common, s: 1.35 * size, pos: [x, y], k: strokes },
      palette: { ...common, s: 0.75 * size, pos: [154, 104], yaw: -20 },
    },
  };
  // The opacity comes after the spread so that it has the last word. The brush fades while `busy`
  // runs out.
  s.props.floatBrush = { ...brush, o: 1 - ramp(t, 2.95, 3.15) };
};

/** A small computer of his own, seen from behind: only he knows what he types. */
const typing: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.2, 3.6);
  const size = ease.back(ramp(t, 0.1, 0.45)) * (1 - ease.in(ramp(t, 3.25, 3.6)));
  const keys = plateau(t, 0.6, 0.75, 2.6, 2.75);
  look(s, -0.35, 0.75, main);
  // Cutting off the negative half of the wave means that a paw only rises from the keys, here from
  // 136 to 131. The other paw is half a wave later, so they take turns.
  reach(s, 'L', [72, 136 - 5 * Math.max(0, wave(t, 4)) * keys], main);
  reach(s, 'R', [98, 138 - 5 * Math.max(0, wave(t, 4, 0.5)) * keys], main);
  s.tongue = 0.25 * keys;
  s.tongueX = 3;
  s.smile += 0.2 * main + 0.7 * ramp(t, 2.7, 2.9) * main;
  s.happy = 0.9 * plateau(t, 2.75, 2.85, 3.1, 3.3);
  addPair(s, 'ear', 2 * wave(t, 4) * keys);
  wagTail(s, 5 * main, 2);
  const common = { s: 1.1 * size, t, facing: 'dog' } as const;
  s.held = {
    items: {
      laptopBase: { ...common, pos: [78, 150], tilt: 78 },
      laptopLid: { ...common, pos: [70, 142], tilt: 12, glow: keys },
    },
  };
};

/**
 * `extra` only moves a pose from ACTIONS to EXTRAS; the idle pools pick it all the same. A
 * duration has to outlast the pose's last window, or the figure would stop before it is back at
 * rest.
 */
export const games = {
  IdleRopePile: { pose: ropePile, dur: 4.45, cat: 'idle', key: 1.2, extra: true, desc: 'Tugs at his rope' },
  IdleFingerTap: { pose: fingerTap, dur: 3.05, cat: 'idle', key: 1.1, desc: 'Waits, and taps a paw' },
  IdleSnooze: {
    pose: snooze,
    dur: 4.85,
    seg: [1.7, 3.7],
    loop: true,
    cat: 'idle',
    key: 2.6,
    desc: 'Sleeps',
    office: ['msoAnimationIdle'],
  },
  IdleScratch: { pose: scratch, dur: 2.7, cat: 'idle', key: 1.2, desc: 'Scratches behind his ear' },
  IdleLookAround: { pose: lookAround, dur: 2.75, cat: 'idle', key: 0.8, desc: 'Looks about' },
  IdleJuggle: { pose: juggle, dur: 3.8, cat: 'idle', key: 1.8, extra: true, desc: 'Lets three balls go round' },
  IdleSketch: { pose: sketch, dur: 4.15, cat: 'idle', key: 2.6, extra: true, desc: 'Sketches' },
  IdleTyping: { pose: typing, dur: 3.65, cat: 'idle', key: 1.5, extra: true, desc: 'Types on his own computer' },
  Fetch: { pose: fetch, dur: 3.9, cat: 'feelings', key: 1.25, extra: true, desc: 'Catches a ball' },
  Shake: { pose: shake, dur: 2.25, cat: 'feelings', key: 0.9, extra: true, desc: 'Shakes himself dry' },
  ChaseTail: { pose: chaseTail, dur: 2.9, cat: 'feelings', key: 2.1, extra: true, desc: 'Chases his tail' },
} satisfies Record<string, PoseEntry>;
