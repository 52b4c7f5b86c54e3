/*
 * Works out loans, savings, returns on cash flows and depreciation for worksheet functions. The
 * annuity functions solve one balance for different unknowns: the present amount with its growth,
 * the payments with theirs and the future amount add up to 0, so money received and money paid
 * have opposite signs. Rates that can't be isolated are found by root, which follows the slope and
 * falls back on halving a range. Depreciation builds on the declining write-off of a single
 * period, which the variable form adds up over a stretch of time.
 */
import { DIV0, fail, NUM, type Value } from '../values.ts';
import { type Definition, fn } from './definition.ts';
import { roundTo } from './math.ts';
import { numbersIn, pairsIn, sum } from './sums.ts';

/**
 * Where `f` is 0, near a first guess: by its slope, and where that leads astray by halving a range in which the sign changes.
 */
export function root(f: (x: number) => number, guess: number, low = -Infinity): number {
  let x = guess;
  for (let i = 0; i < 100; i++) {
    // The step grows with x, because a fixed one would be lost in rounding beside a large x; the
    // floor keeps it above 0 when x is 0.
    const step = Math.max(1e-6, Math.abs(x) * 1e-6);
    const value = f(x);
    const slope = (f(x + step) - f(x - step)) / (2 * step);
    const next = x - value / slope;
    // A flat slope makes next infinite or NaN. Crossing low must stop as well: at a rate of -1 the
    // discounting divides by 0.
    if (!Number.isFinite(next) || next <= low) break;
    if (Math.abs(next - x) <= 1e-14 * Math.max(1, Math.abs(x))) return next;
    x = next;
  }
  // A point reached without settling counts if f is almost 0 there; otherwise the search starts
  // again from the first guess, not from where the slope led.
  return Number.isFinite(x) && x > low && Math.abs(f(x)) < 1e-9 ? x : between(f, guess, low);
}

/**
 * Widens a range around the guess by half each round until the sign changes in one of its halves,
 * then halves that one. No sign change within about a million is an error.
 */
function between(f: (x: number) => number, guess: number, low: number): number {
  const lowest = Number.isFinite(low) ? low : guess - 1000;
  let bounds: [number, number] | null = null;
  for (let width = 0.01; width < 1e6 && !bounds; width *= 1.5) {
    // The small distance keeps the left end strictly above low, where f may not be defined.
    const [a, b] = [Math.max(guess - width, lowest + 1e-9), guess + width];
    const values = [f(a), f(guess), f(b)].map(Math.sign) as [number, number, number];
    // A product of 0 counts too, so a root exactly at an end is accepted. A NaN fails both
    // comparisons, and the range simply grows further.
    if (values[0] * values[1] <= 0) bounds = [a, guess];
    else if (values[1] * values[2] <= 0) bounds = [guess, b];
  }
  if (!bounds) return fail(NUM);
  let [a, b] = bounds;
  const rising = f(b) > f(a);
  for (let i = 0; i < 200 && a !== b; i++) {
    const middle = (a + b) / 2;
    // On a rising function a positive value means the root lies to the left, on a falling one to
    // the right; comparing with rising covers both.
    if (f(middle) > 0 === rising) b = middle;
    else a = middle;
  }
  return (a + b) / 2;
}

/* ------------------------------------------------------------------ annuities */

/** What a payment of 1 in each period adds up to. */
const annuity = (rate: number, periods: number) =>
  rate === 0 ? periods : Math.expm1(periods * Math.log1p(rate)) / rate;

/**
 * Any type other than 0 counts as 1, payment at the start of a period; a missing one means payment
 * at the end.
 */
const due = (type: number | undefined) => Number(Boolean(type));

function futureValue(rate: number, periods: number, payment: number, present = 0, type?: number): number {
  // Payments at the start earn one more period of interest, hence the factor 1 + rate. Paying -100
  // twice at 0.1 adds up to 100 * 2.1 = 210.
  return -(present * (1 + rate) ** periods + payment * (1 + rate * due(type)) * annuity(rate, periods));
}

function payment(rate: number, periods: number, present: number, future = 0, type?: number): number {
  if (periods === 0) return fail(NUM);
  // Solves the balance of futureValue for the payment. With no periods the divisor would be 0, so
  // that is refused above.
  return -(present * (1 + rate) ** periods + future) / ((1 + rate * due(type)) * annuity(rate, periods));
}

