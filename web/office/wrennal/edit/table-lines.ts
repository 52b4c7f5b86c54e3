/*
 * Turns drags on table lines into new column widths and row heights. The same hit test serves
 * hovering, pressing and the check that holds back text selection, so all three agree on what
 * counts as a line. During a drag only a guide moves; the document stays as it is until release,
 * when the distance is converted to points and committed as one history step. Tables are looked up
 * by key each time, because edits put new table objects in place of old ones.
 */
import { edited } from '../../suite/source/origins.ts';
import { drag } from '../../suite/ui/drag.ts';
import { pt } from '../layout/units.ts';
import type { Table } from '../model/blocks.ts';
import { blockAt, placeOf, replaceBlocks } from '../model/places.ts';
import type { Editor } from './editor.ts';
import { withGrid } from './tables.ts';
import { changedProps } from './text-changes.ts';

/** How near to a line the pointer takes hold of it. */
const REACH = 4;
/**
 * In points, like the grid: the dragged column or row ends up no smaller than this.
 */
const LEAST = 12;

/** A line between columns or below a row, as the pointer finds it. */
interface Line {
  key: number;
  kind: 'column' | 'row';
  /** The column or row before it. */
  i: number;
  element: HTMLElement;
}

/** Lets the lines of tables be dragged. */
export class TableLines {
  private readonly editor: Editor;
  private readonly guide = document.createElement('div');

  constructor(editor: Editor) {
    this.editor = editor;
    const { root, sizer } = editor.view;
    this.guide.className = 'table-guide';
    this.guide.hidden = true;
    sizer.append(this.guide);
    root.addEventListener('mousemove', (event) => {
      const line = event.buttons === 0 && !editor.readOnly ? this.lineAt(event) : null;
      root.classList.toggle('on-column', line?.kind === 'column');
      root.classList.toggle('on-row', line?.kind === 'row');
    });
    // Before the text hears of the press.
    root.addEventListener('pointerdown', (event) => this.press(event));
  }

  /** Taken by a line: no text is to be selected. */
  takes = (event: MouseEvent): boolean => {
    // An arrow field keeps `this` when the method is handed over as a callback.
    const isLine = event.button === 0 && !this.editor.readOnly && this.lineAt(event) !== null;
    if (isLine) event.preventDefault();
    return isLine;
  };

  private tableOf(key: number): Table | undefined {
    const place = placeOf(this.editor.doc, key);
    const block = place && blockAt(this.editor.doc, place);
    return block?.t === 'tbl' ? block : undefined;
  }

  private lineAt({ target, clientX, clientY }: MouseEvent): Line | null {
    const cell = target instanceof Element ? target.closest<HTMLElement>('.tc') : null;
    const element = cell?.closest<HTMLElement>('.tbl');
    if (!cell || !element || cell.contentEditable === 'false') return null;
    const key = Number(element.dataset.key);
    const table = this.tableOf(key);
    if (!table) return null;
    const scale = this.editor.view.scale();
    const box = cell.getBoundingClientRect();
    const whole = element.getBoundingClientRect();
    const near = (a: number, b: number) => Math.abs(a - b) <= REACH;
    // A cell's left side counts as the line of the column before it, so the table's own left edge
    // is left out. Sides are tried before top and bottom, so at a corner the column line wins.
    const isSide = near(clientX, box.right) || (near(clientX, box.left) && !near(clientX, whole.left));
    if (isSide) {
      // The grid's lines are as far apart as its columns say, on the whole width that the table has.
      const total = table.grid.reduce((sum, width) => sum + width, 0);
      // With a grid of 100, 100 and 200, drawn 800 wide from x = 50, the lines fall at 250, 450
      // and 850.
      let at = whole.left;
      const lines = table.grid.map((width) => (at += (width / total) * whole.width));
      const i = lines.findIndex((x) => Math.abs(x - clientX) <= REACH * 2 * scale);
      return i < 0 ? null : { key, kind: 'column', i, element };
    }
    const isAbove = near(clientY, box.top) && !near(clientY, whole.top);
    if (!isAbove && !near(clientY, box.bottom)) return null;
    const p = cell.querySelector<HTMLElement>('.wp');
    // The row is found through the key of the cell's first drawn paragraph. Without a match the
    // index is -1, which ends as null below.
    const row = table.rows.findIndex(({ cells }) =>
      cells.some(({ blocks }) => blocks.some((block) => String(block.key) === p?.dataset.key)),
    );
    // The top of a cell is the line below the previous row, and that row is the one resized.
    const i = isAbove ? row - 1 : row;
    return i < 0 ? null : { key, kind: 'row', i, element };
  }

