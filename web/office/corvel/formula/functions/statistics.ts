/*
 * Turns lists of numbers into averages, ranks, measures of shape and lines of best fit, offered to
 * formulas through the STATISTICS table. Arguments are first flattened by numbersIn or valuesIn,
 * or matched up by pairsIn, and the helpers then work on plain arrays. Simple regression and
 * correlation share the sums that spread collects, while the table and prediction functions go
 * through observations and then fit, which takes several columns of x. Bad input leaves through
 * fail with an error value such as NUM, NA or DIV0, so later steps may rely on the checks before
 * them.
 */
import type { CellValue } from '../../model/cell.ts';
import { DIV0, fail, gridOf, isError, isGrid, Matrix, NA, NUM, REF, type Value } from '../values.ts';
import { type Definition, fn } from './definition.ts';
import { invert } from './math.ts';
import { mean, numbersIn, pairsIn, quantile, sum, valuesIn, variance } from './sums.ts';

/**
 * Sorting in place is harmless because numbersIn builds a new array. The comparison is needed, as
 * sort alone would order numbers as text and put 10 before 9.
 */
const sorted = (args: readonly Value[]) => numbersIn(args).sort((a, b) => a - b);

/** Numbers written out count, others only in the cells. */
const some = (numbers: number[]) => (numbers.length === 0 ? fail(NUM) : numbers);

/* ------------------------------------------------------------ order and rank */

/** The share of the numbers below a value, which may lie between two of them. */
function shareBelow(values: Value, x: number, digits: number, outside: boolean): number {
  // For 1, 2, 3, 4 and x = 2 the position is 1, which gives 1 / 3 counted from end to end, or 2 /
  // 5 = 0.4 with outside, where neither end reaches 0 or 1.
  const numbers = some(sorted([values]));
  const last = numbers.length - 1;
  // Nothing is extrapolated: a value beyond either end has no share.
  if (x < (numbers[0] ?? 0) || x > (numbers[last] ?? 0)) return fail(NA);
  // This is the last of several equal numbers, so that the next one is truly larger and the gap
  // between them is not zero.
  const at = numbers.findLastIndex((number) => number <= x);
  // An exact hit takes the position of its first duplicate: in 1, 2, 2, 4 the value 2 stands at 1,
  // not at 2.
  const first = numbers.indexOf(numbers[at] ?? 0);
  const [low = 0, high = low] = [numbers[at], numbers[at + 1]];
  // Between two numbers the position moves in proportion: in 1, 2, 2, 4 the value 3 lies halfway
  // from index 2 to index 3, at 2.5.
  const between = low === x || high === low ? 0 : (x - low) / (high - low);
  const position = between === 0 ? first : at + between;
  // With a single number last is 0, and the share is set to 1 instead of dividing 0 by 0.
  const share = outside ? (position + 1) / (last + 2) : last === 0 ? 1 : position / last;
  const scale = 10 ** Math.trunc(digits);
  // Digits are cut off, not rounded, so 2 / 3 to three digits is 0.666. Going through 15 digits
  // first keeps a product like 28.999999999999996 from falling to 28 when 29 is meant.
  return Math.floor(Number((share * scale).toPrecision(15))) / scale;
}

/** The value below which a share lies, of numbers that stand for more than themselves. */
function outerQuantile(values: Value, share: number): number {
  const numbers = some(sorted([values]));
  // Positions are spread over n + 1 gaps: for 10, 20, 30, 40 and a share of 0.25, at is 0.25 * 5 -
  // 1 = 0.25, and the result is 12.5.
  const at = share * (numbers.length + 1) - 1;
  // Shares too near 0 or 1 fall outside the numbers: with four of them, 0.1 gives -0.5 and fails.
  if (at < 0 || at > numbers.length - 1) return fail(NUM);
  const [low = 0, high = low] = [numbers[Math.floor(at)], numbers[Math.ceil(at)]];
  return low + (high - low) * (at - Math.floor(at));
}

/**
 * Any ascending other than 0 counts from the smallest. Among 5, 7, 7, 9 counted from the largest,
 * 7 has one number before it and ranks 2, or 1 + 3 / 2 = 2.5 when ties share their average.
 */
