/*
 * Turns key presses into commands and moves of the selection. A key passes through a fixed chain
 * in which dialogs, menus and objects over the cells come before commands, and the grid's own
 * moves come after those. The cell editor is given the same step and next functions, so Enter and
 * Tab lead to the same cell whether or not something was being typed. Single steps go through a
 * search for a cell that may be selected, and the result reaches the workspace and the scroll
 * position together. One piece of state outlasts a key: the row being filled with Tab.
 */
import { isComposing } from '../../../widgets/composing.ts';
import { commandFor } from '../../suite/ui/shortcuts.ts';
import { dialogKey } from '../../suite/ui/dialog.ts';
import { bars, type MenuBar, menuKey } from '../../suite/ui/menu-bar.ts';
import { exec } from '../../suite/ui/commands.ts';
import { addTableRow, tableEndingAt } from '../data/table-growth.ts';
import type { CellEditor } from '../edit/cell-editor.ts';
import type { CellClipboard } from '../edit/clipboard.ts';
import { isSelectable, nextUnlocked } from '../model/locked-cells.ts';
import { isOneCell, LAST_COLUMN, LAST_ROW, rangeName } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';
import { type Grid, WHOLE_SHEET } from './grid.ts';
import { dataEdge, movingCorner, neighbour, nextInSelection, type Place, rangeBetween, regionAround } from './moves.ts';

/**
 * What a key adds to row and column; keys missing here are no arrows to the code below.
 */
