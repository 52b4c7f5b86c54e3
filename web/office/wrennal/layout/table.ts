/*
 * Lays a table out in full, with column widths, row heights and merged cells, and then deals its
 * rows out to columns or pages, one part per call of `fill`. The cursor that one call returns is
 * the start for the next, until a call returns none. The uncut layout is kept in weak caches by
 * table, row and cell, while rows and merged cells that are cut have their content filled again
 * for the height at hand. Widths are settled first, heights follow from them, and cells with
 * turned text come last, because the length of their lines depends on the heights of the rows.
 */
import type { Cell, Row, Table } from '../model/blocks.ts';
import { type CellLook, columnsOf, TableLooks } from './cells.ts';
import { type TextContext, wholePiece } from './paragraph.ts';
import {
  type BlockFiller,
  type Cursor,
  type Filled,
  notesOf,
  type PlacedCell,
  type PlacedRow,
  type PlacedTable,
  type Room,
  type RowCursor,
} from './placed.ts';
import { px } from './units.ts';
import { paragraphsIn } from '../model/places.ts';

export interface TableRoom extends Room {
  /** The column is empty: whatever the room, something has to go in. */
  mustPlace: boolean;
}

/**
 * With a part and no `next` the table has ended, and with both it goes on elsewhere. With `next`
 * alone, no row besides repeated headings had room, and there is nothing to draw.
 */
export interface FilledTable {
  part?: PlacedTable;
  next?: RowCursor;
}

/** A cell with the column of the grid that it begins in. */
type ColumnCell = PlacedCell & { column: number };

/** A table as it is before pages cut it. */
interface TableLayout {
  looks: TableLooks;
  /**
   * Negative where the table sticks out to the left of its column.
   */
  x: number;
  columns: readonly number[];
  /**
   * Their `y` counts from the top of the uncut table. Cells that only continue a merged one are
   * left out, and the cell that starts the merge has the height of all its rows.
   */
  rows: readonly PlacedRow[];
}

const START: Cursor = { i: 0, from: 0 };
/**
 * Pixels by which something may be too high and still fit, so fractions in summed heights don't
 * push a row away: 100.4 fits in 100, 100.6 does not.
 */
const WITHIN = 0.5;
/**
 * In pixels. It is the floor for columns sized by their content, for those with no width of their
 * own, and for the line length that the filler is given.
 */
const LEAST_COLUMN = 12;

export class TableFiller {
  private readonly filler: BlockFiller;
  /**
   * Found by the identity of the table, with one entry for each. A table changed in place would
   * therefore keep its old layout; an edit has to bring a new object.
   */
  private readonly layouts = new WeakMap<
    Table,
    { width: number; cascade: TextContext['cascade']; layout: TableLayout }
  >();
  private readonly knownRows = new WeakMap<
    Row,
    {
      about: string;
      r: number;
      tblPr: Table['tblPr'];
      context: TextContext;
      cascade: TextContext['cascade'];
      /**
       * As first made, with a height of 0 and turned cells still empty. `rows` copies them to fill
       * these in, so the kept ones must not be written to.
       */
      cells: readonly ColumnCell[];
    }
  >();
  /** Cells keep their content's layout when another cell of the table is edited. */
  private readonly contents = new WeakMap<
    Cell,
    { width: number; text: object; cascade: TextContext['cascade']; filled: Filled }
  >();

  constructor(filler: BlockFiller) {
    this.filler = filler;
  }

