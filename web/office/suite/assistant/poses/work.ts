/*
 * Plays little scenes of work as functions of time: he thinks, ticks off lists, buries a disk,
 * posts a letter, paints. Each pose makes an envelope `main` that brings its gestures in and out,
 * and shorter envelopes inside it time the events. Gestures are mostly added to the numbers in the
 * state, so a call has to start from a resting state or they would pile up from frame to frame.
 * Props and held things are written as whole records. The table at the end gives each scene a
 * duration that its envelopes fit into.
 */
import { handwriting, notepadBaselines, paintStrokes } from '../figure/strokes.ts';
import type { PropState } from '../props/prop.ts';
import { propSpots } from '../props/things.ts';
import { bump, clamp, ease, lerp, lerpPoint, plateau, type Point, ramp, rotateDeg, wave } from '../timing.ts';
import { addPair, blink, closeLids, farewell, look, openMouth, reach, wagTail } from './gestures.ts';
import type { Pose, PoseEntry } from './pose-entry.ts';

const thinking: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.35, 3.75);
  const idea = plateau(t, 2.35, 2.6, 3.3, 3.6);
  // What `main` leaves over once the idea has come. The paw, the head and the brows use it, so
  // they let go at the pace at which the idea rises.
  const puzzled = main * (1 - idea);
  look(s, 0.75, -0.85, main);
  reach(s, 'R', [113, 109], puzzled);
  s.hr += 4 * puzzled;
  s.browR += 0.9 * main;
  // The left brow sinks by 0.25 while he puzzles and rises by 0.9 with the idea. The right one is
  // up all along, which makes the puzzled look lopsided.
  s.browL += 0.9 * idea - 0.25 * puzzled;
  s.smile += idea - 0.25 * puzzled;
  openMouth(s, 0.55 * idea);
  addPair(s, 'ear', 12 * bump(t, 2.35, 2.8));
  s.eyeS *= 1 + 0.1 * idea;
  s.y -= 9 * bump(t, 2.4, 2.75);
  wagTail(s, 16 * idea, 4.5);
  // Each dot lags a sixth of a cycle behind the one before, so they light up in turn. The floor of
  // 0.3 keeps a dot faintly there while its wave is negative, and the idea puts all three out as
  // the bulb comes.
  const dot = (i: number) => (1 - idea) * (0.3 + 0.7 * Math.max(0, wave(t, 0.9, -i / 6)));
  const leave = 1 - ease.in(ramp(t, 3.45, 3.75));
  s.props.thought = {
    t,
    b1: ease.back(ramp(t, 0.3, 0.5)) * leave,
    b2: ease.back(ramp(t, 0.42, 0.62)) * leave,
    cl: ease.back(ramp(t, 0.55, 0.85)) * leave,
    d1: dot(0),
    d2: dot(1),
    d3: dot(2),
    bulb: ease.back(ramp(t, 2.35, 2.6)),
    glow: idea,
  };
};

/** His paws tread in turn, at a beat that fits the stretch that is repeated. */
const processing: Pose = (t, s) => {
  const main = plateau(t, 0, 0.4, 2.6, 3);
  // Over the 2 s from 0.5 to 2.5 that `seg` repeats, 2.5 beats a second make five whole cycles and
  // the head's 5 make ten, so the end of the loop meets its start. `main` is full throughout that
  // stretch. Another frequency must also give a whole number of cycles, or the paws jump. The
  // other paw's offset of 0.5 is half a cycle.
  reach(s, 'L', [84, 142 + 9 * wave(t, 2.5)], main);
  reach(s, 'R', [114, 142 + 9 * wave(t, 2.5, 0.5)], main);
  look(s, -0.3, 0.7, main);
  s.hy += (2 + 1.2 * wave(t, 5)) * main;
  s.tongue = 0.45 * main;
  s.tongueX = 2.5;
  s.smile -= 0.1;
  addPair(s, 'browT', -0.5 * main);
  addPair(s, 'ear', 3 * wave(t, 2.5) * main);
  wagTail(s, 7 * main, 2.5);
  s.props.gears = { o: main, a: 90 * t, s: 0.4 + 0.6 * ease.back(ramp(t, 0, 0.4)) };
};

