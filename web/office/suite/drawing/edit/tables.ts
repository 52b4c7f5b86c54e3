import { edited } from '../../source/origins.ts';
import type { Table, TableCell, TableRow } from '../model.ts';
import { STANDARD_TABLE_STYLE } from '../paint/table-styles.ts';

/** Steps from one table to the next. Cells that lie under a merged one go along with it. */

export interface CellRange {
  r1: number;
  c1: number;
  r2: number;
  c2: number;
}

/** The end of a column or row, which can be dragged. */
export interface TableLine {
  way: 'column' | 'row';
  index: number;
  /** From the table's left or top edge. */
  at: number;
}

const EMPTY: TableCell = { text: { paragraphs: [{ props: {}, runs: [] }] } };

export function newTable(
  rows: number,
  columns: number,
  { w, h }: { w: number; h: number },
  style = STANDARD_TABLE_STYLE,
): Table {
  const row: TableRow = { h: h / rows, cells: Array.from({ length: columns }, () => EMPTY) };
  return {
    columns: Array.from({ length: columns }, () => w / columns),
    rows: Array.from({ length: rows }, () => ({ ...row })),
    bands: { firstRow: true, rows: true },
    style,
  };
}

/** The cell that shows at a place, which may lie under a merged one. */
export function ownerOf({ rows }: Table, r: number, c: number): readonly [r: number, c: number] {
  for (let row = r; row >= 0; row--) {
    for (let column = c; column >= 0; column--) {
      const cell = rows[row]?.cells[column];
      if (!cell || cell.merged) continue;
      if (row + (cell.rows ?? 1) > r && column + (cell.cols ?? 1) > c) return [row, column];
    }
  }
  return [r, c];
}

const changeCells = (table: Table, change: (cell: TableCell, r: number, c: number) => TableCell): TableRow[] =>
  table.rows.map((row, r) => {
    const cells = row.cells.map((cell, c) => change(cell, r, c));
    return cells.every((cell, c) => cell === row.cells[c]) ? row : edited(row, { cells });
  });

/**
 * Marks the cells that lie under merged ones, as files want it: those of its first row and column also say how far it
 * reaches.
 */
function covered(table: Table): Table {
  const owners = new Map<string, readonly [r: number, c: number, rows: number, cols: number]>();
  for (const [r, row] of table.rows.entries()) {
    for (const [c, { merged, rows = 1, cols = 1 }] of row.cells.entries()) {
      if (merged || rows * cols === 1 || owners.has(`${r}.${c}`)) continue;
      for (let i = 0; i < rows * cols; i++) {
        owners.set(`${r + Math.floor(i / cols)}.${c + (i % cols)}`, [r, c, rows, cols]);
      }
    }
  }
  const rows = changeCells(table, (cell, r, c) => {
    const owner = owners.get(`${r}.${c}`);
    const [top, left, height, width] = owner ?? [r, c, 1, 1];
    const [isBelow, isBeside] = [r > top, c > left];
    const next = {
      rows: isBelow || height === 1 ? undefined : height,
      cols: isBeside || width === 1 ? undefined : width,
      merged:
        isBelow && isBeside ? ('both' as const) : isBeside ? ('h' as const) : isBelow ? ('v' as const) : undefined,
    };
    return cell.rows === next.rows && cell.cols === next.cols && cell.merged === next.merged
      ? cell
      : edited(cell, next);
  });
  return edited(table, { rows });
}

/** A new cell in the look of its neighbour. */
function like({ text, fill, borders }: TableCell): TableCell {
  const { insets, anchor, paragraphs } = text;
  const [first] = paragraphs;
  const look = first?.endProps ?? first?.runs[0]?.props;
  const empty = { props: first?.props ?? {}, runs: [], ...(look && { endProps: look }) };
  return {
    text: { ...(insets && { insets }), ...(anchor && { anchor }), paragraphs: [empty] },
    ...(fill && { fill }),
    ...(borders && { borders }),
  };
}

/** The merged cells that reach over the line before a row or column; they grow when something is put there. */
function across({ rows }: Table, at: number, way: 'rows' | 'cols'): ReadonlySet<TableCell> {
  const found = new Set<TableCell>();
  for (const [r, { cells }] of rows.entries()) {
    for (const [c, cell] of cells.entries()) {
      const start = way === 'rows' ? r : c;
      if (!cell.merged && start < at && start + (cell[way] ?? 1) > at) found.add(cell);
    }
  }
  return found;
}

export function insertRow(table: Table, at: number): Table {
  const model = table.rows[Math.max(0, at - 1)];
  if (!model) return table;
  const growing = across(table, at, 'rows');
  const rows = changeCells(table, (cell) => (growing.has(cell) ? edited(cell, { rows: (cell.rows ?? 1) + 1 }) : cell));
  return covered(edited(table, { rows: rows.toSpliced(at, 0, { h: model.h, cells: model.cells.map(like) }) }));
}

