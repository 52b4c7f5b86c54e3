import { Cell, type RichText } from './cell.ts';
import { changeColumns } from './columns.ts';
import { writtenLike } from './delimited.ts';
import { withoutFiltered } from './filtered-rows.ts';
import { LAST_ROW, type SheetRange, wholeColumns, wholeRows } from './ranges.ts';
import { changedStyle, type Style, type StyleChange } from './style.ts';
import type { Sheet } from './workbook.ts';

/** So many rows may have to say their old format when a column takes another. */
const FEW_ROWS = 10_000;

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
  /** The cells of columns from a row to the last one: the columns take it, and with them all cells to come. */
  const downwards = ({ r1, c1, c2 }: SheetRange) => {
    for (let r = 0; r < r1; r++) {
      for (let c = c1; c <= c2; c++) {
        const old = sheet.styleNumber(r, c);
        if (!sheet.get(r, c) && sheet.rows[r]?.s === undefined) sheet.put(r, c, new Cell(null, old));
      }
    }
    sheet.rows.forEach((row, r) => {
      if (!row || r < r1) return;
      // A row's own format would win over the column's.
      for (let c = c1; c <= c2 && c < Math.max(row.cells.length, row.s === undefined ? 0 : c2 + 1); c++) {
        if (row.cells[c] || row.s !== undefined) put(r, c);
      }
    });
    changeColumns(sheet, c1, c2, (old) => ({ s: changed(old?.s ?? 0) || undefined }));
  };
  const rightwards = ({ r1, r2 }: SheetRange) => {
    for (let r = r1; r <= r2; r++) {
      for (const [c, cell] of (sheet.rows[r]?.cells ?? []).entries()) if (cell) put(r, c);
      for (const column of sheet.columns.filter(({ s }) => s)) {
        for (let { c1: c } = column; c <= column.c2 && column.c2 - column.c1 < 100; c++) put(r, c);
      }
      sheet.setRow(r, 's', changed(sheet.rows[r]?.s ?? 0));
    }
  };
  for (const range of ranges) {
    if (wholeColumns(range) || (range.r2 === LAST_ROW && range.r1 < FEW_ROWS)) {
      downwards(range);
      continue;
    }
    for (const shown of withoutFiltered(sheet, [range])) {
      if (wholeRows(shown)) rightwards(shown);
      else for (let { r1: r } = shown; r <= shown.r2; r++) for (let { c1: c } = shown; c <= shown.c2; c++) put(r, c);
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
