/*
 * Worksheet functions for bonds with regular or odd interest periods, for discounted bills and for
 * depreciation. The functions for regular bonds rest on `coupons`, which counts periods backwards
 * from maturity and gives the position of the purchase within its period; price, yield and
 * duration discount their payments from there. Where a yield has no direct formula, `root`
 * searches for the one whose price matches. The workers expect dates as serials counted from 1900,
 * so `ofCoupons` and `dated` shift the arguments before calling them. Broken conditions end in NUM
 * through `need`.
 */
import { dateToSerial } from '../../../../../src/common/number-formats/serial-dates.ts';
import type { Scope } from '../scope.ts';
import { fail, NUM } from '../values.ts';
import { type Day, dayOf, days360, daysInMonth, monthsLater, yearFraction } from './dates.ts';
import { type Definition, placed } from './definition.ts';
import { MOST_PERIODS, root } from './finance.ts';
import { sum } from './sums.ts';

/**
 * Used as a statement: it throws when the condition is false. Comparisons with NaN are false, so
 * they fail as well.
 */
const need = (holds: boolean) => (holds ? undefined : fail(NUM));
const serial = ({ y, m, d }: Day) => dateToSerial(y, m, d);

/** Days between two dates, in one of the five ways of finance. */
function days(from: number, to: number, basis: number): number {
  // Bases 0 and 4 count months of 30 days, each with its own rule for the ends of months; the
  // others count real days.
  if (basis === 0) return days360(dayOf(from), dayOf(to), false);
  return basis === 4 ? days360(dayOf(from), dayOf(to), true) : to - from;
}

function yearLength(year: number, basis: number): number {
  if (basis === 3) return 365;
  // The eleven months other than February have 337 days, so this gives 365 or 366.
  return basis === 1 ? 337 + daysInMonth(year, 2) : 360;
}

/** The interest periods around the day on which a bond is bought. */
interface Coupons {
  /** Those that are still to come. */
  count: number;
  /**
   * Serial dates of the last interest date on or before the purchase, and of the first one after
   * it.
   */
  before: number;
  next: number;
  /** Days in the period, since its begin, and to its end. */
  length: number;
  passed: number;
  left: number;
}

/** The date so many periods before maturity; the end of a month stays one. */
function couponDate(maturity: number, periods: number, frequency: number): number {
  // Each date is counted from maturity itself and not from its neighbour, so what a short month
  // does to the day isn't carried on to earlier dates. A frequency of 2 steps back 6 months per
  // period.
  const day = dayOf(maturity);
  return serial(monthsLater(day, (-12 / frequency) * periods, day.d === daysInMonth(day.y, day.m)));
}

function coupons(settlement: number, maturity: number, frequency: number, basis = 0): Coupons {
  const [bought, due, way, often] = [settlement, maturity, basis, frequency].map(Math.trunc) as [
    number,
    number,
    number,
    number,
  ];
  // The loop and the divisions below rely on this: maturity lies after the purchase, and the
  // frequency divides a year into whole months.
  need(bought < due && [1, 2, 4].includes(often) && way >= 0 && way <= 4);
  const [a, b] = [dayOf(bought), dayOf(due)];
  // A first guess that is too low on purpose, so the loop only has to count up. With 22 months to
  // run and two payments a year, it starts at 2 and ends at 4, because the date 24 months before
  // maturity is the first that isn't after the purchase.
  let count = Math.max(0, Math.floor(((b.y - a.y) * 12 + b.m - a.m) / (12 / often)) - 1);
  while (couponDate(due, count, often) > bought) count++;
  // The loop has run at least once, since its starting date is after the purchase. So `count` is
  // at least 1, and `next` is after the purchase while `before` is not.
  const [before, next] = [couponDate(due, count, often), couponDate(due, count - 1, often)];
  // Basis 1 takes the real days of this period; the others take an even share of a year, 180 days
  // for half a year of 360. With bases 2 and 3, the days passed and left therefore needn't add up
  // to the length.
  const length = way === 1 ? next - before : way === 3 ? 365 / often : 360 / often;
  const passed = days(before, bought, way);
  // By months of 30 days, a period ends where its length says.
  const left = way === 0 || way === 4 ? length - passed : next - bought;
  return { count, before, next, length, passed, left };
}