function rank(x: number, values: Value, ascending: number, average: boolean): number {
  const numbers = numbersIn([values]);
  const equal = numbers.filter((number) => number === x).length;
  // A value that is not itself among the numbers has no rank.
  if (equal === 0) return fail(NA);
  const before = numbers.filter((number) => (ascending ? number < x : number > x)).length;
  return before + (average ? (equal + 1) / 2 : 1);
}

/** The numbers that come up most often, in their first order. */
function modes(args: readonly Value[]): number[] {
  // A Map keeps its keys in the order they were first set, which is what makes ties come out in
  // first order: 3, 1, 3, 1 gives 3 and then 1.
  const counts = new Map<number, number>();
  for (const number of numbersIn(args)) counts.set(number, (counts.get(number) ?? 0) + 1);
  const most = [...counts.values()].reduce((a, b) => Math.max(a, b), 0);
  // When no number repeats there is no mode. An empty list ends here too, since most is then 0.
  return most < 2 ? fail(NA) : [...counts].filter(([, count]) => count === most).map(([number]) => number);
}

/**
 * Counts come back in the order the limits were given, though they are searched in rising order.
 * For 3, 4, 7, 12 with limits 10 and 5 the column is 1, 2, 1, the last being what exceeds every
 * limit.
 */
function frequency(values: Value, limits: Value): Matrix {
  const [numbers, bounds] = [numbersIn([values]), numbersIn([limits])];
  // Indices are sorted, not the limits themselves, so that each count can be put back at its own
  // limit. The sort is stable, so of two equal limits the first takes everything and the other
  // stays at 0.
  const order = bounds.map((_, i) => i).sort((a, b) => (bounds[a] ?? 0) - (bounds[b] ?? 0));
  const counts = bounds.map(() => 0).concat(0);
  for (const number of numbers) {
    // A number equal to a limit belongs to that limit. One above them all gets the extra slot at
    // the end.
    const at = order.find((i) => number <= (bounds[i] ?? 0)) ?? bounds.length;
    counts[at] = (counts[at] ?? 0) + 1;
  }
  return new Matrix(counts.map((count) => [count]));
}

/* -------------------------------------------------------------------- shape */

function moments(numbers: readonly number[], power: number, deviation: number): number {
  // The sum is not divided here. Callers choose the deviation, of a sample or of the whole, and
  // apply the factor that goes with it.
  const middle = mean(numbers);
  return deviation === 0 ? fail(DIV0) : sum(numbers.map((number) => ((number - middle) / deviation) ** power));
}

function skew(args: Value[]): number {
  const numbers = numbersIn(args);
  const n = numbers.length;
  // Below three numbers n - 2 would make the divisor zero or negative. For 1, 2, 6 the cubes add
  // up to 18 / 7 ** 1.5, about 0.97, and times 3 / 2 that is about 1.46.
  return n < 3 ? fail(DIV0) : (moments(numbers, 3, Math.sqrt(variance(numbers))) * n) / ((n - 1) * (n - 2));
}

function kurtosis(args: Value[]): number {
  const numbers = numbersIn(args);
  const n = numbers.length;
  if (n < 4) return fail(DIV0);
  const fourth = moments(numbers, 4, Math.sqrt(variance(numbers)));
  // The second term takes off the level of a normal distribution, which therefore comes out near
  // 0. For 1, 2, 3, 4 this is 12.3 - 13.5 = -1.2.
  return (n * (n + 1) * fourth) / ((n - 1) * (n - 2) * (n - 3)) - (3 * (n - 1) ** 2) / ((n - 2) * (n - 3));
}

function trimmed(values: Value, share: number): number {
  if (share < 0 || share >= 1) return fail(NUM);
  const numbers = some(sorted([values]));
  // The same whole count goes from both ends: ten numbers and a share of 0.25 give 1.25, so one is
  // dropped at each end. A share below 1 leaves at least one number over.
  const cut = Math.floor((numbers.length * share) / 2);
  return mean(numbers.slice(cut, numbers.length - cut));
}

/* --------------------------------------------------------------------- lines */