const checking: Pose = (t, s) => {
  const main = plateau(t, 0.05, 0.4, 3.15, 3.55);
  const ticks = [0.75, 1.45, 2.15].map((start) => ramp(t, start, start + 0.38));
  // The row changes 0.2 s before its tick starts: at 1.25 s for the tick at 1.45, and at 1.95 s
  // for the one at 2.15. The clamp keeps the index valid before the first row and after the last.
  const row = clamp(Math.floor((t - 0.55) / 0.7), 0, 2);
  const progress = ticks[row] ?? 0;
  const rowY = lerp(-8, 12, (row + ease.io(progress === 1 ? clamp((t - 1.13 - 0.7 * row) / 0.3) : 0)) / 2);
  // Each nod starts 0.02 s after a tick is done, the first tick running from 0.75 to 1.13. Change
  // these times along with `ticks`.
  const nods = [1.15, 1.85, 2.55].reduce((sum, at) => sum + bump(t, at, at + 0.28), 0);
  look(s, -0.75, 0.25 + 0.2 * row, main);
  s.hy += 3.5 * nods;
  s.browR += 0.6 * main;
  reach(s, 'L', [68 + 2 * wave(t, 3), 138 - 4 * nods], main);
  s.smile += 0.35 * main + 0.4 * ramp(t, 2.4, 2.7) * main;
  closeLids(s, 0.22 * main);
  wagTail(s, 10 * ramp(t, 2.4, 2.7) * main);
  const size = ease.back(ramp(t, 0.05, 0.35)) * (1 - ease.in(ramp(t, 3.25, 3.55)));
  s.held = { items: { clipboard: { s: 1.2 * size, pos: [30, 112], t, yaw: 14, tilt: 4, float: true, c: ticks } } };
  // The tick's shape: the point moves right all the time, stays level for the first 0.4 of the
  // stroke and then climbs, by 5 * 0.6 = 3 units at its end.
  const uv: Point = [lerp(-9.8, -4.2, progress), rowY - 5 * Math.max(0, progress - 0.4)];
  // The pencil touches the board only while a tick is partly drawn, and otherwise hovers 4 units
  // off it. It shares the board's `size`, so that both appear and leave together.
  s.write = { on: 'clipboard', uv, lift: progress > 0 && progress < 1 ? 0 : 4, r: 24 + 5 * wave(t, 4), s: size };
};

const searching: Pose = (t, s) => {
  const main = plateau(t, 0.05, 0.5, 3.3, 3.75);
  const found = plateau(t, 2.7, 2.85, 3.3, 3.6);
  const seek = main * (1 - found);
  // One slow sweep drives the lean, the head, the gaze and the magnifier, which keeps them moving
  // as one.
  const way = wave(t, 0.42, -0.1);
  s.lean += (-9 + 5 * way) * seek;
  s.hy += (9 + wave(t, 5)) * seek;
  s.hr += (-8 + 7 * way) * seek;
  look(s, -0.55 + 0.4 * way, 0.9, seek);
  // While `main` is full, `seek` and `found` add up to 1, so the gaze passes from the trail to the
  // find without being counted twice.
  look(s, -0.5, 0.2, found);
  s.sniff = Math.max(0, wave(t, 5)) * seek;
  s.y -= 12 * bump(t, 2.7, 3);
  s.eyeS *= 1 + 0.12 * found;
  addPair(s, 'brow', 0.9 * found);
  addPair(s, 'ear', 18 * found);
  openMouth(s, 0.5 * found);
  s.smile += found;
  wagTail(s, 5 + 18 * found, 3 + 2 * found);
  const size = ease.back(ramp(t, 0.1, 0.4)) * (1 - ease.in(ramp(t, 3.4, 3.75)));
  const x = 36 + 20 * way;
  // The sweep carries the magnifier up to 20 units to either side of 36, and `Math.abs` lifts it
  // by the same amount at both ends. The sniffing marks take their x from it and so stay 14 units
  // to its right.
  s.props.floatMag = { x, y: 150 - 3 * Math.abs(way), r: 6 * way, s: 1.1 * size, t };
  s.props.sniff = { o: seek, t, x: x + 14, y: 132 };
  s.props.exclaim = { o: found, s: ease.back(ramp(t, 2.7, 2.95)) };
};

/**
 * When each line begins. They are 0.95 s apart and take 0.78 s to write, which leaves 0.17 s to
 * get to the next one.
 */