function price(
  settlement: number,
  maturity: number,
  rate: number,
  yielded: number,
  redemption: number,
  frequency: number,
  basis = 0,
): number {
  need(rate >= 0 && yielded >= 0 && redemption > 0);
  const { count, length, passed, left } = coupons(settlement, maturity, frequency, basis);
  const paid = (100 * rate) / frequency;
  // The share of a period until the next payment, which every discounting exponent below starts
  // from.
  const first = left / length;
  // Interest already earned by the seller. It is taken off at the end, because the price is stated
  // without it.
  const accrued = (paid * passed) / length;
  // In the last period the yield counts as simple interest, not compounded. With 100 repaid, a
  // coupon of 3, a yield of 0.06, two payments a year and half the period gone, this is 103 /
  // 1.015 - 1.5, about 99.98.
  if (count === 1) return (redemption + paid) / (1 + (first * yielded) / frequency) - accrued;
  const factor = 1 + yielded / frequency;
  const flows = Array.from({ length: count }, (_, i) => paid / factor ** (i + first));
  // Redemption comes together with the last coupon, hence the same exponent as the last of the
  // flows.
  return redemption / factor ** (count - 1 + first) + sum(flows) - accrued;
}

function yieldOf(
  settlement: number,
  maturity: number,
  rate: number,
  paid: number,
  redemption: number,
  frequency: number,
  basis = 0,
): number {
  need(rate >= 0 && paid > 0 && redemption > 0);
  const { count, length, passed, left } = coupons(settlement, maturity, frequency, basis);
  // With one payment left, the formula in `price` can be solved for the yield, so no search is
  // needed. `cost` is what the buyer really pays, earned interest included, per 1 of face value.
  if (count === 1) {
    const coupon = rate / frequency;
    const cost = paid / 100 + (passed / length) * coupon;
    return ((redemption / 100 + coupon - cost) / cost) * ((frequency * length) / left);
  }
  // The search starts from the coupon rate, or from 0.05 if that is zero. At a yield of
  // `-frequency` the growth factor becomes zero, so that marks the edge of the useful range.
  return root((guess) => bondPrice(guess) - paid, rate || 0.05, -frequency);

  // Discounts like `price`, but without its checks, because the search may try negative yields
  // that `price` would reject. It compounds throughout, as the case of a single payment has
  // already returned.
  function bondPrice(guess: number): number {
    const coupon = (100 * rate) / frequency;
    const factor = 1 + guess / frequency;
    const first = left / length;
    const flows = Array.from({ length: count }, (_, i) => coupon / factor ** (i + first));
    return redemption / factor ** (count - 1 + first) + sum(flows) - (coupon * passed) / length;
  }
}

function duration(
  settlement: number,
  maturity: number,
  rate: number,
  yielded: number,
  frequency: number,
  basis = 0,
): number {
  need(rate >= 0 && yielded >= 0);
  const { count, length, left } = coupons(settlement, maturity, frequency, basis);
  const factor = 1 + yielded / frequency;
  // Each payment is weighted by its time in periods, and the division by the frequency below turns
  // periods into years. With a rate of 0, four periods to go and half of the current one left,
  // only the last payment counts: 3.5 periods, or 1.75 years.
  const flows = Array.from({ length: count }, (_, i) => {
    const time = i + left / length;
    // The face value of 100 is repaid with the last coupon.
    const flow = (100 * rate) / frequency + (i === count - 1 ? 100 : 0);
    return { time, value: flow / factor ** time };
  });
  return sum(flows.map(({ time, value }) => time * value)) / sum(flows.map(({ value }) => value)) / frequency;
}

/* ------------------------------------------------- bonds with an odd first or last period */

/** Parts of a stretch in whole periods: how far each is covered, and how long it is. */
function stretches(
  from: number,
  to: number,
  anchor: number,
  frequency: number,
  basis: number,
): { from: number; to: number; length: number }[] {
  const parts: { from: number; to: number; length: number }[] = [];
  // Walks backwards from the anchor one period at a time, and ends with the period that reaches
  // `from`. An issue 8 months before the anchor, with two payments a year, gives two parts: the
  // last 2 months of the earlier period, and then one full period.
  for (let i = 0; ; i++) {
    const [start, end] = [couponDate(anchor, i + 1, frequency), couponDate(anchor, i, frequency)];
    const length = basis === 1 ? end - start : yearLength(dayOf(end).y, basis) / frequency;
    // Parts are cut to the stretch asked for, while `length` stays that of the full period. Adding
    // at the front keeps them in order of time.
    parts.unshift({ from: Math.max(start, from), to: Math.min(end, to), length });
    if (start <= from) return parts;
  }
}

