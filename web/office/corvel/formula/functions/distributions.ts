/*
 * Computes probability distributions, their inverses and the significance tests built on them, for
 * use as worksheet functions. The distribution functions check their domain with need, then get a
 * cumulative share from betaShare, gammaShare or normal, and a density mainly from logarithms of
 * gamma. Inverses without a closed form hand the matching cumulative function to reach, which
 * searches for the value. The tests turn cell ranges into numbers, form a statistic and pass it on
 * to the same distributions. The table at the end ties worksheet names to these functions, with an
 * older and a newer name often sharing one definition.
 */
import { DIV0, fail, gridOf, NA, NUM, type Value } from '../values.ts';
import { type Definition, fn } from './definition.ts';
import { combinations } from './math.ts';
import { betaShare, gamma, gammaShare, lnGamma, normal, normalDensity, normalInverse, reach } from './special.ts';
import { mean, numbersIn, pairsIn, sum, variance } from './sums.ts';

/** Ends with an error unless the arguments make sense. */
const need = (holds: boolean) => (holds ? undefined : fail(NUM));
/**
 * Cuts toward zero, so 2.9 counts as 2, and -0.5 becomes a zero that still passes a check for k >=
 * 0.
 */
const whole = Math.trunc;

/**
 * Works in logarithms because factorials soon overflow a double. For n = 5 and k = 2 it is ln 120
 * - ln 2 - ln 6 = ln 10.
 */
function lnCombinations(n: number, k: number): number {
  return lnGamma(n + 1) - lnGamma(k + 1) - lnGamma(n - k + 1);
}

/* --------------------------------------------------------- the distributions */

function beta(x: number, a: number, b: number, below: boolean, low = 0, high = 1): number {
  // Equal bounds are refused because the next line divides by their distance.
  need(a > 0 && b > 0 && x >= low && x <= high && low !== high);
  const at = (x - low) / (high - low);
  if (below) return betaShare(at, a, b);
  const scale = Math.exp(lnGamma(a + b) - lnGamma(a) - lnGamma(b));
  // Dividing by the width keeps the area under the stretched curve at 1. With a = b = 1 between 0
  // and 4, the density is 1 / 4 everywhere.
  return (scale * at ** (a - 1) * (1 - at) ** (b - 1)) / (high - low);
}

/**
 * Searches on the unit range, where betaShare is defined, and stretches the result to low and high
 * afterwards.
 */
function betaInverse(share: number, a: number, b: number, low = 0, high = 1): number {
  need(a > 0 && b > 0 && share >= 0 && share <= 1);
  return low + (high - low) * reach((x) => betaShare(x, a, b), share, 0, 1);
}

function binomial(successes: number, trials: number, chance: number, below: boolean): number {
  const [k, n] = [whole(successes), whole(trials)];
  need(k >= 0 && k <= n && chance >= 0 && chance <= 1);
  // The chance of at most k successes is a beta share of 1 - chance: for k = 0 of 2 trials at 0.5
  // it is 0.25. At k = n the first parameter would be 0, so that case is answered beforehand.
  if (below) return k === n ? 1 : betaShare(1 - chance, n - k, k + 1);
  // A certain outcome is settled here, since the logarithms below would give 0 times -Infinity,
  // which is NaN. With chance 0 only k = 0 can happen, with chance 1 only k = n.
  if (chance === 0 || chance === 1) return Number(k === n * chance);
  // The plain product is used while the number of combinations is small enough; otherwise the
  // factors are added as logarithms, so that a huge count and a tiny power don't overflow or
  // vanish before they meet.
  return n < 1000 && combinationsFit(n, k)
    ? combinations(n, k) * chance ** k * (1 - chance) ** (n - k)
    : Math.exp(lnCombinations(n, k) + k * Math.log(chance) + (n - k) * Math.log1p(-chance));
}

/**
 * e ** 34 is about 5.8e14, below 2 ** 53, so a count under this limit is a whole number that a
 * double can hold exactly.
 */
const combinationsFit = (n: number, k: number) => lnCombinations(n, k) < 34;