const LINES = [0.45, 1.4, 2.35];

const writing: Pose = (t, s) => {
  const main = plateau(t, 0.05, 0.4, 3.35, 3.75);
  const lines = LINES.map((start) => ramp(t, start, start + 0.78));
  // Counts the starts reached, 0.1 s ahead of time. At 1.35 s two have been, so `line` is 1
  // although its writing begins at 1.4, and the pencil is already waiting at the left. Before 0.35
  // s the count is 0, and the clamp turns -1 into 0.
  const line = clamp(LINES.filter((start) => t >= start - 0.1).length - 1, 0, 2);
  const progress = lines[line] ?? 0;
  const x = lerp(-9, 11, progress);
  const isWriting = progress > 0 && progress < 1;
  look(s, -0.8 + 0.18 * progress, 0.35 + 0.1 * line, main);
  s.hr += (1.5 * wave(t, 0.6) - 3) * main;
  reach(s, 'L', [66 + 3 * wave(t, 3.4), 134 + 2 * wave(t, 5)], main);
  s.tongue = 0.28 * main * (1 - ramp(t, 3.1, 3.25));
  s.tongueX = 3;
  s.smile += 0.35 * main;
  addPair(s, 'browT', -0.35 * main);
  blink(s, t, 1.28);
  wagTail(s, 5 * main, 2);
  const size = ease.back(ramp(t, 0.05, 0.35)) * (1 - ease.in(ramp(t, 3.45, 3.75)));
  s.held = { items: { notepad: { s: 1.3 * size, pos: [28, 112], t, yaw: 14, tilt: 5, float: true, lines } } };
  // The pencil's height is worked out from its own x, on the baseline of the current line. The
  // last argument, 0, 1.7 or 3.4, sets the lines apart from each other.
  const uv: Point = [x, handwriting(x, notepadBaselines[line] ?? 0, 1.7 * line)];
  s.write = { on: 'notepad', uv, lift: isWriting ? 0 : 4, r: 26 + 4 * wave(t, 5), s: size };
};

const print: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.35, 3.75);
  // How far the sheet has come. The gaze sinks with it, and the shiver and the lamp depend on it,
  // so the printer's timing is changed here. The nods at 2.72 follow its end at 2.7.
  const k = ramp(t, 0.9, 2.7);
  const nods = bump(t, 2.72, 3) + bump(t, 3.02, 3.3);
  look(s, -0.9, 0.35 + 0.45 * k, main);
  s.hy += 4.5 * nods;
  s.faceY += 2 * nods;
  s.lean -= 3 * main;
  s.smile += (0.3 + 0.5 * ramp(t, 2.6, 2.8)) * main;
  // The last ramp runs over `k`, not over the time: the ears' tremble dies away in the final
  // twentieth of the printing.
  addPair(s, 'ear', 4 * main + 2 * wave(t, 7) * main * (1 - ramp(k, 0.95, 1)));
  wagTail(s, 4 + 14 * ramp(t, 2.6, 2.8) * main, 4);
  const [x, y] = propSpots.printer;
  // Both ends are left out, so the printer stands still before it starts and once the sheet is
  // done.
  const shiver = k > 0 && k < 1 ? 0.5 * wave(t, 11) : 0;
  const size = ease.back(ramp(t, 0.1, 0.45)) * (1 - ease.in(ramp(t, 3.4, 3.75)));
  s.props.printer = { x: x + shiver, y, s: size, k, led: k < 1 ? 0.5 + 0.5 * wave(t, 4) : 1 };
};