/** The price of a bond whose first interest period is shorter or longer than the others. */
function oddFirstPrice(
  settlement: number,
  maturity: number,
  issue: number,
  first: number,
  rate: number,
  yielded: number,
  redemption: number,
  frequency: number,
  basis = 0,
): number {
  // The dates must run issue, settlement, first payment, maturity, with no two equal.
  need(maturity > first && first > settlement && settlement > issue && rate >= 0 && redemption > 0);
  need([1, 2, 4].includes(frequency));
  const parts = stretches(issue, first, first, frequency, basis);
  const paid = (100 * rate) / frequency;
  const factor = 1 + yielded / frequency;
  const known = parts.filter(({ from, to }) => to > from);
  // The odd period measured in regular ones, which scales its coupon: a stretch of 8 months at two
  // payments a year pays about 1.33 coupons.
  const whole = sum(known.map(({ from, to, length }) => days(from, to, basis) / length));
  // The same measure up to the purchase only, for the interest that the seller has earned.
  const passed = sum(
    known
      .filter(({ from }) => from < settlement)
      .map(({ from, to, length }) => days(from, Math.min(to, settlement), basis) / length),
  );
  // The time to the first payment, in periods.
  const wait = sum(
    known
      .filter(({ to }) => to > settlement)
      .map(({ from, to, length }) => {
        // A part that the purchase falls into counts only from that day on.
        const left =
          basis === 0 || basis === 4 ? days(Math.max(from, settlement), to, basis) : to - Math.max(from, settlement);
        return left / length;
      }),
  );
  let count = 0;
  // Counts the regular payments after the first one, by stepping back from maturity until the
  // first payment date is reached.
  while (couponDate(maturity, count, frequency) > first) count++;
  const flows = Array.from({ length: count }, (_, i) => paid / factor ** (i + 1 + wait));
  // In order: the redemption, the odd first coupon, the regular coupons, less the interest earned
  // so far. Everything is discounted by `wait` plus the full periods after the first payment.
  return redemption / factor ** (count + wait) + (paid * whole) / factor ** wait + sum(flows) - paid * passed;
}

interface OddLast {
  /** Interest periods from the last payment to maturity, to the day of purchase, and between these. */
  whole: number;
  passed: number;
  left: number;
}

function oddLast(settlement: number, maturity: number, last: number, frequency: number, basis: number): OddLast {
  // The purchase must lie strictly between the last regular payment and maturity, so only one
  // payment is still to come.
  need(maturity > settlement && settlement > last && [1, 2, 4].includes(frequency));
  const periods = (to: number) => yearFraction(last, to, basis) * frequency;
  return {
    whole: periods(maturity),
    passed: periods(settlement),
    left: yearFraction(settlement, maturity, basis) * frequency,
  };
}

/* ------------------------------------------------------------------ discounts */

/** The time from purchase to maturity, as a share of a year. */
function term(settlement: number, maturity: number, basis = 0): number {
  // `dated` has already cut off the time of day, so a purchase on the day of maturity fails too.
  need(settlement < maturity);
  return yearFraction(settlement, maturity, basis);
}

function billDays(settlement: number, maturity: number): number {
  const [from, to] = [dayOf(settlement), dayOf(maturity)];
  const length = Math.floor(maturity) - Math.floor(settlement);
  // A bill must run at least a day and at most a year. Two dates in the same calendar year pass
  // without the exact test against the date 12 months on.
  need(length > 0 && (to.y === from.y || maturity <= serial(monthsLater(from, 12))));
  return length;
}

/** A bill of more than half a year counts as if it paid interest after the half. */
function billEquivalent(settlement: number, maturity: number, discount: number): number {
  const length = billDays(settlement, maturity);
  need(discount > 0);
  return (365 * discount) / (360 - discount * length);
}

/** French depreciation: shares of a year, the first from the day of purchase. */
function linearDepreciation(
  cost: number,
  purchased: number,
  firstEnd: number,
  salvage: number,
  period: number,
  rate: number,
  basis = 0,
): number {
  need(cost > 0 && salvage <= cost && rate > 0 && period >= 0);
  const each = cost * rate;
  const first = yearFraction(purchased, firstEnd, basis) * each;
  // Full periods that fit after the shorter first one. A cost of 1000, salvage of 100, rate of 0.3
  // and half a first year give 150 at first, then two periods of 300, then the remaining 150, and
  // 0 after that.
  const whole = Math.trunc((cost - salvage - first) / each);
  if (period === 0) return first;
  if (period <= whole) return each;
  return period === whole + 1 ? Math.max(0, cost - salvage - first - each * whole) : 0;
}

