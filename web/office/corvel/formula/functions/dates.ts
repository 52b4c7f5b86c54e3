/*
 * Provides the worksheet functions for dates and times, and calendar helpers for other modules.
 * Arguments become serial numbers, whose whole part is the day and whose fraction is the time.
 * Work on months and years goes through a Day and, where a date is wanted, back to a serial. Both
 * conversions need the same date1904 setting, which the worksheet functions take from the workbook
 * in their scope.
 */
import { dateToSerial, jsDateToSerial, serialToParts } from '../../../../../src/common/number-formats/serial-dates.ts';
import { parseInput } from '../../../../../src/common/number-formats/typed-input.ts';
import type { CellValue } from '../../model/cell.ts';
import type { Scope } from '../scope.ts';
import { eachValue, fail, NUM, toNumber, VALUE, type Value } from '../values.ts';
import { type Definition, fn, placed } from './definition.ts';

const DAY_SECONDS = 86_400;
/** 31 December 9999. */
const LAST_DAY = 2_958_465;

/**
 * Months count from 1 here, so calls to Date.UTC that mean this month pass m - 1.
 */
export interface Day {
  y: number;
  m: number;
  d: number;
}

/** Days of the calendar; years that are whole on both sides count the same everywhere. */
export function dayOf(serial: number, date1904 = false): Day {
  if (serial < 0) return fail(NUM);
  const { y, m, d } = serialToParts(Math.floor(serial), date1904);
  return { y, m, d };
}

const serialOf = ({ y, m, d }: Day, date1904 = false) => dateToSerial(y, m, d, date1904);
/**
 * Day 0 of the next month is the last of this one. As Date.UTC counts months from 0, m already
 * names the next month.
 */
export const daysInMonth = (y: number, m: number): number => new Date(Date.UTC(y, m, 0)).getUTCDate();
const isLeap = (y: number) => daysInMonth(y, 2) === 29;

/** The same day so many months later, or the last of that month. */
export function monthsLater({ y, m, d }: Day, months: number, toEnd = false): Day {
  // Counts months in one running number, so that years carry by themselves. 31 January 2024 plus 1
  // gives 24289, which is year 2024 and month 2, and the day is cut to 29.
  const total = y * 12 + (m - 1) + Math.trunc(months);
  const [year, month] = [Math.floor(total / 12), (total % 12) + 1];
  const last = daysInMonth(year, month);
  return { y: year, m: month, d: toEnd ? last : Math.min(d, last) };
}

/** A date that may be given as a text. */
function dateArgument({ wb }: Scope, value: CellValue): number {
  // Only texts are parsed as typed input, and one that doesn't give a number fails. The fraction
  // of the result is kept, as the clock functions need it.
  if (typeof value !== 'string') return toNumber(value);
  const parsed = parseInput(value.trim(), { date1904: wb.date1904 }).v;
  return typeof parsed === 'number' ? parsed : fail(VALUE);
}

/** 1 is Sunday. */
export function weekday(serial: number, date1904: boolean): number {
  const { y, m, d } = dayOf(serial, date1904);
  return new Date(Date.UTC(y, m - 1, d)).getUTCDay() + 1;
}

/** On which day a week begins, as 0 for Sunday, by the number that formulas use. */
const WEEK_STARTS: Record<number, number> = { 1: 0, 2: 1, 11: 1, 12: 2, 13: 3, 14: 4, 15: 5, 16: 6, 17: 0 };

/**
 * Moves to the Thursday of the same week and counts weeks in that day's year; Sunday counts as 7,
 * so it closes a week. 1 January 2021 is a Friday and moves to 31 December 2020, day 366, which
 * gives week 53.
 */
function isoWeek({ y, m, d }: Day): number {
  const date = new Date(Date.UTC(y, m - 1, d));
  // A week belongs to the year that has its Thursday.
  date.setUTCDate(date.getUTCDate() + 4 - (date.getUTCDay() || 7));
  return Math.ceil(((date.getTime() - Date.UTC(date.getUTCFullYear(), 0, 1)) / 864e5 + 1) / 7);
}

