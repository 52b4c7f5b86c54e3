/*
 * Registers the commands that change how a sheet is shown: frozen panes, what is visible on the
 * grid, and zoom. The freezing commands differ in the row and column they hand to freeze, which
 * works out the new view. Freezing and the toggles replace the sheet's view object through the
 * history within workspace.edit, so they are steps of the workbook, while zoom is handed to the
 * grid or the app.
 */
import { cmd } from '../../suite/ui/commands.ts';
import type { Grid } from '../grid/grid.ts';
import { regionAround } from '../grid/moves.ts';
import { contains } from '../model/ranges.ts';
import type { SheetView } from '../model/workbook.ts';
import type { SheetApp } from '../sheet-app.ts';
import type { Workspace } from '../workspace.ts';

export function addViewCommands(workspace: Workspace, app: SheetApp, grid: Grid): void {
  const isFrozen = () => workspace.sheet.view.frozen.rows + workspace.sheet.view.frozen.columns > 0;

  /** Freezes down to a row and a column, from the first ones that show. */
  function freeze(r: number, c: number): void {
    const { sheet } = workspace;
    const { view } = sheet;
    // While panes are frozen, view.top is where they start; otherwise it is the first cell in
    // sight.
    const shown = isFrozen()
      ? view.top
      : { r: grid.viewport.panes[0]?.range.r1 ?? 0, c: grid.viewport.panes[0]?.range.c1 ?? 0 };
    // If rows from 10 on are in sight, freezing to 13 keeps top at 10 and freezes 3 rows. Freezing
    // to 5 would give a negative count from there, so top goes back to 0 and 5 rows are frozen.
    // Row and column are decided apart, and (0, 0) clears both.
    const top = { r: r > shown.r ? shown.r : 0, c: c > shown.c ? shown.c : 0 };
    const frozen = { rows: Math.max(0, r - top.r), columns: Math.max(0, c - top.c) };
    grid.resetScroll();
    workspace.edit('Freeze Panes', () => sheet.wb.history.set(sheet, 'view', { ...view, top, frozen }));
  }
  cmd('freezePanes', {
    label: '&Freeze Panes',
    icon: 'freeze',
    checked: isFrozen,
    run: () => {
      const { r, c } = workspace.selection;
      if (isFrozen()) freeze(0, 0);
      // From the first cell there is nothing above or beside to freeze.
      else if (r === 0 && c === 0) freeze(1, 0);
      else freeze(r, c);
    },
  });
  cmd('unfreezePanes', { label: '&Unfreeze Panes', enabled: isFrozen, run: () => freeze(0, 0) });
  // freeze takes the first row that still scrolls, hence the added 1: target row 4 stays in the
  // frozen part. Without a target the first row is used.
  cmd('freezeToRow', { label: 'Freeze to Selected &Row', run: () => freeze((app.freezeTargetRow() ?? 0) + 1, 0) });
  cmd('freezeHeader', {
    label: 'Freeze &Header',
    run: () => {
      const { sheet, selection } = workspace;
      // A table around the active cell decides where the header is; elsewhere the first row of the
      // filled region counts as one.
      const table = sheet.tables.find(({ range }) => contains(range, selection.r, selection.c));
      freeze((table?.range ?? regionAround(sheet, selection)).r1 + 1, 0);
    },
  });
  cmd('freezeTopRow', { label: 'Freeze &Top Row', run: () => freeze((grid.viewport.panes[0]?.range.r1 ?? 0) + 1, 0) });
  cmd('freezeFirstCol', {
    label: 'Freeze First &Column',
    run: () => freeze(0, (grid.viewport.panes[0]?.range.c1 ?? 0) + 1),
  });

  cmd('viewNormal', {
    label: '&Normal|view',
    icon: 'normalView',
    radio: true,
    checked: () => true,
    run: () => grid.paint(true),
  });
  // Makes a command that flips one flag of the view. The sheet is read when the command runs, and
  // the view is copied, not altered, so that the history keeps the former object intact.
  const toggle = (id: string, label: string, field: 'gridLines' | 'headings' | 'formulas' | 'zeros', key?: string) =>
    cmd(id, {
      label,
      ...(key && { key }),
      checked: () => workspace.sheet.view[field],
      run: () => {
        const { sheet } = workspace;
        const view: SheetView = { ...sheet.view, [field]: !sheet.view[field] };
        workspace.edit(label, () => sheet.wb.history.set(sheet, 'view', view));
      },
    });
  toggle('viewGridlines', '&Gridlines', 'gridLines');
  toggle('viewHeadings', '&Headings', 'headings');
  toggle('viewFormulas', '&Formulas', 'formulas', 'Ctrl+`');
  toggle('viewZeros', '&Zero Values', 'zeros');
  cmd('zoomIn', { label: 'Zoom &In', icon: 'zoom', run: () => grid.setZoom(workspace.sheet.view.zoom + 10) });
  cmd('zoomOut', { label: 'Zoom &Out', run: () => grid.setZoom(workspace.sheet.view.zoom - 10) });
  cmd('zoom100', { label: '&100%', run: () => grid.setZoom(100) });
  cmd('zoomToSelection', { label: 'Zoom to &Selection', run: () => app.zoomToSelection() });
}
