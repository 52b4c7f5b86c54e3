/*
 * Compares cell values and tests them against conditions. `order` ranks two values of any kind,
 * and `satisfies` builds all its operators on it after sorting out errors. `isInPeriod` stands
 * apart: it turns the current date into serial numbers and checks a day against the bounds of a
 * named period.
 */
import { dateToSerial, serialToParts } from '../../../../src/common/number-formats/serial-dates.ts';
import type { CellValue } from './cell.ts';
import type { Comparison } from './rules.ts';

/** Numbers come before texts, and those before truth values. */
const rankOf = (value: CellValue): number => (typeof value === 'string' ? 1 : typeof value === 'boolean' ? 2 : 0);

export function order(a: CellValue, b: CellValue): number {
  // A blank counts as what it is compared with.
  const blank = (other: CellValue) => (typeof other === 'string' ? '' : typeof other === 'boolean' ? false : 0);
  // Two blanks both become 0 and are equal; a blank also equals an empty text, false or 0.
  const [left, right] = [a ?? blank(b), b ?? blank(a)];
  if (rankOf(left) !== rankOf(right)) return rankOf(left) - rankOf(right);
  // Case doesn't count but accents do: "a" equals "A" and differs from "á".
  if (typeof left === 'string' && typeof right === 'string')
    return left.localeCompare(right, undefined, { sensitivity: 'accent' });
  return Number(left) - Number(right);
}

export function satisfies(value: CellValue, operator: Comparison, first: CellValue, second: CellValue): boolean {
  // An error meets no condition, not even `notEqual`. Blanks pass on to `order`.
  if ([value, first, second].some((part) => typeof part === 'object' && part !== null)) return false;
  // Bounds may come in either order: between 10 and 5 means 5 to 10.
  const [low, high] = order(first, second) <= 0 ? [first, second] : [second, first];
  switch (operator) {
    case 'equal':
      return order(value, first) === 0;
    case 'notEqual':
      return order(value, first) !== 0;
    case 'greaterThan':
      return order(value, first) > 0;
    case 'lessThan':
      return order(value, first) < 0;
    case 'greaterThanOrEqual':
      return order(value, first) >= 0;
    case 'lessThanOrEqual':
      return order(value, first) <= 0;
    case 'between':
      return order(value, low) >= 0 && order(value, high) <= 0;
    case 'notBetween':
      return order(value, low) < 0 || order(value, high) > 0;
  }
}

/** Whether a day lies in a period that is named by today, as "lastWeek" or "M3" for any March. */
export function isInPeriod(day: number, period: string, date1904: boolean): boolean {
  const now = new Date();
  // `Date.UTC` carries months over, so month -1 is December of the year before and callers needn't
  // care about the year's ends.
  const serial = (year: number, month: number, date: number) => {
    const moved = new Date(Date.UTC(year, month, date));
    return dateToSerial(moved.getUTCFullYear(), moved.getUTCMonth() + 1, moved.getUTCDate(), date1904);
  };
  const [year, month] = [now.getFullYear(), now.getMonth()];
  const today = serial(year, month, now.getDate());
  const sunday = today - now.getDay();
  // The end is excluded, so periods can end where the next begins.
  const within = (from: number, to: number) => day >= from && day < to;
  switch (period) {
    case 'today':
      return day === today;
    case 'yesterday':
      return day === today - 1;
    case 'tomorrow':
      return day === today + 1;
    case 'last7Days':
      return within(today - 6, today + 1);
    case 'lastWeek':
      return within(sunday - 7, sunday);
    case 'thisWeek':
      return within(sunday, sunday + 7);
    case 'nextWeek':
      return within(sunday + 7, sunday + 14);
    case 'lastMonth':
      return within(serial(year, month - 1, 1), serial(year, month, 1));
    case 'thisMonth':
      return within(serial(year, month, 1), serial(year, month + 1, 1));
    case 'nextMonth':
      return within(serial(year, month + 1, 1), serial(year, month + 2, 1));
    case 'lastQuarter':
    case 'thisQuarter':
    case 'nextQuarter': {
      // In May `month` is 4, so this quarter starts at 3, the last at 0 and the next at 6.
      const first = month - (month % 3) + 3 * { last: -1, this: 0, next: 1 }[period.slice(0, 4) as 'last'];
      return within(serial(year, first, 1), serial(year, first + 3, 1));
    }
    case 'lastYear':
    case 'thisYear':
    case 'nextYear': {
      const wanted = year + { last: -1, this: 0, next: 1 }[period.slice(0, 4) as 'last'];
      return within(serial(wanted, 0, 1), serial(wanted + 1, 0, 1));
    }
    case 'yearToDate':
      return within(serial(year, 0, 1), today + 1);
    default: {
      // "Q2" takes months 4 to 6 of any year, as 5 / 3 rounds up to 2. A period that doesn't match
      // gives false.
      const [, kind, number] = /^([MQ])(\d+)$/.exec(period) ?? [];
      const { m } = serialToParts(day, date1904);
      return kind === 'M' ? m === Number(number) : kind === 'Q' && Math.ceil(m / 3) === Number(number);
    }
  }
}
