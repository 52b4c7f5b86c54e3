import { Cell, type RichText } from './cell.ts';
import { changeColumns } from './columns.ts';
import { writtenLike } from './delimited.ts';
import { type SheetRange, wholeColumns, wholeRows } from './ranges.ts';
import { changedStyle, type Style, type StyleChange } from './style.ts';
import type { Sheet } from './workbook.ts';

/** What becomes of one cell's format. */
type Restyle = (number: number) => number;

/** Gives cells other formats as part of a step. Whole columns and rows take it for cells to come. */
export function restyle(
  sheet: Sheet,
  ranges: readonly SheetRange[],
  change: Restyle,
  rich?: (text: RichText) => RichText,
): void {
  const known = new Map<number, number>();
  const changed = (number: number) => {
    const next = known.get(number) ?? change(number);
    known.set(number, next);
    return next;
  };
  const put = (r: number, c: number) => {
    const cell = sheet.get(r, c);
    const s = changed(sheet.styleNumber(r, c, cell));
    const text = cell?.rich && rich ? rich(cell.rich) : (cell?.rich ?? null);
    if (cell?.s !== s || text !== cell.rich)
      sheet.put(r, c, writtenLike(new Cell(cell?.v ?? null, s, cell?.f ?? null, text), cell));
  };
  for (const { r1, c1, r2, c2 } of ranges) {
    if (wholeColumns({ r1, c1, r2, c2 })) {
      sheet.rows.forEach((row, r) => {
        if (!row) return;
        // A row's own format would win over the column's.
        for (let c = c1; c <= c2 && c < Math.max(row.cells.length, row.s === undefined ? 0 : c2 + 1); c++) {
          if (row.cells[c] || row.s !== undefined) put(r, c);
        }
      });
      changeColumns(sheet, c1, c2, (old) => ({ s: changed(old?.s ?? 0) || undefined }));
    } else if (wholeRows({ r1, c1, r2, c2 })) {
      for (let r = r1; r <= r2; r++) {
        for (const [c, cell] of (sheet.rows[r]?.cells ?? []).entries()) if (cell) put(r, c);
        for (const column of sheet.columns.filter(({ s }) => s)) {
          for (let { c1: c } = column; c <= column.c2 && column.c2 - column.c1 < 100; c++) put(r, c);
        }
        sheet.setRow(r, 's', changed(sheet.rows[r]?.s ?? 0));
      }
    } else {
      for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) put(r, c);
    }
  }
}

/** Lays changes over the formats of ranges, as part of a step. */
export function formatCells(sheet: Sheet, ranges: readonly SheetRange[], change: StyleChange): void {
  const { styles } = sheet.wb;
  const { font } = change;
  // The runs of a text have fonts of their own, which follow.
  const rich = ({ runs }: RichText): RichText => ({
    runs: runs.map((run) => {
      if (!run.font) return run;
      const { font: changed } = changedStyle({ ...styles.get(0), font: run.font } satisfies Style, {
        ...(font && { font }),
      });
      return { ...run, font: changed };
    }),
  });
  restyle(sheet, ranges, (number) => styles.changed(number, change), font && rich);
}
