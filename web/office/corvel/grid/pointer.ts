/*
 * Turns pointer events on the grid's scroll element into selections, fills, moves, resizes, link
 * jumps and menu calls. A pointer position is first sorted into a kind of target, and that result
 * picks the cursor, the drag to start, the double click action or the menu. Drags that reach over
 * cells share one helper, which also scrolls while the pointer stays outside the cell area. The
 * selection is read from the workspace and written back to it, while fills, moves, fits and menus
 * go out through callback fields that do nothing until they are assigned. An entry in the editor
 * has to be committed before a press or a menu may change the selection.
 */
import { drag } from '../../suite/ui/drag.ts';
import { linkDialog } from '../../suite/ui/prompts.ts';
import type { CellEditor } from '../edit/cell-editor.ts';
import { changeColumns } from '../model/columns.ts';
import {
  contains,
  LAST_COLUMN,
  LAST_ROW,
  parseRange,
  type SheetRange,
  wholeColumns,
  wholeRows,
} from '../model/ranges.ts';
import type { Link } from '../model/rules.ts';
import type { Workspace } from '../workspace.ts';
import { type Grid, WHOLE_SHEET } from './grid.ts';
import { columnCharacters } from './metrics.ts';
import { type Place, rangeBetween } from './moves.ts';

/**
 * `edge` is the index of the column or row whose far border the pointer is on, or null away from a
 * border. It can be one less than `c` or `r`, since the near side of a heading belongs to the one
 * before.
 */
type Hit =
  | { on: 'corner' }
  | { on: 'column'; c: number; edge: number | null }
  | { on: 'row'; r: number; edge: number | null }
  | { on: 'handle' }
  | { on: 'frame' }
  | { on: 'cell'; r: number; c: number };

/**
 * Pixels on either side of a heading's border that still count as the border.
 */
const NEAR = 4;
/**
 * Each tick moves on by one cell, so a drag held outside scrolls by at most 20 rows or columns a
 * second.
 */
const SCROLL_MS = 50;

/** What further hands want to do with a press on a cell, as a button shown there. True takes it. */
export type PressListener = (event: PointerEvent, cell: Place) => boolean;

/** Selecting, filling, moving and resizing with the pointer. */
export class GridPointer {
  private readonly workspace: Workspace;
  private readonly grid: Grid;
  private readonly editor: CellEditor;
  private readonly pressListeners: PressListener[] = [];
  /** Continues the selection's contents over a range. */
  fill: (from: SheetRange, to: SheetRange, copies: boolean) => void = () => {};
  /** Moves or copies the selection to a place. */
  moveTo: (from: SheetRange, to: Place, copies: boolean) => void = () => {};
  /**
   * Called on a double click on a heading's border, once for each range of columns with both ends
   * included.
   */
  fitColumns: (c1: number, c2: number) => void = () => {};
  fitRows: (r1: number, r2: number) => void = () => {};
  /**
   * Called last when a menu is asked for, when the selection already covers the place. The corner,
   * the handle and the frame count as 'cell'.
   */
  menu: (event: MouseEvent, on: 'column' | 'row' | 'cell') => void = () => {};

  constructor(workspace: Workspace, grid: Grid, editor: CellEditor) {
    this.workspace = workspace;
    this.grid = grid;
    this.editor = editor;
    const { element } = grid.bars;
    element.addEventListener('pointerdown', (event) => this.press(event));
    element.addEventListener('pointermove', (event) => {
      // With a button down a drag may be running, and its cursor must not be replaced by that of
      // whatever the pointer passes over.
      if (event.buttons === 0) element.style.cursor = this.cursor(this.hit(event), event);
    });
    element.addEventListener('dblclick', (event) => this.double(event));
    element.addEventListener('contextmenu', (event) => this.openMenu(event));
  }

  /** Asked before a press selects, the latest first. */
  onPress(listener: PressListener): void {
    this.pressListeners.unshift(listener);
  }

