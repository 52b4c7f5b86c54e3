/*
 * Turns a pose into SVG attributes, one frame per call of render. The constructor builds the
 * markup once and collects its named parts; after that, frames only rewrite attributes through
 * setAttr, which skips values that haven't changed. Body, head, eyes and mouth come straight from
 * the pose, while the arms are solved first because the held things, the props and the paws all
 * need the same wrists. The rig adds the figure's own offsets to the pose's numbers. Y grows
 * downward, so a negative y lifts.
 */
import { s as svg } from '../../core/dom.ts';
import { buildScoutSvg } from '../figure/markup.ts';
import { armRibbon, type Limb, skullPath, solveLimb, tailPath } from '../figure/outlines.ts';
import { scoutRig as rig, type Side } from '../figure/rig.ts';
import type { PoseState } from '../poses/pose-state.ts';
import type { Parts } from '../props/prop.ts';
import { clamp, degrees, ease, fmtNum, fmtPoint, lerpPoint, type Point, ramp, rotateDeg } from '../timing.ts';
import { about, move, setAttr } from './attributes.ts';
import { heldFrames } from './held-frames.ts';
import { HeldLayer } from './held-layer.ts';
import { drawHindLeg } from './hind-legs.ts';
import { partsOf } from './parts.ts';
import { PropLayers } from './prop-layers.ts';

const FEET: Point = [100, 178];
const SEAT: Point = [100, 176];
const NECK: Point = [100, 104];
const SHOULDERS = 124;
const EAR_ROOT: Point = [76, 48];
const SIDES = ['L', 'R'] as const;
const EYES: Record<Side, number> = { L: 88, R: 112 };

/** An ear swings out freely, but hardly into the head. */
const softly = (angle: number) => (angle >= 0 ? angle : -2 * (1 - Math.exp(angle / 2)));

/** The figure in the page, which takes on any pose. */
export class ScoutDrawing {
  readonly svg: SVGSVGElement;
  /** Everything in the figure that has a name. */
  readonly P: Parts;
  /** Everything but the head. */
  readonly #underHead: string;
  readonly #held: HeldLayer;
  readonly #props: PropLayers;

  constructor(uid: number) {
    this.svg = svg('svg', { viewBox: '-30 -30 260 235', 'aria-hidden': 'true' });
    this.svg.innerHTML = buildScoutSvg(uid);
    this.P = partsOf(this.svg, 'p');
    for (const layer of ['back', 'front', 'fx']) setAttr(this.P[layer], 'transform', move(rig.scene, 0));
    // A url(#…) reference is looked up in the whole document, so the uid keeps several figures on
    // a page from using each other's clip.
    this.#underHead = `url(#scout${uid}-tagC)`;
    this.#held = new HeldLayer(this.P);
    this.#props = new PropLayers(this.P, uid);
  }

