/*
 * Turns typed text into a cell value and, where one suits, a number format. `parseInput` tries the
 * readings in a fixed order: empty, truth value, error, number, date with time, time alone, date
 * alone. A reading that fails yields null and lets the next one try; when none fits, the original
 * text is the value. Nothing is kept between calls, but dates without a year depend on the current
 * clock.
 */
import { dateToSerial } from './serial-dates.ts';

/** What somebody types into a cell, recognised as a number, date, time, truth value or error, in English. */

export interface ErrorValue {
  /** Such as "#N/A". */
  e: string;
}

export type CellValue = null | number | boolean | string | ErrorValue;

/**
 * A plain number has a null `fmt`; empty input, text, truth values and errors have none at all.
 */
export interface TypedInput {
  v: CellValue;
  /** A format that suits it. */
  fmt?: string | null;
}

/**
 * Looked up with upper-cased input, so entries must be in capitals, and none may contain a space
 * because of the split.
 */
const ERRORS = new Set('#NULL! #DIV/0! #VALUE! #REF! #NAME? #NUM! #N/A #GETTING_DATA #SPILL! #CALC!'.split(' '));

const MONTHS = [
  'january',
  'february',
  'march',
  'april',
  'may',
  'june',
  'july',
  'august',
  'september',
  'october',
  'november',
  'december',
];

const CURRENCY = '"$"#,##0_);[Red]\\("$"#,##0\\)';
const CURRENCY_DECIMALS = '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)';

/* ----------------------------------------------------------------- numbers */

function parseMixedFraction(text: string): TypedInput | null | undefined {
  const [, sign, whole, numerator, denominator] = /^([+-]?)(\d+) +(\d+)\/(\d+)$/.exec(text) ?? [];
  // Undefined means that this is no mixed fraction, so `parseNumber` goes on; null means that it
  // looks like one but is refused, as "1 5/4" is. The whole part is required, which leaves "1/2"
  // to the dates.
  if (denominator === undefined) return undefined;
  if (Number(denominator) === 0 || Number(numerator) >= Number(denominator)) return null;
  const value = Number(whole) + Number(numerator) / Number(denominator);
  // The sign applies to the sum: "-3 1/4" is -(3 + 0.25), not -3 + 0.25.
  return { v: sign === '-' ? -value : value, fmt: Number(denominator) < 10 ? '# ?/?' : '# ??/??' };
}

interface Marks {
  parentheses: boolean;
  minus: boolean;
  currency: boolean;
  percent: boolean;
}

/** Takes off what stands around the digits. */
function peel(text: string): { rest: string; marks: Marks } {
  const marks: Marks = { parentheses: false, minus: false, currency: false, percent: false };
  let rest = text;
  // Removes one match and trims, so that the next anchored pattern meets the following mark
  // directly. "- $ 1,234.5" loses "-", then "$", and leaves "1,234.5".
  const take = (pattern: RegExp): string | undefined => {
    const found = pattern.exec(rest);
    if (found) rest = rest.replace(pattern, '').trim();
    return found?.[0];
  };
  const takeSign = () => {
    if (take(/^[+-]/) === '-') marks.minus = true;
  };
  if (rest.startsWith('(') && rest.endsWith(')')) {
    marks.parentheses = true;
    rest = rest.slice(1, -1).trim();
  }
  takeSign();
  if (take(/^\$/)) {
    marks.currency = true;
    takeSign();
  }
  if (take(/\$$/)) marks.currency = true;
  if (take(/%$/)) marks.percent = true;
  if (!marks.minus) takeSign();
  return { rest, marks };
}

/**
 * Commas must separate full groups of three, so "1,23" fails. Every part is optional to admit
 * ".5", which means that an empty text matches too and has to be refused afterwards.
 */
const PLAIN_NUMBER = /^(\d{1,3}(?:,\d{3})+|\d*)(?:\.(\d*))?(?:e([+-]?\d+))?$/i;

