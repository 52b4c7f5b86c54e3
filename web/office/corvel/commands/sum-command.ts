/*
 * Provides the sum command, which either proposes a formula in the cell editor or writes sums
 * straight into the sheet. A single cell leads to a proposal from the numbers beside it; one
 * larger range gets its sums in the next free cells. Both ways build the formula text alike, so
 * filtered rows are treated the same.
 */
import { cmd } from '../../suite/ui/commands.ts';
import type { CellEditor } from '../edit/cell-editor.ts';
import { Cell } from '../model/cell.ts';
import { isOneCell, rangeName, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';

const isNumber = (sheet: Sheet, r: number, c: number) => typeof sheet.get(r, c)?.v === 'number';

/** The numbers right above a cell, or those left of it. */
export function numbersBeside(sheet: Sheet, r: number, c: number): SheetRange | null {
  // Numbers above win over those to the left. The walk stops at the first cell that is no number:
  // with numbers in A1:A3, A4 gets A1:A3.
  let first = r;
  while (first > 0 && isNumber(sheet, first - 1, c)) first--;
  if (first < r) return { r1: first, c1: c, r2: r - 1, c2: c };
  first = c;
  while (first > 0 && isNumber(sheet, r, first - 1)) first--;
  return first < c ? { r1: r, c1: first, r2: r, c2: c - 1 } : null;
}

/**
 * Where the sums of selected numbers go, and what each of them adds up: below the columns, or behind a single row, where
 * the next cells are free.
 */
export function sumsOf(sheet: Sheet, { r1, c1, r2, c2 }: SheetRange): { r: number; c: number; of: SheetRange }[] {
  const isEmpty = (range: SheetRange) => {
    let empty = true;
    sheet.each(range.r1, range.c1, range.r2, range.c2, ({ v, f }) => {
      // A formula without a value still counts as content. Returning false ends the walk at the
      // first filled cell.
      empty = v === null && !f;
      return empty;
    });
    return empty;
  };
  if (r1 === r2) {
    // An empty last cell in the selection is room for the sum and is not added up.
    const last = isEmpty({ r1, c1: c2, r2, c2 }) ? c2 - 1 : c2;
    let c = last + 1;
    while (!isEmpty({ r1, c1: c, r2, c2: c })) c++;
    return [{ r: r1, c, of: { r1, c1, r2, c2: last } }];
  }
  const last = isEmpty({ r1: r2, c1, r2, c2 }) ? r2 - 1 : r2;
  let r = last + 1;
  // The whole row must be free across the selected columns, so that their sums line up.
  while (!isEmpty({ r1: r, c1, r2: r, c2 })) r++;
  return Array.from({ length: c2 - c1 + 1 }, (_, i) => ({
    r,
    c: c1 + i,
    of: { r1, c1: c1 + i, r2: last, c2: c1 + i },
  }));
}

/** Below a filtered list, one adds up what it shows. */
function sumText(sheet: Sheet, range: SheetRange): string {
  const isFiltered = sheet.rows.slice(range.r1, range.r2 + 1).some((row) => row?.filtered);
  return `${isFiltered ? 'SUBTOTAL(9,' : 'SUM('}${rangeName(range)})`;
}

export function addSumCommand(workspace: Workspace, editor: CellEditor): void {
  cmd('autoSum', {
    label: '&Sum',
    icon: 'autoSum',
    key: 'Alt+=',
    enabled: workspace.mayEditCells,
    run: () => {
      const { sheet, selection } = workspace;
      const { r, c, ranges } = selection;
      const [range] = ranges;
      const used = sheet.used();
      if (!range || isOneCell(range) || !used || ranges.length > 1) {
        const beside = numbersBeside(sheet, r, c);
        // The user sees what is added up, and confirms or changes it.
        editor.start({ text: beside ? `=${sumText(sheet, beside)}` : '=SUM()' });
        // Puts the caret between the parentheses, after the five characters of "=SUM(".
        if (!beside) editor.field.setSelectionRange(5, 5);
        return;
      }
      // Cuts whole rows or columns down to one line past the used cells, which leaves an empty
      // line for the sums.
      const sums = sumsOf(sheet, {
        ...range,
        r2: Math.min(range.r2, used.r2 + 1),
        c2: Math.min(range.c2, used.c2 + 1),
      });
      // Checks the target cells together before the first is written.
      if (!workspace.mayChange(sums.map((sum) => ({ r1: sum.r, c1: sum.c, r2: sum.r, c2: sum.c })))) return;
      workspace.edit('Sum', () => {
        for (const { r: row, c: column, of } of sums) {
          const formula = { text: sumText(sheet, of), r: row, c: column };
          // A target cell that exists keeps its format; otherwise the sum takes that of the last
          // cell added.
          const format = sheet.get(row, column)?.s ?? sheet.styleNumber(of.r2, of.c2);
          sheet.put(row, column, new Cell(null, format, formula));
        }
      });
    },
  });
}
