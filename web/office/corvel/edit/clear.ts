import { Cell } from '../model/cell.ts';
import { withoutFiltered } from '../model/filtered-rows.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';

/** Empties the cells that show, as part of a step. Their formats stay. */
export function clearContents(sheet: Sheet, ranges: readonly SheetRange[]): void {
  for (const { r1, c1, r2, c2 } of withoutFiltered(sheet, ranges)) {
    sheet.each(r1, c1, r2, c2, (cell, r, c) => {
      if (cell.v !== null || cell.f) sheet.put(r, c, cell.s === 0 ? undefined : new Cell(null, cell.s));
    });
  }
}