  /**
   * The position within the element, headings included and scrolling not, which is what the
   * viewport's boxes are compared with.
   */
  private point(event: MouseEvent): { x: number; y: number } {
    const { left, top } = this.grid.bars.element.getBoundingClientRect();
    return { x: event.clientX - left, y: event.clientY - top };
  }

  private cellAt(event: MouseEvent): Place {
    const { x, y } = this.point(event);
    return this.grid.viewport.cellAt(x, y);
  }

  /**
   * The order of the tests matters: headings come before the selection's handle and frame, and a
   * plain cell is what remains.
   */
  private hit(event: MouseEvent): Hit {
    const { viewport } = this.grid;
    const { x, y } = this.point(event);
    const { r, c } = viewport.cellAt(x, y);
    const [inTop, inLeft] = [y < viewport.headingHeight, x < viewport.headingWidth];
    if (inTop && inLeft) return { on: 'corner' };
    if (inTop || inLeft) {
      const box = viewport.cellBox({ r1: r, c1: c, r2: r, c2: c });
      const [position, start, size, place] = inTop ? [x, box.x, box.w, c] : [y, box.y, box.h, r];
      // A heading from 100 with size 64 gives its own index from 160 on, and the index before it
      // from 100 up to but not including 104. Between those there is no edge, nor at the near side
      // of the first heading, which has none before it.
      const edge = start + size - position <= NEAR ? place : position - start < NEAR && place > 0 ? place - 1 : null;
      return inTop ? { on: 'column', c, edge } : { on: 'row', r, edge };
    }
    const { ranges } = this.workspace.selection;
    const [range] = ranges;
    // Handle and frame exist for a single range only, and not while the editor is active, when a
    // press near the border has to count as a press on a cell.
    if (range && ranges.length === 1 && !this.editor.active) {
      const box = viewport.cellBox(range);
      const [right, bottom] = [box.x + box.w, box.y + box.h];
      // Tested before the frame, because the bottom right corner lies on the frame as well and
      // would otherwise never start a fill.
      if (Math.abs(x - right) <= NEAR + 1 && Math.abs(y - bottom) <= NEAR + 1) return { on: 'handle' };
      const isWithin = x >= box.x - 2 && x <= right + 2 && y >= box.y - 2 && y <= bottom + 2;
      // Closeness alone would also match the border lines prolonged across the whole grid, so the
      // point must lie within the slightly enlarged box too.
      const isNear = [x - box.x, x - right, y - box.y, y - bottom].some((distance) => Math.abs(distance) <= 2);
      if (isWithin && isNear) return { on: 'frame' };
    }
    return { on: 'cell', r, c };
  }

  private cursor(hit: Hit, event: MouseEvent): string {
    switch (hit.on) {
      case 'column':
        return hit.edge === null ? 's-resize' : 'col-resize';
      case 'row':
        return hit.edge === null ? 'e-resize' : 'row-resize';
      case 'handle':
        return 'crosshair';
      case 'frame':
        return event.ctrlKey ? 'copy' : 'move';
      case 'cell':
        return this.linkAt(hit) ? 'pointer' : 'cell';
      default:
        return 'cell';
    }
  }

  private linkAt({ r, c }: Place): Link | undefined {
    // Where links overlap, the first in the sheet's list wins.
    return this.workspace.sheet.links.find(({ range }) => contains(range, r, c));
  }

  private press(event: PointerEvent): void {
    // The scroll bars are the element's own.
    const { clientWidth, clientHeight } = this.grid.bars.element;
    const { x, y } = this.point(event);
    if (event.button !== 0 || x >= clientWidth || y >= clientHeight) return;
    event.preventDefault();
    const hit = this.hit(event);
    // While the editor takes points, a press on a cell goes into the entry as a reference. This
    // has to come before the commit, which would end the entry.
    if (this.editor.points && hit.on === 'cell') {
      this.pointAt(event, hit);
      return;
    }
    // When the commit returns false the press ends here, and the selection stays as it was.
    if (!this.editor.commit()) return;
    this.editor.focus();
    // Listeners run after the commit, and the first to return true keeps the press from selecting
    // anything.
    if (hit.on === 'cell' && this.pressListeners.some((listener) => listener(event, hit))) return;
    if (hit.on === 'column' && hit.edge !== null) this.resizeColumn(event, hit.edge);
    else if (hit.on === 'row' && hit.edge !== null) this.resizeRow(event, hit.edge);
    else if (hit.on === 'handle') this.dragHandle(event);
    else if (hit.on === 'frame') this.dragFrame(event);
    else this.select(event, hit);
  }