function degressiveDepreciation(
  cost: number,
  purchased: number,
  firstEnd: number,
  salvage: number,
  period: number,
  rate: number,
  basis = 0,
): number {
  // The limit on `period` also bounds the loop below.
  need(cost > 0 && salvage <= cost && rate > 0 && period >= 0 && period <= MOST_PERIODS);
  const life = 1 / rate;
  // The shorter the life, the smaller the factor that speeds up the rate. A rate of 0.15 means a
  // life of about 6.7 years, so the factor is 2.5 and the fast rate 0.375.
  const speed = life < 3 ? 1 : life < 5 ? 1.5 : life <= 6 ? 2 : 2.5;
  const fast = rate * speed;
  // Amounts are rounded to whole units in each period, and later periods build on the rounded
  // ones. With that rate, a cost of 2400 and half a first year, period 0 takes 450, and period 1
  // takes 0.375 of the remaining 1950, rounded to 731.
  let part = Math.round(yearFraction(purchased, firstEnd, basis) * fast * cost);
  let value = cost - part;
  // `value` is the book value that the rate applies to, and `left` is what may still be written
  // off before salvage is reached.
  let left = value - salvage;
  for (let n = 0; n < period; n++) {
    part = Math.round(fast * value);
    left -= part;
    // What the last two periods can't take is split between them.
    if (left < 0) return period - n <= 1 ? Math.round(value * 0.5) : 0;
    value -= part;
  }
  return part;
}

/** Dates of these functions count from 1900, also in workbooks that count from 1904. */
const shift = ({ wb }: Scope) => (wb.date1904 ? 1462 : 0);

const ofCoupons = (pick: (coupons: Coupons) => number, isDate = false) =>
  placed('nnnn?', (scope, settlement, maturity, frequency, basis) => {
    // Dates are moved to the count from 1900 for the work. A result that is itself a date is moved
    // back, so it fits the workbook; numbers of days and periods are left alone.
    const by = shift(scope);
    return pick(coupons(settlement + by, maturity + by, frequency, basis)) - (isDate ? by : 0);
  });

/** Moves the dates, which come first. */
const dated =
  <A extends (number | undefined)[]>(dates: number, work: (...args: A) => number) =>
  (scope: Scope, ...args: A): number =>
    work(...(args.map((arg, i) => (i < dates && arg !== undefined ? Math.floor(arg) + shift(scope) : arg)) as A));