export function parseNumber(text: string): TypedInput | null {
  const trimmed = text.trim();
  const fraction = parseMixedFraction(trimmed);
  if (fraction !== undefined) return fraction;
  const { rest, marks } = peel(trimmed);
  const [matched, integer = '', decimals = '', exponent] = PLAIN_NUMBER.exec(rest) ?? [];
  const grouped = integer.includes(',');
  if (matched === undefined || integer + decimals === '') return null;
  if (exponent !== undefined && (marks.percent || marks.currency || grouped)) return null;
  // Parentheses already mean negative, so "(-5)" is refused.
  if (marks.parentheses && marks.minus) return null;

  // The pieces are joined into one literal, "1,234.5" becoming "1234.5e0", so the number is
  // converted in a single step. A huge exponent gives Infinity, which `parseInput` turns back into
  // text.
  const magnitude = Number(`${integer.replaceAll(',', '') || '0'}.${decimals || '0'}e${exponent ?? 0}`);
  const value = marks.parentheses || marks.minus ? -magnitude : magnitude;
  // The order of these cases decides the format when marks are combined: percent comes before
  // currency, and currency before grouping.
  if (marks.percent) {
    return { v: value / 100, fmt: decimals ? `0.${'0'.repeat(decimals.length)}%` : '0%' };
  }
  if (marks.currency) return { v: value, fmt: decimals ? CURRENCY_DECIMALS : CURRENCY };
  if (exponent !== undefined) return { v: value, fmt: '0.00E+00' };
  if (grouped) return { v: value, fmt: decimals ? '#,##0.00' : '#,##0' };
  return { v: value, fmt: null };
}

/* --------------------------------------------------------- times and dates */

interface Recognised {
  v: number;
  fmt: string;
}

const TIME = /^(\d{1,2})(?::(\d{1,2})(?::(\d{1,2}(?:\.\d*)?))?)?(?:\s*([ap])m?)?$/i;

function parseTime(text: string): (Recognised & { suffix: boolean }) | null {
  const [matched, hours, minutes, seconds, half] = TIME.exec(text) ?? [];
  // The pattern also matches bare digits, which are a time only with minutes or an am/pm mark.
  if (matched === undefined || (minutes === undefined && half === undefined)) return null;
  const suffix = half !== undefined;
  let hour = Number(hours);
  if (Number(minutes ?? 0) > 59 || Number(seconds ?? 0) >= 60 || (suffix && hour > 12)) return null;
  // The remainder makes 12 am hour 0 and 12 pm hour 12, while 1 pm becomes 13.
  if (suffix) hour = (hour % 12) + (half.toLowerCase() === 'p' ? 12 : 0);
  const time = seconds === undefined ? 'h:mm' : 'h:mm:ss';
  // "25:00" is 25/24 of a day; `[h]` shows it as 25 hours instead of wrapping to 1.
  const fmt = suffix ? `${time} AM/PM` : seconds === undefined && hour >= 24 ? '[h]:mm' : time;
  return { v: (hour * 3600 + Number(minutes ?? 0) * 60 + Number(seconds ?? 0)) / 86_400, fmt, suffix };
}

/** 29 and 30 typed as a year are 2029 and 1930. */
function fullYear(typed: string): number {
  const year = Number(typed);
  if (typed.length > 2) return year;
  return year + (year < 30 ? 2000 : 1900);
}

/** 0 for what is no month's name. */
function monthNamed(name: string): number {
  const lower = name.toLowerCase();
  if (lower === 'sept') return 9;
  // Two letters could fit several months, as "ju" does. An unknown name gives -1 + 1 = 0, which
  // `day` refuses as a month.
  return lower.length < 3 ? 0 : MONTHS.findIndex((month) => month.startsWith(lower)) + 1;
}