const save: Pose = (t, s) => {
  const main = plateau(t, 0, 0.3, 3.5, 3.9);
  const dig = plateau(t, 1.35, 1.5, 2.35, 2.5);
  const proud = plateau(t, 2.95, 3.1, 3.45, 3.75);
  const beat = wave(t, 5);
  // The paws take opposite halves of one wave: while one is lifted, by up to 8 units, the other
  // stays at 171.
  reach(s, 'L', [91, 171 - 8 * Math.max(0, beat)], dig);
  reach(s, 'R', [109, 171 - 8 * Math.max(0, -beat)], dig);
  s.scale *= 1 + 0.04 * dig;
  s.y += 3 * dig;
  // The gaze follows the disk from above down to the ground, and `proud` brings it back to the
  // middle once the disk is buried.
  const gaze = (t < 1.1 ? lerp(-1, 0.6, ease.io(ramp(t, 0.2, 1.1))) : 0.9) * (1 - proud);
  s.lookY += gaze * main;
  s.faceY += 2.5 * gaze * main;
  s.hy += 3 * Math.max(0, gaze) * main;
  addPair(s, 'ear', 14 * dig * Math.abs(beat));
  addPair(s, 'browT', -0.3 * dig);
  s.tongue = 0.45 * dig;
  s.happy = 0.9 * proud;
  s.smile += 0.7 * proud;
  wagTail(s, 6 + 22 * proud, 5);

  const fall = ease.out(ramp(t, 0.1, 1.1));
  const bob = 2 * Math.sin(5 * t);
  const sink = ease.in(ramp(t, 1.45, 2.3));
  // The disk falls, bobs, then sinks. At 1.1 s `fall` is 1, so the first branch gives 150 + `bob`
  // just like the second. The swing in `r` carries the factor `1 - fall` and has likewise died out
  // by then.
  const y = t < 1.1 ? lerp(-14, 150, fall) + bob : t < 1.45 ? 150 + bob : lerp(150, 200, sink);
  const r = t < 1.1 ? 30 * Math.sin(4 * t) * (1 - fall) : 0;
  // From 2.35 s no disk is written at all, shortly after it has finished sinking at 2.3. `clip`
  // sets in below 178, which is when `sink` passes 28 / 50 = 0.56.
  if (t < 2.35) s.props.floppy = { x: 92, y, r, s: ease.back(ramp(t, 0.1, 0.35)), clip: y > 178 };
  s.props.hole = { x: 92, o: plateau(t, 1.3, 1.45, 2.35, 2.6), s: 0.4 + 0.6 * ease.back(ramp(t, 1.3, 1.5)) };
  s.props.dirt = { x: 92, o: dig, t };
  s.props.saved = { o: plateau(t, 2.95, 3.05, 3.5, 3.75), s: ease.back(ramp(t, 2.95, 3.2)) };
};

const sendMail: Pose = (t, s) => {
  const main = plateau(t, 0.05, 0.4, 1.9, 2.25);
  const lick = plateau(t, 0.5, 0.65, 1, 1.12);
  const away = plateau(t, 2.3, 2.6, 3.45, 3.85);
  const flight = ease.in(ramp(t, 2.25, 3.5));
  look(s, -0.7, 0.3, main);
  // This look begins at 2.3 s, after the first has ended at 2.25, so the two never pull at the
  // gaze together.
  look(s, -0.6, -0.9, away);
  reach(s, 'L', [64, 110], main);
  s.tongue = 0.95 * lick;
  s.tongueX = -2 + 5 * ramp(t, 0.62, 1);
  s.hr += 5 * wave(t, 2) * lick;
  closeLids(s, 0.45 * lick);
  s.hy += 2.5 * bump(t, 1.5, 1.75);
  s.smile += 0.4 * main;
  farewell(s, t, away);
  // The sway has a ramp of its own that starts with the flight. Without it the letter would jump
  // sideways at 2.25 s, as the wave runs on from the beginning of the pose.
  const x = lerp(47, -52, flight) + 4 * wave(t, 1.4) * ramp(t, 2.25, 2.5);
  const y = lerp(106, -44, flight) - 8 * bump(t, 1.95, 2.5);
  s.props.envelope = {
    x,
    y,
    t,
    r: -8 - 12 * ramp(t, 2.2, 2.6),
    s: 1.25 * ease.back(ramp(t, 0.05, 0.35)),
    o: 1 - ramp(t, 3.35, 3.6),
    flap: ramp(t, 1.08, 1.3),
    stamp: t >= 1.6 ? 1 : 0,
    wing: ease.back(ramp(t, 1.85, 2.15)),
    trail: plateau(t, 2.4, 2.6, 3.2, 3.5),
  };
  // The loose stamp lands at 1.6 s, the moment at which it is hidden and the envelope shows its
  // own. The three uses of 1.6 have to change together, or there are two stamps or none for a
  // while.
  const drop = ease.in(ramp(t, 1.32, 1.6));
  // The stamp's place on the envelope, (10.5, -4.5), at the envelope's size of 1.25 is (13.125,
  // -5.625), which is then turned by the same -8 degrees. This holds because the envelope still
  // rests at (47, 106) until the stamp has landed.
  const [stampX, stampY] = rotateDeg(-8, 10.5 * 1.25, -4.5 * 1.25);
  s.props.stampDrop = {
    x: 47 + stampX,
    y: lerp(46, 106 + stampY, drop),
    s: 1.25,
    o: t >= 1.32 && t < 1.6 ? 1 : 0,
    r: -8,
  };
};