interface Spread {
  n: number;
  x: number;
  y: number;
  /**
   * Squares and products of the deviations are plain sums, not divided by n, so that callers can
   * divide by n, n - 1 or nothing. The pairs (1, 2) and (3, 6) give xx = 2, yy = 8 and xy = 4.
   */
  xx: number;
  yy: number;
  xy: number;
}

/** The means of pairs, and how far they stray from them. */
function spread(pairs: readonly [x: number, y: number][]): Spread {
  // With no pairs at all mean fails with DIV0, so callers never see n = 0.
  const [x, y] = [mean(pairs.map(([a]) => a)), mean(pairs.map(([, b]) => b))];
  const total = (of: (a: number, b: number) => number) => sum(pairs.map(([a, b]) => of(a - x, b - y)));
  return {
    n: pairs.length,
    x,
    y,
    xx: total((a) => a * a),
    yy: total((_, b) => b * b),
    xy: total((a, b) => a * b),
  };
}

/**
 * When all x are equal the line would be vertical and has no slope.
 */
const slope = ({ xx, xy }: Spread) => (xx === 0 ? fail(DIV0) : xy / xx);
const correlation = ({ xx, yy, xy }: Spread) => (xx * yy === 0 ? fail(DIV0) : xy / Math.sqrt(xx * yy));

function forecast(at: number, ys: Value, xs: Value): number {
  // Formulas name the results first, but pairs hold x first, hence the swap.
  const line = spread(pairsIn(xs, ys));
  // The line runs through the point of both means: with means 2 and 4 and a slope of 2, the value
  // at 5 is 4 + 2 * 3 = 10. Asked at 0, this is the intercept.
  return line.y + slope(line) * (at - line.x);
}

interface Fit {
  /** The factors of the columns in their order, then what is added. */
  factors: number[];
  /**
   * Standard errors in the same order as factors; the last is NaN when no constant was fitted.
   */
  errors: number[];
  determination: number;
  error: number;
  f: number;
  /**
   * Results left over after one is spent on each factor and one on the constant.
   */
  freedom: number;
  explained: number;
  left: number;
}

/** Each row of values with the results beside it. A single column may stand as a row. */
function observations(ys: Value, xs: Value | undefined): { rows: number[][]; results: number[]; across: boolean } {
  const results = numbersIn([ys]);
  const n = results.length;
  // Without x values the results are numbered 1, 2, 3 and so on.
  if (xs === undefined) return { rows: results.map((_, i) => [i + 1]), results, across: gridOf(ys).height === 1 };
  const [grid, target] = [gridOf(xs), gridOf(ys)];
  // Results in a row mean that each observation is a column of the x grid, and each variable a row
  // of it.
  const across = target.height === 1 && target.width > 1;
  // The cells for each result give the number of variables: 12 cells for 6 results make 2. A
  // remainder, or no results at all, gives no whole number and fails.
  const count = (grid.height * grid.width) / n;
  if (!Number.isInteger(count)) return fail(REF);
  const at = (i: number, k: number): number => {
    const value = across ? grid.get(k, i) : grid.get(i, k);
    // Unlike numbersIn, which skips them, an empty or text cell among the x values fails, since a
    // gap would leave its row incomplete.
    return typeof value === 'number' ? value : isError(value) ? fail(value) : fail(NUM);
  };
  return { rows: results.map((_, i) => Array.from({ length: count }, (_cell, k) => at(i, k))), results, across };
}