  private pointAt(event: PointerEvent, from: Place): void {
    this.editor.point(from);
    drag(event, { capture: this.grid.bars.element, move: (moved) => this.editor.point(from, this.cellAt(moved)) });
  }

  /** Calls `reach` with the cell under the pointer, and goes on beyond the window's edge while it stays there. */
  private follow(event: PointerEvent, reach: (cell: Place) => void, done: (moved: boolean) => void): void {
    // A pointer held still sends no events, so the timer goes on working with the last one seen.
    let last = event;
    const { element } = this.grid.bars;
    const timer = setInterval(() => {
      const { x, y } = this.point(last);
      const { viewport } = this.grid;
      const isOut =
        x > viewport.width || y > viewport.height || x < viewport.headingWidth || y < viewport.headingHeight;
      if (!isOut) return;
      const cell = this.cellAt(last);
      // One cell further on each side where the pointer is out, and never below 0. With the
      // pointer below the view over row 40, `next.r` is 41, and after scrolling the following tick
      // starts from the new cell there.
      const next = {
        r: Math.max(0, cell.r + (y > viewport.height ? 1 : y < viewport.headingHeight ? -1 : 0)),
        c: Math.max(0, cell.c + (x > viewport.width ? 1 : x < viewport.headingWidth ? -1 : 0)),
      };
      this.grid.scrollTo(next.r, next.c);
      reach(next);
    }, SCROLL_MS);
    drag(event, {
      capture: element,
      move: (moved) => {
        last = moved;
        reach(this.cellAt(moved));
      },
      up: (_event, { moved }) => {
        clearInterval(timer);
        done(moved);
      },
      cancel: () => clearInterval(timer),
    });
  }

  private select(event: PointerEvent, hit: Exclude<Hit, { on: 'handle' | 'frame' }>): void {
    const { workspace } = this;
    if (hit.on === 'corner') {
      workspace.select([WHOLE_SHEET], { r: 0, c: 0 });
      return;
    }
    const start =
      hit.on === 'cell' ? { r: hit.r, c: hit.c } : hit.on === 'column' ? { r: 0, c: hit.c } : { r: hit.r, c: 0 };
    // With Shift the active cell stays the anchor, so the range runs from it to the pressed cell
    // instead of starting anew.
    const anchor = event.shiftKey ? { r: workspace.selection.r, c: workspace.selection.c } : start;
    const isAdded = event.ctrlKey || event.metaKey;
    // Ctrl or Meta keeps all earlier ranges, Shift alone replaces the last one, and a plain press
    // drops them all. The list is taken once, so each step of the drag replaces its own range and
    // doesn't add another.
    const others = isAdded
      ? [...workspace.selection.ranges]
      : event.shiftKey
        ? workspace.selection.ranges.slice(0, -1)
        : [];
    // For a heading the rows or columns of the range are widened to the full sheet. With C5
    // active, Shift and a press on heading F give columns C to F.
    const reach = (cell: Place) => {
      const range = rangeBetween(anchor, cell);
      if (hit.on === 'column') Object.assign(range, { r1: 0, r2: LAST_ROW });
      if (hit.on === 'row') Object.assign(range, { c1: 0, c2: LAST_COLUMN });
      workspace.select([...others, range], anchor);
    };
    reach(start);
    // Looked up at the press but followed only on release without movement, so that a drag can
    // start on a linked cell. With a modifier key the press only selects.
    const link = hit.on === 'cell' && !isAdded && !event.shiftKey ? this.linkAt(hit) : undefined;
    this.follow(event, reach, (moved) => {
      if (link && !moved) this.followLink(link);
    });
  }

