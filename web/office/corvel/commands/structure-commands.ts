/*
 * Registers the commands that change the structure of a sheet or workbook: rows, columns, shifted
 * cells, and the sheets themselves. Commands on rows and columns check protection, reduce the
 * selection to separate runs, and apply one change to them within a single workspace.edit call.
 * Shifting cells first settles a direction, from the shape of the selection or by asking. Sheet
 * commands depend on the workbook being unlocked instead, and address sheets by their index,
 * hidden ones included.
 */
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { radio } from '../../suite/ui/fields.ts';
import { msg } from '../../suite/ui/message.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import { insertDown } from '../data/table-growth.ts';
import { changeColumns } from '../model/columns.ts';
import { withoutFiltered } from '../model/filtered-rows.ts';
import { isOneCell, LAST_COLUMN, LAST_ROW, type SheetRange, wholeColumns, wholeRows } from '../model/ranges.ts';
import type { ProtectedAction, Sheet } from '../model/workbook.ts';
import { deleteColumns, deleteRows, insertColumns, shiftRange } from '../structure/shift-cells.ts';
import { addSheet, copySheet, deleteSheets, faultIn, moveSheet, renameSheet } from '../structure/sheets.ts';
import type { Workspace } from '../workspace.ts';

/** Runs of rows or columns that are selected, the last first, each once. */
function spans(ranges: readonly SheetRange[], axis: 'r' | 'c'): { at: number; count: number }[] {
  // Sorting by the first line lets one pass join the runs, since a run can then touch none but the
  // last one joined.
  const ends = ranges
    .map(({ r1, r2, c1, c2 }): [number, number] => (axis === 'r' ? [r1, r2] : [c1, c2]))
    .sort(([a], [b]) => a - b);
  const joined: [number, number][] = [];
  for (const [first, last] of ends) {
    const before = joined.at(-1);
    // Neighbours are joined as well as overlaps. Math.max keeps the longer end when one range lies
    // within another.
    if (before && first <= before[1] + 1) before[1] = Math.max(before[1], last);
    else joined.push([first, last]);
  }
  // The last run comes first, so that inserting or deleting there leaves the positions of the
  // earlier ones valid. Ranges over rows 4-6, 0-1 and 2-2 give 4 with count 3, then 0 with count
  // 3.
  return joined.reverse().map(([first, last]) => ({ at: first, count: last - first + 1 }));
}

/**
 * A row insertion is a downward shift across the full width of the sheet.
 */
const insertRows = (sheet: Sheet, at: number, count: number): void =>
  insertDown(sheet, { r1: at, c1: 0, r2: at + count - 1, c2: LAST_COLUMN });