/** The plane that lies closest to all results. */
function fit(rows: number[][], results: number[], constant: boolean): Fit {
  const width = rows[0]?.length ?? 0;
  // Taking the means off first removes the constant from the equations, and it is worked out
  // afterwards. Without a constant the centres are 0 and the plane is held to the origin.
  const middle = (of: number[]) => (constant ? mean(of) : 0);
  const centres = Array.from({ length: width }, (_, k) => middle(rows.map((row) => row[k] ?? 0)));
  const centre = middle(results);
  const [xs, ys] = [rows.map((row) => row.map((x, k) => x - (centres[k] ?? 0))), results.map((y) => y - centre)];
  const products = (a: number, b: number) => sum(xs.map((row) => (row[a] ?? 0) * (row[b] ?? 0)));
  const normal = centres.map((_, a) => centres.map((_centre, b) => products(a, b)));
  // Columns that depend on each other, such as two equal ones, leave no single best plane; when
  // invert gives nothing the fit fails.
  const inverse = invert(normal) ?? fail(NUM);
  const right = centres.map((_, k) => sum(xs.map((row, i) => (row[k] ?? 0) * (ys[i] ?? 0))));
  const factors = inverse.map((row) => sum(row.map((value, k) => value * (right[k] ?? 0))));
  // For x = 1, 2, 3 and y = 3, 5, 7 the centres are 2 and 5 and the factor is 4 / 2 = 2, so 5 - 2
  // * 2 = 1 is added.
  const added = centre - sum(factors.map((factor, k) => factor * (centres[k] ?? 0)));

  // The squares that the plane misses, taken on centred values, so the constant plays no part.
  const left = sum(ys.map((y, i) => (y - sum(factors.map((factor, k) => factor * (xs[i]?.[k] ?? 0)))) ** 2));
  const total = sum(ys.map((y) => y * y));
  const freedom = results.length - width - (constant ? 1 : 0);
  const noise = freedom > 0 ? left / freedom : 0;
  // How far the origin lies from the centres, weighed by the inverse. It widens the error of the
  // constant, which is the height of the plane at the origin.
  const distance = sum(
    inverse.map((row, a) => sum(row.map((value, b) => value * (centres[a] ?? 0) * (centres[b] ?? 0)))),
  );
  return {
    factors: [...factors, added],
    errors: [
      ...inverse.map((row, k) => Math.sqrt(noise * (row[k] ?? 0))),
      constant ? Math.sqrt(noise * (1 / results.length + distance)) : NaN,
    ],
    determination: total === 0 ? 1 : 1 - left / total,
    error: Math.sqrt(noise),
    f: left === 0 ? NaN : (total - left) / width / noise,
    freedom,
    explained: total - left,
    left,
  };
}

function lineTable(ys: Value, xs: Value | undefined, constant: boolean, details: boolean, curve: boolean): Matrix {
  const { rows, results } = observations(ys, xs);
  // A curve is fitted as a line through the logarithms, so results of 0 or less cannot be used.
  const line = fit(rows, curve ? results.map((y) => (y <= 0 ? fail(NUM) : Math.log(y))) : results, constant);
  const width = line.factors.length;
  // Factors are shown last column first, with the constant at the end: for three columns the order
  // is 2, 1, 0, 3.
  const order = [...line.factors.keys()]
    .slice(0, -1)
    .reverse()
    .concat(width - 1);
  // NaN and infinity, which fit yields where a figure has no meaning, appear as NA in the cell.
  const shown = (number: number | undefined): CellValue => (Number.isFinite(number) ? (number ?? null) : NA);
  // On a curve the factors go back through exp and become multipliers; the errors in the second
  // row stay on the logarithmic scale.
  const factors = order.map((k) => shown(curve ? Math.exp(line.factors[k] ?? 0) : line.factors[k]));
  if (!details) return new Matrix([factors]);
  // Rows of the details hold two figures and are filled up with NA, as all rows of the table need
  // the same width.
  const pad = (values: number[]) =>
    Array.from({ length: width }, (_, k) => (k < values.length ? shown(values[k]) : NA));
  return new Matrix([
    factors,
    order.map((k) => shown(line.errors[k])),
    pad([line.determination, line.error]),
    pad([line.f, line.freedom]),
    pad([line.explained, line.left]),
  ]);
}

