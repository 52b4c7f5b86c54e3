/*
 * Sets or clears border lines cell by cell, since each cell keeps its own four sides. The range is
 * walked once; when lines are being removed, a second pass clears the touching sides of the cells
 * around it. It opens no step itself, so the caller has to.
 */
import { restyle } from '../model/format-cells.ts';
import { intersection, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import type { Edge } from '../model/style.ts';
import type { Sheet } from '../model/workbook.ts';

export type BorderSide = 'all' | 'outside' | 'inside' | 'top' | 'bottom' | 'left' | 'right';

const OPPOSITE = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' } as const;

/** Draws a line along sides of a range, or takes it away, as part of a step. */
export function setBorders(
  sheet: Sheet,
  range: SheetRange,
  sides: readonly BorderSide[],
  line: Edge | undefined,
): void {
  const used = sheet.used() ?? { r1: 0, c1: 0, r2: 0, c2: 0 };
  // Beyond 10,001 rows or 1,001 columns only the part in use is walked, and its edges then count
  // as the outside.
  const { r1, c1, r2, c2 } =
    range.r2 - range.r1 > 10_000 || range.c2 - range.c1 > 1000 ? (intersection(range, used) ?? range) : range;
  const set = (r: number, c: number, border: { readonly [K in keyof typeof OPPOSITE]?: Edge | undefined }) =>
    restyle(sheet, [{ r1: r, c1: c, r2: r, c2: c }], (number) => sheet.wb.styles.changed(number, { border }));
  // For B2:C3 with 'outside', B2 gets left and top only; its right side is an inner one.
  const isDrawn = (side: 'left' | 'right' | 'top' | 'bottom', isEdge: boolean) =>
    sides.includes('all') || (isEdge ? sides.includes('outside') || sides.includes(side) : sides.includes('inside'));
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++) {
      const drawn = {
        ...(isDrawn('left', c === c1) && { left: line }),
        ...(isDrawn('right', c === c2) && { right: line }),
        ...(isDrawn('top', r === r1) && { top: line }),
        ...(isDrawn('bottom', r === r2) && { bottom: line }),
      };
      // Keys are counted, not values: on removal `left: undefined` still has to reach the cell.
      if (Object.keys(drawn).length > 0) set(r, c, drawn);
    }
  }
  if (line) return;
  // The same line may belong to the cell on its other side.
  const around = (r: number, c: number, side: keyof typeof OPPOSITE) => {
    const isSheet = r >= 0 && c >= 0 && r <= LAST_ROW && c <= LAST_COLUMN;
    // Clearing the range's left side clears the right side of the cell before it.
    if (isSheet && isDrawn(OPPOSITE[side], true) && sheet.styleOf(r, c).border[side]) set(r, c, { [side]: undefined });
  };
  for (let r = r1; r <= r2; r++) {
    around(r, c1 - 1, 'right');
    around(r, c2 + 1, 'left');
  }
  for (let c = c1; c <= c2; c++) {
    around(r1 - 1, c, 'bottom');
    around(r2 + 1, c, 'top');
  }
}