const emptyTrash: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.45, 3.4, 3.8);
  const flying = plateau(t, 0.85, 1, 1.8, 2.1);
  const [x, y] = propSpots.trash;
  look(s, -0.85, 0.4 - 1.2 * flying, main);
  reach(s, 'L', [60, 118 - 12 * flying], main * (1 - ramp(t, 2.2, 2.5)));
  addPair(s, 'brow', 0.8 * flying);
  addPair(s, 'ear', 12 * flying);
  openMouth(s, 0.5 * flying);
  const done = plateau(t, 2.9, 3.1, 3.4, 3.7);
  s.happy = 0.9 * done;
  s.smile += 0.4 * main + 0.5 * done;
  wagTail(s, 5 + 16 * done, 4.5);
  const shake = plateau(t, 2.15, 2.25, 2.6, 2.75);
  // The bin starts to shrink at 2.72 s, just as the puff of smoke begins, and has no size left by
  // 2.88, before `o` hides it at 2.9.
  const size = ease.back(ramp(t, 0.1, 0.45)) * (1 - ease.in(ramp(t, 2.72, 2.88)));
  // The lid is open by 0.85 s, when the flying begins, and starts to close at 1.95.
  const lid = -98 * ease.back(ramp(t, 0.65, 0.85)) * (1 - ease.in(ramp(t, 1.95, 2.1)));
  s.props.trashGlow = { x, y, o: plateau(t, 0.2, 0.5, 2.6, 2.85), t };
  s.props.trash = {
    x,
    y: y - 2,
    s: size,
    o: t < 2.9 ? 1 : 0,
    lid,
    shake: 7 * wave(t, 7) * shake,
    k: ramp(t, 0.8, 2.15),
  };
  s.props.poof = { k: ramp(t, 2.72, 3.35), x, y: y - 18 };
};

const getTechy: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.4, 3.8);
  // Without its sign the wave peaks twice a cycle, so 1.25 gives 2.5 nods a second. The head's
  // roll at 0.625 takes four nods to go there and back.
  const beat = Math.abs(wave(t, 1.25));
  s.hy += 5 * beat * main;
  s.hr += 4 * wave(t, 0.625) * main;
  look(s, -0.6, 0.35, main);
  reach(s, 'L', [68, 136 + 5 * wave(t, 5)], main);
  reach(s, 'R', [96, 140 + 5 * wave(t, 5, 0.5)], main);
  closeLids(s, 0.25 * main);
  s.smile += 0.8 * main;
  addPair(s, 'ear', 6 * beat * main);
  wagTail(s, 12 * main, 2.5);
  const leave = 1 - ease.in(ramp(t, 3.45, 3.8));
  s.props.techy = { o: ramp(t, 0.1, 0.2) * leave, y: 44 - 22 * (1 - ease.out(ramp(t, 0.1, 0.4))), glow: beat, t };
  s.props.floatLaptop = {
    x: 34,
    y: 128 + 2 * wave(t, 0.5),
    s: 1.15 * ease.back(ramp(t, 0.3, 0.65)) * leave,
    glow: ramp(t, 0.65, 0.9),
    t,
  };
  s.props.binary = { o: plateau(t, 0.9, 1.2, 3.2, 3.5), t };
};