/** What the line gives at other values. */
function continued(
  ys: Value,
  xs: Value | undefined,
  asked: Value | undefined,
  constant: boolean,
  curve: boolean,
): Value {
  const { rows, results, across } = observations(ys, xs);
  const line = fit(rows, curve ? results.map((y) => (y <= 0 ? fail(NUM) : Math.log(y))) : results, constant);
  const width = rows[0]?.length ?? 1;
  const target = gridOf(asked ?? xs ?? ys);
  const given = asked !== undefined || xs !== undefined;
  // The constant comes after the column factors, so it is multiplied by 1 where at has no column
  // to read.
  const value = (at: (k: number) => CellValue) => {
    const total = line.factors.reduce((all, factor, k) => {
      const x = k < width ? at(k) : 1;
      return all + factor * (typeof x === 'number' ? x : isError(x) ? fail(x) : fail(NUM));
    }, 0);
    return curve ? Math.exp(total) : total;
  };
  // With no x values given, the places are numbered again row by row, matching the 1, 2, 3 used
  // for the fit.
  if (!given) return Matrix.build(target.height, target.width, (r, c) => value(() => r * target.width + c + 1));
  // With one variable each cell asked is a case of its own, so the result takes the shape of the
  // grid asked. With several, a whole row or column makes one result.
  if (width === 1) return Matrix.build(target.height, target.width, (r, c) => value(() => target.get(r, c)));
  return across
    ? Matrix.build(1, target.width, (_, c) => value((k) => target.get(k, c)))
    : Matrix.build(target.height, 1, (r) => value((k) => target.get(r, k)));
}

const MEDIAN = fn('a*', (...args) => quantile(some(sorted(args)), 0.5));
/**
 * Listed again as MODE.SNGL, so a change here reaches both names. The constants after it are
 * shared in the same way.
 */
const MODE = fn('a*', (...args) => modes(args)[0] ?? fail(NA));
const PERCENTILE = fn('an', (values, share) => quantile(sorted([values]), share));
/**
 * Quarters are cut to whole numbers, so 1.9 counts as 1; 5 becomes 1.25, which quantile turns
 * down.
 */
const QUARTILE = fn('an', (values, quarter) => quantile(sorted([values]), Math.trunc(quarter) / 4));
const PERCENTRANK = fn('ann?', (values, x, digits = 3) => shareBelow(values, x, digits, false));
const RANK = fn('nrn?', (x, values, ascending = 0) => rank(x, values, ascending, false));
const STDEV = fn('a*', (...args) => Math.sqrt(variance(numbersIn(args))));
const STDEVP = fn('a*', (...args) => Math.sqrt(variance(numbersIn(args), true)));
const VAR = fn('a*', (...args) => variance(numbersIn(args)));
const VARP = fn('a*', (...args) => variance(numbersIn(args), true));
const COVAR = fn('aa', (a, b) => {
  const { xy, n } = spread(pairsIn(a, b));
  return xy / n;
});
const CORREL = fn('aa', (a, b) => correlation(spread(pairsIn(a, b))));
const FORECAST = fn('naa', forecast);

/** One of the largest or smallest; several when several are asked for. */
function ranked(values: Value, asked: Value, largest: boolean): Value {
  const numbers = sorted([values]);
  const pick = (k: CellValue) => {
    if (typeof k !== 'number') return isError(k) ? fail(k) : fail(NUM);
    // A fraction moves on to the next place: 1.2 asks for the second.
    const at = Math.ceil(k);
    // The test for places below 1 is needed because at(-0) would read the first number and not
    // fail. Places past the end are undefined and fail with NUM.
    return (at < 1 ? undefined : largest ? numbers.at(-at) : numbers[at - 1]) ?? fail(NUM);
  };
  if (!isGrid(asked)) return pick(typeof asked === 'string' ? Number(asked) : asked);
  return Matrix.build(asked.height, asked.width, (r, c) => pick(asked.get(r, c)));
}