function interest(rate: number, period: number, periods: number, present: number, future = 0, type?: number): number {
  if (period < 1 || period > periods) return fail(NUM);
  // A payment made at the very start has had no time to bear interest.
  if (due(type) && period === 1) return 0;
  const paid = payment(rate, periods, present, future, type);
  // The interest falls on what is owed before this payment. A loan of 1000 at 0.1 gives -1000 and
  // so -100 for the first period. With payment at the start, the balance is taken one period
  // earlier and the payment made at that moment is added in the next line.
  const left = futureValue(rate, period - 1 - due(type), paid, present, type);
  return (due(type) ? left - paid : left) * rate;
}

function principal(
  rate: number,
  period: number,
  periods: number,
  present: number,
  future?: number,
  type?: number,
): number {
  // What the interest leaves of the payment, so the two parts add up to it. The range of period is
  // checked in interest.
  return payment(rate, periods, present, future, type) - interest(rate, period, periods, present, future, type);
}

/** More than any money is lent for, or anything lasts: they are counted one by one. */
export const MOST_PERIODS = 1e6;

const cumulated = (part: typeof interest) =>
  fn('nnnnnn', (rate, periods, present, first, last, type) => {
    if (rate <= 0 || periods <= 0 || present <= 0 || first < 1 || last < first || last > periods) return fail(NUM);
    // Counts just the whole periods inside the bounds: from 1.5 to 3.2 these are 2 and 3.
    const count = Math.floor(last) - Math.ceil(first) + 1;
    if (count > MOST_PERIODS) return fail(NUM);
    return sum(Array.from({ length: count }, (_, i) => part(rate, Math.ceil(first) + i, periods, present, 0, type)));
  });

function periodsNeeded(rate: number, paid: number, present: number, future = 0, type?: number): number {
  if (rate === 0) return paid === 0 ? fail(NUM) : -(present + future) / paid;
  // The payments as if they went on forever; with this the balance becomes a plain power of 1 +
  // rate, which a logarithm solves.
  const each = (paid * (1 + rate * due(type))) / rate;
  const periods = Math.log((each - future) / (each + present)) / Math.log1p(rate);
  // A payment too small for the interest never clears the debt: 50 a period on 1000 at 0.1 gives
  // the logarithm of -1, a NaN, and so an error.
  return Number.isFinite(periods) ? periods : fail(NUM);
}

function rateOf(periods: number, paid: number, present: number, future = 0, type = 0, guess = 0.1): number {
  if (periods <= 0) return fail(NUM);
  // Looks for the rate at which the balance is 0, with -1 as the bound that root may not reach.
  return root(
    (rate) => present * (1 + rate) ** periods + paid * (1 + rate * due(type)) * annuity(rate, periods) + future,
    guess,
    -1,
  );
}

/* ----------------------------------------------------------------- cash flows */

const presentValue = (rate: number, flows: readonly number[]) => sum(flows.map((flow, i) => flow / (1 + rate) ** i));

function internalRate(values: Value, guess = 0.1): number {
  const flows = numbersIn([values]);
  // Without both a gain and a cost no rate above -1 can bring the sum to 0, so the search is
  // spared.
  if (!flows.some((flow) => flow > 0) || !flows.some((flow) => flow < 0)) return fail(NUM);
  // presentValue leaves the first flow undiscounted, which puts it at the moment from which the
  // rate counts.
  return root((rate) => presentValue(rate, flows), guess, -1);
}

function modifiedRate(values: Value, paid: number, earned: number): number {
  const flows = numbersIn([values]);
  const n = flows.length;
  const income = presentValue(
    earned,
    flows.map((flow) => Math.max(flow, 0)),
  );
  const costs = presentValue(
    paid,
    flows.map((flow) => Math.min(flow, 0)),
  );
  if (income === 0 || costs === 0) return fail(DIV0);
  // Moves the gains to the last period and compares them with the costs at the first; the minus is
  // there because costs are negative. Flows of -100, 0 and 121, with both rates at 0.1, give (121
  // / 100) ** (1 / 2) - 1 = 0.1.
  return ((-income * (1 + earned) ** (n - 1)) / costs) ** (1 / (n - 1)) - 1;
}

/** Flows with their days; the first of them is where counting begins. */
function datedValue(rate: number, flows: readonly [flow: number, day: number][]): number {
  const start = flows[0]?.[1] ?? 0;
  // Times of day are dropped, and a year counts as 365 days even when it is a leap year.
  return sum(flows.map(([flow, day]) => flow / (1 + rate) ** ((Math.floor(day) - Math.floor(start)) / 365)));
}