  private followLink({ url, place }: Link): void {
    if (url) {
      linkDialog(url);
      return;
    }
    const { wb, sheet } = this.workspace;
    // The greedy group takes all up to the last "!". In 'Q1''s'!B2 the outer quotes are removed
    // and the doubled one becomes single, giving the sheet Q1's and the cells B2. Without "!" the
    // current sheet is meant.
    const [, name, cells = ''] = /^(?:(.*)!)?([^!]*)$/.exec(place ?? '') ?? [];
    const target = name ? wb.sheetByName(name.replace(/^'|'$/g, '').replaceAll("''", "'")) : sheet;
    // A defined name goes before a cell reference and is compared without regard to case. Its own
    // sheet, if it yields one, also overrides the sheet written before the "!".
    const named = wb.names.find((entry) => entry.name.toLowerCase() === cells.toLowerCase());
    const [found] = named ? (wb.calculator?.ranges(named.text, { sheet, r: 0, c: 0 }) ?? []) : [];
    const range = found?.range ?? parseRange(cells);
    const shown = found?.sheet ?? target;
    if (!shown || !range) return;
    // The sheet must be switched first, since neither selecting nor scrolling is told which sheet
    // is meant.
    this.workspace.activate(wb.sheets.indexOf(shown));
    this.workspace.select([range]);
    this.grid.scrollTo(range.r1, range.c1);
  }

  private resizeColumn(event: PointerEvent, edge: number): void {
    const { workspace, grid } = this;
    if (workspace.isForbidden('formatColumns')) return;
    const { sheet } = workspace;
    const before = grid.viewport.metrics.columns.length(edge);
    // The pointer moves in zoomed pixels and widths are kept unzoomed. At zoom 2, a width of 64
    // dragged by 20 becomes 74, and the guide is drawn at 148 from the column's start.
    const widthAt = (dx: number) => Math.max(0, Math.round(before + dx / grid.zoom));
    const { x } = grid.viewport.cellBox({ r1: 0, c1: edge, r2: 0, c2: edge });
    const guide = this.guide('column');
    drag(event, {
      threshold: 2,
      capture: grid.bars.element,
      cursor: 'col-resize',
      move: (_event, { dx }) => guide.show(x + widthAt(dx) * grid.zoom, `${widthAt(dx)} px`),
      up: (_event, { dx, moved }) => {
        guide.close();
        // A double click on the border also begins with presses, which must not write a width.
        if (!moved) return;
        const width = columnCharacters(sheet.wb, widthAt(dx));
        workspace.edit('Column Width', () => {
          for (const [c1, c2] of this.columnsWith(edge)) {
            changeColumns(sheet, c1, c2, () =>
              width === 0 ? { hidden: true } : { width, customWidth: true, hidden: undefined },
            );
          }
        });
      },
      cancel: () => guide.close(),
    });
  }

  /** All selected columns when the one is among them, which are wholly selected then. */
  private columnsWith(c: number): [number, number][] {
    const whole = this.workspace.selection.ranges.filter(({ r1, r2 }) => r1 === 0 && r2 === LAST_ROW);
    // With B to D and F wholly selected, the border of D gives [[1, 3], [5, 5]], while that of H
    // gives just [[7, 7]].
    return whole.some((range) => c >= range.c1 && c <= range.c2) ? whole.map(({ c1, c2 }) => [c1, c2]) : [[c, c]];
  }

  /**
   * The same rule for rows: a selected range counts only when it spans all columns.
   */
  private rowsWith(r: number): [number, number][] {
    const whole = this.workspace.selection.ranges.filter(({ c1, c2 }) => c1 === 0 && c2 === LAST_COLUMN);
    return whole.some((range) => r >= range.r1 && r <= range.r2) ? whole.map(({ r1, r2 }) => [r1, r2]) : [[r, r]];
  }

