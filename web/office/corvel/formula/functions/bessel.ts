import { fail, NUM } from '../values.ts';

/* All four functions as integrals, which the rules below give to the last digits. */

/** The mean over a whole turn of something that repeats: with enough points it is exact. */
function turn(of: (angle: number) => number, points: number): number {
  let total = 0;
  for (let i = 0; i < points; i++) total += of((2 * Math.PI * i) / points);
  return total / points;
}

/** Beyond this nothing of the result would be exact. */
const LARGEST = 1e6;
const order = (n: number) => (n < 0 || n > LARGEST ? fail(NUM) : Math.trunc(n));
const pointsFor = (x: number, n: number) =>
  Math.abs(x) + n > LARGEST ? fail(NUM) : 2 * Math.ceil(Math.abs(x) + n + 40);

export function besselJ(x: number, n: number): number {
  const k = order(n);
  return turn((angle) => Math.cos(k * angle - x * Math.sin(angle)), pointsFor(x, k));
}

export function besselI(x: number, n: number): number {
  const k = order(n);
  return turn((angle) => Math.exp(x * Math.cos(angle)) * Math.cos(k * angle), pointsFor(x, k));
}

export function besselK(x: number, n: number): number {
  const k = order(n);
  if (x <= 0) return fail(NUM);
  const step = 1 / 64;
  let total = Math.exp(-x) / 2;
  for (let t = step; ; t += step) {
    const part = (Math.exp(-x * Math.cosh(t) + k * t) * (1 + Math.exp(-2 * k * t))) / 2;
    total += part;
    // Up to there the parts grow, though the first may be too small for a number.
    const isFalling = x * Math.sinh(t) >= k;
    if (isFalling && part <= total * 1e-18) return total * step;
  }
}

/** An integral whose ends may be steep: the points crowd there. */
function integral(of: (x: number) => number, from: number, to: number): number {
  const [middle, half] = [(from + to) / 2, (to - from) / 2];
  const step = 1 / 64;
  let total = 0;
  for (let i = -256; i <= 256; i++) {
    const t = i * step;
    const inner = (Math.PI / 2) * Math.sinh(t);
    const weight = ((Math.PI / 2) * Math.cosh(t)) / Math.cosh(inner) ** 2;
    if (weight > 1e-30) total += weight * of(middle + half * Math.tanh(inner));
  }
  return total * step * half;
}

export function besselY(x: number, n: number): number {
  const k = order(n);
  if (x <= 0) return fail(NUM);
  // Higher orders follow from the first two.
  let [below, own] = [secondKind(x, 0), secondKind(x, 1)];
  if (k === 0) return below;
  for (let i = 1; i < k && Number.isFinite(own); i++) [below, own] = [own, ((2 * i) / x) * own - below];
  return own;
}

function secondKind(x: number, n: 0 | 1): number {
  const waves = integral((angle) => Math.sin(x * Math.sin(angle) - n * angle), 0, Math.PI);
  const end = Math.asinh(750 / x);
  const sign = n === 0 ? 1 : -1;
  const tail = integral((t) => (Math.exp(n * t) + sign * Math.exp(-n * t)) * Math.exp(-x * Math.sinh(t)), 0, end);
  return (waves - tail) / Math.PI;
}
