/*
 * Converts between positions counted from 0 and the names that cells, columns and ranges have in a
 * sheet. Names are built from columnName upwards, and parseRange goes the other way and checks the
 * sheet's limits.
 */
import type { SheetRange } from '../contract/corvel.ts';

/** The last row and column that a sheet has, counted from 0. */
export const LAST_ROW = 1_048_575;
export const LAST_COLUMN = 16_383;

/**
 * Filled as columns are asked for, so it may have gaps.
 */
const names: string[] = [];

/** 0 is "A", 26 is "AA". */
export function columnName(c: number): string {
  const known = names[c];
  if (known !== undefined) return known;
  const last = String.fromCharCode(65 + (c % 26));
  // There is no zero digit, hence the - 1: 27 gives columnName(0) + "B", which is "AB".
  const name = c < 26 ? last : columnName(Math.floor(c / 26) - 1) + last;
  names[c] = name;
  return name;
}

/**
 * "AA" is 1 * 26 + 1 - 1 = 26. An empty name gives -1.
 */
export function columnNumber(name: string): number {
  let number = 0;
  for (const letter of name.toUpperCase()) number = number * 26 + letter.charCodeAt(0) - 64;
  return number - 1;
}

export const cellName = (r: number, c: number): string => columnName(c) + String(r + 1);

export function rangeName({ r1, c1, r2, c2 }: SheetRange): string {
  const first = cellName(r1, c1);
  return r1 === r2 && c1 === c2 ? first : `${first}:${cellName(r2, c2)}`;
}

const RANGE = /^\$?([a-z]{0,3})\$?(\d*)(?::\$?([a-z]{0,3})\$?(\d*))?$/i;

/** "B2", "A1:C3", "A:B" or "1:2", with or without "$"; null for anything else. */
export function parseRange(text: string): SheetRange | null {
  const [matched, firstColumn = '', firstRow = '', secondColumn, secondRow] = RANGE.exec(text.trim()) ?? [];
  if (matched === undefined || !(firstColumn || firstRow)) return null;
  const [lastColumn, lastRow] = [secondColumn ?? firstColumn, secondRow ?? firstRow];
  // Both ends must be of one sort, so "A1:B" is refused.
  if (Boolean(firstColumn) !== Boolean(lastColumn) || Boolean(firstRow) !== Boolean(lastRow)) return null;
  // A lone "B" or "2" is no range.
  if (secondColumn === undefined && !(firstColumn && firstRow)) return null;
  const columns = firstColumn ? [columnNumber(firstColumn), columnNumber(lastColumn)] : [0, LAST_COLUMN];
  const rows = firstRow ? [Number(firstRow) - 1, Number(lastRow) - 1] : [0, LAST_ROW];
  // Corners may come in either order: "C3:A1" equals "A1:C3".
  const range = { r1: Math.min(...rows), c1: Math.min(...columns), r2: Math.max(...rows), c2: Math.max(...columns) };
  return range.r1 >= 0 && range.r2 <= LAST_ROW && range.c2 <= LAST_COLUMN ? range : null;
}
