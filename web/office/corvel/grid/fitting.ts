import { format } from '../../../../src/common/number-formats/format-value.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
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

/** Makes columns as wide as their longest text. */
export function fitColumns(workspace: Workspace, grid: Grid, c1: number, c2: number): void {
  const { sheet } = workspace;
  const { wb } = sheet;
  if (workspace.isForbidden('formatColumns')) return;
  const looks = new Looks(wb);
  const widths = new Map<number, number>();
  sheet.each(0, c1, Infinity, c2, (cell, r, c) => {
    if (cell.v === null || sheet.merges.some((merge) => contains(merge, r, c))) return;
    const look = looks.of(cell.s);
    const text = format(look.code, cell.v, { date1904: wb.date1904 }).text;
    const lines = wrappedLines(piecesOf(wb, text, look, cell.rich, 1), Infinity);
    const width = Math.max(...lines.map((line) => line.width)) + SIDES + (look.style.align.indent ?? 0) * 9;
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
    for (let r = r1; r <= Math.min(r2, sheet.rows.length - 1); r++) fitRow(sheet, r);
  });
}
