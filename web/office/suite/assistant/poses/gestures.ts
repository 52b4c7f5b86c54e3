import type { Side } from '../figure/rig.ts';
import { bump, ease, lerpPoint, plateau, type Point, ramp, wave } from '../timing.ts';
import type { PoseState } from './pose-state.ts';

/** Changes a feature on both sides of the figure. */
export function addPair(state: PoseState, key: 'brow' | 'browT' | 'ear', amount: number): void {
  state[`${key}L`] += amount;
  state[`${key}R`] += amount;
}

/** Moves a paw from where it is towards `target`. */
export function reach(state: PoseState, side: Side, target: Point, weight: number): void {
  state[`w${side}`] = lerpPoint(state[`w${side}`], target, weight);
}

export function closeLids(state: PoseState, amount: number): void {
  state.lidL = Math.max(state.lidL, amount);
  state.lidR = Math.max(state.lidR, amount);
}

export function openMouth(state: PoseState, amount: number): void {
  state.mouth = Math.max(state.mouth, amount);
}

export function wagTail(state: PoseState, degrees: number, hz = 4): void {
  state.wag = degrees;
  state.wagHz = hz;
}

/** Turns head and eyes to one side (-1 to 1) and up or down, the eyes first and furthest. */
export function look(state: PoseState, x: number, y: number, amount = 1): void {
  state.lookX += x * amount;
  state.lookY += y * amount;
  state.turn += 0.75 * x * amount;
  state.faceY += (y < 0 ? 4.5 : 3.5) * y * amount;
  state.hr += 3 * x * amount;
}

/** A crouch, or the give of a landing. */
export function squash(state: PoseState, t: number, start: number, length: number, amount: number): void {
  const k = bump(t, start, start + length) * amount;
  state.sy *= 1 - k;
  state.sx *= 1 + 0.6 * k;
}

/** Up and down again, stretched on the way and soft on landing. */
export function hop(state: PoseState, t: number, start: number, end: number, height: number): void {
  const k = ramp(t, start, end);
  const air = 4 * k * (1 - k);
  state.y -= height * air;
  const stretch = bump(t, start, end) * Math.min(0.07, height / 400);
  state.sy *= 1 + stretch;
  state.sx *= 1 - 0.6 * stretch;
  addPair(state, 'ear', 0.9 * height * Math.max(0, wave(k, 1, 0.5)));
  squash(state, t, end - 0.02, 0.22, Math.min(0.12, height / 250));
}

export function blink(state: PoseState, t: number, at: number): void {
  closeLids(state, bump(t, at, at + 0.18));
}

/** A paw waves beside the head. */
export function farewell(state: PoseState, t: number, amount: number): void {
  reach(state, 'R', [146 + 8 * wave(t, 2.6), 82 + 3 * Math.abs(wave(t, 2.6))], amount);
  state.padsR = amount;
  state.lean -= 2.5 * amount;
  state.hr += 5 * amount;
  state.smile += 0.8 * amount;
  state.happy = Math.max(state.happy, 0.9 * amount * plateau((t * 0.8) % 1, 0.1, 0.2, 0.7, 0.8));
  openMouth(state, 0.35 * amount);
  wagTail(state, 4 + 18 * amount, 4.5);
}

/** Leaps up and dives into the rug, which closes over him. All is gone 1.5 seconds after `start`. */
export function diveAway(state: PoseState, t: number, start: number): void {
  const dive = ease.in(ramp(t, start + 0.55, start + 1.05));
  squash(state, t, start, 0.34, 0.17);
  state.y += -50 * bump(t, start + 0.3, start + 0.95) * (1 - dive) + 34 * dive;
  state.scale *= 1 - 0.9 * dive;
  state.opacity *= 1 - ramp(t, start + 0.9, start + 1.05);
  const air = plateau(t, start + 0.3, start + 0.42, start + 0.9, start + 1.05);
  reach(state, 'L', [68, 76], air);
  reach(state, 'R', [132, 76], air);
  addPair(state, 'ear', 34 * air);
  state.smile += 0.8 * air;
  openMouth(state, 0.5 * air);
  state.mat *= 1 - ease.in(ramp(t, start + 1.05, start + 1.5));
  state.matO *= 1 - ramp(t, start + 1.3, start + 1.5);
  const k = ramp(t, start + 0.92, start + 1.45);
  if (k > 0 && k < 1) state.props.poof = { k, x: 100, y: 172 };
}

/** The rug rolls out, and he jumps up from it. He has landed 1.15 seconds after the start. */
export function jumpIn(state: PoseState, t: number): void {
  const rise = ease.out(ramp(t, 0.3, 0.75));
  state.mat *= ease.back(ramp(t, 0, 0.35));
  state.matO *= ramp(t, 0, 0.12);
  state.scale *= 0.1 + 0.9 * rise;
  state.opacity *= ramp(t, 0.3, 0.4);
  state.y += 34 * (1 - rise) - 46 * bump(t, 0.42, 1.02);
  squash(state, t, 1, 0.3, 0.15);
  const air = plateau(t, 0.4, 0.55, 0.85, 1.1);
  reach(state, 'L', [66, 84], air);
  reach(state, 'R', [134, 84], air);
  addPair(state, 'ear', 36 * air + 16 * bump(t, 1, 1.35));
  openMouth(state, 0.5 * air);
  const k = ramp(t, 0.28, 0.85);
  if (k > 0 && k < 1) state.props.poof = { k, x: 100, y: 172 };
}
