/*
 * Answers questions about a format code and rewrites it with more or fewer decimals. The answers
 * come from what `parse` finds, for kinds and decimals in the first section, while the rewriting
 * takes each section on its own and joins them again. Nothing is kept between calls.
 */
import { parse, plainCharacters, splitSections } from './format-code.ts';
import { general } from './general.ts';
import type { CellValue } from './typed-input.ts';

/** What a format code is for, and the same code with more or fewer decimals. */

export type FormatCategory =
  | 'General'
  | 'Number'
  | 'Currency'
  | 'Accounting'
  | 'Date'
  | 'Time'
  | 'Percentage'
  | 'Fraction'
  | 'Scientific'
  | 'Text'
  | 'Custom';

export const isDate = (code: string): boolean => parse(code).isDate;
export const isPercent = (code: string): boolean => (parse(code).secs[0]?.pct ?? 0) > 0;

/**
 * An m speaks against a time only where the token isn't marked `min`, so "mm:ss" is a time and
 * "m/d" is not.
 */
export function isTimeOnly(code: string): boolean {
  const [first] = parse(code).secs;
  if (first?.kind !== 'date') return false;
  return !first.toks.some((token) => token.t === 'dt' && !token.min && /^[ymdabe]/.test(token.s));
}

/** How many decimals a plain number gets. */
export function decimals(code: string): number {
  const [first] = parse(code).secs;
  return first?.kind === 'num' && !first.frac ? first.decD : 0;
}

export function category(code: string): FormatCategory {
  const { isText, secs } = parse(code);
  const [first] = secs;
  if (code === '' || code === 'General' || !first) return 'General';
  if (isText) return 'Text';
  if (first.kind === 'date') return isTimeOnly(code) ? 'Time' : 'Date';
  if (first.kind !== 'num') return 'Custom';
  if (first.frac) return 'Fraction';
  if (first.expAt >= 0) return 'Scientific';
  if (first.pct > 0) return 'Percentage';
  // This stands before the test for currency signs because "_($* 0.0_)" holds a $ too and would
  // end up there.
  if (/^_\(\S*\*|\* /.test(code)) return 'Accounting';
  if (/[$€£¥]/.test(code)) return 'Currency';
  return /^(?:0|#,##0)(?:\.0+)?$/.test(first.src) || /^(?:0|#,##0)(?:\.0+)?_\)/.test(code) ? 'Number' : 'Custom';
}

function sectionWithDecimals(src: string, delta: number): string {
  const [section] = parse(src).secs;
  if (src.trim() === '' || section?.kind !== 'num') return src;
  // Positions come from plain characters only. In `"0.0"0_0` the quoted zeros and the one after
  // the underscore are passed over, so one decimal more gives `"0.0"0.0_0`.
  const plain = Array.from(plainCharacters(src));
  const exponent = plain.findIndex(({ char }) => char.toLowerCase() === 'e');
  const number = exponent < 0 ? plain : plain.slice(0, exponent);
  const last = number.findLast(({ char }) => '0#?'.includes(char))?.at;
  const point = number.find(({ char }) => char === '.')?.at;
  if (last === undefined) return src;
  if (delta > 0) {
    return `${src.slice(0, last + 1)}${point === undefined ? '.' : ''}${'0'.repeat(delta)}${src.slice(last + 1)}`;
  }
  if (point === undefined || last < point) return src;
  // Never takes more places than there are, and the point goes with the last of them. "0.00" less
  // 2 has `last` 3 and `point` 1, so `start` is 2 and the cut moves back to the point, which
  // leaves "0".
  const removed = Math.min(last - point, -delta);
  const start = last + 1 - removed;
  return src.slice(0, start === point + 1 ? point : start) + src.slice(last + 1);
}

/** `value` tells how many decimals "General" shows now. */
export function withDecimals(code: string, delta: number, value?: CellValue): string {
  if (code === '' || code === 'General') {
    const shown = typeof value === 'number' ? general(value) : '';
    // 1.25 shows two decimals, so one more gives "0.000". An exponent form counts as having none.
    const current = shown.includes('E') ? 0 : (shown.split('.')[1]?.length ?? 0);
    const wanted = Math.max(0, current + delta);
    return wanted === 0 ? '0' : `0.${'0'.repeat(wanted)}`;
  }
  return splitSections(code)
    .map((section) => sectionWithDecimals(section, delta))
    .join(';');
}