function weekNumber(day: Day, type: number): number {
  if (type === 21) return isoWeek(day);
  const start = WEEK_STARTS[type] ?? fail(NUM);
  const first = new Date(Date.UTC(day.y, 0, 1)).getUTCDay();
  const passed = (Date.UTC(day.y, day.m - 1, day.d) - Date.UTC(day.y, 0, 1)) / 864e5;
  // Week 1 holds 1 January, however short it is; the added term is the number of its days that lie
  // in the old year. In 2021, with weeks from Sunday, that is 5, so 2 January is in week 1 and 3
  // January in week 2.
  return Math.floor((passed + ((first - start + 7) % 7)) / 7) + 1;
}

/** Days of 30 to the month. The American way treats the ends of months differently. */
export function days360(from: Day, to: Day, european: boolean): number {
  let [d1, d2] = [from.d, to.d];
  if (european) [d1, d2] = [Math.min(d1, 30), Math.min(d2, 30)];
  else {
    // The start has to be settled first, since the end depends on it. From 31 January to 31 March
    // both become 30, which makes 60 days; from 15 January the end stays 31, which makes 76.
    if (d1 === daysInMonth(from.y, from.m)) d1 = 30;
    if (d2 === 31 && d1 === 30) d2 = 30;
  }
  return (to.y - from.y) * 360 + (to.m - from.m) * 30 + (d2 - d1);
}

/** The share of a year between two dates, counted in one of the five ways of finance. */
export function yearFraction(a: number, b: number, basis: number, date1904 = false): number {
  // The order of the dates doesn't matter, so the share is never negative. Times of day are
  // dropped.
  const [start, end] = [Math.min(a, b), Math.max(a, b)].map(Math.floor) as [number, number];
  const [from, to] = [dayOf(start, date1904), dayOf(end, date1904)];
  switch (Math.trunc(basis)) {
    case 0: {
      const lastOfFebruary = (day: Day) => day.m === 2 && day.d === daysInMonth(day.y, 2);
      // From 28 February 2023 to 29 February 2024 the start counts as day 30. Without raising the
      // end as well, the year would have 359 days.
      const adjusted = lastOfFebruary(from) && lastOfFebruary(to) ? { ...to, d: 30 } : to;
      return days360(from, adjusted, false) / 360;
    }
    case 1: {
      const years = to.y - from.y + 1;
      // True for dates up to one year apart, even across a new year. Longer spans are divided by
      // an average year instead.
      const withinYear =
        to.y === from.y || (to.y === from.y + 1 && (to.m < from.m || (to.m === from.m && to.d <= from.d)));
      if (withinYear) {
        const leapDay = [from.y, to.y].some((y) => {
          // NaN makes both comparisons below false, so a year without a leap day never counts.
          const day = isLeap(y) ? serialOf({ y, m: 2, d: 29 }, date1904) : NaN;
          return day >= start && day <= end;
        });
        // From 1 July 2023 to 1 March 2024 there are 244 days with a leap day among them, so the
        // share is 244/366.
        const length = leapDay || (to.y === from.y && isLeap(to.y)) ? 366 : 365;
        return (end - start) / length;
      }
      // Takes the mean length of all calendar years touched: for 2022 to 2024 that is 1096 / 3
      // days.
      const days = Array.from({ length: years }, (_, i) => (isLeap(from.y + i) ? 366 : 365)).reduce((x, y) => x + y, 0);
      return (end - start) / (days / years);
    }
    case 2:
      return (end - start) / 360;
    case 3:
      return (end - start) / 365;
    case 4:
      return days360(from, to, true) / 360;
    default:
      return fail(NUM);
  }
}

function dateDifference(from: number, to: number, unit: string, date1904: boolean): number {
  if (from > to) return fail(NUM);
  const [a, b] = [dayOf(from, date1904), dayOf(to, date1904)];
  // The last month counts only once its day is reached: 31 January to 28 February gives 0.
  const months = (b.y - a.y) * 12 + b.m - a.m - (b.d < a.d ? 1 : 0);
  switch (unit.toLowerCase()) {
    case 'y':
      return Math.floor(months / 12);
    case 'm':
      return months;
    case 'd':
      return Math.floor(to) - Math.floor(from);
    case 'ym':
      return months % 12;
    case 'md':
      // When the day isn't reached yet, the days of the month before the end are borrowed: 20
      // January to 10 March 2023 gives 10 + 28 - 20 = 18. Before January that is December of the
      // previous year.
      return b.d >= a.d ? b.d - a.d : b.d + daysInMonth(b.m === 1 ? b.y - 1 : b.y, b.m === 1 ? 12 : b.m - 1) - a.d;
    case 'yd': {
      // Moves the start to its latest anniversary that isn't after the end. From 20 November 2022
      // to 10 March 2024 it counts from 20 November 2023, which gives 111.
      const before = b.m < a.m || (b.m === a.m && b.d < a.d);
      return Math.floor(to) - serialOf({ ...a, y: before ? b.y - 1 : b.y }, date1904);
    }
    default:
      return fail(NUM);
  }
}