function parseDate(text: string, date1904: boolean): Recognised | null {
  const thisYear = new Date().getFullYear();

  function day(y: number, m: number, d: number, fmt: string): Recognised | null {
    // Day 0 of the following month is the last day of month `m`. February 1900 gets 29 days to
    // match serial 60 in `dateToSerial`.
    const monthDays = y === 1900 && m === 2 ? 29 : new Date(Date.UTC(y, m, 0)).getUTCDate();
    if (m < 1 || m > 12 || d < 1 || d > monthDays || y < (date1904 ? 1904 : 1900) || y > 9999) return null;
    return { v: dateToSerial(y, m, d, date1904), fmt };
  }

  const american = /^(\d{1,2})[/-](\d{1,2})[/-](\d{1,4})$/.exec(text);
  if (american) return day(fullYear(american[3]!), Number(american[1]), Number(american[2]), 'm/d/yyyy');
  const international = /^(\d{4})[/-](\d{1,2})[/-](\d{1,2})$/.exec(text);
  if (international) {
    return day(Number(international[1]), Number(international[2]), Number(international[3]), 'm/d/yyyy');
  }
  const short = /^(\d{1,2})[/-](\d{1,2})$/.exec(text);
  if (short) {
    const [month, second] = [Number(short[1]), short[2]!];
    // A second number that is no day of that month is read as a year: "2/30" becomes 1 February
    // 1930.
    return day(thisYear, month, Number(second), 'd-mmm') ?? day(fullYear(second), month, 1, 'mmm-yy');
  }
  const dayFirst = /^(\d{1,2})[ -]([a-z]+)\.?(?:[ ,-]+(\d{2,4}))?$/i.exec(text);
  if (dayFirst) {
    const [, d, month, year] = dayFirst;
    return year === undefined
      ? day(thisYear, monthNamed(month!), Number(d), 'd-mmm')
      : day(fullYear(year), monthNamed(month!), Number(d), 'd-mmm-yy');
  }
  const monthFirst = /^([a-z]+)\.?[ -](\d{1,2})(?:(?:, *| +|-)(\d{2,4}))?$/i.exec(text);
  if (monthFirst) {
    const [, month, d, year] = monthFirst;
    if (year !== undefined) return day(fullYear(year), monthNamed(month!), Number(d), 'd-mmm-yy');
    return day(thisYear, monthNamed(month!), Number(d), 'd-mmm') ?? day(fullYear(d!), monthNamed(month!), 1, 'mmm-yy');
  }
  // Reached by "March 2020" because the pattern before it allows the day only two digits.
  const monthOnly = /^([a-z]+)\.?[ -](\d{4})$/i.exec(text);
  return monthOnly ? day(Number(monthOnly[2]), monthNamed(monthOnly[1]!), 1, 'mmm-yy') : null;
}

/** The time that a text ends in, with the date before it. */
const DATE_AND_TIME = /^(.*\S) +(\d{1,2}:\d{1,2}(?::\d{1,2}(?:\.\d*)?)?(?: *[ap]m?)?)$/i;

/** What is typed into a cell. Text that means nothing else stays as it was typed. */
export function parseInput(text: string | null | undefined, { date1904 = false } = {}): TypedInput {
  if (text == null || text === '') return { v: null };
  const trimmed = text.trim();
  const upper = trimmed.toUpperCase();
  // Spaces alone are kept as text, unlike an empty string, which gives null.
  if (trimmed === '') return { v: text };
  if (upper === 'TRUE' || upper === 'FALSE') return { v: upper === 'TRUE' };
  if (ERRORS.has(upper)) return { v: { e: upper } };
  const number = parseNumber(trimmed);
  // An overflow such as "1e999" ends here as text and is not tried as a date.
  if (number) return Number.isFinite(number.v) ? number : { v: text };
  const [, datePart, timePart] = DATE_AND_TIME.exec(trimmed) ?? [];
  if (datePart !== undefined && timePart !== undefined) {
    const [date, time] = [parseDate(datePart, date1904), parseTime(timePart)];
    // Both halves must be valid. Whole days and the day's fraction simply add up: "3/1/2024 6:00"
    // is 45,352 + 0.25.
    if (date && time) return { v: date.v + time.v, fmt: time.suffix ? 'm/d/yyyy h:mm AM/PM' : 'm/d/yyyy h:mm' };
  }
  const recognised = parseTime(trimmed) ?? parseDate(trimmed, date1904);
  // Copied field by field so that `suffix` from `parseTime` does not reach the caller.
  return recognised ? { v: recognised.v, fmt: recognised.fmt } : { v: text };
}