  /**
   * Adds rows while they fit. The first one that doesn't is cut where that is allowed and puts
   * something on the page, is forced in where something has to go in, or else is left for the next
   * call.
   */
  fill(table: Table, start: RowCursor = { row: 0 }, room: TableRoom): FilledTable {
    const layout = this.layout(table, room);
    const rows: PlacedRow[] = [];
    const noted: string[] = [];
    let y = 0;
    const add = (row: PlacedRow) => {
      rows.push({ ...row, y });
      noted.push(...notesInRow(row));
      y += row.height;
    };
    if (start.row > 0 || start.cells) {
      // The row at which the table goes on may itself be a heading, and would stand here twice if
      // it were repeated too.
      for (const row of headings(layout.rows))
        if (row.row !== layout.rows[start.row]?.row) add({ ...row, repeated: true });
    }
    // Repeated headings don't count as progress: a part with nothing below them is not returned,
    // and they don't use up the right of the first row to be forced in.
    const headed = rows.length;
    // Notes are measured together with those of the rows already placed, since all of them share
    // the same height.
    const fits = (row: PlacedRow) => {
      const taken = room.notesHeight ? room.notesHeight([...noted, ...notesInRow(row)]) : 0;
      return y + row.height + taken <= room.height + WITHIN;
    };

    for (let i = start.row; i < layout.rows.length; i++) {
      const cells = i === start.row ? start.cells : undefined;
      const whole = layout.rows[i];
      if (!whole) break;
      // What is left of a cut row is filled without a limit to learn its height. That height is
      // the content's alone; the height set for the row no longer counts.
      const row = cells ? this.cutRow(whole, cells, Infinity, room).row : whole;
      if (fits(row)) {
        add(row);
        continue;
      }
      // True until one row has been added after the headings. Without it, a row higher than an
      // empty column would be put off again and again.
      const isFirst = rows.length === headed && room.mustPlace;
      const isTurned = whole.cells.some(({ turned }) => turned);
      // Rows kept whole, rows of exact height and rows with turned text move on undivided, unless
      // they are the first in a column that must take something.
      const mayCut = !whole.row.trPr.whole && whole.row.trPr.heightRule !== 'exact' && !isTurned;
      const taken = room.notesHeight?.(noted) ?? 0;
      const cut = mayCut || isFirst ? this.cutRow(whole, cells, room.height - y - taken, room) : null;
      // Cutting pays only if something is placed here and something is left. If no cell has a
      // rest, the row is too high for another reason, such as its set height, and is treated as a
      // whole.
      if (cut?.next && cut.placed) {
        add(cut.row);
        return { part: this.part(table, layout, rows, room), next: { row: i, cells: cut.next } };
      }
      if (isFirst) {
        // Sticks out at the bottom. The rows after it no longer fit and go to the next call.
        add(row);
        continue;
      }
      // The old cell cursors go along unchanged, so a row that was cut before resumes at the same
      // places.
      const next = { row: i, ...(cells && { cells }) };
      return rows.length > headed ? { part: this.part(table, layout, rows, room), next } : { next };
    }
    return { part: this.part(table, layout, rows, room) };
  }

  private part(table: Table, layout: TableLayout, rows: readonly PlacedRow[], room: Room): PlacedTable {
    const { x, columns, looks } = layout;
    const width = columns.reduce((sum, column) => sum + column, 0);
    const last = rows.at(-1);
    const height = last ? last.y + last.height : 0;
    // The line below the table takes room of its own.
    const line = px(Math.max(0, ...(last?.cells ?? []).map(({ tcPr }) => tcPr.borders?.bottom?.width ?? 0)));
    return {
      t: 'tbl',
      table,
      tblPr: looks.tblPr,
      x,
      y: 0,
      width,
      height: height + line,
      rows: this.withMerged(rows, layout.rows, height, room),
    };
  }

  /** Cells that are merged over several rows end with the page's part of the table, and go on in the next one. */
  private withMerged(rows: readonly PlacedRow[], all: readonly PlacedRow[], height: number, room: Room): PlacedRow[] {
    const first = rows.find(({ repeated }) => !repeated);
    // A merged cell that reaches below this part is filled again in the shorter height, so it
    // shows only what has room. Other cells are merely clipped to the part's end.
    const cut = rows.map((row) => ({
      ...row,
      cells: row.cells.map((cell) =>
        cell.height > height - row.y + WITHIN && cell.tcPr.merge === 'start'
          ? this.cutCell(cell, 0, height - row.y, room)
          : { ...cell, height: Math.min(cell.height, height - row.y) },
      ),
    }));
    const at = all.findIndex(({ row }) => row === first?.row);
    const start = all[at];
    if (!first || !start || at === 0) return cut;
    // Looks through the rows of earlier parts for merged cells that reach past the top of this
    // one. A cell 100 high that began 60 above the first row here has a rest of 40; if only 30 are
    // left in this part, it gets 30.
    const rests = all.slice(0, at).flatMap(({ y, cells }) =>
      cells.flatMap((cell) => {
        const before = start.y - y;
        const rest = cell.height - before;
        return cell.tcPr.merge === 'start' && rest > 1
          ? [this.cutCell(cell, before, Math.min(rest, height - first.y), room)]
          : [];
      }),
    );
    // The rests hang on the first row that is not a repeated heading, after its own cells. Cursors
    // count by the cells of the uncut layout, so these extra ones don't disturb them.
    return cut.map((row) =>
      row.row === first.row && !row.repeated ? { ...row, cells: [...row.cells, ...rests] } : row,
    );
  }

