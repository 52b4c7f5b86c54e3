/*
 * Builds the absolute name of a range behind its sheet's prefix, turning zero-based rows into
 * one-based ones and leaving out the second corner for a single cell.
 */
import { sheetPrefix } from '../formula/print.ts';
import { columnName, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';

/** Cells as other places name them, as "Sheet1!$A$1:$B$2". */
export function absoluteName(sheet: Sheet, { r1, c1, r2, c2 }: SheetRange): string {
  const corner = (r: number, c: number) => `$${columnName(c)}$${r + 1}`;
  const last = r1 === r2 && c1 === c2 ? '' : `:${corner(r2, c2)}`;
  return sheetPrefix({ first: sheet.name }) + corner(r1, c1) + last;
}