/**
 * Finds the smallest count whose cumulative chance reaches the share, by halving. For 2 trials at
 * 0.5 and a share of 0.5, count 1 reaches 0.75 and count 0 just 0.25, so the result is 1.
 */
function binomialInverse(trials: number, chance: number, share: number): number {
  // Up to 1e15 trials, low + high and middle + 1 are still exact in a double, which the halving
  // needs in order to end.
  need(trials >= 0 && trials <= 1e15 && chance >= 0 && chance <= 1 && share >= 0 && share <= 1);
  let [low, high] = [0, whole(trials)];
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    // The answer stays within low and high: high starts at all trials, where the cumulative chance
    // is 1 and so reaches any share allowed above.
    if (binomial(middle, trials, chance, true) >= share) high = middle;
    else low = middle + 1;
  }
  return low;
}

function chi(x: number, freedom: number, side: 'below' | 'above' | 'density'): number {
  const k = whole(freedom);
  need(x >= 0 && k >= 1 && k <= 1e10);
  if (side === 'density') {
    // At 0 the logarithm below is -Infinity, so the limits are given directly: 0.5 for two
    // degrees, 0 for more, and an error for one, where the density grows without bound.
    if (x === 0) return k === 2 ? 0.5 : k < 2 ? fail(NUM) : 0;
    return Math.exp((k / 2 - 1) * Math.log(x) - x / 2 - (k / 2) * Math.LN2 - lnGamma(k / 2));
  }
  // A chi-square value is a gamma value with shape k / 2 and scale 2, hence both halves. The last
  // argument asks for the upper share directly, which keeps digits that 1 minus a share near 1
  // would lose.
  return gammaShare(k / 2, x / 2, side === 'above');
}

function chiInverse(share: number, freedom: number, above: boolean): number {
  need(share >= 0 && share <= 1 && freedom >= 1);
  // The share above falls as x grows, so both it and the goal are negated to give reach a rising
  // function, like the one in the next line. The range grows with freedom because that is the mean
  // of the distribution.
  if (above) return reach((x) => -chi(x, freedom, 'above'), -share, 0, 2 * freedom + 10);
  return reach((x) => chi(x, freedom, 'below'), share, 0, 2 * freedom + 10);
}

function fisher(x: number, d1: number, d2: number, side: 'below' | 'above' | 'density'): number {
  const [a, b] = [whole(d1), whole(d2)];
  need(x >= 0 && a >= 1 && b >= 1);
  // Swapping the two parameters and taking the complementary argument gives the upper share
  // without subtracting from 1, so small tails keep their digits.
  if (side === 'above') return betaShare(b / (b + a * x), b / 2, a / 2);
  if (side === 'below') return betaShare((a * x) / (a * x + b), a / 2, b / 2);
  const scale = lnGamma((a + b) / 2) - lnGamma(a / 2) - lnGamma(b / 2);
  const body = (a / 2) * Math.log(a / b) + (a / 2 - 1) * Math.log(x) - ((a + b) / 2) * Math.log1p((a * x) / b);
  // At x = 0 the logarithm in body isn't finite, so body must not be used there.
  return x === 0 ? (a === 2 ? 1 : 0) : Math.exp(scale + body);
}

/**
 * Searches as chiInverse does, with function and goal negated for the upper share so that reach
 * sees a rising function.
 */
function fisherInverse(share: number, d1: number, d2: number, above: boolean): number {
  need(share >= 0 && share <= 1 && d1 >= 1 && d2 >= 1);
  if (above) return reach((x) => -fisher(x, d1, d2, 'above'), -share, 0, 10);
  return reach((x) => fisher(x, d1, d2, 'below'), share, 0, 10);
}

function gammaDistribution(x: number, shape: number, scale: number, below: boolean): number {
  need(x >= 0 && shape > 0 && scale > 0);
  if (below) return gammaShare(shape, x / scale);
  // The limits at 0, where the logarithm fails: 1 / scale for shape 1, an error for a smaller
  // shape, whose density is unbounded, and 0 for a larger one.
  if (x === 0) return shape === 1 ? 1 / scale : shape < 1 ? fail(NUM) : 0;
  return Math.exp((shape - 1) * Math.log(x) - x / scale - shape * Math.log(scale) - lnGamma(shape));
}

