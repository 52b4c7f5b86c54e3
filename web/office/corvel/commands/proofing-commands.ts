/*
 * Connects the suite's spelling check to a sheet by offering its text cells as passages. Each
 * passage can show its cell in the grid and put a correction back through the workspace. The
 * passages are collected anew each time the proofing commands ask for them.
 */
import { addProofingCommands, proofingOptions } from '../../suite/proofing/proofing-commands.ts';
import type { Passage } from '../../suite/proofing/spelling-dialog.ts';
import type { Grid } from '../grid/grid.ts';
import { Cell } from '../model/cell.ts';
import type { SheetApp } from '../sheet-app.ts';
import type { Workspace } from '../workspace.ts';

/** The texts of the sheet that shows. Numbers and the results of formulas are no words of the user's. */
function passagesOf(workspace: Workspace, grid: Grid): Passage[] {
  const { sheet } = workspace;
  const used = sheet.used();
  const passages: Passage[] = [];
  if (sheet.kind !== 'worksheet' || !used) return passages;
  sheet.each(used.r1, used.c1, used.r2, used.c2, (cell, r, c) => {
    const { v: text, f } = cell;
    // A formula is skipped even if its result is text, since a correction would overwrite the
    // formula.
    if (typeof text !== 'string' || f) return;
    passages.push({
      text,
      show: () => grid.select(r, c),
      replace: (start, end, by) => {
        if (!workspace.mayChange([{ r1: r, c1: c, r2: r, c2: c }])) return;
        workspace.edit('Spelling', () =>
          sheet.put(r, c, new Cell(text.slice(0, start) + by + text.slice(end), cell.s)),
        );
      },
    });
  });
  return passages;
}

export function addSpellingCommands(app: SheetApp, workspace: Workspace, grid: Grid): void {
  proofingOptions.load(app.opts);
  const { mayEditCells } = workspace;
  addProofingCommands(() => passagesOf(workspace, grid), mayEditCells);
}