export function addStructureCommands(workspace: Workspace): void {
  const { mayEditCells } = workspace;
  // Read at the moment of use, as the selection changes between commands.
  const ranges = () => workspace.selection.ranges;

  // Makes one command for whole rows or columns. The id doubles as the icon name, and the axis
  // says which side of the ranges counts.
  const lines = (
    id: string,
    label: string,
    action: ProtectedAction,
    axis: 'r' | 'c',
    change: (sheet: Sheet, at: number, count: number) => void,
  ) =>
    cmd(id, {
      label,
      icon: id,
      enabled: mayEditCells,
      run: () => {
        const { sheet } = workspace;
        if (workspace.isForbidden(action)) return;
        workspace.edit(label, () => {
          // Deleting rows spares those a filter hides, which may split one selected range into
          // several runs.
          const chosen = action === 'deleteRows' ? withoutFiltered(sheet, ranges()) : ranges();
          for (const { at, count } of spans(chosen, axis)) change(sheet, at, count);
        });
      },
    });
  lines('insertRows', 'Insert &Rows', 'insertRows', 'r', insertRows);
  lines('insertColumns', 'Insert &Columns', 'insertColumns', 'c', insertColumns);
  lines('deleteRows', 'Delete R&ows', 'deleteRows', 'r', deleteRows);
  lines('deleteColumns', 'Delete Co&lumns', 'deleteColumns', 'c', deleteColumns);

  /** Whole rows and columns say themselves where the others go; of cells the user is asked. */
  async function shiftCells(inserts: boolean): Promise<void> {
    const [range] = ranges();
    if (!range) return;
    if (ranges().length > 1) {
      await msg('That command cannot be used on multiple selections.', { icon: 'warn' });
      return;
    }
    // Columns are tested first, so a selection of the entire sheet is treated as columns.
    const whole = wholeColumns(range) ? 'columns' : wholeRows(range) ? 'rows' : null;
    // The suggested direction follows the shape: a range wider than tall moves cells up or down,
    // others move sideways. B2:D3 spans two steps across and one down, so it suggests 'r'; a
    // single cell suggests 'c'.
    const how = whole ?? (await askHow(inserts, range.c2 - range.c1 > range.r2 - range.r1 ? 'r' : 'c'));
    if (!how) return;
    const { sheet } = workspace;
    const label = inserts ? 'Insert Cells' : 'Delete Cells';
    // What a filter hides stays.
    const chosen = inserts ? [range] : withoutFiltered(sheet, [range]);
    if (how === 'rows' || how === 'columns') {
      // The composed name, such as deleteRows, is both the protected action to check and the key
      // of the function to run.
      const action = `${inserts ? 'insert' : 'delete'}${how === 'rows' ? 'Rows' : 'Columns'}` as const;
      if (workspace.isForbidden(action)) return;
      const change = { insertRows, insertColumns, deleteRows, deleteColumns }[action];
      workspace.edit(label, () => {
        for (const { at, count } of spans(chosen, how === 'rows' ? 'r' : 'c')) change(sheet, at, count);
      });
    } else if (workspace.mayChange([how === 'r' ? { ...range, r2: LAST_ROW } : range])) {
      // For a vertical shift the check above reaches down to the last row, because the cells below
      // the range move too.
      workspace.edit(label, () => {
        // The remaining cases go piece by piece from the back, so that a shift does not move
        // pieces still waiting. A deletion can have several when filtered rows divide the range.
        if (inserts && how === 'r') insertDown(sheet, range);
        else for (const piece of chosen.toReversed()) shiftRange(sheet, piece, how, inserts);
      });
    }
  }
  cmd('insertCells', {
    label: '&Insert Cells...',
    key: 'Ctrl+Shift++',
    enabled: mayEditCells,
    run: () => shiftCells(true),
  });
  cmd('deleteCells', { label: '&Delete Cells...', key: 'Ctrl+-', enabled: mayEditCells, run: () => shiftCells(false) });

  // Runs a change on the selected rows, one at a time, within one edit.
  const eachRow = (label: string, change: (sheet: Sheet, r: number) => void) => {
    const { sheet } = workspace;
    if (workspace.isForbidden('formatRows')) return;
    workspace.edit(label, () => {
      for (const { at, count } of spans(ranges(), 'r')) {
        // Of whole columns, those rows that are in use.
        const last = count > LAST_ROW ? sheet.rows.length : at + count;
        // The end is exclusive. LAST_ROW counts from 0, so a count above it means that whole
        // columns are selected; stopping at the rows in use spares a walk over the full height of
        // the sheet.
        for (let r = at; r < last; r++) change(sheet, r);
      }
    });
  };
  // Columns are changed run by run, with both ends inclusive. The callback returns the properties
  // to set, and an undefined one stands for a property without a value.
  const eachColumn = (label: string, change: Parameters<typeof changeColumns>[3]) => {
    const { sheet } = workspace;
    if (workspace.isForbidden('formatColumns')) return;
    workspace.edit(label, () => {
      for (const { at, count } of spans(ranges(), 'c')) changeColumns(sheet, at, at + count - 1, change);
    });
  };
  cmd('hideRows', {
    label: '&Hide Rows',
    key: 'Ctrl+9',
    enabled: mayEditCells,
    run: () => eachRow('Hide Rows', (sheet, r) => sheet.setRow(r, 'hidden', true)),
  });
  cmd('showRows', {
    label: '&Unhide Rows',
    key: 'Ctrl+Shift+9',
    enabled: mayEditCells,
    run: () =>
      eachRow('Unhide Rows', (sheet, r) => {
        // Rows that are not hidden are left alone, so no needless change is made to them.
        if (sheet.rows[r]?.hidden) sheet.setRow(r, 'hidden', false);
      }),
  });
  cmd('hideColumns', {
    label: '&Hide Columns',
    enabled: mayEditCells,
    run: () => eachColumn('Hide Columns', () => ({ hidden: true })),
  });
  cmd('showColumns', {
    label: '&Unhide Columns',
    enabled: mayEditCells,
    run: () => eachColumn('Unhide Columns', () => ({ hidden: undefined })),
  });

  // Gives null both when the user cancels and when the number is refused, so callers just stop.
  // The current value is offered with at most two decimals: 8.4333 appears as 8.43.
  async function askNumber(question: string, title: string, value: number, most: number): Promise<number | null> {
    const text = await prompt(question, String(Math.round(value * 100) / 100), title);
    if (text === null) return null;
    // A decimal comma is accepted: "12,5" is read as 12.5.
    const number = Number(text.replace(',', '.'));
    // NaN fails both comparisons, so text that is no number ends at the message as well.
    if (number >= 0 && number <= most) return number;
    await msg(t('Enter a number from 0 to {0}.', most), { icon: 'warn' });
    return null;
  }
  cmd('rowHeight', {
    label: 'Row &Height...',
    enabled: mayEditCells,
    run: async () => {
      const { sheet, selection } = workspace;
      // Offers the height of the active cell's row, or the sheet's default where the row has none.
      const height = await askNumber(
        'Row height:',
        'Row Height',
        sheet.rows[selection.r]?.height ?? sheet.rowHeight,
        409,
      );
      if (height === null) return;
      eachRow('Row Height', (owner, r) => {
        // A height of 0 hides the row and leaves its stored height alone, so showing it again
        // brings that height back. Another height also shows a hidden row.
        owner.setRow(r, 'hidden', height === 0);
        if (height === 0) return;
        owner.setRow(r, 'height', height);
        owner.setRow(r, 'customHeight', true);
      });
    },
  });
  cmd('columnWidth', {
    label: 'Column &Width...',
    enabled: mayEditCells,
    run: async () => {
      const { sheet, selection } = workspace;
      const now = sheet.column(selection.c)?.width ?? sheet.columnWidth;
      const width = await askNumber('Column width:', 'Column Width', now, 255);
      if (width === null) return;
      // As with rows, 0 hides the column and sets no width, while another number shows it again.
      eachColumn('Column Width', () =>
        width === 0 ? { hidden: true } : { width, customWidth: true, hidden: undefined },
      );
    },
  });

  addSheetCommands(workspace);
}