function hypergeometric(found: number, sample: number, successes: number, population: number, below: boolean): number {
  const [k, n, s, all] = [found, sample, successes, population].map(whole) as [number, number, number, number];
  // The last condition holds when the sample outnumbers the failures: taking 5 of 10 with 8
  // successes finds at least 5 - 10 + 8 = 3.
  need(k >= 0 && k <= Math.min(n, s) && n <= all && s <= all && k >= n - all + s);
  // The chance of exactly i: ways to pick i successes and n - i failures, over all ways to pick n.
  const chance = (i: number) =>
    Math.exp(lnCombinations(s, i) + lnCombinations(all - s, n - i) - lnCombinations(all, n));
  if (!below) return chance(k);
  // Of more, too many chances count, and none is exact.
  need(all <= 1e12);
  // From the side that has less of the whole, until nothing worth counting follows.
  const isHigh = k > (n * s) / all;
  // The bounds are the largest and smallest possible counts. On the high side the sum starts at k
  // + 1 and is taken from 1 at the end. With n = s = 5, all = 10 and k = 4, just i = 5 is added,
  // and the result is 1 - 1 / 252.
  const [step, last] = isHigh ? [1, Math.min(n, s)] : [-1, Math.max(0, n - all + s)];
  // part starts at 1 so that the loop condition holds on the first round, while total is still 0.
  let [total, part] = [0, 1];
  for (let i = isHigh ? k + 1 : k; (last - i) * step >= 0 && part > total * 1e-17; i += step) {
    part = chance(i);
    total += part;
  }
  return isHigh ? 1 - total : total;
}

function negativeBinomial(failures: number, successes: number, chance: number, below: boolean): number {
  const [f, s] = [whole(failures), whole(successes)];
  need(f >= 0 && s >= 1 && chance > 0 && chance < 1);
  if (below) return betaShare(chance, s, f + 1);
  // The last trial has to be the final success, so just the s - 1 earlier ones are free among f +
  // s - 1 places.
  return Math.exp(lnCombinations(f + s - 1, s - 1) + s * Math.log(chance) + f * Math.log1p(-chance));
}

function poisson(events: number, average: number, below: boolean): number {
  const k = whole(events);
  need(k >= 0 && average >= 0);
  // At most k events is the upper gamma share with shape k + 1, taken at the average.
  if (below) return gammaShare(k + 1, average, true);
  // With an average of 0 the logarithm isn't finite; no events is then certain, and any other
  // count impossible.
  return average === 0 ? Number(k === 0) : Math.exp(k * Math.log(average) - average - lnGamma(k + 1));
}

/** The share of Student's distribution above `t`. */
function studentAbove(t: number, freedom: number): number {
  const k = whole(freedom);
  need(k >= 1);
  // The beta share covers both tails together, so half of it is one tail. Squaring t loses its
  // sign, which the next line puts back.
  const tail = betaShare(k / (k + t * t), k / 2, 0.5) / 2;
  return t < 0 ? 1 - tail : tail;
}

function studentDensity(t: number, freedom: number): number {
  const k = whole(freedom);
  need(k >= 1);
  // The gammas are divided as logarithms, because each would overflow for many degrees though
  // their ratio stays moderate.
  const scale = Math.exp(lnGamma((k + 1) / 2) - lnGamma(k / 2)) / Math.sqrt(k * Math.PI);
  return scale * (1 + (t * t) / k) ** (-(k + 1) / 2);
}

/** The value that so large a share lies above. */
function studentInverse(above: number, freedom: number): number {
  // Shares of exactly 0 and 1 are refused, as their values lie at infinity.
  need(above > 0 && above < 1 && freedom >= 1);
  // The curve is symmetric, so the value with 0.975 above it is minus the one with 0.025 above it.
  // The search then deals with positive values alone.
  if (above > 0.5) return -studentInverse(1 - above, freedom);
  return above === 0.5 ? 0 : reach((t) => -studentAbove(t, freedom), -above, 0, 10);
}

/**
 * Doubling the upper tail gives the two-sided share, which works just for t >= 0. The check also
 * stops a NaN that comes from dividing 0 by 0 in tTest.
 */