/** The days off in a week, Monday first: by a number, or as a text of seven zeros and ones. */
function daysOff(weekend: CellValue): boolean[] {
  if (typeof weekend === 'string') {
    // A week with no workday at all is refused, as workday would search to the last date in vain.
    return /^[01]{7}$/.test(weekend) && weekend !== '1111111' ? Array.from(weekend, (day) => day === '1') : fail(VALUE);
  }
  const code = weekend === null ? 1 : toNumber(weekend);
  const off = Array.from({ length: 7 }, () => false);
  if (code >= 1 && code <= 7) {
    // Index 0 is Monday. Codes 1 to 7 take two days in a row, 1 being Saturday and Sunday; codes
    // 11 to 17 take one, 11 being Sunday.
    off[(code + 4) % 7] = true;
    off[(code + 5) % 7] = true;
  } else if (code >= 11 && code <= 17) off[(code - 5) % 7] = true;
  else fail(NUM);
  return off;
}

/**
 * Prepares the days off and the holidays once, and returns a quick test for single days. The test
 * needs whole serials, as it looks them up among floored holidays; both callers floor theirs.
 */
function isWorkday({ wb }: Scope, weekend: CellValue, holidays: Value | undefined): (serial: number) => boolean {
  const off = daysOff(weekend);
  const free = new Set<number>();
  if (holidays !== undefined) {
    eachValue(holidays, (value) => {
      if (value !== null) free.add(Math.floor(toNumber(value)));
    });
  }
  // Turns the weekday, where Sunday is 1, into the index of daysOff: Monday's 2 becomes 0 and
  // Sunday's 1 becomes 6.
  return (serial) => !off[(weekday(serial, wb.date1904) + 5) % 7] && !free.has(serial);
}

function networkDays(scope: Scope, from: number, to: number, weekend: CellValue, holidays?: Value): number {
  const works = isWorkday(scope, weekend, holidays);
  const [start, end] = [Math.min(from, to), Math.max(from, to)].map(Math.floor) as [number, number];
  // Also bounds the loop below, which visits each day in turn.
  if (start < 0 || end > LAST_DAY) return fail(NUM);
  let count = 0;
  for (let day = start; day <= end; day++) if (works(day)) count++;
  // Both ends are counted, and dates given in reverse make the count negative.
  return from > to ? -count : count;
}

/**
 * Steps day by day and counts only workdays, never the start itself: one day after a Friday is
 * Monday when weekends are free. With 0 days the start comes back even if it is a day off.
 */
function workday(scope: Scope, from: number, days: number, weekend: CellValue, holidays?: Value): number {
  const works = isWorkday(scope, weekend, holidays);
  const step = Math.sign(days);
  let [day, left] = [Math.floor(from), Math.abs(Math.trunc(days))];
  while (left > 0) {
    day += step;
    if (day < 0 || day > LAST_DAY) return fail(NUM);
    if (works(day)) left--;
  }
  return day;
}

const clock = (part: (seconds: number) => number) =>
  placed('v', (scope, value) => {
    const serial = dateArgument(scope, value);
    if (serial < 0) return fail(NUM);
    // Rounds to whole seconds before the parts are taken, so that hour, minute and second agree. A
    // time that rounds up to 86400 wraps to midnight.
    return part(Math.round((serial % 1) * DAY_SECONDS) % DAY_SECONDS);
  });

const datePart = (part: keyof Day) =>
  placed('v', (scope, value) => dayOf(dateArgument(scope, value), scope.wb.date1904)[part]);