const ARROWS: Readonly<Record<string, readonly [rows: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** What keys do while no cell is being edited: they move the selection, or run commands. */
export class GridKeyboard {
  private readonly workspace: Workspace;
  private readonly grid: Grid;
  private readonly editor: CellEditor;
  private readonly clipboard: CellClipboard;
  /** Lets the objects over the cells have the key first. True when they used it. */
  objectKey: (event: KeyboardEvent) => boolean = () => false;

  /** A row that is being entered with Tab: its first column, and how far it has come. */
  private row: { sheet: Sheet; first: number; r: number; c: number } | null = null;

  constructor(workspace: Workspace, grid: Grid, editor: CellEditor, clipboard: CellClipboard) {
    this.workspace = workspace;
    this.grid = grid;
    this.editor = editor;
    this.clipboard = clipboard;
    // Replaces the editor's hooks, so a finished entry moves on by the rules of this class.
    editor.step = (rows, columns) => this.step(rows, columns);
    editor.next = (key, back) => this.next(key, back);
    // Listens on the document, since the focus may be on the body or in the editor's field; onKey
    // then sorts out what is meant for the grid.
    document.addEventListener('keydown', (event) => this.onKey(event));
  }

  private onKey(event: KeyboardEvent): void {
    // The order matters: each of these calls may use the key itself, and the first that answers
    // true ends the chain.
    if (event.defaultPrevented || dialogKey(event) || menuKey(event)) return;
    // During composition the keys belong to the input method, even Enter and the arrows.
    if (this.objectKey(event) || isComposing(event)) return;
    const target = event.target as HTMLElement;
    // The body is the target when nothing has the focus, and counts as the grid.
    const isOurs = target === this.editor.field || target === document.body || this.grid.element.contains(target);
    const command = commandFor(event);
    // Outside the grid, as in a text field, a command needs Ctrl, Meta or Alt, so that plain keys
    // can still be typed there.
    if (command && (isOurs || event.ctrlKey || event.metaKey || event.altKey)) {
      event.preventDefault();
      exec(command);
    } else if (isOurs && !this.editor.active && this.move(event)) {
      // Only a key that was used is kept from the browser, which would otherwise scroll or move
      // the focus.
      event.preventDefault();
    } else if (
      bars.menus.length > 0 &&
      ((event.key === 'F10' && !event.shiftKey) || (event.altKey && /^[a-z]$/i.test(event.key)))
    ) {
      const bar = document.querySelector<MenuBar>('.menubar');
      if (event.key === 'F10') bar?.openIndex(0);
      // Alt with a letter is taken from the browser only when it opened a menu, F10 in either
      // case.
      if (event.key === 'F10' || bar?.openByKey(event.key)) event.preventDefault();
    }
  }

  /** Where Enter and Tab lead: below the cell in which a row began that was entered with Tab. */
  private next(key: 'Enter' | 'Tab', back: boolean): void {
    const way = back ? -1 : 1;
    const { sheet, selection } = this.workspace;
    const { row } = this;
    // The remembered row counts only while the selection is still where the last Tab left it; a
    // click or an arrow key in between ends it.
    const isInRow = row !== null && row.sheet === sheet && row.r === selection.r && row.c === selection.c;
    // Going back beyond the start moves the start along: after Shift+Tab from C to B, the row
    // begins at B.
    const first = isInRow ? Math.min(row.first, selection.c) : selection.c;
    // Forgotten first and set again only by a Tab that stays in the row.
    this.row = null;
    // A larger selection is walked through by step. So is a plain Enter, and Shift+Enter, which
    // just goes up.
    if (!this.isOneCell || (key === 'Enter' && (back || !isInRow))) {
      this.step(key === 'Enter' ? way : 0, key === 'Tab' ? way : 0);
    } else if (key === 'Enter') {
      // After Tab from C5 to D5 and E5, Enter leads to C6.
      const { r, c } = this.neighbour({ r: selection.r, c: first }, 1, 0);
      this.grid.select(r, c);
    } else {
      // Tab in the last cell of a table adds a row and goes to its first column. When the edit
      // does not succeed, Tab moves on as usual.
      const table = back ? undefined : tableEndingAt(sheet, selection);
      if (table && this.workspace.edit('Insert Table Row', () => addTableRow(sheet, table))) {
        this.grid.select(selection.r + 1, table.range.c1);
        return;
      }
      // Unlocked cells are preferred where the sheet yields one; otherwise the next cell to the
      // side will do.
      const { r, c } = nextUnlocked(sheet, selection, way) ?? this.neighbour(selection, 0, way);
      this.grid.select(r, c);
      // The next unlocked cell may lie in another row, and then the entry of this row is over.
      this.row = r === selection.r ? { sheet, first, r, c } : null;
    }
  }

  /** The next cell that may be selected, or the old one when there is none. */
  private neighbour(from: Place, rows: number, columns: number): Place {
    const { sheet } = this.workspace;
    const isFree = ({ r, c }: Place) => isSelectable(sheet, [{ r1: r, c1: c, r2: r, c2: c }]);
    const next = (place: Place) => neighbour(sheet, this.grid.viewport.metrics, place, rows, columns);
    // The first neighbour is tried without regard to the used range, so one can walk on into empty
    // cells.
    let place = next(from);
    if (isFree(place)) return place;
    const used = sheet.used() ?? { r2: 0, c2: 0 };
    // Beyond the used cells the search is given up, or it could run through the whole sheet.
    while (place.r <= used.r2 && place.c <= used.c2) {
      const before = place;
      place = next(before);
      if (isFree(place)) return place;
      // At the edge of the sheet the place no longer changes, and the loop would not end without
      // this.
      if (place.r === before.r && place.c === before.c) break;
    }
    return { r: from.r, c: from.c };
  }

  private get isOneCell(): boolean {
    const { selection, sheet } = this.workspace;
    const [only] = selection.ranges;
    if (selection.ranges.length > 1 || !only) return false;
    // A selected merge behaves like a single cell; the names are compared because the ranges are
    // different objects.
    return isOneCell(only) || sheet.merges.some((merge) => rangeName(merge) === rangeName(only));
  }

  /** After an entry: the next cell, within the selection while that has several. */
  private step(rows: number, columns: number): void {
    const { selection } = this.workspace;
    if (this.isOneCell) {
      const { r, c } = this.neighbour(selection, rows, columns);
      this.grid.select(r, c);
      return;
    }
    // As either rows or columns is 0 in the calls from next, the sign of the sum tells forwards
    // from backwards.
    const next = nextInSelection(selection, rows + columns > 0, columns !== 0);
    // The ranges keep their order but for the one that has the active cell, which is the last.
    const ranges = [...selection.ranges.slice(next.range + 1), ...selection.ranges.slice(0, next.range + 1)];
    // From ranges A, B and C with the next cell in A come B, C and A, so extending the selection
    // later changes the right one.
    this.workspace.select(ranges, next);
    this.grid.scrollTo(next.r, next.c);
  }

  private go(place: Place, extend: boolean): void {
    const { selection } = this.workspace;
    if (extend) {
      // Replaces the last range, which holds the active cell, and leaves the active cell itself
      // where it is.
      this.workspace.select([...selection.ranges.slice(0, -1), rangeBetween(selection, place)], selection);
      this.grid.scrollTo(place.r, place.c);
    } else {
      this.grid.select(place.r, place.c);
    }
  }

  /**
   * True means that the key was used and must not reach the browser.
   */
  private move(event: KeyboardEvent): boolean {
    const { key, shiftKey, altKey } = event;
    const { sheet, selection } = this.workspace;
    const isCommand = event.ctrlKey || event.metaKey;
    const { viewport } = this.grid;
    // With Shift the corner that moves is the starting point, while the active cell stays put.
    const from = shiftKey ? movingCorner(selection) : selection;
    const arrow = ARROWS[key];
    if (arrow && !altKey) {
      const [rows, columns] = arrow;
      // Ctrl or Meta jumps to the edge of the data instead of stepping.
      this.go(isCommand ? dataEdge(sheet, from, rows, columns) : this.neighbour(from, rows, columns), shiftKey);
      return true;
    }
    const { page } = viewport;
    switch (key) {
      case 'PageDown':
      case 'PageUp': {
        if (isCommand) return this.nextSheet(key === 'PageDown' ? 1 : -1);
        const way = key === 'PageDown' ? 1 : -1;
        // Alt turns paging sideways. The target is held within the sheet: from row index 10 with
        // 30 rows to a page, PageUp gives 0 and not -20.
        const r = altKey ? from.r : Math.min(LAST_ROW, Math.max(0, from.r + way * page.rows));
        const c = altKey ? Math.min(LAST_COLUMN, Math.max(0, from.c + way * page.columns)) : from.c;
        this.go({ r, c }, shiftKey);
        return true;
      }
      case 'Home': {
        const { frozen, top } = sheet.view;
        // Home stops behind frozen cells: with two frozen rows from the top, the first row index
        // is 2. Without Ctrl only the column changes.
        const first = { r: frozen.rows ? top.r + frozen.rows : 0, c: frozen.columns ? top.c + frozen.columns : 0 };
        this.go(isCommand ? first : { r: from.r, c: first.c }, shiftKey);
        return true;
      }
      case 'End': {
        const used = sheet.used();
        // An unused sheet leads to its first cell. End without Ctrl or Meta does nothing and stays
        // with the browser.
        if (isCommand) this.go({ r: used?.r2 ?? 0, c: used?.c2 ?? 0 }, shiftKey);
        return isCommand;
      }
      case 'Enter':
      case 'Tab':
        this.next(key, shiftKey);
        return true;
      case ' ':
        return this.selectWhole(isCommand, shiftKey);
      case 'a':
      case 'A':
        // A plain letter is no move, so it is left for typing.
        if (!isCommand) return false;
        this.selectAll();
        return true;
      case 'Backspace':
        // Brings the active cell back into view without changing it; a plain Backspace starts an
        // entry with empty text.
        if (isCommand) this.grid.scrollTo(selection.r, selection.c);
        else this.editor.start({ text: '' });
        return true;
      case 'Escape':
        this.clipboard.unmark();
        return true;
      default:
        return false;
    }
  }

  private nextSheet(way: number): boolean {
    const { wb } = this.workspace;
    // Skips sheets that are not visible and stops at either end without going round. The key
    // counts as used even when there is no further sheet.
    for (let i = wb.active + way; i >= 0 && i < wb.sheets.length; i += way) {
      if (wb.sheets[i]?.state !== 'visible') continue;
      this.workspace.activate(i);
      break;
    }
    return true;
  }

  private selectWhole(columns: boolean, rows: boolean): boolean {
    if (!columns && !rows) return false;
    const { selection } = this.workspace;
    // Widens every selected range and keeps the active cell. Ctrl takes whole columns, Shift whole
    // rows, and both together the entire sheet.
    const ranges = selection.ranges.map((range) => ({
      ...range,
      ...(columns && { r1: 0, r2: LAST_ROW }),
      ...(rows && { c1: 0, c2: LAST_COLUMN }),
    }));
    this.workspace.select(ranges, selection);
    return true;
  }

  /** First the block around the active cell, then everything. */
  selectAll(): void {
    const { sheet, selection } = this.workspace;
    const region = regionAround(sheet, selection);
    const [only] = selection.ranges;
    const isRegion =
      only && only.r1 === region.r1 && only.c1 === region.c1 && only.r2 === region.r2 && only.c2 === region.c2;
    // The active cell stays the same, so a second call finds the same block already selected and
    // goes on to the whole sheet.
    this.workspace.select([isRegion ? WHOLE_SHEET : region], selection);
  }
}