  /** The part of a merged cell that a page shows, `before` of which were on the pages before it. */
  private cutCell(cell: PlacedCell, before: number, height: number, { context }: Room): PlacedCell {
    const { top, bottom, left, right } = cell.margins;
    // Turned text isn't divided: all of it stands in the first part, and later parts show an empty
    // cell.
    if (cell.turned) return { ...cell, height, ...(before > 0 && { used: 0, parts: [] }) };
    const fill = (start: Cursor, size: number) =>
      this.filler.fill(cell.cell.blocks, start, {
        width: cell.width - left - right,
        height: size - top - bottom,
        context,
        cell: cell.text,
      });
    // Filling the earlier height again, only for its cursor, finds where the text goes on. No
    // cursor means that everything stood before, and the rest stays empty.
    const start = before > 0 ? fill(START, before).next : START;
    const filled = start && fill(start, height);
    return { ...cell, height, used: filled?.height ?? 0, parts: filled?.parts ?? [] };
  }

  /* ------------------------------------------------------------ whole tables */

  private layout(table: Table, { width, context }: Room): TableLayout {
    const known = this.layouts.get(table);
    if (known?.width === width && known.cascade === context.cascade) return known.layout;
    const looks = new TableLooks(table, context.cascade);
    const columns = this.columns(table, looks, width, context);
    const layout = {
      looks,
      columns,
      x: this.left(looks, columns, width, context),
      rows: this.rows(table, looks, columns, context),
    };
    this.layouts.set(table, { width, cascade: context.cascade, layout });
    return layout;
  }

  /**
   * A table wider than its column gets a negative place when centred: 600 in 500 begins at -50.
   */
  private left({ tblPr }: TableLooks, columns: readonly number[], width: number, { doc }: TextContext): number {
    const own = columns.reduce((sum, column) => sum + column, 0);
    if (tblPr.align === 'center') return (width - own) / 2;
    if (tblPr.align === 'right') return width - own;
    // Older documents have a table's text, not its edge, in line with the text around it.
    const out = (doc.settings.compatibility ?? 12) < 15 ? px(tblPr.margins?.left ?? 5.4) : 0;
    return px(tblPr.indent ?? 0) - out;
  }

  private columns(table: Table, { tblPr }: TableLooks, room: number, context: TextContext): number[] {
    const count = Math.max(1, ...table.rows.map(columnsOf));
    const widths = Array.from({ length: count }, (_, i) => px(table.grid[i] ?? 0));
    let isTold = tblPr.fixed === true && widths.every((width) => width > 0);
    // A fixed table with a complete grid is taken at its word. Otherwise cells that set a width
    // and span one column overrule the grid, and of several in a column the lowest wins.
    for (const row of isTold ? [] : table.rows) {
      let at = row.trPr.before ?? 0;
      for (const { tcPr } of row.cells) {
        const { width, span = 1 } = tcPr;
        if (span === 1 && width && width !== 'auto') {
          widths[at] = 'pt' in width ? px(width.pt) : width.share * room;
          isTold = true;
        }
        at += span;
      }
    }
    const total =
      tblPr.width && tblPr.width !== 'auto' ? ('pt' in tblPr.width ? px(tblPr.width.pt) : tblPr.width.share * room) : 0;
    const sum = widths.reduce((all, width) => all + width, 0);
    // With no width told, a grid that is very narrow or has a column below the minimum is not
    // used, and the content decides.
    if (!isTold && (sum < room / 4 || widths.some((width) => width < LEAST_COLUMN))) {
      return this.byContent(table, count, total || room, total > 0, context);
    }
    // Columns without a width share what is left, divided by the count of all columns: with 600 of
    // room and widths of 200, 0 and 0, the empty ones get 133 each.
    const given = widths.map((width) => width || Math.max(LEAST_COLUMN, (room - sum) / count));
    const all = given.reduce((width, one) => width + one, 0);
    // Columns that nobody has set give way where there is less room.
    const wanted = total || (isTold ? all : Math.min(all, room));
    // All columns shrink or grow in proportion. Three untold ones of 300 in a room of 600 are
    // scaled by 2/3 to 200 each.
    const scale = Math.abs(wanted - all) > 1 ? wanted / all : 1;
    return given.map((width) => width * scale);
  }