/** Where the other cells go. */
async function askHow(inserts: boolean, usual: 'r' | 'c'): Promise<'r' | 'c' | 'rows' | 'columns' | null> {
  // Starts with the suggested choice, since the radio buttons report changes only and the user may
  // press OK at once.
  let how: 'r' | 'c' | 'rows' | 'columns' = usual;
  // The letters name the axis along which cells move: 'c' across columns, 'r' across rows.
  const choices = [
    ['c', inserts ? 'Shift cells r&ight' : 'Shift cells &left'],
    ['r', inserts ? 'Shift cells &down' : 'Shift cells &up'],
    ['rows', 'Entire &row'],
    ['columns', 'Entire &column'],
  ] as const;
  const body = h(
    'div',
    { class: 'choices' },
    choices.map(([value, label]) => radio('shift-cells', label, value === usual, () => void (how = value))),
  );
  const pressed = await dialog({
    title: inserts ? 'Insert Cells' : 'Delete Cells',
    width: 280,
    body,
    focus: 'input:checked',
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  return pressed === 0 ? how : null;
}

/* ---------------------------------------------------------------------- sheets */

function addSheetCommands(workspace: Workspace): void {
  const mayEdit = () => !workspace.readOnly && !workspace.wb.isLocked;
  // Sheets in another state keep their place in wb.sheets, so an index in this list is not one for
  // activate.
  const visible = () => workspace.wb.sheets.filter(({ state }) => state === 'visible');
  const show = (sheet: Sheet) => workspace.activate(workspace.wb.sheets.indexOf(sheet));

  cmd('insertSheet', {
    label: 'Insert &Sheet',
    key: 'Shift+F11',
    enabled: mayEdit,
    run: () => {
      const { wb } = workspace;
      workspace.edit('Insert Sheet', () => void addSheet(wb, wb.active + 1));
      // The new sheet was put right behind the active one. This counts on wb.active being
      // unchanged by the edit.
      workspace.activate(wb.active + 1);
    },
  });
  cmd('renameSheet', {
    label: '&Rename Sheet...',
    enabled: mayEdit,
    run: async () => {
      const { sheet, wb } = workspace;
      let name = await prompt('Sheet name:', sheet.name, 'Rename Sheet');
      // Asks until the name has no fault or the user cancels, offering the refused name again for
      // correction.
      while (name !== null) {
        // A constant keeps its string type inside the callback, where the reassigned name could be
        // null to the compiler.
        const chosen = name;
        const fault = faultIn(wb, chosen, sheet);
        if (!fault) {
          // An unchanged name makes no edit.
          if (chosen !== sheet.name) workspace.edit('Rename Sheet', () => renameSheet(sheet, chosen));
          return;
        }
        await msg(fault, { icon: 'warn' });
        name = await prompt('Sheet name:', chosen, 'Rename Sheet');
      }
    },
  });
  cmd('copySheet', {
    label: '&Duplicate Sheet',
    enabled: mayEdit,
    run: () => {
      const { wb, sheet } = workspace;
      workspace.edit('Duplicate Sheet', () => void copySheet(sheet, wb.active + 1));
      workspace.activate(wb.active + 1);
    },
  });
  cmd('deleteSheet', {
    label: 'De&lete Sheet',
    icon: 'trash',
    // At least one visible sheet has to remain, so the last one cannot be deleted.
    enabled: () => mayEdit() && visible().length > 1,
    run: () => workspace.edit('Delete Sheet', () => deleteSheets(workspace.wb, [workspace.sheet])),
  });
  const move = (id: string, label: string, by: -1 | 1) => {
    // Finds the nearest visible sheet in the given direction, so that a move passes hidden ones in
    // one step. With sheet 2 active and sheet 1 hidden, moving left aims at 0. Past either end the
    // lookup is undefined, and the -1 disables the command.
    const target = () => {
      const { wb } = workspace;
      for (let i = wb.active + by; wb.sheets[i]; i += by) if (wb.sheets[i]?.state === 'visible') return i;
      return -1;
    };
    cmd(id, {
      label,
      enabled: () => mayEdit() && target() >= 0,
      run: () => workspace.edit('Move Sheet', () => moveSheet(workspace.wb, workspace.wb.active, target())),
    });
  };
  move('sheetLeft', 'Move &Left', -1);
  move('sheetRight', 'Move Ri&ght', 1);
  cmd('hideSheet', {
    label: '&Hide Sheet',
    enabled: () => mayEdit() && visible().length > 1,
    run: () => {
      const { wb, sheet } = workspace;
      // Must be found before the sheet is hidden, while it is still in the list. The next visible
      // sheet takes over, or the one before if there is none: of A, B and C, hiding B shows C, and
      // hiding C shows B.
      const next = visible()[visible().indexOf(sheet) + 1] ?? visible().at(-2);
      workspace.edit('Hide Sheet', () => wb.history.set(sheet, 'state', 'hidden'));
      if (next) show(next);
    },
  });
  cmd('showSheet', {
    label: '&Unhide Sheet',
    // Looks for the state 'hidden' itself; a sheet in some other state that is not visible does
    // not enable the command.
    enabled: () => mayEdit() && workspace.wb.sheets.some(({ state }) => state === 'hidden'),
    run: (name) => {
      const { wb } = workspace;
      // A caller may name the sheet to show; otherwise the first hidden one is taken.
      const sheet = typeof name === 'string' ? wb.sheetByName(name) : wb.sheets.find(({ state }) => state === 'hidden');
      if (!sheet) return;
      workspace.edit('Unhide Sheet', () => wb.history.set(sheet, 'state', 'visible'));
      show(sheet);
    },
  });
  cmd('tabColor', {
    label: '&Tab Color...',
    enabled: mayEdit,
    run: () => {
      const { sheet, wb } = workspace;
      const tab = document.querySelector('.sheet-tab[aria-selected="true"]')?.getBoundingClientRect();
      // The menu is anchored at the top edge of the selected tab, with fixed coordinates if no tab
      // is found. The sheet was taken beforehand, so a later pick colours the one the menu was
      // opened for. A pick that is no text, or empty, removes the colour.
      colorMenu({ left: tab?.left ?? 40, bottom: tab?.top ?? 80 }, { mode: 'fill' }, (pick) =>
        workspace.edit('Tab Color', () =>
          wb.history.set(sheet, 'tab', typeof pick === 'string' && pick ? { rgb: pick.toUpperCase() } : undefined),
        ),
      );
    },
  });
}

/** What a right click on a heading or on cells offers beside what all have. */
export const structureEntries = (workspace: Workspace, on: 'column' | 'row' | 'cell'): string[] => {
  if (on === 'row') return ['insertRows', 'deleteRows', 'rowHeight', 'hideRows', 'showRows'];
  if (on === 'column') return ['insertColumns', 'deleteColumns', 'columnWidth', 'hideColumns', 'showColumns'];
  const [range] = workspace.selection.ranges;
  // A single cell also offers to insert rows; a larger range leaves that to the dialog of
  // insertCells.
  return range && !isOneCell(range) ? ['insertCells', 'deleteCells'] : ['insertCells', 'deleteCells', 'insertRows'];
};
