import { edited, editedFrom } from '../../suite/source/origins.ts';
import { type Block, type Cell, type Item, newKey, type Paragraph, type Row, type Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { blockAt, paragraphsIn, type Place, type Point, replaceBlocks, type Selection } from '../model/places.ts';
import type { Border, CellProps, ParaProps, Revision, TableBorders } from '../model/props.ts';
import { plen, textOf } from '../model/text.ts';
import { deleteSelection, type Edited, markRowsDeleted } from './deletion.ts';
import { type CellRange, cellsOf, columnsIn, isRows, tableAround, wholeCells } from './spans.ts';
import { changedProps } from './text-changes.ts';

/** Steps from one table to the next. Columns are those of the grid, of which a cell may take several. */

const emptyParagraph = (pPr: ParaProps = {}): Paragraph => ({ t: 'p', key: newKey(), pPr, runs: [] });

export const newCell = (width: number, tcPr: CellProps = {}, pPr?: ParaProps): Cell => ({
  t: 'tc',
  tcPr: { ...tcPr, width: { pt: width } },
  blocks: [emptyParagraph(pPr)],
});

const LINE: Border = { type: 'single', width: 0.5, color: 'auto', space: 0 };
export const GRID: TableBorders = { top: LINE, left: LINE, bottom: LINE, right: LINE, insideH: LINE, insideV: LINE };

/** A new table over a width. Where the document has no style with lines, it brings its own. */
export function newTable(rows: number, columns: number, { width, style }: { width: number; style?: string }): Table {
  const column = width / columns;
  return {
    t: 'tbl',
    key: newKey(),
    tblPr: {
      ...(style ? { style } : { borders: GRID }),
      width: 'auto',
      look: { firstRow: true, firstCol: true, rowBands: true },
    },
    grid: Array.from({ length: columns }, () => column),
    rows: Array.from({ length: rows }, () => ({
      t: 'tr',
      trPr: {},
      cells: Array.from({ length: columns }, () => newCell(column)),
    })),
  };
}

/** A paragraph's settings for a new one beside it. */
const styledAs = (cell: Cell | undefined): ParaProps | undefined => {
  const first = cell?.blocks.find((block) => block.t === 'p');
  if (!first) return undefined;
  const { ins: _ins, del: _del, change: _change, ...pPr } = first.pPr;
  return editedFrom(pPr, first.pPr);
};

const widthOf = ({ grid }: Table, from: number, to: number): number =>
  grid.slice(from, to + 1).reduce((sum, width) => sum + width, 0);

/* -------------------------------------------------------------------- rows */

/** New rows before a row, in the look of the one at `like`. */
export function insertRows(table: Table, at: number, count: number, like: number, revision?: Revision): Table {
  const model = table.rows[like];
  const next = table.rows[at];
  if (!model) return table;
  const below = next ? columnsIn(next) : [];
  const make = (): Row => {
    const cells = columnsIn(model).map(({ cell, from, to }) => {
      const { merge: _, ...tcPr } = cell.tcPr;
      // A cell that reaches over the place goes on through the new row.
      const isCrossed = below.some((other) => other.from === from && other.cell.tcPr.merge === 'continue');
      const own = { ...tcPr, ...(isCrossed && { merge: 'continue' as const }) };
      return { ...newCell(widthOf(table, from, to), own, styledAs(cell)), tcPr: editedFrom(own, cell.tcPr) };
    });
    const { header: _, ins: _ins, del: _del, ...trPr } = model.trPr;
    return { t: 'tr', trPr: editedFrom({ ...trPr, ...(revision && { ins: revision }) }, model.trPr), cells };
  };
  return edited(table, { rows: table.rows.toSpliced(at, 0, ...Array.from({ length: count }, make)) });
}

/** Puts copied rows above the one at a place. Undefined where no table with as many columns is. */
export function pasteRows(doc: Doc, at: Point, copies: Table): Edited | undefined {
  const around = tableAround(doc, at.key);
  if (!around || around.table.grid.length !== copies.grid.length) return undefined;
  const { table, place, row: own } = around;
  // Merged cells stay whole.
  const above = table.rows.findLastIndex(
    ({ cells }, r) => r <= own && cells.every(({ tcPr }) => tcPr.merge !== 'continue'),
  );
  // Columns are as wide as the cells there say, whatever the copied ones do.
  const model = columnsIn(table.rows[own] as Row);
  const rows = copies.rows.map((row) => {
    const cells = columnsIn(row).map(({ cell, from, to }) => {
      const width = model.find((other) => other.from === from && other.to === to)?.cell.tcPr.width;
      return edited(cell, { tcPr: changedProps(cell.tcPr, { width }) });
    });
    return edited(row, { trPr: changedProps(row.trPr, { header: undefined }), cells });
  });
  const grown = edited(table, { rows: table.rows.toSpliced(Math.max(0, above), 0, ...rows) });
  return { doc: replaceBlocks(doc, place, 1, [grown]), at };
}

/** Merged cells that lose their first row begin in the next, with their text. Null when no row is left. */
export function deleteRows(table: Table, from: number, to: number): Table | null {
  const next = table.rows[to + 1];
  const rows = table.rows.toSpliced(from, to - from + 1);
  if (rows.length === 0) return null;
  if (next) {
    const above = table.rows.slice(from, to + 1).map((row) => columnsIn(row));
    const cells = columnsIn(next).map(({ cell, from: column }) => {
      const start = above.flat().findLast((other) => other.from === column && other.cell.tcPr.merge === 'start');
      if (cell.tcPr.merge !== 'continue' || !start) return cell;
      const after = table.rows[to + 2];
      const goesOn =
        after && columnsIn(after).some((other) => other.from === column && other.cell.tcPr.merge === 'continue');
      const tcPr = changedProps(cell.tcPr, { merge: goesOn ? 'start' : undefined });
      return edited(cell, { tcPr, blocks: start.cell.blocks });
    });
    rows[from] = edited(next, { cells });
  }
  return edited(table, { rows });
}

/** Where one goes on after rows were deleted. What is written in one that is only marked so would go with it. */
export function inRowThatStays(table: Table, row: number, column: number): Point | undefined {
  const stays = ({ trPr }: Row) => !trPr.del;
  const below = table.rows.findIndex((own, r) => r >= row && stays(own));
  return inCell(table, below < 0 ? Math.max(0, table.rows.findLastIndex(stays)) : below, column);
}

/** What is cut out. Whole rows go with their cells, as long as others stay. */
export function cutSelection(doc: Doc, selection: Selection, revision?: Revision): Edited {
  const range = cellsOf(doc, selection);
  if (!range || !isRows(range) || range.r2 - range.r1 + 1 === range.table.rows.length)
    return deleteSelection(doc, selection, revision);
  const { table, place, r1, r2 } = range;
  const left = revision ? markRowsDeleted(table, r1, r2, revision) : deleteRows(table, r1, r2);
  const at = left && inRowThatStays(left, r1, 0);
  return at ? { doc: replaceBlocks(doc, place, 1, [left]), at } : deleteSelection(doc, selection, revision);
}

/* ----------------------------------------------------------------- columns */

/** New columns before a column, as wide as the one at `like`. The others make room. */
export function insertColumns(table: Table, at: number, count: number, like: number): Table {
  const before = widthOf(table, 0, table.grid.length - 1);
  const own = table.grid[like] ?? before / table.grid.length;
  const scale = before / (before + own * count);
  const grid = table.grid.toSpliced(at, 0, ...Array.from({ length: count }, () => own)).map((width) => width * scale);
  const rows = table.rows.map((row): Row => {
    const columns = columnsIn(row);
    // A cell that reaches over the place grows.
    const crossed = columns.find(({ from, to }) => from < at && to >= at);
    if (crossed) {
      const span = (crossed.cell.tcPr.span ?? 1) + count;
      const grown = edited(crossed.cell, { tcPr: changedProps(crossed.cell.tcPr, { span }) });
      return edited(row, { cells: row.cells.map((cell) => (cell === crossed.cell ? grown : cell)) });
    }
    const next = columns.findIndex(({ from }) => from >= at);
    const model = columns.find(({ from, to }) => from <= like && to >= like)?.cell ?? row.cells.at(-1);
    const { span: _, merge: _merge, ...tcPr } = model?.tcPr ?? {};
    const made = Array.from({ length: count }, () => newCell(own * scale, tcPr, styledAs(model)));
    return edited(row, { cells: row.cells.toSpliced(next < 0 ? row.cells.length : next, 0, ...made) });
  });
  return sized(edited(table, { grid, rows }));
}

/** Null when no column is left. */
export function deleteColumns(table: Table, first: number, last: number): Table | null {
  const grid = table.grid.toSpliced(first, last - first + 1);
  if (grid.length === 0) return null;
  const rows = table.rows.flatMap((row): Row[] => {
    const cells = columnsIn(row).flatMap(({ cell, from, to }): Cell[] => {
      const gone = Math.min(to, last) - Math.max(from, first) + 1;
      if (gone <= 0) return [cell];
      const span = to - from + 1 - gone;
      return span > 0 ? [edited(cell, { tcPr: changedProps(cell.tcPr, { span: span > 1 ? span : undefined }) })] : [];
    });
    return cells.length > 0 ? [edited(row, { cells })] : [];
  });
  return rows.length > 0 ? sized(edited(table, { grid, rows })) : null;
}

/** Cells say how wide their columns are. */
export function sized(table: Table): Table {
  const rows = table.rows.map((row) => {
    const cells = columnsIn(row).map(({ cell, from, to }) => {
      const pt = widthOf(table, from, to);
      const { width } = cell.tcPr;
      const isSame = typeof width === 'object' && 'pt' in width && Math.abs(width.pt - pt) < 0.05;
      return isSame ? cell : edited(cell, { tcPr: changedProps(cell.tcPr, { width: { pt } }) });
    });
    return cells.every((cell, i) => cell === row.cells[i]) ? row : edited(row, { cells });
  });
  return edited(table, { rows });
}

export const withGrid = (table: Table, grid: readonly number[]): Table => sized(edited(table, { grid }));

/* ------------------------------------------------------------ merged cells */

type Area = Omit<CellRange, 'table' | 'place'>;

const isBlank = (blocks: readonly Block[]): boolean =>
  Array.from(paragraphsIn(blocks)).every(({ runs }) => textOf(runs) === '' && !runs.some(({ t }) => t === 'drawing'));

/** Makes one cell of several, with all that stands in them. */
export function mergeCells(table: Table, area: Area): Table {
  const { r1, r2, c1, c2 } = wholeCells(table, area);
  const texts: Block[] = [];
  for (const row of table.rows.slice(r1, r2 + 1)) {
    for (const { cell, from, to } of columnsIn(row)) {
      if (from >= c1 && to <= c2 && cell.tcPr.merge !== 'continue' && !isBlank(cell.blocks)) texts.push(...cell.blocks);
    }
  }
  const rows = table.rows.map((row, r): Row => {
    if (r < r1 || r > r2) return row;
    const columns = columnsIn(row);
    const [first, ...others] = columns.filter(({ from, to }) => from >= c1 && to <= c2).map(({ cell }) => cell);
    if (!first) return row;
    const merge = r1 === r2 ? undefined : r === r1 ? ('start' as const) : ('continue' as const);
    const tcPr = changedProps(first.tcPr, { span: c2 > c1 ? c2 - c1 + 1 : undefined, merge });
    const blocks = r > r1 ? [emptyParagraph()] : texts.length > 0 ? texts : first.blocks;
    const whole = edited(first, { tcPr, blocks });
    return edited(row, {
      cells: row.cells.flatMap((cell) => (cell === first ? [whole] : others.includes(cell) ? [] : [cell])),
    });
  });
  return sized(edited(table, { rows }));
}

/** Divides a cell into so many columns and rows. Its text stays in the first. */
export function splitCell(table: Table, at: { row: number; cell: number }, columns: number, count: number): Table {
  const row = table.rows[at.row];
  const place = row && columnsIn(row)[at.cell];
  if (!row || !place) return table;
  let now = table;
  let { from, to } = place;
  // The grid gets lines where the cell has none.
  for (; to - from + 1 < columns;) {
    const width = (now.grid[to] ?? 0) / 2;
    const grid = now.grid.toSpliced(to, 1, width, width);
    const old = to;
    const rows = now.rows.map((other) => {
      const cells = columnsIn(other).map(({ cell, from: first, to: last }) =>
        first <= old && last >= old
          ? edited(cell, { tcPr: changedProps(cell.tcPr, { span: last - first + 2 }) })
          : cell,
      );
      return edited(other, { cells });
    });
    now = edited(now, { grid, rows });
    to++;
  }
  const total = to - from + 1;
  const spans = Array.from(
    { length: columns },
    (_, i) => Math.floor(((i + 1) * total) / columns) - Math.floor((i * total) / columns),
  );
  const divide = (cell: Cell): Cell[] =>
    spans.map((span, i) => {
      const tcPr = changedProps(cell.tcPr, { span: span > 1 ? span : undefined });
      return i === 0
        ? edited(cell, { tcPr })
        : { ...newCell(0, {}, styledAs(cell)), tcPr: editedFrom({ ...tcPr }, cell.tcPr) };
    });
  const own = now.rows[at.row];
  if (!own) return table;
  const divided = own.cells.flatMap((cell, i) => (i === at.cell ? divide(cell) : [cell]));
  now = edited(now, { rows: now.rows.with(at.row, edited(own, { cells: divided })) });
  ({ from } = place);
  for (let made = 1; made < count; made++) now = divideRow(now, at.row, from, to);
  return sized(now);
}

/** Gives some columns of a row a line across: the others become merged cells over both rows. */
function divideRow(table: Table, r: number, first: number, last: number): Table {
  const row = table.rows[r];
  if (!row) return table;
  const columns = columnsIn(row);
  const upper = columns.map(({ cell, from, to }) => {
    const isDivided = from >= first && to <= last;
    return isDivided || cell.tcPr.merge ? cell : edited(cell, { tcPr: changedProps(cell.tcPr, { merge: 'start' }) });
  });
  const lower = columns.map(({ cell, from, to }) => {
    const isDivided = from >= first && to <= last;
    const tcPr = changedProps(cell.tcPr, { merge: isDivided ? undefined : 'continue' });
    return { ...newCell(0, {}, styledAs(cell)), tcPr };
  });
  const rows = table.rows.toSpliced(r, 1, edited(row, { cells: upper }), {
    t: 'tr',
    trPr: { ...row.trPr },
    cells: lower,
  });
  return edited(table, { rows });
}

/* -------------------------------------------------------------------- look */

/** Changes the settings of the cells in a rectangle. */
export function formatCells(
  table: Table,
  area: Area,
  change: (tcPr: CellProps, r: number, from: number, to: number) => Partial<CellProps>,
): Table {
  const rows = table.rows.map((row, r) => {
    if (r < area.r1 || r > area.r2) return row;
    const cells = columnsIn(row).map(({ cell, from, to }) =>
      to < area.c1 || from > area.c2
        ? cell
        : edited(cell, { tcPr: changedProps(cell.tcPr, change(cell.tcPr, r, from, to)) }),
    );
    return edited(row, { cells });
  });
  return edited(table, { rows });
}

export type BorderPlace = 'all' | 'outside' | 'inside' | 'none' | 'top' | 'bottom' | 'left' | 'right';

/** Draws lines around and between cells. */
export function borderCells(table: Table, area: Area, place: BorderPlace, line: Border = LINE): Table {
  const none: Border = { type: 'none', width: 0, color: 'auto' };
  const whole = wholeCells(table, area);
  const outer = (side: string) => place === 'all' || place === 'outside' || place === side;
  const inner = place === 'all' || place === 'inside';
  return formatCells(table, whole, ({ borders }, r, from, to) => {
    const sides = {
      top: r === whole.r1 ? outer('top') : inner,
      bottom: r === whole.r2 ? outer('bottom') : inner,
      left: from <= whole.c1 ? outer('left') : inner,
      right: to >= whole.c2 ? outer('right') : inner,
    };
    const drawn = Object.entries(sides).flatMap(([side, isDrawn]) => (isDrawn ? [[side, line]] : []));
    if (place === 'none') return { borders: { top: none, bottom: none, left: none, right: none } };
    return { borders: { ...borders, ...Object.fromEntries(drawn) } as TableBorders };
  });
}

/* ---------------------------------------------------------- text and tables */

export type Separator = '\t' | ',' | ';' | '\n';

/** What stands between the separators of a text. Fields stay whole, and so does what a reviewer has deleted. */
function partsOf(runs: readonly Item[], separator: Separator): Item[][] {
  const parts: Item[][] = [[]];
  let fields = 0;
  for (const item of runs) {
    if (item.t === 'fb') fields++;
    if (item.t === 'fe') fields--;
    const isWhole = fields > 0 || item.del !== undefined;
    if (isWhole || (item.t !== 'text' && !(item.t === 'tab' && separator === '\t'))) {
      parts.at(-1)?.push(item);
      continue;
    }
    const texts = item.t === 'text' ? item.text.split(separator) : ['', ''];
    for (const [i, text] of texts.entries()) {
      if (i > 0) parts.push([]);
      if (text) parts.at(-1)?.push(edited<Item>(item, { text }));
    }
  }
  return parts;
}

/** A table of paragraphs, whose cells are parted by a sign. */
export function tableFromText(
  paragraphs: readonly Paragraph[],
  separator: Separator,
  options: { width: number; style?: string },
): Table {
  const rows = paragraphs.map(({ runs }) => partsOf(runs, separator));
  const columns = Math.max(1, ...rows.map(({ length }) => length));
  const table = newTable(rows.length, columns, options);
  return {
    ...table,
    rows: table.rows.map((row, r) => ({
      ...row,
      cells: row.cells.map((cell, c) => ({
        ...cell,
        blocks: [{ ...emptyParagraph(), runs: rows[r]?.[c] ?? [] }],
      })),
    })),
  };
}

/** The text of a table's rows, with tabs between the cells. */
export function textFromTable({ rows }: Table): Paragraph[] {
  return rows.map(({ cells }) => ({
    ...emptyParagraph(),
    runs: cells.flatMap((cell, c) => {
      const own = Array.from(paragraphsIn(cell.blocks)).flatMap((p, i) => [
        ...(i > 0 ? [{ t: 'text' as const, text: ' ', rPr: {} }] : []),
        ...p.runs,
      ]);
      return c === 0 ? own : [{ t: 'tab' as const, rPr: {} }, ...own];
    }),
  }));
}

/** Takes a table out. Where it was the last block, a paragraph is left to write in. */
export function withoutTable(doc: Doc, place: Place): Edited {
  const next = blockAt(doc, { ...place, i: place.i + 1 });
  const [p] = next ? paragraphsIn([next]) : [];
  const blocks = p ? [] : [emptyParagraph()];
  const left = p ?? blocks[0];
  return { doc: replaceBlocks(doc, place, 1, blocks), at: { key: left?.key ?? 0, o: 0 } };
}

/** The place in a cell at which one goes on to write, or the end up to which it is selected. */
export function inCell(table: Table, row: number, column: number, atEnd = false): Point | undefined {
  const cells = table.rows.slice(0, row + 1).map((own) => {
    const columns = columnsIn(own);
    return columns.find(({ to }) => to >= column) ?? columns.at(-1);
  });
  // Of merged cells, only the first one's text shows.
  const shown = atEnd ? undefined : cells.findLast((own) => own?.cell.tcPr.merge !== 'continue');
  const found = shown ?? cells.at(-1);
  const p = found && Array.from(paragraphsIn(found.cell.blocks)).at(atEnd ? -1 : 0);
  return p && { key: p.key, o: atEnd ? plen(p) : 0 };
}