function datedFlows(values: Value, days: Value): [number, number][] {
  const flows = pairsIn(values, days);
  const start = flows[0]?.[1] ?? fail(NUM);
  // Later flows may come in any order, but none may lie before the first, as that one sets day 0.
  return flows.some(([, day]) => day < start) ? fail(NUM) : flows;
}

/* --------------------------------------------------------------- depreciation */

function doubleDeclining(cost: number, salvage: number, life: number, period: number, factor = 2): number {
  if (cost < 0 || salvage < 0 || life <= 0 || period < 1 || period > life || factor <= 0) return fail(NUM);
  const rate = Math.min(1, factor / life);
  const before = rate === 1 ? (period === 1 ? cost : 0) : cost * (1 - rate) ** (period - 1);
  const after = cost * (1 - rate) ** period;
  // The value stops at salvage. For cost 1000, salvage 300 and life 4 the rate is 0.5: period 1
  // takes 500, period 2 just 200 instead of 250, and period 3 would be negative and becomes 0.
  return Math.max(0, after < salvage ? before - salvage : before - after);
}

function fixedDeclining(cost: number, salvage: number, life: number, period: number, months = 12): number {
  if (cost < 0 || salvage < 0 || life <= 0 || period < 1 || months < 1 || months > 12) return fail(NUM);
  // A first year of fewer than 12 months pushes the rest into one extra period at the end.
  if (period > life + Number(months < 12)) return fail(NUM);
  if (cost === 0) return 0;
  const rate = roundTo(1 - (salvage / cost) ** (1 / life), 3, Math.round);
  const first = (cost * rate * months) / 12;
  if (period === 1) return first;
  // The first period is already taken off, so period 2 starts with no further full year behind it.
  const left = (cost - first) * (1 - rate) ** (Math.trunc(period) - 2);
  // The extra period gets the months that the first one lacked: 7 months at the start leave 5 at
  // the end.
  return period > life ? (left * rate * (12 - months)) / 12 : left * rate;
}

/**
 * Adds up the write-off from 0 to end, where whole is the number of periods left and life sets the
 * declining rate. Cost 1000 without salvage over 5 periods at factor 2 takes 400, 240 and 144; in
 * the fourth, equal parts of 216 / 2 = 108 beat 86.4, so 108 goes in each of the last two.
 */
function straightPart(cost: number, salvage: number, life: number, end: number, whole: number, factor: number): number {
  // From where it writes off more, what is left goes in equal parts.
  let [total, straight, switched] = [0, 0, false];
  const last = Math.ceil(end);
  let rest = cost - salvage;
  for (let period = 1; period <= last; period++) {
    const declining = switched ? 0 : doubleDeclining(cost, salvage, life, period, factor);
    if (!switched) {
      straight = rest / (whole - period + 1);
      // Once switched, straight is no longer recomputed, so the remaining parts stay equal.
      switched = straight > declining;
    }
    const part = switched ? straight : declining;
    if (!switched) rest -= declining;
    // A broken end counts its last period in part: for 2.5 the third period weighs 2.5 + 1 - 3 =
    // 0.5.
    total += period === last ? part * (end + 1 - last) : part;
  }
  return total;
}

function variableDeclining(
  cost: number,
  salvage: number,
  life: number,
  start: number,
  end: number,
  factor = 2,
  noSwitch = false,
): number {
  if (start < 0 || end < start || end > life || cost < 0 || salvage > cost || factor <= 0) return fail(NUM);
  // The periods are added one by one, so their number is bounded.
  if (end > MOST_PERIODS) return fail(NUM);
  if (noSwitch) {
    const [first, last] = [Math.floor(start), Math.ceil(end)];
    let total = 0;
    for (let period = first + 1; period <= last; period++) {
      // The share of this period that lies between start and end: from 0.5 to 2, the first weighs
      // 0.5 and the second 1.
      const share = Math.min(end, period) - Math.max(start, period - 1);
      total += doubleDeclining(cost, salvage, life, period, factor) * share;
    }
    return total;
  }
  let [from, to, value] = [start, end, cost];
  let before = 0;
  if (from !== Math.floor(from) && factor > 1 && from >= life / 2) {
    // A late and broken start counts from the middle of the life.
    const shift = from - life / 2;
    from = life / 2;
    // Moves the end by the same amount, so the stretch keeps its length: with life 10, 6.5 to 8
    // becomes 5 to 6.5.
    to -= shift;
  }
  const first = Math.floor(from);
  // Takes off what the whole periods before have written off. The inner call starts at 0 and
  // therefore goes no deeper.
  if (first > 0) value -= variableDeclining(cost, salvage, life, 0, first, factor);
  if (from > first) before = straightPart(value, salvage, life, from - first, life - first, factor);
  // Counts anew from first with the value left there, then subtracts the piece between first and a
  // broken start.
  return straightPart(value, salvage, life, to - first, life - first, factor) - before;
}