  /** Columns as wide as what is in them, as long as there is room. */
  private byContent(table: Table, count: number, room: number, fill: boolean, context: TextContext): number[] {
    const [least, most] = [
      Array.from({ length: count }, () => LEAST_COLUMN),
      Array.from({ length: count }, () => LEAST_COLUMN),
    ];
    const looks = new TableLooks(table, context.cascade);
    // Only the first 60 rows are measured, which bounds the work for long tables. Wider content
    // further down has no say.
    for (const { trPr, cells } of table.rows.slice(0, 60)) {
      let at = trPr.before ?? 0;
      for (const cell of cells) {
        const span = cell.tcPr.span ?? 1;
        const { left, right } = looks.margins(cell.tcPr);
        const pieces = Array.from(paragraphsIn(cell.blocks), (p) => ({ ...wholePiece(p), context, width: room }));
        const sizes = this.filler.measurer.widths(pieces);
        for (let i = at; i < at + span; i++) {
          // A cell over several columns asks for an equal share from each of them. The extra pixel
          // keeps text from breaking when its width is just reached.
          least[i] = Math.max(least[i] ?? 0, ...sizes.map((size) => (size.least + left + right + 1) / span));
          most[i] = Math.max(most[i] ?? 0, ...sizes.map((size) => (size.most + left + right + 1) / span));
        }
        at += span;
      }
    }
    const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0);
    const [lowest, highest] = [sum(least), sum(most)];
    if (highest <= room) return fill ? most.map((width) => (width * room) / highest) : most;
    // Each column gets its least width and the same share of what it would like beyond that. With
    // least 50 and 50, most 100 and 400, and 300 of room, the share is (300 - 100) / 400 = 0.5,
    // giving 75 and 225. If even the least widths don't fit, the share is 0 and the table is wider
    // than its room.
    const share = highest > lowest ? Math.max(0, room - lowest) / (highest - lowest) : 0;
    return least.map((width, i) => width + ((most[i] ?? width) - width) * share);
  }

  /**
   * The order matters: cells and plain heights first, then growth for merged cells, then growth
   * for turned ones, and only then places and final heights.
   */
  private rows(table: Table, looks: TableLooks, columns: readonly number[], context: TextContext): PlacedRow[] {
    const isMirrored = looks.tblPr.rtl === true;
    const total = columns.reduce((sum, width) => sum + width, 0);
    const sizes = `${table.rows.length} ${columns.join()}`;
    /** By column, how thick the line is that the row above ends with. */
    let lines: readonly number[] = [];
    const rows = table.rows.map((row, r): { row: Row; cells: readonly ColumnCell[]; height: number } => {
      const about = `${sizes} ${lines.join()}`;
      // Most rows stay as they were when one of them is written in.
      const { tblPr } = table;
      const known = this.knownRows.get(row);
      // A new row count or column width makes all rows anew, and another line below one row does
      // so for the next, whose top margin depends on it.
      const isTable = known?.about === about && known.r === r && known.tblPr === tblPr;
      const isKnown = isTable && known.context === context && known.cascade === context.cascade;
      const make = () => {
        let column = row.trPr.before ?? 0;
        return row.cells.map((cell) => {
          const span = cell.tcPr.span ?? 1;
          const left = columns.slice(0, column).reduce((sum, width) => sum + width, 0);
          const width = columns.slice(column, column + span).reduce((sum, one) => sum + one, 0);
          const look = looks.cell(cell, r, column);
          const placed = this.cell(cell, look, looks, width, context, lines[column]);
          const found = { ...placed, x: isMirrored ? total - left - width : left, column };
          column += span;
          return found;
        });
      };
      const cells = isKnown ? known.cells : make();
      if (!isKnown) this.knownRows.set(row, { about, r, tblPr, context, cascade: context.cascade, cells });
      lines = cells.flatMap(({ tcPr: { span = 1, borders } }) =>
        Array.from({ length: span }, () => px(borders?.bottom?.width ?? 0)),
      );
      const { height = 0, heightRule } = row.trPr;
      // Merged cells are left out here, as their content may spread over several rows; the loop
      // below sees to them. Every row that isn't exact is at least one pixel high.
      const needed = Math.max(0, ...cells.filter(({ tcPr }) => !tcPr.merge).map(neededBy));
      return { row, cells, height: heightRule === 'exact' ? px(height) : Math.max(needed, px(height), 1) };
    });

    // A merged cell reaches down to the last row that goes on with it, which grows if need be.
    for (const [r, { cells }] of rows.entries()) {
      for (const cell of cells) {
        if (cell.tcPr.merge !== 'start') continue;
        const below = rows.slice(r + 1);
        const goesOn = ({ cells: others }: (typeof rows)[number]) =>
          others.some(({ column, tcPr }) => column === cell.column && tcPr.merge === 'continue');
        const end = below.findIndex((row) => !goesOn(row));
        const merged = rows.slice(r, end < 0 ? rows.length : r + 1 + end);
        const last = merged.at(-1);
        // Heights changed by earlier merged cells are already in the sum, so room gained for one
        // also serves the next. A last row of exact height doesn't grow, and the content may then
        // be too long.
        const missing = neededBy(cell) - merged.reduce((sum, { height }) => sum + height, 0);
        if (last && missing > 0 && last.row.trPr.heightRule !== 'exact') last.height += missing;
      }
    }
    const heightOf = (r: number, { tcPr, column }: ColumnCell) =>
      tcPr.merge === 'start' ? spanned(rows, r, column) : (rows[r]?.height ?? 0);
    for (const [r, own] of rows.entries()) {
      if (own.row.trPr.heightRule === 'exact') continue;
      for (const cell of own.cells) {
        if (!cell.turned || cell.tcPr.merge === 'continue') continue;
        const height = heightOf(r, cell);
        const { top, bottom } = cell.margins;
        // The difference is 0 if the text fits as it is. In a row 40 high with margins of 5 and 5,
        // text that needs lines of 80 adds 80 + 10 - 40 = 50. For a merged cell the row where it
        // starts grows.
        own.height += this.lengthOf(cell, height, context) + top + bottom - height;
      }
    }
    let y = 0;
    return rows.map(({ row, cells, height }, r) => {
      const shown = cells
        .filter(({ tcPr }) => tcPr.merge !== 'continue')
        .map((cell) => {
          const own = { ...cell, height: heightOf(r, cell) };
          if (!own.turned) return own;
          // Only now is the height final, and with it the length of the turned lines.
          const filled = this.content(own, own.height - own.margins.top - own.margins.bottom, context);
          return { ...own, used: filled.height, parts: filled.parts };
        });
      const placed = { row, y, height, cells: shown };
      y += height;
      return placed;
    });
  }

  private cell(
    cell: Cell,
    look: CellLook,
    looks: TableLooks,
    width: number,
    context: TextContext,
    lineAbove = 0,
  ): PlacedCell {
    const own = looks.margins(look.tcPr);
    // The thicker of two lines between rows is drawn, and takes its room.
    const margins = { ...own, top: own.top + Math.max(0, lineAbove - px(look.tcPr.borders?.top?.width ?? 0)) };
    const turned = TURNED[look.tcPr.direction ?? ''];
    const placed = { cell, tcPr: look.tcPr, text: look.text, margins, x: 0, width, height: 0 };
    // How long its lines may be is known once the rows are.
    if (turned) return { ...placed, turned, used: 0, parts: [] };
    const filled = this.content(placed, width - margins.left - margins.right, context);
    return { ...placed, used: filled.height, parts: filled.parts };
  }

  private content({ cell, text }: Pick<PlacedCell, 'cell' | 'text'>, length: number, context: TextContext): Filled {
    const width = Math.max(LEAST_COLUMN, length);
    const known = this.contents.get(cell);
    // Each cell keeps one layout, the latest. Its height on the page isn't compared, because the
    // content is filled without a limit.
    const isKnown = known?.width === width && known.text === text && known.cascade === context.cascade;
    if (isKnown) return known.filled;
    const filled = this.filler.fill(cell.blocks, START, { width, height: Infinity, context, cell: text });
    this.contents.set(cell, { width, text, cascade: context.cascade, filled });
    return filled;
  }

  /** The shortest lines with which a cell's text finds room between its sides, if not in the height at hand. */
  private lengthOf(cell: PlacedCell, height: number, context: TextContext): number {
    const { width, margins } = cell;
    const room = width - margins.left - margins.right;
    // For turned text the two directions change places: the stacked lines have to fit in the
    // cell's width, while their length is taken from its height.
    const fits = (length: number) => this.content(cell, length, context).height <= room + WITHIN;
    const least = height - margins.top - margins.bottom;
    if (fits(least)) return least;
    const pieces = Array.from(paragraphsIn(cell.cell.blocks), (p) => ({ ...wholePiece(p), context, width: least }));
    // Searches by halving between the height at hand and the length at which the widest paragraph
    // needs no break. From 40 to 104 the gap of 64 goes to 32, 16, 8 and 4, where it stops.
    let [low, high] = [least, Math.max(least, ...this.filler.measurer.widths(pieces).map(({ most }) => most + 1))];
    while (high - low > 4) {
      const middle = (low + high) / 2;
      if (fits(middle)) high = middle;
      else low = middle;
    }
    // The upper end is the last length found to fit, or the untested longest one if none did.
    return high;
  }

  /* ------------------------------------------------------------- cut rows */

  /** The part of a row, or of what is left of one, that fits in a height. */
  private cutRow(
    whole: PlacedRow,
    starts: readonly (Cursor | null)[] | undefined,
    height: number,
    room: TableRoom,
  ): { row: PlacedRow; next: (Cursor | null)[] | null; placed: boolean } {
    const next: (Cursor | null)[] = [];
    const cells = whole.cells.map((cell, i) => {
      // Goes whole into the first piece of a row and leaves its place empty in later ones. The
      // null keeps the cursors in step with the cells.
      if (cell.turned) {
        next.push(null);
        return starts ? { ...cell, parts: [] } : cell;
      }
      // A null cursor marks a cell that ended earlier; it stays in the row without content.
      const start = starts ? starts[i] : START;
      const { top, bottom, left, right } = cell.margins;
      const inner = { width: cell.width - left - right, height: height - top - bottom };
      const within = { ...inner, context: room.context, cell: cell.text };
      const filled = start ? this.filler.fill(cell.cell.blocks, start, within) : null;
      next.push(filled?.next ?? null);
      return { ...cell, parts: filled?.parts ?? [], used: filled?.height ?? 0 };
    });
    const needed = Math.max(0, ...cells.map(neededBy));
    // No cell may take more than there is, or the row is not cut here.
    const fits = needed <= height + WITHIN;
    // The piece is as high as its fullest cell, and all cells take that height so that their
    // borders end together.
    const tall = Math.min(needed, height);
    const row = { ...whole, height: tall, cells: cells.map((cell) => ({ ...cell, height: tall })) };
    const isCut = next.some((cursor) => cursor !== null);
    return { row, next: isCut ? next : null, placed: fits && cells.some(({ parts }) => parts.length > 0) };
  }
}