/** Bonds, bills and what they yield. */
export const SECURITIES: Record<string, Definition> = {
  COUPDAYBS: ofCoupons(({ passed }) => passed),
  COUPDAYS: ofCoupons(({ length }) => length),
  COUPDAYSNC: ofCoupons(({ left }) => left),
  COUPNCD: ofCoupons(({ next }) => next, true),
  COUPNUM: ofCoupons(({ count }) => count),
  COUPPCD: ofCoupons(({ before }) => before, true),

  PRICE: placed('nnnnnnn?', dated(2, price)),
  YIELD: placed('nnnnnnn?', dated(2, yieldOf)),
  DURATION: placed('nnnnnn?', dated(2, duration)),
  MDURATION: placed(
    'nnnnnn?',
    dated(
      2,
      (a: number, b: number, rate: number, yielded: number, frequency: number, basis?: number) =>
        duration(a, b, rate, yielded, frequency, basis) / (1 + yielded / frequency),
    ),
  ),
  ODDFPRICE: placed('nnnnnnnnn?', dated(4, oddFirstPrice)),
  ODDFYIELD: placed(
    'nnnnnnnnn?',
    dated(
      4,
      (
        a: number,
        b: number,
        issue: number,
        first: number,
        rate: number,
        paid: number,
        redemption: number,
        often: number,
        basis?: number,
      ) =>
        root(
          (guess) => oddFirstPrice(a, b, issue, first, rate, guess, redemption, often, basis) - paid,
          rate || 0.05,
          -often,
        ),
    ),
  ),
  ODDLPRICE: placed(
    'nnnnnnnn?',
    dated(
      3,
      (
        a: number,
        b: number,
        last: number,
        rate: number,
        yielded: number,
        redemption: number,
        often: number,
        basis = 0,
      ) => {
        const { whole, passed, left } = oddLast(a, b, last, often, basis);
        const paid = (100 * rate) / often;
        // One payment is left, made of the redemption and the odd coupon. It is discounted with
        // simple interest, and the interest earned up to the purchase is taken off.
        return (redemption + whole * paid) / (1 + (left * yielded) / often) - passed * paid;
      },
    ),
  ),
  ODDLYIELD: placed(
    'nnnnnnnn?',
    dated(
      3,
      (
        a: number,
        b: number,
        last: number,
        rate: number,
        price_: number,
        redemption: number,
        often: number,
        basis = 0,
      ) => {
        const { whole, passed, left } = oddLast(a, b, last, often, basis);
        const paid = (100 * rate) / often;
        // The equation of ODDLPRICE solved for the yield, so no search is needed.
        return ((redemption + whole * paid) / (price_ + passed * paid) - 1) * (often / left);
      },
    ),
  ),

  ACCRINT: placed('nnnnnnn?b?', (_scope, issue, _first, settlement, rate, par, _frequency, basis = 0) => {
    need(rate > 0 && par > 0 && issue < settlement);
    // Simple interest for a share of a year: 1000 at 0.1 for half a year gives 50.
    return par * rate * yearFraction(issue, settlement, basis);
  }),
  ACCRINTM: placed('nnnnn?', (_scope, issue, settlement, rate, par, basis = 0) => {
    need(rate > 0 && par > 0 && issue < settlement);
    return par * rate * yearFraction(issue, settlement, basis);
  }),
  DISC: placed(
    'nnnnn?',
    dated(
      2,
      (a: number, b: number, paid: number, redemption: number, basis?: number) =>
        (redemption - paid) / redemption / term(a, b, basis),
    ),
  ),
  INTRATE: placed(
    'nnnnn?',
    dated(
      2,
      (a: number, b: number, paid: number, redemption: number, basis?: number) =>
        (redemption - paid) / paid / term(a, b, basis),
    ),
  ),
  RECEIVED: placed(
    'nnnnn?',
    dated(
      2,
      (a: number, b: number, paid: number, discount: number, basis?: number) =>
        paid / (1 - discount * term(a, b, basis)),
    ),
  ),
  PRICEDISC: placed(
    'nnnnn?',
    dated(
      2,
      (a: number, b: number, discount: number, redemption: number, basis?: number) =>
        redemption * (1 - discount * term(a, b, basis)),
    ),
  ),
  YIELDDISC: placed(
    'nnnnn?',
    dated(
      2,
      (a: number, b: number, paid: number, redemption: number, basis?: number) =>
        (redemption / paid - 1) / term(a, b, basis),
    ),
  ),
  PRICEMAT: placed(
    'nnnnnn?',
    dated(3, (a: number, b: number, issue: number, rate: number, yielded: number, basis = 0) => {
      // Times from issue to maturity and from issue to purchase; their difference is how long the
      // buyer holds the paper.
      const [whole, passed] = [yearFraction(issue, b, basis), yearFraction(issue, a, basis)];
      // All interest is paid at maturity, so there is a single payment to discount. At a rate and
      // yield of 0.06, bought halfway through one year, this is 100 * (1.06 / 1.03 - 0.03), about
      // 99.91.
      return 100 * ((1 + whole * rate) / (1 + (whole - passed) * yielded) - passed * rate);
    }),
  ),
  YIELDMAT: placed(
    'nnnnnn?',
    dated(3, (a: number, b: number, issue: number, rate: number, paid: number, basis = 0) => {
      const [whole, passed] = [yearFraction(issue, b, basis), yearFraction(issue, a, basis)];
      // The same equation solved for the yield, with the price brought to 1 of face value.
      return ((1 + whole * rate) / (paid / 100 + passed * rate) - 1) / (whole - passed);
    }),
  ),
  TBILLEQ: placed('nnn', dated(2, billEquivalent)),
  TBILLPRICE: placed(
    'nnn',
    dated(2, (a: number, b: number, discount: number) => 100 * (1 - (discount * billDays(a, b)) / 360)),
  ),
  TBILLYIELD: placed(
    'nnn',
    dated(2, (a: number, b: number, paid: number) => ((100 - paid) / paid) * (360 / billDays(a, b))),
  ),

  AMORLINC: placed('nnnnnnn?', (_scope, ...args) => linearDepreciation(...args)),
  AMORDEGRC: placed('nnnnnnn?', (_scope, ...args) => degressiveDepreciation(...args)),
};