  /** Draws one frame. `time` in seconds drives what moves by itself. */
  render(state: PoseState, time: number): void {
    drawBody(this.P, state);
    // The limit holds for pose and rig together, so the face shifts by at most 7 × 1.15, about 8
    // units.
    const turn = clamp(state.turn + rig.turn, -1.15, 1.15);
    drawHead(this.P, state, turn);
    drawEyes(this.P, state);
    drawMouth(this.P, state);

    const arms: Record<Side, Limb> = { L: solveArm('L', state), R: solveArm('R', state) };
    for (const side of SIDES) {
      drawArm(this.P, side, arms[side], state);
      // A raised paw is before the face, but a lowered chin lies over the shoulders.
      setAttr(this.P[`arm${side}`], 'clip-path', arms[side].W[1] > SHOULDERS ? this.#underHead : 'none');
    }
    this.#held.draw(heldFrames(state, arms), state);
    for (const side of SIDES) drawHindLeg(this.P, side, state, (point) => headPoint(state, point));

    // A pose that sets wagPh steers the swing itself; otherwise the phase follows from time and
    // wagHz.
    const wag = state.wag * Math.sin(state.wagPh ?? 2 * Math.PI * state.wagHz * time);
    const { all, tip } = tailPath(state.tail + rig.tailAdd + wag, rig.tail);
    setAttr(this.P.tailO, 'd', all);
    setAttr(this.P.tailF, 'd', all);
    setAttr(this.P.tailT, 'd', tip);

    // Measured from elbow to wrist: 0 points right and 90 points down.
    const direction = ({ W, E }: Limb) => degrees(Math.atan2(W[1] - E[1], W[0] - E[0]));
    const hands = { wL: arms.L.W, wR: arms.R.W, dirL: direction(arms.L), dirR: direction(arms.R) };
    this.#props.draw(state, { time, ...hands });
  }
}

function drawBody(P: Parts, state: PoseState): void {
  const { x, y, scale, opacity, mat, matO } = state;
  setAttr(P.mat, 'transform', about([100, 181], { sx: mat, sy: 0.35 + 0.65 * clamp(mat, 0, 2) }));
  setAttr(P.mat, 'opacity', clamp(matO));
  // The shadow shrinks as he rises: at y = -9 it has 0.89 of its size, and from -56 upward it
  // stays at 0.3. Sinking below the ground doesn't enlarge it.
  const size = clamp(1 - Math.max(0, -y) / 80, 0.3, 1) * scale;
  const shadow = about([rig.shadow[0], 178.5], { sx: size * state.sx, sy: size });
  // Takes x but not y, so that the shadow stays on the ground during a jump.
  setAttr(P.shadow, 'transform', `${move(x, 0)} ${shadow}`);
  setAttr(P.shadow, 'opacity', 0.25 * clamp(opacity) * clamp(state.shadow) * clamp(matO));

  const figure = about(FEET, { turn: state.rot, sx: state.sx * scale, sy: state.sy * scale });
  setAttr(P.root, 'transform', `${move(x, y)} ${figure}`);
  setAttr(P.root, 'opacity', clamp(opacity));
  const breathing = about(SEAT, { sx: 1, sy: 1 + 0.014 * state.breath });
  // The rightmost transform works first: breathing stretches the upright body, and then the lean
  // turns it. Both are about the seat, which therefore stays put.
  setAttr(P.body, 'transform', `${about(SEAT, { turn: state.lean })} ${breathing}`);
}

/** Where a point of the resting head is now. */
function headPoint({ hx, hy, hr }: PoseState, [x, y]: Point): Point {
  // Repeats the transform that drawHead gives the head, a turn about the neck and then a shift.
  // The two must change together, or the clip and the hind legs would miss the drawn head.
  const [dx, dy] = rotateDeg(hr + rig.hr, x - NECK[0], y - NECK[1]);
  return [NECK[0] + dx + hx + rig.head, NECK[1] + dy + hy];
}

function drawHead(P: Parts, state: PoseState, turn: number): void {
  const { faceY, rot, lean } = state;
  const angle = state.hr + rig.hr;
  // Without the rig's own turn, as the skull outline takes just the change from rest, while the
  // face takes the full turn.
  const turned = turn - rig.turn;
  setAttr(P.head, 'transform', `${move(state.hx + rig.head, state.hy)} ${about(NECK, { turn: angle })}`);
  setAttr(P.face, 'transform', move(7 * turn, faceY));
  setAttr(P.faceF, 'transform', move(7 * turn, faceY));
  const skull = (map?: (x: number, y: number) => Point) =>
    skullPath(7 * turned, Math.max(0, faceY), Math.min(0, faceY), map);
  setAttr(P.skull, 'd', skull());
  setAttr(P.skullO, 'd', skull());
  // Everything but the head, so that the tag hangs behind the chin.
  setAttr(P.tagClip, 'd', `M-100 -100H300V300H-100Z${skull((x, y) => headPoint(state, [x, y]))}`);

  // The ears lag behind the head and body. A head angle of 10 gives -5.5: the right ear swings out
  // by 5.5, but softly lets the left go in by only about 1.9.
  const drag = -0.55 * angle - 0.5 * rot - 0.5 * lean;
  const ear = (swing: number, shift: number) => `${move(shift, 0)} ${about(EAR_ROOT, { turn: softly(swing) })}`;
  setAttr(P.earL, 'transform', ear(state.earL + drag, 3.5 * turn + 3.5 * Math.min(0, turned)));
  setAttr(P.earR, 'transform', ear(state.earR - drag, -3.5 * turn - 3.5 * Math.max(0, turned)));
  const brow = (x: number, lift: number, tilt: number) => `${move(0, -5.4 * lift)} ${about([x, 55.5], { turn: tilt })}`;
  setAttr(P.browL, 'transform', brow(87, state.browL, -20 * state.browTL));
  setAttr(P.browR, 'transform', brow(113, state.browR, 20 * state.browTR));
}

function drawEyes(P: Parts, state: PoseState): void {
  const { eyeS, browL, browR } = state;
  const joy = clamp(state.happy);
  // At rest the lids hang 0.12 low. Wider eyes, raised brows or joy lift them: eyeS 1.1 leaves
  // 0.048, and from about 1.17 nothing is left.
  const relaxed = 0.12 * (1 - clamp(6 * (eyeS - 1))) * (1 - clamp(Math.max(browL, browR))) * (1 - joy);
  // Several layers add to the look, so it is limited here: walking and a balloon on the same side
  // add 0.9 + 0.45, yet the iris moves no more than 2.6.
  const gaze = move(2.6 * clamp(state.lookX, -1, 1), 2.4 * clamp(state.lookY, -1, 1));
  for (const side of SIDES) {
    const x = EYES[side];
    const part = (name: string) => P[`${name}${side}`];
    const lid = Math.max(relaxed, clamp(state[`lid${side}`]));
    const low = clamp(state[`low${side}`]);
    // The lid's lower edge runs from 56.5 when open to 75 when shut.
    const edge = 56.5 + 18.5 * lid;
    // Over the last part of the closing, the rim fades out just as the shut eye fades in.
    const shut = ease.io(ramp(lid, 0.82, 1));
    setAttr(part('eye'), 'transform', about([x, 66], { sx: eyeS }));
    setAttr(part('iris'), 'transform', gaze);
    setAttr(part('lid'), 'height', 18.5 * lid);
    // Position and height change together, so the lower edge stays at 75 while the lower lid
    // rises.
    setAttr(part('low'), 'y', 74.6 - 8 * low);
    setAttr(part('low'), 'height', 8 * low + 0.4);
    setAttr(part('lidLine'), 'd', `M${x - 9} ${fmtNum(edge)}Q${x} ${fmtNum(edge + 2.4)} ${x + 9} ${fmtNum(edge)}`);
    setAttr(part('lidLine'), 'opacity', lid > 0.06 && lid < 0.9 ? 1 : 0);
    setAttr(part('rim'), 'opacity', 1 - shut);
    setAttr(part('open'), 'opacity', 1 - joy);
    setAttr(part('shut'), 'opacity', shut * (1 - joy));
    setAttr(part('joy'), 'opacity', joy);
  }
}

function drawMouth(P: Parts, state: PoseState): void {
  const { sniff, smile, tongueX } = state;
  const nose = about([100, 81], { sx: 1 + 0.09 * sniff, sy: 1 - 0.06 * sniff });
  setAttr(P.nose, 'transform', `${move(0, -0.6 * sniff)} ${nose}`);

  const open = clamp(state.mouth);
  const line = 93.5;
  // A smile lifts the corners above the middle at 93.5: they lie at 94.2 at rest, 90.8 with smile
  // 1 and 97.6 with smile -1. Opening the mouth lowers them a little.
  const corner = fmtNum(line + 0.7 - 3.4 * smile + 1.2 * open);
  const control = fmtNum(line + 1.7 + 2.2 * clamp(smile));
  setAttr(P.mline, 'd', `M90 ${corner}Q95 ${control} 100 ${line}Q105 ${control} 110 ${corner}`);
  const isOpen = open > 0.02;
  if (isOpen) {
    const bottom = fmtNum(line + 4 + 14 * open);
    const [top, curve] = [fmtNum(line + 0.6), fmtNum(line + 2.4)];
    const shape = `M91 ${top}C92 ${curve} 108 ${curve} 109 ${top}C108 ${bottom} 92 ${bottom} 91 ${top}Z`;
    setAttr(P.mopen, 'd', shape);
    setAttr(P.mclip, 'd', shape);
    setAttr(P.tongueIn, 'cy', line + 4 + 10 * open);
    setAttr(P.tongueIn, 'ry', 2 + 3 * open);
  }
  setAttr(P.mopen, 'opacity', isOpen ? 1 : 0);
  setAttr(P.tongueIn, 'opacity', isOpen ? 1 : 0);

  const out = clamp(state.tongue);
  setAttr(P.tongueOut, 'opacity', out > 0.02 ? 1 : 0);
  // The old path may stay, since the opacity set just before hides it.
  if (out <= 0.02) return;
  const [top, tip] = [line + 1, line + 3 + 10 * out];
  const at = (x: number, y: number) => fmtPoint([x + tongueX, y]);
  setAttr(P.tongueP, 'd', `M${at(95, top)}L${at(95, tip)}Q${at(100, tip + 6 * out)} ${at(105, tip)}L${at(105, top)}Z`);
  setAttr(P.tongueL, 'd', `M${at(100, top + 1.5)}L${at(100, tip - 1)}`);
}

function solveArm(side: Side, state: PoseState): Limb {
  const own = side === 'L' ? rig.d.L : lerpPoint(rig.d.R, rig.d.L, clamp(state.wRL));
  // With abs at 1 the wrist target is shifted by rig.scene alone, as the back, front and fx layers
  // are, so paw and prop share coordinates.
  const [dx, dy] = lerpPoint(own, [rig.scene, 0], clamp(state[`abs${side}`]));
  const [x, y] = state[`w${side}`];
  return solveLimb(rig.sh[side], [x + dx, y + dy], side === 'L' ? -1 : 1);
}

/** Along the forearm; the higher it is raised, the more upright. */
function pawAngle({ E, W }: Limb, side: Side, pads: number): number {
  const [x, y] = [W[0] - E[0], W[1] - E[1]];
  // Less 90, so that a forearm hanging straight down leaves the paw unturned.
  const angle = degrees(Math.atan2(y, x)) - 90;
  // Grows from 0 to 1 as the forearm's rise goes from 0.05 to 0.65 of its length. Showing the pads
  // cancels it, and `|| 1` avoids dividing by zero when wrist and elbow meet.
  const upright = clamp((-y / (Math.hypot(x, y) || 1) - 0.05) / 0.6) * (1 - pads);
  const turn = (((-angle % 360) + 540) % 360) - 180;
  // The shortest way back to upright changes sign when the forearm points straight up, and the paw
  // would flip there. Within 10 degrees of that, each side keeps its own direction: straight up,
  // the left paw ends at -333, which looks like 27, and the right at -27.
  const fixed = side === 'L' ? -180 : 180;
  return angle + 0.85 * upright * (Math.abs(turn) > 170 ? fixed : turn);
}

function drawArm(P: Parts, side: Side, limb: Limb, state: PoseState): void {
  const { fill, line, shade } = armRibbon(limb.S, limb.E, limb.W, 17, 13, 10.5);
  setAttr(P[`arm${side}F`], 'd', fill);
  setAttr(P[`arm${side}O`], 'd', line);
  setAttr(P[`arm${side}S`], 'd', shade);
  const pads = clamp(state[`pads${side}`]);
  const place = move(...limb.W);
  const size = fmtNum(state[`pawS${side}`]);
  setAttr(P[`paw${side}`], 'transform', `${place} rotate(${fmtNum(pawAngle(limb, side, pads))}) scale(${size})`);
  setAttr(P[`pads${side}`], 'opacity', pads);
  setAttr(P[`toes${side}`], 'opacity', 1 - pads);
  // The hand groups follow the wrist without the paw's turn and size.
  setAttr(P[`hand${side}`], 'transform', place);
  setAttr(P[`hand${side}F`], 'transform', place);
}