/** Which way the lines of a cell run that are not to run across. */
const TURNED: Record<string, PlacedCell['turned']> = {
  tbRl: 'down',
  tbRlV: 'down',
  tbLrV: 'down',
  btLr: 'up',
};

const notesInRow = ({ cells }: PlacedRow): string[] => cells.flatMap(({ parts }) => notesOf(parts));

/** Lines that run down or up adapt to the height that the others need. */
const neededBy = ({ used, margins, turned }: PlacedCell): number => (turned ? 0 : used) + margins.top + margins.bottom;

/**
 * Adds up the row where a merged cell starts and those directly below that continue it in the same
 * column. With heights of 20, 30 and 25, where only the second row continues it, the result is 50.
 */
function spanned(
  rows: readonly { height: number; cells: readonly { column: number; tcPr: { merge?: string } }[] }[],
  from: number,
  column: number,
): number {
  let height = rows[from]?.height ?? 0;
  for (const row of rows.slice(from + 1)) {
    if (!row.cells.some((cell) => cell.column === column && cell.tcPr.merge === 'continue')) break;
    height += row.height;
  }
  return height;
}

/** The rows at the top that every page repeats. */
function headings(rows: readonly PlacedRow[]): readonly PlacedRow[] {
  // Only an unbroken run from the first row counts. If every row is a heading, none is repeated,
  // since there would be no other rows for them to head.
  const end = rows.findIndex(({ row }) => !row.trPr.header);
  return end < 0 ? [] : rows.slice(0, end);
}