  private resizeRow(event: PointerEvent, edge: number): void {
    const { workspace, grid } = this;
    if (workspace.isForbidden('formatRows')) return;
    const { sheet } = workspace;
    const before = grid.viewport.metrics.rows.length(edge);
    const heightAt = (dy: number) => Math.max(0, Math.round(before + dy / grid.zoom));
    const { y } = grid.viewport.cellBox({ r1: edge, c1: 0, r2: edge, c2: 0 });
    const guide = this.guide('row');
    drag(event, {
      threshold: 2,
      capture: grid.bars.element,
      cursor: 'row-resize',
      move: (_event, { dy }) => guide.show(y + heightAt(dy) * grid.zoom, `${heightAt(dy)} px`),
      up: (_event, { dy, moved }) => {
        guide.close();
        if (!moved) return;
        const height = heightAt(dy);
        workspace.edit('Row Height', () => {
          for (const [r1, r2] of this.rowsWith(edge)) {
            // A range of whole columns reaches the last row, so the loop is bounded. With 200
            // stored rows and `r1` 0 it ends at row index 1000.
            for (let r = r1; r <= Math.min(r2, Math.max(sheet.rows.length, r1 + 1000)); r++) {
              sheet.setRow(r, 'hidden', height === 0);
              if (height === 0) continue;
              // Row heights are kept in points, 0.75 to a CSS pixel: 20 pixels are stored as 15.
              sheet.setRow(r, 'height', height * 0.75);
              sheet.setRow(r, 'customHeight', true);
            }
          }
        });
      },
      cancel: () => guide.close(),
    });
  }

  /** The line that shows where an edge will be, with its new length. */
  private guide(kind: 'column' | 'row'): { show: (position: number, text: string) => void; close: () => void } {
    // The line joins the page at the first `show`, so a press without movement displays nothing.
    const line = document.createElement('div');
    line.className = `grid-guide ${kind}`;
    const label = line.appendChild(document.createElement('span'));
    return {
      show: (position, text) => {
        if (!line.isConnected) this.grid.element.append(line);
        line.style[kind === 'column' ? 'left' : 'top'] = `${position}px`;
        label.textContent = text;
      },
      close: () => line.remove(),
    };
  }

  private dragHandle(event: PointerEvent): void {
    const [from] = this.workspace.selection.ranges;
    if (!from) return;
    let to = from;
    const mark = () => {
      this.grid.marks.set('drag', [{ sheet: this.workspace.sheet, range: to, color: '#6B7280', dashed: true }]);
      this.grid.paint();
    };
    this.follow(
      event,
      ({ r, c }) => {
        // It goes on in one direction: the one in which the pointer went further.
        const [down, up] = [r - from.r2, from.r1 - r];
        const [right, left] = [c - from.c2, from.c1 - c];
        const vertical = Math.max(down, up);
        const horizontal = Math.max(right, left);
        if (vertical <= 0 && horizontal <= 0) to = { ...from, r2: Math.max(r, from.r1), c2: Math.max(c, from.c1) };
        else if (vertical >= horizontal) to = { ...from, r1: Math.min(r, from.r1), r2: Math.max(r, from.r2) };
        else to = { ...from, c1: Math.min(c, from.c1), c2: Math.max(c, from.c2) };
        mark();
      },
      () => {
        this.grid.marks.delete('drag');
        this.grid.paint();
        // This compares objects, not bounds: it holds only if the pointer never reached a cell. A
        // drag that returned to its start still calls `fill`, with an equal range, and a shrunken
        // one passes a `to` smaller than `from`.
        if (to !== from) this.fill(from, to, event.ctrlKey);
      },
    );
  }

