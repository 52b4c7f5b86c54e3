import type { Trend } from './model.ts';

export type XY = readonly [x: number, y: number];

/** A piece of a formula; `up` stands raised behind it. */
export interface Term {
  text: string;
  up?: string;
}

export interface FittedTrend {
  /** NaN where the curve has no value. */
  at: (x: number) => number;
  /** `shown` writes a number. */
  equation: (shown: (value: number) => string) => Term[];
  rSquared: number;
}

/** The weights of `columns` whose sum comes closest to `ys`, by Householder reflections. Null when none stands out. */
function leastSquares(columns: readonly (readonly number[])[], ys: readonly number[]): number[] | null {
  const all = [...columns, ys].map((column) => [...column]);
  const count = columns.length;
  if (ys.length < count) return null;
  for (let k = 0; k < count; k++) {
    const own = all[k] ?? [];
    const length = Math.hypot(...own.slice(k));
    if (length < 1e-10 * Math.hypot(...own)) return null;
    const mirror = own.map((value, i) => (i < k ? 0 : value));
    mirror[k] = (mirror[k] ?? 0) + ((own[k] ?? 0) < 0 ? -length : length);
    const norm = dot(mirror, mirror);
    if (norm === 0) return null;
    for (const column of all.slice(k)) {
      const share = (2 * dot(mirror, column)) / norm;
      for (let i = k; i < column.length; i++) column[i] = (column[i] ?? 0) - share * (mirror[i] ?? 0);
    }
  }
  const weights = Array.from({ length: count }, () => 0);
  for (let k = count - 1; k >= 0; k--) {
    const rest = weights.reduce((sum, weight, i) => (i > k ? sum + weight * (all[i]?.[k] ?? 0) : sum), 0);
    weights[k] = ((all[count]?.[k] ?? 0) - rest) / (all[k]?.[k] ?? 1);
  }
  return weights.every(Number.isFinite) ? weights : null;
}

const dot = (a: readonly number[], b: readonly number[]) => a.reduce((sum, value, i) => sum + value * (b[i] ?? 0), 0);

/** The factors of a polynomial, the constant first. */
function polynomial(points: readonly XY[], order: number, intercept?: number): number[] | null {
  // Powers of large numbers, as of dates, would drown one another.
  const scale = Math.max(...points.map(([x]) => Math.abs(x))) || 1;
  const first = intercept === undefined ? 0 : 1;
  const powers = Array.from({ length: order + 1 - first }, (_, i) => i + first);
  const columns = powers.map((power) => points.map(([x]) => (x / scale) ** power));
  const weights = leastSquares(
    columns,
    points.map(([, y]) => y - (intercept ?? 0)),
  );
  const factors = weights?.map((weight, i) => weight / scale ** (powers[i] ?? 0));
  return factors ? [...(intercept === undefined ? [] : [intercept]), ...factors] : null;
}

const valueAt = (factors: readonly number[], x: number) => factors.reduceRight((sum, factor) => sum * x + factor, 0);

/** How much of the way that the values stray is the curve's. Where its start is given, they stray from there. */
function rSquaredOf(factors: readonly number[], points: readonly XY[], intercept?: number): number {
  const middle = intercept ?? points.reduce((sum, [, y]) => sum + y, 0) / points.length;
  const total = points.reduce((sum, [, y]) => sum + (y - middle) ** 2, 0);
  const left = points.reduce((sum, [x, y]) => sum + (y - valueAt(factors, x)) ** 2, 0);
  return total === 0 ? 1 : 1 - left / total;
}

const SUPERSCRIPTS = '⁰¹²³⁴⁵⁶⁷⁸⁹';

/** "2x² - 3x + 1" */
function sum(factors: readonly number[], shown: (value: number) => string, variable = 'x'): string {
  const terms = factors.flatMap((factor, power) => {
    const size = shown(Math.abs(factor));
    if (size === '0' && factors.length > 1) return [];
    const sign = factor < 0 ? ' - ' : ' + ';
    const name = power === 0 ? '' : variable + (power > 1 ? SUPERSCRIPTS.charAt(power) : '');
    return [sign + (size === '1' && name ? '' : size) + name];
  });
  const text = terms.toReversed().join('') || ' + 0';
  return text.startsWith(' - ') ? `-${text.slice(3)}` : text.slice(3);
}

/** The curve that comes closest to the points. Null when they are too few or can't have one of its kind. */
export function fitTrend(points: readonly XY[], trend: Trend): FittedTrend | null {
  const { type, order = 2, intercept } = trend;
  const known = points.filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y));
  if (type === 'movingAvg' || known.length < 2) return null;
  if (type === 'linear' || type === 'poly') {
    const factors = polynomial(known, type === 'linear' ? 1 : Math.min(6, Math.max(2, order)), intercept);
    if (!factors) return null;
    return {
      at: (x) => valueAt(factors, x),
      equation: (shown) => [{ text: `y = ${sum(factors, shown)}` }],
      rSquared: rSquaredOf(factors, known, intercept),
    };
  }

  // The others are straight lines once the axes are logarithmic.
  const [logX, logY] = [type !== 'exp', type !== 'log'];
  if (known.some(([x, y]) => (logX && x <= 0) || (logY && y <= 0))) return null;
  const straight = known.map(([x, y]): XY => [logX ? Math.log(x) : x, logY ? Math.log(y) : y]);
  const from = type === 'exp' && intercept !== undefined && intercept > 0 ? Math.log(intercept) : undefined;
  const factors = polynomial(straight, 1, from);
  if (!factors) return null;
  const [constant = 0, slope = 0] = factors;
  const at = (x: number) => {
    const value = valueAt(factors, logX ? Math.log(x) : x);
    return logY ? Math.exp(value) : value;
  };
  const equation = (shown: (value: number) => string): Term[] => {
    if (type === 'log') return [{ text: `y = ${sum(factors, shown, 'ln(x)')}` }];
    const up = type === 'exp' ? `${shown(slope)}x` : shown(slope);
    return [{ text: `y = ${shown(Math.exp(constant))}${type === 'exp' ? 'e' : 'x'}`, up }];
  };
  return { at, equation, rSquared: rSquaredOf(factors, straight, from) };
}

/** The means of so many points in a row, each at the last of them. */
export function movingAverage(points: readonly XY[], period = 2): XY[] {
  const length = Math.max(2, Math.floor(period));
  return points.slice(length - 1).map(([x], i): XY => {
    const run = points.slice(i, i + length);
    return [x, run.reduce((sum, [, y]) => sum + y, 0) / run.length];
  });
}