/** Averages and their spread, order and rank, and lines of best fit. */
export const STATISTICS: Record<string, Definition> = {
  AVEDEV: fn('a*', (...args) => {
    const numbers = numbersIn(args);
    const middle = mean(numbers);
    return mean(numbers.map((number) => Math.abs(number - middle)));
  }),
  DEVSQ: fn('a*', (...args) => {
    const numbers = numbersIn(args);
    const middle = mean(numbers);
    return sum(numbers.map((number) => (number - middle) ** 2));
  }),
  GEOMEAN: fn('a*', (...args) =>
    Math.exp(mean(some(numbersIn(args)).map((number) => (number <= 0 ? fail(NUM) : Math.log(number))))),
  ),
  HARMEAN: fn(
    'a*',
    (...args) => 1 / mean(some(numbersIn(args)).map((number) => (number <= 0 ? fail(NUM) : 1 / number))),
  ),
  TRIMMEAN: fn('an', trimmed),
  MEDIAN,
  MODE,
  'MODE.SNGL': MODE,
  'MODE.MULT': fn('a*', (...args) => new Matrix(modes(args).map((number) => [number]))),
  LARGE: fn('aa', (values, k) => ranked(values, k, true)),
  SMALL: fn('aa', (values, k) => ranked(values, k, false)),
  PERCENTILE,
  'PERCENTILE.INC': PERCENTILE,
  'PERCENTILE.EXC': fn('an', outerQuantile),
  QUARTILE,
  'QUARTILE.INC': QUARTILE,
  'QUARTILE.EXC': fn('an', (values, quarter) => outerQuantile(values, Math.trunc(quarter) / 4)),
  PERCENTRANK,
  'PERCENTRANK.INC': PERCENTRANK,
  'PERCENTRANK.EXC': fn('ann?', (values, x, digits = 3) => shareBelow(values, x, digits, true)),
  RANK,
  'RANK.EQ': RANK,
  'RANK.AVG': fn('nrn?', (x, values, ascending = 0) => rank(x, values, ascending, true)),
  FREQUENCY: fn('aa', frequency),

  STDEV,
  'STDEV.S': STDEV,
  STDEVP,
  'STDEV.P': STDEVP,
  STDEVA: fn('a*', (...args) => Math.sqrt(variance(valuesIn(args)))),
  STDEVPA: fn('a*', (...args) => Math.sqrt(variance(valuesIn(args), true))),
  VAR,
  'VAR.S': VAR,
  VARP,
  'VAR.P': VARP,
  VARA: fn('a*', (...args) => variance(valuesIn(args))),
  VARPA: fn('a*', (...args) => variance(valuesIn(args), true)),
  SKEW: fn('a*', (...args) => skew(args)),
  'SKEW.P': fn('a*', (...args) => {
    const numbers = numbersIn(args);
    // The deviation of the whole goes with a plain division by n, where SKEW corrects for a
    // sample.
    return numbers.length < 3 ? fail(DIV0) : moments(numbers, 3, Math.sqrt(variance(numbers, true))) / numbers.length;
  }),
  KURT: fn('a*', (...args) => kurtosis(args)),

  CORREL,
  PEARSON: CORREL,
  RSQ: fn('aa', (a, b) => correlation(spread(pairsIn(a, b))) ** 2),
  COVAR,
  'COVARIANCE.P': COVAR,
  'COVARIANCE.S': fn('aa', (a, b) => {
    const { xy, n } = spread(pairsIn(a, b));
    // A single pair leaves n - 1 = 0.
    return n < 2 ? fail(DIV0) : xy / (n - 1);
  }),
  SLOPE: fn('aa', (ys, xs) => slope(spread(pairsIn(xs, ys)))),
  INTERCEPT: fn('aa', (ys, xs) => forecast(0, ys, xs)),
  STEYX: fn('aa', (ys, xs) => {
    const { n, xx, yy, xy } = spread(pairsIn(xs, ys));
    // What is left of yy after the line, over n - 2: for x = 1, 2, 3 and y = 1, 2, 4 that is 4.667
    // - 9 / 2 = 0.167, and the root is about 0.41.
    return n < 3 || xx === 0 ? fail(DIV0) : Math.sqrt((yy - xy ** 2 / xx) / (n - 2));
  }),
  FORECAST,
  'FORECAST.LINEAR': FORECAST,
  LINEST: fn('aa?b?b?', (ys, xs, constant = true, details = false) => lineTable(ys, xs, constant, details, false)),
  LOGEST: fn('aa?b?b?', (ys, xs, constant = true, details = false) => lineTable(ys, xs, constant, details, true)),
  TREND: fn('aa?a?b?', (ys, xs, asked, constant = true) => continued(ys, xs, asked, constant, false)),
  GROWTH: fn('aa?a?b?', (ys, xs, asked, constant = true) => continued(ys, xs, asked, constant, true)),
};