const getWizardy: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.55, 3.95);
  const swish = ease.io(ramp(t, 1.45, 1.95));
  const windUp = bump(t, 1, 1.6);
  const magic = plateau(t, 1.85, 2.1, 3.2, 3.6);
  look(s, -0.6, -0.35 - 0.4 * magic, main);
  // The paw and the wand follow the same `swish` and `windUp` with slightly different distances.
  // The wand floats by itself, so a change to one path needs the matching change to the other.
  reach(s, 'L', [lerp(62, 52, swish) + 10 * windUp, 104 - 14 * windUp + 6 * swish], main);
  s.lean += (4 * windUp - 5 * bump(t, 1.5, 2.1)) * main;
  s.browR += 0.7 * main;
  s.smile += 0.7 * main;
  openMouth(s, 0.45 * magic);
  s.eyeS *= 1 + 0.08 * magic;
  wagTail(s, 10 * main);
  const leave = 1 - ease.in(ramp(t, 3.6, 3.95));
  const size = 1.15 * ease.back(ramp(t, 0.6, 0.9)) * leave;
  const [x, y] = [lerp(46, 32, swish) + 12 * windUp, 92 - 18 * windUp + 8 * swish];
  const r = 18 * windUp - 62 * swish + 30 * ramp(t, 2.1, 2.6);
  // The tip is 28 units above the wand's middle. At size 1.15 that is 32.2 units, turned by `r`
  // like the wand itself, and the stars are placed there so that they stay with the tip.
  const [tipX, tipY] = rotateDeg(r, 0, -28 * size);
  s.props.wizard = { s: ease.back(ramp(t, 0.15, 0.45)) * leave, o: ramp(t, 0.15, 0.2) };
  s.props.poof = { k: ramp(t, 0.1, 0.65), x: 100, y: 26 };
  s.props.floatWand = { x, y, r, s: size, t };
  s.props.stars = { o: 1, k: ramp(t, 1.75, 3), x: x + tipX, y: y + tipY };
  s.props.twinkle = { o: magic, t };
};

/**
 * One colour for each stroke, in painting order; `painting` picks by the stroke's index.
 */
const COLOURS = ['#3fa66b', '#8a5a36', '#f0a72e'];

interface Painting {
  strokes: number[];
  /** The brush for the props, its painting end where it has got to. */
  brush: PropState;
}

/** Three strokes, one after the other, and the brush on its way in between. `onScreen` tells where the canvas is. */
export function painting(t: number, start: number, size: number, onScreen: (point: Point) => Point): Painting {
  // A stroke takes 0.62 s of its 0.8, and the remaining 0.18 s is the brush's way to the next.
  const starts = [start, start + 0.8, start + 1.6];
  const strokes = starts.map((from) => ease.io(ramp(t, from, from + 0.62)));
  const current = clamp(Math.floor((t - start) / 0.8), 0, 2);
  const pointOf = (stroke: number, k: number) => onScreen(paintStrokes[stroke]?.(k) ?? [0, 0]);
  // With a start of 0.7 the first way runs from 1.32 to 1.5 s, which is when `current` becomes 1.
  // The brush has then arrived where the second stroke begins, so there is no jump. After the last
  // stroke it stays at the end.
  const onward = current < 2 ? ease.io(ramp(t, start + 0.8 * current + 0.62, start + 0.8 * current + 0.8)) : 0;
  const tip = lerpPoint(pointOf(current, strokes[current] ?? 0), pointOf(Math.min(2, current + 1), 0), onward);
  const r = -48 + 6 * wave(t, 1.5);
  // The art has its painting end 20 units above the grip. Taking that turned offset from the tip
  // gives the place of the grip, so the brush wobbles about the point that paints.
  const [tipX, tipY] = rotateDeg(r, 0, -20 * size);
  return { strokes, brush: { x: tip[0] - tipX, y: tip[1] - tipY, r, s: size, c: COLOURS[current], t } };
}

const getArtsy: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.7, 4.1);
  // The third stroke ends at 0.7 + 1.6 + 0.62 = 2.92 s, so he steps back only when the picture is
  // done.
  const admire = plateau(t, 2.95, 3.2, 3.65, 4);
  look(s, -0.85 + 0.25 * admire, 0.15, main);
  reach(s, 'L', [62 + 4 * wave(t, 1.5), 126 + 4 * wave(t, 2)], main * (1 - admire));
  s.hr += (-3 + 13 * admire) * main;
  s.tongue = 0.3 * main * (1 - ramp(t, 2.85, 3));
  s.tongueX = 3;
  s.happy = 0.85 * admire;
  s.smile += 0.3 * main + 0.6 * admire;
  wagTail(s, 14 * admire + 4 * main);

  const leave = 1 - ease.in(ramp(t, 3.75, 4.1));
  const popIn = (start: number) => ease.back(ramp(t, start, start + 0.32)) * leave;
  const [x, y] = propSpots.easel;
  // The mapping uses the easel's full size of 1.15, not its growing one. That fits because the
  // easel has popped up by 0.47 s and the painting starts at 0.7.
  const { strokes, brush } = painting(t, 0.7, 1.15 * popIn(0.4), ([u, v]) => [x + 1.15 * u, y + 1.15 * (v - 41.5)]);
  const [k1, k2, k3] = strokes;
  s.props.beret = { s: popIn(0.1), o: ramp(t, 0.1, 0.15), r: -4 + 3 * wave(t, 1) };
  s.props.easel = { x, y, s: 1.15 * popIn(0.15), k1, k2, k3 };
  s.props.floatPalette = { x: 152, y: 96 + 2 * wave(t, 0.5), r: 8, s: 0.8 * popIn(0.35), t };
  s.props.floatBrush = { ...brush, x: (brush.x ?? 0) + 16 * admire, y: (brush.y ?? 0) + 16 * admire };
};