export const DATES: Record<string, Definition> = {
  DATE: placed('nnn', ({ wb }, year, month, day) => {
    // Years below 1900 count from there: 124 means 2024.
    const y = Math.trunc(year) < 1900 ? Math.trunc(year) + 1900 : Math.trunc(year);
    const first = monthsLater({ y, m: 1, d: 1 }, Math.trunc(month) - 1);
    // Days are added to the first of the month, so they may run over: day 30 of February 2024 is 1
    // March, and day 0 the last of January.
    const serial = serialOf(first, wb.date1904) + Math.trunc(day) - 1;
    return serial < 0 || first.y > 9999 ? fail(NUM) : serial;
  }),
  TIME: fn('nnn', (hour, minute, second) => {
    const seconds = Math.trunc(hour) * 3600 + Math.trunc(minute) * 60 + Math.trunc(second);
    // Whole days are dropped, so 25 hours give one o'clock. Minutes and seconds beyond 59 have
    // already carried over in the sum.
    return seconds < 0 ? fail(NUM) : (seconds % DAY_SECONDS) / DAY_SECONDS;
  }),
  DATEVALUE: placed('t', (scope, text) => Math.floor(dateArgument(scope, text))),
  TIMEVALUE: placed('t', (scope, text) => dateArgument(scope, text) % 1),
  NOW: placed('', ({ wb }) => jsDateToSerial(new Date(), wb.date1904), { volatile: true }),
  TODAY: placed('', ({ wb }) => Math.floor(jsDateToSerial(new Date(), wb.date1904)), { volatile: true }),
  YEAR: datePart('y'),
  MONTH: datePart('m'),
  DAY: datePart('d'),
  HOUR: clock((seconds) => Math.floor(seconds / 3600)),
  MINUTE: clock((seconds) => Math.floor(seconds / 60) % 60),
  SECOND: clock((seconds) => seconds % 60),
  WEEKDAY: placed('vn?', (scope, value, type = 1) => {
    const day = weekday(dateArgument(scope, value), scope.wb.date1904);
    if (type === 3) return (day + 5) % 7;
    const start = WEEK_STARTS[type] ?? fail(NUM);
    // Counts from 1 at the chosen first day. With type 2 the week starts on Monday, and a Sunday
    // gives (1 - 1 - 1 + 7) % 7 + 1 = 7.
    return ((day - 1 - start + 7) % 7) + 1;
  }),
  WEEKNUM: placed('vn?', (scope, value, type = 1) =>
    weekNumber(dayOf(dateArgument(scope, value), scope.wb.date1904), type),
  ),
  ISOWEEKNUM: placed('v', (scope, value) => isoWeek(dayOf(dateArgument(scope, value), scope.wb.date1904))),
  EDATE: placed('vn', (scope, value, months) => {
    const { date1904 } = scope.wb;
    return serialOf(monthsLater(dayOf(dateArgument(scope, value), date1904), months), date1904);
  }),
  EOMONTH: placed('vn', (scope, value, months) => {
    // With 0 months this is the end of the date's own month.
    const { date1904 } = scope.wb;
    return serialOf(monthsLater(dayOf(dateArgument(scope, value), date1904), months, true), date1904);
  }),
  DAYS: placed('vv', (scope, to, from) => Math.floor(dateArgument(scope, to)) - Math.floor(dateArgument(scope, from))),
  DAYS360: placed('vvb?', (scope, from, to, european = false) => {
    const { date1904 } = scope.wb;
    return days360(dayOf(dateArgument(scope, from), date1904), dayOf(dateArgument(scope, to), date1904), european);
  }),
  DATEDIF: placed('vvt', (scope, from, to, unit) =>
    dateDifference(dateArgument(scope, from), dateArgument(scope, to), unit, scope.wb.date1904),
  ),
  YEARFRAC: placed('vvn?', (scope, from, to, basis = 0) =>
    yearFraction(dateArgument(scope, from), dateArgument(scope, to), basis, scope.wb.date1904),
  ),
  NETWORKDAYS: placed('vva?', (scope, from, to, holidays) =>
    networkDays(scope, dateArgument(scope, from), dateArgument(scope, to), 1, holidays),
  ),
  'NETWORKDAYS.INTL': placed('vvv?a?', (scope, from, to, weekend = 1, holidays) =>
    networkDays(scope, dateArgument(scope, from), dateArgument(scope, to), weekend, holidays),
  ),
  WORKDAY: placed('vna?', (scope, from, days, holidays) =>
    workday(scope, dateArgument(scope, from), days, 1, holidays),
  ),
  'WORKDAY.INTL': placed('vnv?a?', (scope, from, days, weekend = 1, holidays) =>
    workday(scope, dateArgument(scope, from), days, weekend, holidays),
  ),
};
