/*
 * Arithmetic on cell rectangles whose corners both belong to them, with rows and columns counted
 * from 0. It also passes on the shared names for cells and ranges.
 */
import type { SheetRange } from '../../suite/contract/corvel.ts';
import { LAST_COLUMN, LAST_ROW, parseRange } from '../../suite/package/cell-names.ts';

export type { SheetRange } from '../../suite/contract/corvel.ts';
export {
  cellName,
  columnName,
  columnNumber,
  LAST_COLUMN,
  LAST_ROW,
  parseRange,
  rangeName,
} from '../../suite/package/cell-names.ts';

/** Ranges with spaces between them, as files list them. */
export function parseRanges(text: string | null | undefined): SheetRange[] {
  // A part that gives no range is dropped without an error, since flatMap leaves nothing of an
  // empty array.
  return (text ?? '').split(/\s+/).flatMap((part) => parseRange(part) ?? []);
}

export const contains = (range: SheetRange, r: number, c: number): boolean =>
  r >= range.r1 && r <= range.r2 && c >= range.c1 && c <= range.c2;

export const holds = (outer: SheetRange, { r1, c1, r2, c2 }: SheetRange): boolean =>
  contains(outer, r1, c1) && contains(outer, r2, c2);

/**
 * Rows 0 to 3 and 3 to 5 share row 3; with 4 to 5, r1 exceeds r2 and the result is null.
 */
export function intersection(a: SheetRange, b: SheetRange): SheetRange | null {
  const [r1, c1] = [Math.max(a.r1, b.r1), Math.max(a.c1, b.c1)];
  const [r2, c2] = [Math.min(a.r2, b.r2), Math.min(a.c2, b.c2)];
  return r1 <= r2 && c1 <= c2 ? { r1, c1, r2, c2 } : null;
}

export const isOneCell = ({ r1, c1, r2, c2 }: SheetRange): boolean => r1 === r2 && c1 === c2;
/**
 * One row short at either end makes it an ordinary range, which `withMerges` grows.
 */
export const wholeColumns = ({ r1, r2 }: SheetRange): boolean => r1 === 0 && r2 === LAST_ROW;
export const wholeRows = ({ c1, c2 }: SheetRange): boolean => c1 === 0 && c2 === LAST_COLUMN;
