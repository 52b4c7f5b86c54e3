/*
 * Poses for coming, going and showing feelings, each a function of the seconds since its start
 * that writes into the state it is given. A plateau gives the strength of a gesture over time, and
 * the other amounts are multiplied by it, so that movements fade in and out. Shared gestures do
 * the larger moves, and the windows are timed so that one gesture lets go of a paw before the next
 * takes it.
 */
import { bump, ease, plateau, ramp, wave } from '../timing.ts';
import {
  addPair,
  blink,
  closeLids,
  diveAway,
  farewell,
  hop,
  jumpIn,
  look,
  openMouth,
  reach,
  squash,
  wagTail,
} from './gestures.ts';
import type { Pose, PoseEntry } from './pose-entry.ts';

const showUp: Pose = (t, s) => {
  jumpIn(s, t);
  // Joy sets in at 0.9 seconds, shortly before jumpIn has him landed at 1.15, and is over at 1.9,
  // just within the pose's 1.95.
  const glad = plateau(t, 0.9, 1.1, 1.55, 1.9);
  s.smile += 0.8 * glad;
  s.happy = 0.85 * plateau(t, 1.1, 1.2, 1.5, 1.65);
  wagTail(s, 20 * glad, 4.5);
};

const greeting: Pose = (t, s) => {
  jumpIn(s, t);
  // Waving waits until 1.2 seconds because jumpIn still pulls the right paw until 1.1.
  farewell(s, t, plateau(t, 1.2, 1.45, 2.65, 3));
  addPair(s, 'brow', 0.6 * plateau(t, 1.2, 1.4, 2.6, 2.9));
};

const goodBye: Pose = (t, s) => {
  farewell(s, t, plateau(t, 0.05, 0.3, 1.4, 1.65));
  // The wave has faded out at 1.65, when the dive begins. The dive takes 1.5 seconds, which gives
  // the 3.15 of the entry's duration.
  diveAway(s, t, 1.65);
};

const congratulate: Pose = (t, s) => {
  const main = plateau(t, 0.15, 0.4, 2.45, 2.8);
  squash(s, t, 0.15, 0.3, 0.12);
  hop(s, t, 0.4, 1.05, 34);
  hop(s, t, 1.25, 1.65, 10);
  reach(s, 'L', [60 + 7 * wave(t, 3), 80], main);
  reach(s, 'R', [140 + 7 * wave(t, 3), 80], main);
  s.padsL = main;
  s.padsR = main;
  s.happy = main;
  s.smile += main;
  openMouth(s, 0.75 * main);
  s.hr += 4 * wave(t, 1.5) * main;
  wagTail(s, 4 + 24 * main, 5.5);
  s.props.confetti = { o: 1 - ramp(t, 2.3, 2.8), k: ramp(t, 0.45, 2.8), s: 1 };
};

/**
 * Middles of the knocks in seconds, used for the paw and the ripple alike, so that both stay in
 * step.
 */
const TAPS = [0.75, 1.05, 1.35];

/** He comes nearer and knocks on the glass. */
const getAttention: Pose = (t, s) => {
  const main = plateau(t, 0.05, 0.4, 2.2, 2.55);
  const knocking = plateau(t, 0.35, 0.6, 1.5, 1.75);
  // Each knock lasts 0.22 seconds and they are 0.3 apart, so they never add up. All three fall
  // between 0.6 and 1.5, while the paw is fully raised.
  const tap = TAPS.reduce((sum, at) => sum + bump(t, at - 0.1, at + 0.12), 0);
  const bark = bump(t, 1.8, 2) + bump(t, 2, 2.2);
  s.scale *= 1 + 0.07 * main;
  reach(s, 'R', [142, 104 - 5 * tap], knocking);
  s.padsR = knocking;
  s.pawSR += (0.25 + 0.3 * tap) * knocking;
  addPair(s, 'brow', 0.8 * main);
  addPair(s, 'ear', 8 * main + 14 * bark);
  s.hr += 6 * knocking;
  s.hy -= 3 * bark;
  s.faceY -= 3 * bark;
  openMouth(s, 0.85 * bark);
  s.smile += 0.5 * main;
  wagTail(s, 14 * main, 4.5);
  s.props.ripple = { x: 146, y: 92, t, hits: TAPS };
  s.props.woof = { o: plateau(t, 1.8, 1.85, 2.25, 2.5), s: ease.back(ramp(t, 1.8, 2)), r: -7 };
};