  private press(event: PointerEvent): void {
    const line = event.button === 0 && !this.editor.readOnly ? this.lineAt(event) : null;
    if (!line) return;
    const { sizer } = this.editor.view;
    const [area, table] = [sizer.getBoundingClientRect(), line.element.getBoundingClientRect()];
    const isColumn = line.kind === 'column';
    const show = ({ clientX, clientY }: MouseEvent) => {
      this.guide.hidden = false;
      Object.assign(this.guide.style, {
        left: `${(isColumn ? clientX : table.left) - area.left}px`,
        top: `${(isColumn ? table.top : clientY) - area.top}px`,
        width: isColumn ? '1px' : `${table.width}px`,
        height: isColumn ? `${table.height}px` : '1px',
      });
    };
    drag(event, {
      capture: line.element,
      cursor: isColumn ? 'col-resize' : 'row-resize',
      move: show,
      // A press without movement commits nothing. Screen distances are divided by the zoom before
      // they become points.
      up: (_, { moved, dx, dy }) => {
        this.guide.hidden = true;
        const scale = this.editor.view.scale();
        if (moved) this.move(line, pt((isColumn ? dx : dy) / scale));
      },
      cancel: () => {
        this.guide.hidden = true;
      },
    });
  }

  private move({ key, kind, i, element }: Line, by: number): void {
    const { doc, selection } = this.editor;
    const place = placeOf(doc, key);
    const table = this.tableOf(key);
    if (!place || !table) return;
    const changed = kind === 'column' ? this.withColumn(table, i, by) : this.withHeight(table, i, by, element);
    this.editor.file.history.commit({
      label: kind === 'column' ? 'Column Width' : 'Row Height',
      doc: replaceBlocks(doc, place, 1, [changed]),
      selection,
    });
  }

  /** The columns on both sides share what they have; the last one makes the table wider. */
  private withColumn(table: Table, i: number, by: number): Table {
    const grid = [...table.grid];
    const [own = 0, next] = [grid[i], grid[i + 1]];
    // With columns of 100 and 50, a drag by 60 is cut to 38, giving 138 and 12 with the sum
    // unchanged. A drag by -200 is cut to -88, giving 12 and 138. The last column has no neighbour
    // to limit its growth.
    const step = Math.max(LEAST - own, next === undefined ? by : Math.min(by, next - LEAST));
    grid[i] = own + step;
    if (next !== undefined) grid[i + 1] = next - step;
    const sized = withGrid(table, grid);
    // A measured width must follow the new sum of the columns; a word such as 'auto' stays.
    const width =
      typeof sized.tblPr.width === 'object' ? { pt: grid.reduce((sum, each) => sum + each, 0) } : sized.tblPr.width;
    return edited(sized, { tblPr: changedProps(sized.tblPr, { fixed: true, width }) });
  }

  private withHeight(table: Table, i: number, by: number, element: HTMLElement): Table {
    const row = table.rows[i];
    const p = row?.cells[0]?.blocks.find(({ t }) => t === 'p');
    const cell = p && element.querySelector(`.wp[data-key="${p.key}"]`)?.closest<HTMLElement>('.tc');
    if (!row || !cell) return table;
    // Starts from the height as drawn, since text can make a row taller than its stored height.
    const height = Math.max(LEAST, pt(cell.getBoundingClientRect().height / this.editor.view.scale()) + by);
    // Rounded to twentieths of a point: 20.37 becomes 20.35. A rule the row already has is kept.
    const trPr = changedProps(row.trPr, {
      height: Math.round(height * 20) / 20,
      heightRule: row.trPr.heightRule ?? 'atLeast',
    });
    return edited(table, { rows: table.rows.with(i, edited(row, { trPr })) });
  }
}
