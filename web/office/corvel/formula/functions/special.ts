import { fail, NUM } from '../values.ts';

/* The functions of mathematics that distributions are made of, each to the last few bits of a number. */

const LANCZOS = [
  0.9999999999999971, 57.15623566586292, -59.59796035547549, 14.136097974741746, -0.4919138160976202,
  0.00003399464998481189, 0.00004652362892704858, -0.00009837447530487956, 0.0001580887032249125,
  -0.00021026444172410488, 0.00021743961811521265, -0.0001643181065367639, 0.00008441822398385275,
  -0.000026190838401581408, 0.0000036899182659531625,
];

const HALF_LOG_TAU = Math.log(2 * Math.PI) / 2;

/** The logarithm of the gamma function. */
export function lnGamma(x: number): number {
  if (x <= 0) return fail(NUM);
  const shifted = x + 5.2421875;
  const series = LANCZOS.reduce((sum, factor, i) => (i === 0 ? factor : sum + factor / (x + i)), 0);
  return (x + 0.5) * Math.log(shifted) - shifted + HALF_LOG_TAU + Math.log(series / x);
}

export function gamma(x: number): number {
  if (x <= 0 && Number.isInteger(x)) return fail(NUM);
  if (x < 0) return Math.PI / (Math.sin(Math.PI * x) * gamma(1 - x));
  if (!Number.isInteger(x) || x > 171) return Math.exp(lnGamma(x));
  let product = 1;
  for (let i = 2; i < x; i++) product *= i;
  return product;
}

const TINY = 1e-300;
const steps = 10_000;

/** The lower share of the incomplete gamma function, or the upper one. */
export function gammaShare(a: number, x: number, upper = false): number {
  if (x <= 0) return upper ? 1 : 0;
  const scale = Math.exp(a * Math.log(x) - x - lnGamma(a));
  if (x < a + 1) {
    let [term, sum] = [1 / a, 1 / a];
    for (let n = 1; n < steps && Math.abs(term) > Math.abs(sum) * 1e-17; n++) {
      term *= x / (a + n);
      sum += term;
    }
    return upper ? 1 - sum * scale : sum * scale;
  }
  let b = x + 1 - a;
  let [c, d] = [1 / TINY, 1 / b];
  let fraction = d;
  for (let n = 1; n < steps; n++) {
    const factor = -n * (n - a);
    b += 2;
    d = 1 / (factor * d + b || TINY);
    c = b + factor / c || TINY;
    fraction *= d * c;
    if (Math.abs(d * c - 1) < 1e-16) break;
  }
  return upper ? fraction * scale : 1 - fraction * scale;
}

/** The share of the beta function below `x`. */
export function betaShare(x: number, a: number, b: number): number {
  if (x <= 0) return 0;
  if (x >= 1) return 1;
  const scale = Math.exp(lnGamma(a + b) - lnGamma(a) - lnGamma(b) + a * Math.log(x) + b * Math.log1p(-x));
  // The fraction converges fast on one side only.
  return x < (a + 1) / (a + b + 2) ? (scale * betaFraction(x, a, b)) / a : 1 - (scale * betaFraction(1 - x, b, a)) / b;
}

function betaFraction(x: number, a: number, b: number): number {
  let c = 1;
  let d = 1 / (1 - ((a + b) * x) / (a + 1) || TINY);
  let fraction = d;
  for (let m = 1; m < steps; m++) {
    for (const factor of [
      (m * (b - m) * x) / ((a + 2 * m - 1) * (a + 2 * m)),
      (-(a + m) * (a + b + m) * x) / ((a + 2 * m) * (a + 2 * m + 1)),
    ]) {
      d = 1 / (1 + factor * d || TINY);
      c = 1 + factor / c || TINY;
      fraction *= d * c;
    }
    if (Math.abs(d * c - 1) < 1e-16) break;
  }
  return fraction;
}

export const erf = (x: number): number => Math.sign(x) * gammaShare(0.5, x * x);
export const erfc = (x: number): number => (x < 0 ? 1 + gammaShare(0.5, x * x) : gammaShare(0.5, x * x, true));

/** The share of a normal distribution below `z` deviations. */
export const normal = (z: number): number => erfc(-z / Math.SQRT2) / 2;
export const normalDensity = (z: number): number => Math.exp((-z * z) / 2) / Math.sqrt(2 * Math.PI);

/** Where a rising function reaches a value. `high` need not be beyond it. */
export function reach(rising: (x: number) => number, wanted: number, low: number, high: number): number {
  let [a, b] = [low, high];
  while (rising(b) < wanted && b < 1e300) b = b <= 0 ? b / 2 + 1 : b * 2;
  for (let i = 0; i < 1100; i++) {
    const middle = a + (b - a) / 2;
    if (middle === a || middle === b) break;
    if (rising(middle) < wanted) a = middle;
    else b = middle;
  }
  return a + (b - a) / 2;
}

export function normalInverse(share: number): number {
  if (share <= 0 || share >= 1) return fail(NUM);
  if (share === 0.5) return 0;
  // The tail that is small is known more exactly.
  return share < 0.5 ? -reach((z) => -normal(-z), -share, 0, 8) : reach((z) => -normal(-z), share - 1, 0, 8);
}