const alert: Pose = (t, s) => {
  const main = plateau(t, 0, 0.15, 1.6, 2);
  hop(s, t, 0.05, 0.4, 16);
  addPair(s, 'brow', main);
  addPair(s, 'ear', 20 * main);
  s.eyeS *= 1 + 0.16 * main;
  s.hy -= 2 * main;
  const bark = bump(t, 0.55, 0.8) + bump(t, 0.95, 1.2);
  openMouth(s, 0.75 * bark);
  s.faceY -= 3 * bark;
  wagTail(s, 0.01 * main);
  s.tail -= 22 * main;
  s.props.exclaim = { o: main, s: (1 + 0.12 * bark) * ease.back(ramp(t, 0.08, 0.32)) };
};

const announce: Pose = (t, s) => {
  const main = plateau(t, 0.15, 0.55, 2.15, 2.6);
  s.hr += 13 * main;
  s.hy -= 2 * main;
  s.faceY -= 8 * main;
  s.turn -= 0.45 * main;
  closeLids(s, main);
  // The mouth trembles five times a second between 0.48 and 0.76 while the howl is at full
  // strength.
  openMouth(s, (0.62 + 0.14 * wave(t, 5)) * main);
  addPair(s, 'ear', -4 * main);
  s.breath += 1.6 * bump(t, 0, 0.6);
  wagTail(s, 6 * main, 2);
  s.props.howl = { o: main, k: main, t };
};

const sad: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.6, 2.3, 2.8);
  const sigh = bump(t, 1.1, 2);
  s.hy += 7 * main + 2 * sigh;
  s.hr -= 5 * main;
  look(s, -0.2, 0.75, main);
  addPair(s, 'browT', 0.75 * main);
  addPair(s, 'brow', 0.25 * main);
  closeLids(s, 0.3 * main);
  s.smile -= main;
  addPair(s, 'ear', -3 * main);
  s.breath += 1.8 * bump(t, 1, 1.5) - sigh;
  s.tail += 78 * main;
  wagTail(s, 0.01);
  // Lids keep the larger amount, so this closes them from the drooping 0.3 and lets them return to
  // it.
  blink(s, t, 1.9);
};

/**
 * `satisfies` checks the entries but keeps their keys, from which the library makes PoseName.
 * NO_TRICKS lists some of these names as plain strings, so renaming one there goes unnoticed by
 * the compiler.
 */
export const manners = {
  Show: { pose: showUp, dur: 1.95, cat: 'manners', key: 0.85, desc: 'Jumps up from his rug' },
  Greeting: { pose: greeting, dur: 3.05, cat: 'manners', key: 2, desc: 'Comes in and waves' },
  Hide: {
    pose: (t, s) => diveAway(s, t, 0),
    dur: 1.5,
    hides: true,
    cat: 'manners',
    key: 0.6,
    desc: 'Dives into his rug',
  },
  GoodBye: { pose: goodBye, dur: 3.15, hides: true, cat: 'manners', key: 0.8, desc: 'Waves and is gone' },
  Congratulate: { pose: congratulate, dur: 2.85, cat: 'feelings', key: 1.3, desc: 'Jumps for joy' },
  GetAttention: { pose: getAttention, dur: 2.6, cat: 'manners', key: 1.05, desc: 'Knocks on the glass and barks' },
  Alert: { pose: alert, dur: 2.05, cat: 'manners', key: 1.05, desc: 'Has noticed something' },
  Announce: { pose: announce, dur: 2.65, cat: 'manners', key: 1.4, extra: true, desc: 'Howls' },
  Sad: { pose: sad, dur: 2.85, cat: 'feelings', key: 1.4, extra: true, desc: 'Is sorry' },
} satisfies Record<string, PoseEntry>;