function tails(t: number, freedom: number, count: number): number {
  need(t >= 0 && (count === 1 || count === 2));
  return studentAbove(t, freedom) * count;
}

function weibull(x: number, shape: number, scale: number, below: boolean): number {
  need(x >= 0 && shape > 0 && scale > 0);
  const power = (x / scale) ** shape;
  // expm1 keeps the digits of a small share: for a power of 1e-20, 1 - exp(-power) would come out
  // as 0.
  return below ? -Math.expm1(-power) : (shape / scale) * (x / scale) ** (shape - 1) * Math.exp(-power);
}

function exponential(x: number, rate: number, below: boolean): number {
  need(x >= 0 && rate > 0);
  return below ? -Math.expm1(-rate * x) : rate * Math.exp(-rate * x);
}

function normalAt(x: number, middle: number, deviation: number, below: boolean): number {
  need(deviation > 0);
  const z = (x - middle) / deviation;
  // The density is divided by the deviation because a wider curve must be lower to keep its area
  // at 1.
  return below ? normal(z) : normalDensity(z) / deviation;
}

function normalValue(share: number, middle: number, deviation: number): number {
  need(deviation > 0);
  return middle + deviation * normalInverse(share);
}

function logNormal(x: number, middle: number, deviation: number, below: boolean): number {
  need(x > 0 && deviation > 0);
  const z = (Math.log(x) - middle) / deviation;
  // The extra x in the divisor is the slope of the logarithm, needed to turn a density over ln x
  // into one over x.
  return below ? normal(z) : normalDensity(z) / (x * deviation);
}

/* --------------------------------------------------------------------- tests */

function chiTest(actual: Value, expected: Value): number {
  const [seen, awaited] = [gridOf(actual), gridOf(expected)];
  if (seen.height !== awaited.height || seen.width !== awaited.width) return fail(NA);
  const { height, width } = seen;
  if (height * width === 1) return fail(NA);
  const distance = sum(pairsIn(actual, expected).map(([x, y]) => (y === 0 ? fail(DIV0) : (x - y) ** 2 / y)));
  // A table of 2 by 3 has 1 * 2 = 2 degrees of freedom, while a single row of 6 has 5. One cell
  // alone would have none, hence the error above.
  return chi(distance, height > 1 && width > 1 ? (height - 1) * (width - 1) : height * width - 1, 'above');
}

function fTest(a: Value, b: Value): number {
  const [left, right] = [numbersIn([a]), numbersIn([b])];
  const [u, v] = [variance(left), variance(right)];
  if (u === 0 || v === 0) return fail(DIV0);
  const above = fisher(u / v, left.length - 1, right.length - 1, 'above');
  // Doubles the smaller tail, so the result doesn't depend on which sample has the larger
  // variance.
  return 2 * Math.min(above, 1 - above);
}

function tTest(a: Value, b: Value, count: number, kind: number): number {
  // Kind 1 tests paired values through their differences, kind 2 two samples that share one
  // variance, and kind 3 two samples with a variance each.
  if (kind === 1) {
    const differences = pairsIn(a, b).map(([x, y]) => x - y);
    const t = mean(differences) / Math.sqrt(variance(differences) / differences.length);
    return tails(Math.abs(t), differences.length - 1, whole(count));
  }
  const [left, right] = [numbersIn([a]), numbersIn([b])];
  const [n, m] = [left.length, right.length];
  const [u, v] = [variance(left), variance(right)];
  const distance = Math.abs(mean(left) - mean(right));
  if (kind === 2) {
    // Averages the variances, weighted by degrees of freedom: 4 from 3 numbers and 6 from 5 give
    // (2 * 4 + 4 * 6) / 6, about 5.33.
    const shared = ((n - 1) * u + (m - 1) * v) / (n + m - 2);
    return tails(distance / Math.sqrt(shared * (1 / n + 1 / m)), n + m - 2, whole(count));
  }
  need(kind === 3);
  const spread = u / n + v / m;
  // The number of degrees is a fraction here.
  const freedom = spread ** 2 / ((u / n) ** 2 / (n - 1) + (v / m) ** 2 / (m - 1));
  const t = distance / Math.sqrt(spread);
  // Repeats the formula of studentAbove instead of calling it, since that one would cut the
  // fractional degrees to a whole number.
  return (betaShare(freedom / (freedom + t * t), freedom / 2, 0.5) / 2) * whole(count);
}