/** A price in parts, as 1.02 for 1 2/32, and back. */
function fraction(value: number, parts: number, toDecimal: boolean): number {
  const size = Math.trunc(parts);
  if (size < 0) return fail(NUM);
  if (size === 0) return fail(DIV0);
  // The scale has as many zeros as the parts need digits: 32 gives 100, so 1.02 becomes 1 + 0.02 *
  // 100 / 32 = 1.0625. Sizes of 0 and below are refused first, having no usable logarithm.
  const [whole, scale] = [Math.trunc(value), 10 ** Math.ceil(Math.log10(size))];
  return toDecimal ? whole + ((value - whole) * scale) / size : whole + ((value - whole) * size) / scale;
}

/** Loans, savings, cash flows and depreciation. */
export const FINANCE: Record<string, Definition> = {
  FV: fn('nnnn?n?', futureValue),
  PV: fn(
    'nnnn?n?',
    (rate, periods, paid, future = 0, type) =>
      -(future + paid * (1 + rate * due(type)) * annuity(rate, periods)) / (1 + rate) ** periods,
  ),
  PMT: fn('nnnn?n?', payment),
  NPER: fn('nnnn?n?', periodsNeeded),
  RATE: fn('nnnn?n?n?', rateOf),
  IPMT: fn('nnnnn?n?', interest),
  PPMT: fn('nnnnn?n?', principal),
  CUMIPMT: cumulated(interest),
  CUMPRINC: cumulated(principal),
  ISPMT: fn('nnnn', (rate, period, periods, present) => present * rate * (period / periods - 1)),
  NPV: fn('na*', (rate, ...values) => presentValue(rate, [0, ...numbersIn(values)])),
  IRR: fn('an?', internalRate),
  MIRR: fn('ann', modifiedRate),
  XNPV: fn('naa', (rate, values, days) => datedValue(rate, datedFlows(values, days))),
  XIRR: fn('aan?', (values, days, guess = 0.1) => {
    const flows = datedFlows(values, days);
    // As in internalRate, flows of a single sign have no rate that balances them.
    if (!flows.some(([flow]) => flow > 0) || !flows.some(([flow]) => flow < 0)) return fail(NUM);
    return root((rate) => datedValue(rate, flows), guess, -1);
  }),

  SLN: fn('nnn', (cost, salvage, life) => (life === 0 ? fail(DIV0) : (cost - salvage) / life)),
  SYD: fn('nnnn', (cost, salvage, life, period) =>
    life <= 0 || period < 1 || period > life
      ? fail(NUM)
      : ((cost - salvage) * (life - period + 1) * 2) / (life * (life + 1)),
  ),
  DB: fn('nnnnn?', fixedDeclining),
  DDB: fn('nnnnn?', doubleDeclining),
  VDB: fn('nnnnnn?b?', variableDeclining),

  EFFECT: fn('nn', (rate, periods) =>
    rate <= 0 || periods < 1 ? fail(NUM) : (1 + rate / Math.trunc(periods)) ** Math.trunc(periods) - 1,
  ),
  NOMINAL: fn('nn', (rate, periods) =>
    rate <= 0 || periods < 1 ? fail(NUM) : Math.trunc(periods) * ((1 + rate) ** (1 / Math.trunc(periods)) - 1),
  ),
  FVSCHEDULE: fn('na', (start, rates) => numbersIn([rates]).reduce((value, rate) => value * (1 + rate), start)),
  PDURATION: fn('nnn', (rate, present, future) =>
    rate <= 0 || present <= 0 || future <= 0 ? fail(NUM) : (Math.log(future) - Math.log(present)) / Math.log1p(rate),
  ),
  RRI: fn('nnn', (periods, present, future) =>
    periods <= 0 || present === 0 ? fail(NUM) : (future / present) ** (1 / periods) - 1,
  ),
  DOLLARDE: fn('nn', (value, parts) => fraction(value, parts, true)),
  DOLLARFR: fn('nn', (value, parts) => fraction(value, parts, false)),
};