export function insertColumn(table: Table, at: number): Table {
  const before = Math.max(0, at - 1);
  const growing = across(table, at, 'cols');
  const wider = changeCells(table, (cell) => (growing.has(cell) ? edited(cell, { cols: (cell.cols ?? 1) + 1 }) : cell));
  const rows = wider.map((row) => edited(row, { cells: row.cells.toSpliced(at, 0, like(row.cells[before] ?? EMPTY)) }));
  return covered(edited(table, { columns: table.columns.toSpliced(at, 0, table.columns[before] ?? 0), rows }));
}

/** Parts all merged cells that reach into some place. */
function partAcross(table: Table, isHit: (r: number, c: number) => boolean): Table {
  let parted = table;
  for (const [r, { cells }] of table.rows.entries()) {
    for (const [c, cell] of cells.entries()) {
      if (((cell.rows ?? 1) > 1 || (cell.cols ?? 1) > 1) && reaches(cell, r, c, isHit))
        parted = splitCell(parted, r, c);
    }
  }
  return parted;
}

function reaches({ rows = 1, cols = 1 }: TableCell, r: number, c: number, isHit: (r: number, c: number) => boolean) {
  return Array.from({ length: rows * cols }).some((_, i) => isHit(r + Math.floor(i / cols), c + (i % cols)));
}

/** Merged cells without what they have of some rows or columns. One that began there begins behind them. */
function shrunk(table: Table, from: number, to: number, way: 'rows' | 'cols'): Table {
  const left = new Map<string, TableCell>();
  for (const [r, { cells }] of table.rows.entries()) {
    for (const [c, cell] of cells.entries()) {
      const [start, size] = [way === 'rows' ? r : c, cell[way] ?? 1];
      const gone = Math.min(to, start + size - 1) - Math.max(from, start) + 1;
      if (cell.merged || gone <= 0 || gone === size) continue;
      const first = start < from ? start : to + 1;
      left.set(way === 'rows' ? `${first}.${c}` : `${r}.${first}`, edited(cell, { [way]: size - gone }));
    }
  }
  return edited(table, { rows: changeCells(table, (cell, r, c) => left.get(`${r}.${c}`) ?? cell) });
}

/** Null when no row would be left. */
export function deleteRows(table: Table, from: number, to: number): Table | null {
  if (to - from + 1 >= table.rows.length) return null;
  const { rows } = shrunk(table, from, to, 'rows');
  return covered(edited(table, { rows: rows.toSpliced(from, to - from + 1) }));
}

/** Null when no column would be left. */
export function deleteColumns(table: Table, from: number, to: number): Table | null {
  const count = to - from + 1;
  if (count >= table.columns.length) return null;
  const rows = shrunk(table, from, to, 'cols').rows.map((row) =>
    edited(row, { cells: row.cells.toSpliced(from, count) }),
  );
  return covered(edited(table, { columns: table.columns.toSpliced(from, count), rows }));
}

/** Joins cells into the first of them, which takes all their text. */
export function mergeCells(table: Table, { r1, c1, r2, c2 }: CellRange): Table {
  const isInside = (r: number, c: number) => r >= r1 && r <= r2 && c >= c1 && c <= c2;
  const parted = partAcross(table, isInside);
  const inside = parted.rows.slice(r1, r2 + 1).flatMap((row) => row.cells.slice(c1, c2 + 1));
  const written = inside.flatMap(({ text }) => text.paragraphs).filter(({ runs }) => runs.length > 0);
  const first = inside[0];
  const paragraphs = written.length > 0 ? written : (first?.text.paragraphs ?? []);
  const rows = changeCells(parted, (cell, r, c) => {
    if (!isInside(r, c)) return cell;
    if (r === r1 && c === c1) {
      return edited(cell, { rows: r2 - r1 + 1, cols: c2 - c1 + 1, text: { ...cell.text, paragraphs } });
    }
    return edited(cell, { text: { ...cell.text, paragraphs: [{ props: {}, runs: [] }] } });
  });
  return covered(edited(parted, { rows }));
}

export function splitCell(table: Table, row: number, column: number): Table {
  const { rows = 1, cols = 1 } = table.rows[row]?.cells[column] ?? {};
  const parted = changeCells(table, (cell, r, c) => {
    if (r < row || r >= row + rows || c < column || c >= column + cols) return cell;
    return edited(cell, { rows: undefined, cols: undefined, merged: undefined });
  });
  return edited(table, { rows: parted });
}

/** Makes one column or row wider at the cost of nothing else: the table grows. */
export function sizeColumn(table: Table, column: number, width: number): Table {
  return edited(table, { columns: table.columns.with(column, Math.max(6, width)) });
}

export function sizeRow(table: Table, row: number, height: number): Table {
  return edited(table, {
    rows: table.rows.map((old, r) => (r === row ? edited(old, { h: Math.max(6, height) }) : old)),
  });
}

export const tableSize = ({ columns, rows }: Table): { w: number; h: number } => ({
  w: columns.reduce((sum, width) => sum + width, 0),
  h: rows.reduce((sum, { h }) => sum + h, 0),
});