  private dragFrame(event: PointerEvent): void {
    const [from] = this.workspace.selection.ranges;
    if (!from) return;
    const start = this.cellAt(event);
    // The grabbed cell within the range, kept under the pointer during the move. The frame can be
    // hit just outside, hence the clamping: for rows 3 to 5 a press on row 6 counts as row 5, an
    // offset of 2, and a pointer on row 10 then puts the top at row 8.
    const offset = {
      r: Math.min(Math.max(start.r, from.r1), from.r2) - from.r1,
      c: Math.min(Math.max(start.c, from.c1), from.c2) - from.c1,
    };
    let to: Place = { r: from.r1, c: from.c1 };
    let copies = event.ctrlKey;
    this.follow(
      event,
      ({ r, c }) => {
        // Whole columns and rows stay whole.
        to = {
          r: wholeColumns(from) ? 0 : Math.max(0, r - offset.r),
          c: wholeRows(from) ? 0 : Math.max(0, c - offset.c),
        };
        const range = { r1: to.r, c1: to.c, r2: to.r + from.r2 - from.r1, c2: to.c + from.c2 - from.c1 };
        this.grid.marks.set('drag', [{ sheet: this.workspace.sheet, range, color: '#6B7280' }]);
        this.grid.paint();
      },
      () => {
        copies ||= event.ctrlKey;
        this.grid.marks.delete('drag');
        this.grid.paint();
        // Dropping the range where it was is no move, even when copying.
        if (to.r !== from.r1 || to.c !== from.c1) this.moveTo(from, to, copies);
      },
    );
  }

  /**
   * The presses of the double click have already been handled, so the selection is set by now. An
   * active editor is left alone.
   */
  private double(event: MouseEvent): void {
    const hit = this.hit(event);
    if (hit.on === 'column' && hit.edge !== null)
      for (const [c1, c2] of this.columnsWith(hit.edge)) this.fitColumns(c1, c2);
    else if (hit.on === 'row' && hit.edge !== null)
      for (const [r1, r2] of this.rowsWith(hit.edge)) this.fitRows(r1, r2);
    else if (hit.on === 'handle') this.fillDown();
    else if (hit.on === 'cell' && !this.editor.active && this.isActive(hit)) this.editor.start();
  }

  /** A cell that may not be selected isn't the active one after a click either. */
  private isActive({ r, c }: Place): boolean {
    const { sheet, selection } = this.workspace;
    const merge = sheet.merges.find((range) => contains(range, r, c));
    // In a merged area the top left cell is the active one, so with B2:C3 merged a click on C3 is
    // compared with B2.
    return selection.r === (merge?.r1 ?? r) && selection.c === (merge?.c1 ?? c);
  }

  /** A double click on the handle goes on as far as the neighbours on the left or right do. */
  private fillDown(): void {
    const { sheet, selection } = this.workspace;
    const [from] = selection.ranges;
    if (!from) return;
    const reach = (c: number) => {
      let r = from.r2;
      // Stops above the first empty cell. The test on `c` covers a selection in the first column,
      // which has no left neighbour.
      while (c >= 0 && (sheet.get(r + 1, c)?.v ?? null) !== null) r++;
      return r;
    };
    // The right neighbour counts only when the left one leads no further. With C2 selected and B
    // filled down to row 10, the fill covers C2 to C10.
    const last = reach(from.c1 - 1) > from.r2 ? reach(from.c1 - 1) : reach(from.c2 + 1);
    if (last > from.r2) this.fill(from, { ...from, r2: last }, false);
  }

  private openMenu(event: MouseEvent): void {
    event.preventDefault();
    // Comes before the hit test, whose answer depends on whether the editor is active. If the
    // commit fails, no menu opens and the browser's own stays suppressed.
    if (!this.editor.commit()) return;
    const hit = this.hit(event);
    const on = hit.on === 'column' || hit.on === 'row' ? hit.on : 'cell';
    const { r, c } = this.cellAt(event);
    const place = on === 'column' ? { r: 0, c } : on === 'row' ? { r, c: 0 } : { r, c };
    const { workspace } = this;
    // A selection that holds the place is kept, so the menu can act on all of it. Otherwise the
    // cell, or the whole column or row of the heading, is selected first.
    if (!workspace.selection.ranges.some((range) => contains(range, place.r, place.c))) {
      const range = {
        r1: place.r,
        c1: place.c,
        r2: on === 'column' ? LAST_ROW : place.r,
        c2: on === 'row' ? LAST_COLUMN : place.c,
      };
      workspace.select([range]);
    }
    this.editor.focus();
    this.menu(event, on);
  }
}
