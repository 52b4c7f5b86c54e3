import { parseInput, parseNumber } from '../../../../src/common/number-formats/typed-input.ts';
import type { CellValue, ErrorValue } from '../model/cell.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';

/* ------------------------------------------------------------------ errors */

const error = (e: string): ErrorValue => Object.freeze({ e });

export const NULL = error('#NULL!');
export const DIV0 = error('#DIV/0!');
export const VALUE = error('#VALUE!');
export const REF = error('#REF!');
export const NAME = error('#NAME?');
export const NUM = error('#NUM!');
export const NA = error('#N/A');
export const SPILL = error('#SPILL!');
export const CALC = error('#CALC!');

/** Ends the work on a function whose result is an error. */
export class Failure {
  readonly error: ErrorValue;

  constructor(value: ErrorValue) {
    this.error = value;
  }
}

export function fail(value: ErrorValue): never {
  throw new Failure(value);
}

/* ------------------------------------------------------------------ values */

/** More results than this would take the tab's memory. */
export const MOST_RESULTS = 5_000_000;

/** Results in rows and columns. */
export class Matrix {
  readonly rows: readonly (readonly CellValue[])[];

  constructor(rows: readonly (readonly CellValue[])[]) {
    this.rows = rows;
  }

  get height(): number {
    return this.rows.length;
  }

  get width(): number {
    return this.rows[0]?.length ?? 0;
  }

  get(r: number, c: number): CellValue {
    return this.rows[r]?.[c] ?? null;
  }

  static build(height: number, width: number, at: (r: number, c: number) => CellValue): Matrix {
    // Rows without any columns take memory too.
    if (height * Math.max(1, width) > MOST_RESULTS) return fail(NUM);
    return new Matrix(Array.from({ length: height }, (_, r) => Array.from({ length: width }, (_cell, c) => at(r, c))));
  }
}

/** What formulas have found out about a range, for others that ask the same. */
export interface RangeNotes {
  /** By the name of the function. */
  readonly totals: Map<string, number>;
  /** So many formulas have compared its numbers with one of their own, and these in order once that is worth it. */
  comparisons: number;
  sorted?: Float64Array;
}

/** Reads cells, each with the result that it has by now. */
export interface CellReader {
  value: (sheet: Sheet, r: number, c: number) => CellValue;
  /** Visits what is stored. */
  each: (area: Area, visit: (value: CellValue, r: number, c: number) => void) => void;
  /**
   * Where in the first column of an area the value stands, counted from its top, or -1. Undefined from one that keeps no
   * index.
   */
  find?: (area: Area, value: Exclude<CellValue, null>) => number | undefined;
  /**
   * Lists of rows among which are all of the area that hold one of the values, in any letter case and as a number in any
   * spelling. Undefined where only reading the cells tells.
   */
  rowsLike?: (area: Area, values: readonly CellValue[]) => (readonly number[])[] | undefined;
  /** Undefined for a short range. */
  notes?: (area: Area) => RangeNotes | undefined;
  /** What the sheet itself says, remembered. */
  used?: (sheet: Sheet) => SheetRange | null;
}

export interface Area extends SheetRange {
  readonly sheet: Sheet;
}

/** One or more ranges of cells. Their contents are read when somebody asks. */
export class Ref {
  readonly areas: readonly Area[];
  readonly reader: CellReader;

  constructor(areas: readonly Area[], reader: CellReader) {
    this.areas = areas;
    this.reader = reader;
  }

  /** The one range of a reference that must not have several. */
  get area(): Area {
    const first = this.areas[0];
    return first && this.areas.length === 1 ? first : fail(VALUE);
  }

  get height(): number {
    return this.area.r2 - this.area.r1 + 1;
  }

  get width(): number {
    return this.area.c2 - this.area.c1 + 1;
  }

  get(r: number, c: number): CellValue {
    const { sheet, r1, c1 } = this.area;
    return this.reader.value(sheet, r1 + r, c1 + c);
  }
}

export type Value = CellValue | Matrix | Ref;
/** Anything with rows and columns. */
export type Grid = Matrix | Ref;

export const isError = (value: unknown): value is ErrorValue =>
  typeof value === 'object' && value !== null && 'e' in value;
export const isGrid = (value: Value): value is Grid => value instanceof Matrix || value instanceof Ref;

/** As rows and columns, also a single value. */
export function gridOf(value: Value): Grid {
  return isGrid(value) ? value : new Matrix([[value]]);
}