function zTest(values: Value, tested: number, known?: number): number {
  const numbers = numbersIn([values]);
  const deviation = known ?? Math.sqrt(variance(numbers));
  // The minus turns the share below into the share above. A mean of 12 tested against 10, with
  // deviation 4 and 16 numbers, gives normal(-2), about 0.023.
  return deviation === 0 ? fail(DIV0) : normal(-(mean(numbers) - tested) / (deviation / Math.sqrt(numbers.length)));
}

function probability(values: Value, chances: Value, low: number, high = low): number {
  const pairs = pairsIn(values, chances);
  // Every chance is checked and added, including those of values outside low and high, because
  // together they must make 1.
  const total = sum(pairs.map(([, chance]) => (chance < 0 || chance > 1 ? fail(NUM) : chance)));
  if (Math.abs(total - 1) > 1e-7) return fail(NUM);
  return sum(pairs.filter(([value]) => value >= low && value <= high).map(([, chance]) => chance));
}

function confidence(alpha: number, deviation: number, size: number): number {
  need(alpha > 0 && alpha < 1 && deviation > 0 && size >= 1);
  // alpha / 2 is below 0.5, where normalInverse is negative, so the minus makes the half width
  // positive. An alpha of 0.05 gives about 1.96 standard errors.
  return (-normalInverse(alpha / 2) * deviation) / Math.sqrt(whole(size));
}

/**
 * Definitions that stand under two names in the table are made once here, so both names keep
 * behaving alike.
 */
const CHITEST = fn('aa', chiTest);
const FTEST = fn('aa', fTest);
const TTEST = fn('aann', tTest);
const ZTEST = fn('ann?', zTest);
const CONFIDENCE = fn('nnn', confidence);
const BETAINV = fn('nnnn?n?', betaInverse);
const CRITBINOM = fn('nnn', binomialInverse);
const CHIDIST = fn('nn', (x, k) => chi(x, k, 'above'));
const CHIINV = fn('nn', (share, k) => chiInverse(share, k, true));
const FDIST = fn('nnn', (x, a, b) => fisher(x, a, b, 'above'));
const FINV = fn('nnn', (share, a, b) => fisherInverse(share, a, b, true));
const GAMMADIST = fn('nnnb', gammaDistribution);
const GAMMAINV = fn('nnn', (share, shape, scale) => {
  // A share of 1 is refused because its value lies at infinity.
  need(share >= 0 && share < 1 && shape > 0 && scale > 0);
  // Searches at scale 1 and multiplies afterwards, so the range depends on the shape alone.
  return scale * reach((x) => gammaShare(shape, x), share, 0, 2 * shape + 10);
});
const GAMMALN = fn('n', lnGamma);
const LOGINV = fn('nnn', (share, middle, deviation) => Math.exp(normalValue(share, middle, deviation)));
const NORMDIST = fn('nnnb', normalAt);
const NORMINV = fn('nnn', normalValue);
const NORMSINV = fn('n', normalInverse);
const POISSON = fn('nnb', poisson);
const WEIBULL = fn('nnnb', weibull);
const EXPONDIST = fn('nnb', exponential);
const BINOMDIST = fn('nnnb', binomial);
/**
 * The share counts both tails, so half of it lies above the value: 0.05 asks for the value with
 * 0.025 above it.
 */
const TINV = fn('nn', (share, k) => studentInverse(share / 2, k));

