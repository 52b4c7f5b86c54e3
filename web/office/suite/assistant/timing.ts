import { clamp as clampBetween } from '../../../../src/common/clamp.ts';

export type Point = readonly [x: number, y: number];

export const clamp = (value: number, low = 0, high = 1): number => clampBetween(value, low, high);
export const lerp = (from: number, to: number, k: number): number => from + (to - from) * k;
export const lerpPoint = (from: Point, to: Point, k: number): Point => [
  lerp(from[0], to[0], k),
  lerp(from[1], to[1], k),
];

/** 0 up to `from`, 1 after `to`, and an even rise between them. */
export const ramp = (t: number, from: number, to: number): number => clamp((t - from) / (to - from));

/** Each takes 0 to 0 and 1 to 1. `back` runs past its aim and settles, as things do that pop up. */
export const ease = {
  in: (k: number) => k * k,
  out: (k: number) => k * (2 - k),
  io: (k: number) => k * k * (3 - 2 * k),
  back: (k: number) => 1 + 2.70158 * (k - 1) ** 3 + 1.70158 * (k - 1) ** 2,
};

/** Comes in from `a` to `b`, stays, and goes out again from `c` to `d`. */
export const plateau = (t: number, a: number, b: number, c: number, d: number): number =>
  ease.io(ramp(t, a, b)) * (1 - ease.io(ramp(t, c, d)));

export const bump = (t: number, from: number, to: number): number => Math.sin(Math.PI * ramp(t, from, to));

/** Swings between -1 and 1. The phase counts in whole swings, so .5 is the opposite. */
export const wave = (t: number, hz: number, phase = 0): number => Math.sin(2 * Math.PI * (hz * t + phase));

export const radians = (degrees: number): number => (degrees * Math.PI) / 180;
export const degrees = (radian: number): number => (radian * 180) / Math.PI;

/** The point turned about the origin, as a drawing's `rotate` turns it. */
export function rotateDeg(angle: number, x: number, y: number): Point {
  const [cos, sin] = [Math.cos(radians(angle)), Math.sin(radians(angle))];
  return [x * cos - y * sin, x * sin + y * cos];
}

/** Chance that is the same in every frame, so that a shower of pieces stays one shower. */
export function hash01(index: number, salt = 0): number {
  const value = Math.sin((index + 1) * 127.1 + salt * 311.7) * 43758.5453;
  return value - Math.floor(value);
}

/** As short as a drawing needs it. */
export const fmtNum = (value: number): string => String(Math.round(value * 100) / 100);
export const fmtPoint = ([x, y]: Point): string => `${fmtNum(x)} ${fmtNum(y)}`;
