/*
 * Sizes columns and rows by their contents. Widths are measured in pixels from the formatted text
 * and then changed to the characters that columns are kept in; heights go from pixels to points.
 * `fitColumns` and `fitRows` ask whether the change is forbidden and open an edit of their own,
 * while `widenFor` and `fitRow` change the sheet directly and rely on their caller's step.
 */
import { format } from '../../../../src/common/number-formats/format-value.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import type { Cell, CellValue } from '../model/cell.ts';
import { changeColumns } from '../model/columns.ts';
import { contains } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';
import type { Grid } from './grid.ts';
import { Looks } from './looks.ts';
import { columnCharacters } from './metrics.ts';
import { contentHeight } from './row-heights.ts';
import { piecesOf, wrappedLines } from './text-lines.ts';

const SIDES = 8;

function cellWidth({ wb }: Sheet, look: ReturnType<Looks['of']>, value: CellValue, rich: Cell['rich'] = null): number {
  const text = format(look.code, value, { date1904: wb.date1904 }).text;
  const lines = wrappedLines(piecesOf(wb, text, look, rich, 1), Infinity);
  // The widest line counts, with room for the sides and 9 for each step of indent: a line of 60
  // with an indent of 2 needs 86.
  return Math.max(...lines.map((line) => line.width)) + SIDES + (look.style.align.indent ?? 0) * 9;
}

/** As part of a step, makes room for a date or an amount that was entered, unless somebody has sized the column. */
export function widenFor(sheet: Sheet, r: number, c: number): void {
  const { wb } = sheet;
  const cell = sheet.get(r, c);
  const value = cell?.f ? wb.calculator?.evaluate(cell.f, { sheet, r, c }) : cell?.v;
  // A merged cell can have room beyond its own column, so its text is no measure for that column.
  if (!cell || typeof value !== 'number' || sheet.merges.some((merge) => contains(merge, r, c))) return;
  const look = new Looks(wb).of(cell.s);
  const column = sheet.columns.find(({ c1, c2 }) => c >= c1 && c <= c2);
  if (look.code === 'General' || column?.customWidth || column?.hidden) return;
  const width = columnCharacters(wb, Math.ceil(cellWidth(sheet, look, value)));
  // A column only ever gets wider here. `customWidth` is not passed along, as that mark would keep
  // later entries from widening it.
  if (width > (column?.width ?? sheet.columnWidth)) changeColumns(sheet, c, c, () => ({ width }));
}

/** Makes columns as wide as their longest text. */
export function fitColumns(workspace: Workspace, grid: Grid, c1: number, c2: number): void {
  const { sheet } = workspace;
  const { wb } = sheet;
  if (workspace.isForbidden('formatColumns')) return;
  const looks = new Looks(wb);
  const widths = new Map<number, number>();
  // Widths are gathered first and set afterwards, so each column is changed once, and one without
  // values keeps its width.
  sheet.each(0, c1, Infinity, c2, (cell, r, c) => {
    if (cell.v === null || sheet.merges.some((merge) => contains(merge, r, c))) return;
    const width = cellWidth(sheet, looks.of(cell.s), cell.v, cell.rich);
    widths.set(c, Math.max(widths.get(c) ?? 0, width));
  });
  workspace.edit('AutoFit', () => {
    for (const [c, width] of widths) {
      changeColumns(sheet, c, c, () => ({
        width: columnCharacters(wb, Math.ceil(width)),
        customWidth: true,
        hidden: undefined,
      }));
    }
  });
  grid.paint(true);
}

/** Lets a row be as high as its contents, as part of a step. */
export function fitRow(sheet: Sheet, r: number): void {
  const row = sheet.rows[r];
  if (!row) return;
  sheet.setRow(r, 'customHeight', false);
  sheet.setRow(r, 'height', contentHeight(sheet, row, r, new Looks(sheet.wb)) / PX_PER_PT);
}

export function fitRows(workspace: Workspace, r1: number, r2: number): void {
  if (workspace.isForbidden('formatRows')) return;
  const { sheet } = workspace;
  workspace.edit('AutoFit', () => {
    // Ends at the last row that the sheet holds, however far down r2 reaches.
    for (let r = r1; r <= Math.min(r2, sheet.rows.length - 1); r++) fitRow(sheet, r);
  });
}