/** So much of a grid as holds anything: nobody walks a million empty rows. */
export function usedSize(grid: Grid): { height: number; width: number } {
  if (grid instanceof Matrix) return grid;
  const { sheet, r1, c1 } = grid.area;
  const used = grid.reader.used ? grid.reader.used(sheet) : sheet.used();
  return {
    height: Math.min(grid.height, Math.max(0, (used?.r2 ?? -1) - r1 + 1)),
    width: Math.min(grid.width, Math.max(0, (used?.c2 ?? -1) - c1 + 1)),
  };
}

/** Visits the values of a grid that are there. */
export function eachValue(value: Value, visit: (value: CellValue, r: number, c: number) => void): void {
  if (value instanceof Ref) {
    for (const area of value.areas) value.reader.each(area, (cell, r, c) => visit(cell, r - area.r1, c - area.c1));
  } else if (value instanceof Matrix) {
    value.rows.forEach((row, r) => row.forEach((cell, c) => visit(cell, r, c)));
  } else visit(value, 0, 0);
}

/* ------------------------------------------------------------- conversions */

/** A text counts as it would when it was typed, as a date only where it is told how the workbook counts its days. */
export function toNumber(value: CellValue, date1904?: boolean): number {
  if (typeof value === 'number') return value;
  if (value === null) return 0;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (typeof value === 'object') return fail(value);
  const text = value.trim();
  const parsed = (parseNumber(text) ?? (date1904 === undefined ? null : parseInput(text, { date1904 })))?.v;
  return typeof parsed === 'number' ? parsed : fail(VALUE);
}

export function toText(value: CellValue): string {
  if (typeof value === 'string') return value;
  if (value === null) return '';
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE';
  if (typeof value === 'object') return fail(value);
  return numberText(value);
}

/** A number as formulas join it to a text: up to 15 digits. */
export function numberText(value: number): string {
  const digits = Number(value.toPrecision(15));
  const text = String(Object.is(digits, -0) ? 0 : digits);
  const size = Math.abs(digits);
  if (size !== 0 && (size >= 1e21 || size < 1e-9)) {
    const [mantissa = '', exponent = ''] = digits.toExponential().split('e');
    const power = exponent.replace(/^([+-])(\d)$/, '$10$2');
    return `${mantissa}E${power}`;
  }
  return text.includes('e') ? digits.toFixed(20).replace(/0+$/, '') : text;
}

export function toBoolean(value: CellValue): boolean {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return value !== 0;
  if (value === null) return false;
  if (typeof value === 'object') return fail(value);
  if (/^true$/i.test(value)) return true;
  return /^false$/i.test(value) ? false : fail(VALUE);
}

/* -------------------------------------------------------------- comparison */

const collator = new Intl.Collator(undefined, { sensitivity: 'accent', numeric: false });

const rank = (value: CellValue) => (typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2);

/** An empty cell counts as 0, as "" or as FALSE, whatever the other side is. */
function filled(value: CellValue, other: CellValue): CellValue {
  if (value !== null) return value;
  return typeof other === 'string' ? '' : typeof other === 'boolean' ? false : 0;
}

/** Below 0, 0 or above: numbers come before texts, and these before truth values. Letter case makes no difference. */
export function compare(left: CellValue, right: CellValue): number {
  if (isError(left)) return fail(left);
  if (isError(right)) return fail(right);
  const [a, b] = [filled(left, right), filled(right, left)];
  if (typeof a === 'number' && typeof b === 'number') return nearly(a, b) ? 0 : a - b;
  if (typeof a === 'string' && typeof b === 'string') return a === b ? 0 : collator.compare(a, b);
  if (typeof a === 'boolean' && typeof b === 'boolean') return Number(a) - Number(b);
  return rank(a) - rank(b);
}

/** Equal but for the last bits, which no decimal number of 15 digits has. */
export function nearly(a: number, b: number): boolean {
  return a === b || Math.abs(a - b) < Math.abs(a) * 4e-16 * 4;
}

/** Adds without the dust that decimal fractions leave: 0.3 - 0.1 * 3 is 0. */
export function add(a: number, b: number): number {
  const sum = a + b;
  return Math.abs(sum) < Math.abs(a) * 3.5e-15 && sum !== 0 && a !== 0 && b !== 0 ? 0 : sum;
}