/** Distributions of chance, and the tests that rest on them. The older names stay beside the newer ones. */
export const DISTRIBUTIONS: Record<string, Definition> = {
  BETADIST: fn('nnnn?n?', (x, a, b, low, high) => beta(x, a, b, true, low, high)),
  'BETA.DIST': fn('nnnbn?n?', beta),
  BETAINV,
  'BETA.INV': BETAINV,
  BINOMDIST,
  'BINOM.DIST': BINOMDIST,
  'BINOM.DIST.RANGE': fn('nnnn?', (trials, chance, from, to = from) =>
    to < from
      ? fail(NUM)
      : binomial(to, trials, chance, true) - (from < 1 ? 0 : binomial(from - 1, trials, chance, true)),
  ),
  CRITBINOM,
  'BINOM.INV': CRITBINOM,
  CHIDIST,
  'CHISQ.DIST': fn('nnb', (x, k, below) => chi(x, k, below ? 'below' : 'density')),
  'CHISQ.DIST.RT': CHIDIST,
  CHIINV,
  'CHISQ.INV': fn('nn', (share, k) => chiInverse(share, k, false)),
  'CHISQ.INV.RT': CHIINV,
  CHITEST,
  'CHISQ.TEST': CHITEST,
  CONFIDENCE,
  'CONFIDENCE.NORM': CONFIDENCE,
  'CONFIDENCE.T': fn('nnn', (alpha, deviation, size) => {
    need(deviation > 0);
    // One number leaves no degree of freedom, which is reported as a division by zero.
    // studentInverse counts from above, so no minus is needed as in confidence.
    return size <= 1 ? fail(DIV0) : (studentInverse(alpha / 2, size - 1) * deviation) / Math.sqrt(whole(size));
  }),
  EXPONDIST,
  'EXPON.DIST': EXPONDIST,
  FDIST,
  'F.DIST': fn('nnnb', (x, a, b, below) => fisher(x, a, b, below ? 'below' : 'density')),
  'F.DIST.RT': FDIST,
  FINV,
  'F.INV': fn('nnn', (share, a, b) => fisherInverse(share, a, b, false)),
  'F.INV.RT': FINV,
  FTEST,
  'F.TEST': FTEST,
  FISHER: fn('n', (x) => (Math.abs(x) >= 1 ? fail(NUM) : Math.atanh(x))),
  FISHERINV: fn('n', Math.tanh),
  GAMMA: fn('n', gamma),
  GAMMADIST,
  'GAMMA.DIST': GAMMADIST,
  GAMMAINV,
  'GAMMA.INV': GAMMAINV,
  GAMMALN,
  'GAMMALN.PRECISE': GAMMALN,
  GAUSS: fn('n', (z) => normal(z) - 0.5),
  HYPGEOMDIST: fn('nnnn', (k, n, s, all) => hypergeometric(k, n, s, all, false)),
  'HYPGEOM.DIST': fn('nnnnb', hypergeometric),
  LOGINV,
  'LOGNORM.INV': LOGINV,
  LOGNORMDIST: fn('nnn', (x, middle, deviation) => logNormal(x, middle, deviation, true)),
  'LOGNORM.DIST': fn('nnnb', logNormal),
  NEGBINOMDIST: fn('nnn', (f, s, chance) => negativeBinomial(f, s, chance, false)),
  'NEGBINOM.DIST': fn('nnnb', negativeBinomial),
  NORMDIST,
  'NORM.DIST': NORMDIST,
  NORMINV,
  'NORM.INV': NORMINV,
  NORMSDIST: fn('n', normal),
  'NORM.S.DIST': fn('nb', (z, below) => (below ? normal(z) : normalDensity(z))),
  NORMSINV,
  'NORM.S.INV': NORMSINV,
  PHI: fn('n', normalDensity),
  POISSON,
  'POISSON.DIST': POISSON,
  PROB: fn('aann?', probability),
  STANDARDIZE: fn('nnn', (x, middle, deviation) => (deviation <= 0 ? fail(NUM) : (x - middle) / deviation)),
  TDIST: fn('nnn', (t, k, count) => tails(t, k, whole(count))),
  'T.DIST': fn('nnb', (t, k, below) => (below ? 1 - studentAbove(t, k) : studentDensity(t, k))),
  'T.DIST.2T': fn('nn', (t, k) => tails(t, k, 2)),
  'T.DIST.RT': fn('nn', studentAbove),
  TINV,
  'T.INV': fn('nn', (share, k) => -studentInverse(share, k)),
  'T.INV.2T': TINV,
  TTEST,
  'T.TEST': TTEST,
  WEIBULL,
  'WEIBULL.DIST': WEIBULL,
  ZTEST,
  'Z.TEST': ZTEST,
};