/** The book is open towards him, and shows the viewer its covers. */
const read: Pose = (t, s) => {
  const main = plateau(t, 0.1, 0.5, 3.75, 4.15);
  const turning = plateau(t, 1.9, 2.05, 2.6, 2.75);
  // Runs from 0 to 1 and drops back, 1.6 times a second. The eyes glide along a line and leap to
  // the start of the next, and they rest while the page is turned.
  const line = (1.6 * t) % 1;
  look(s, -0.6, 0.55, main);
  s.lookX += (0.5 * line - 0.2) * main * (1 - turning);
  reach(s, 'L', [60 + 14 * ramp(t, 2, 2.65) * turning, 130 - 8 * bump(t, 2, 2.65)], turning);
  addPair(s, 'brow', 0.7 * plateau(t, 2.9, 3.05, 3.4, 3.7));
  s.smile += 0.3 * main + 0.5 * plateau(t, 2.9, 3.1, 3.5, 3.9);
  closeLids(s, 0.2 * main);
  blink(s, t, 1.6);
  wagTail(s, 5 * main, 1.5);
  const size = ease.back(ramp(t, 0.1, 0.42)) * (1 - ease.in(ramp(t, 3.8, 4.15)));
  // -1 stands for no page in the air. From 2 to 2.65 s the page turns in step with the paw that
  // sweeps across.
  const flip = t >= 2 && t <= 2.65 ? ramp(t, 2, 2.65) : -1;
  s.held = { items: { book: { s: 1.15 * size, pos: [44, 126], t, facing: 'dog', tilt: 30, float: true, flip } } };
};

export const work = {
  Thinking: { pose: thinking, dur: 3.8, cat: 'work', key: 2.9, desc: 'Thinks, and has an idea' },
  Processing: {
    pose: processing,
    dur: 3,
    seg: [0.5, 2.5],
    loop: true,
    cat: 'work',
    key: 1.3,
    desc: 'Works with both paws',
  },
  CheckingSomething: { pose: checking, dur: 3.6, cat: 'work', key: 2.4, desc: 'Ticks off a list' },
  Searching: { pose: searching, dur: 3.8, cat: 'work', key: 1.5, desc: 'Follows a scent and finds something' },
  Writing: { pose: writing, dur: 3.8, cat: 'work', key: 2.7, desc: 'Writes three lines' },
  Print: { pose: print, dur: 3.8, cat: 'work', key: 2.4, desc: 'Watches the printer' },
  Save: { pose: save, dur: 3.95, cat: 'work', key: 1.8, desc: 'Buries a disk where it is safe' },
  SendMail: { pose: sendMail, dur: 3.95, cat: 'work', key: 2.6, desc: 'Sends a letter off' },
  EmptyTrash: { pose: emptyTrash, dur: 3.85, cat: 'work', key: 1.3, desc: 'Empties the bin' },
  GetTechy: { pose: getTechy, dur: 3.85, cat: 'work', key: 2, desc: 'Codes to a beat' },
  GetWizardy: { pose: getWizardy, dur: 4, cat: 'work', key: 2.2, desc: 'Does magic' },
  GetArtsy: { pose: getArtsy, dur: 4.15, cat: 'work', key: 2.6, desc: 'Paints a picture' },
  Read: { pose: read, dur: 4.2, cat: 'idle', key: 1.2, extra: true, desc: 'Reads a book' },
} satisfies Record<string, PoseEntry>;
