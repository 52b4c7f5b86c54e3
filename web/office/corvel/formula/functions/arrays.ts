/*
 * Rearranges whole grids of cell values: turning, filtering, sorting, removing repeats, cutting,
 * stacking and reflowing them. Arguments are mostly read into plain arrays of rows by `rowsOf`,
 * worked on as lists of lines, and put into a new `Matrix`, so the source grid stays as it was.
 * Where columns are the lines, `turned` swaps the axes before the work and again after it. The
 * table at the end ties each spreadsheet name to its work and its argument pattern through `fn`.
 */
import type { CellValue } from '../../model/cell.ts';
import {
  CALC,
  compare,
  fail,
  type Grid,
  gridOf,
  isError,
  Matrix,
  MOST_RESULTS,
  NA,
  NUM,
  toBoolean,
  usedSize,
  VALUE,
  type Value,
} from '../values.ts';
import { type Definition, fn } from './definition.ts';

const indexes = (count: number) => Array.from({ length: count }, (_, i) => i);

/** The rows of a grid; empty ones at the end of whole columns stay behind. */
function rowsOf(value: Value): CellValue[][] {
  const grid = gridOf(value);
  // Only very large grids are cut to their used size, so that a reference to a whole column
  // doesn't become a million rows. Smaller ones keep their empty rows and columns, and with them
  // their shape.
  const size = grid.height > 100_000 || grid.width > 10_000 ? usedSize(grid) : grid;
  return indexes(size.height).map((r) => indexes(size.width).map((c) => grid.get(r, c)));
}

/**
 * The width is that of the first row, so a list without rows turns into one without columns: the
 * other dimension is lost.
 */
const turned = (rows: readonly (readonly CellValue[])[]) =>
  indexes(rows[0]?.length ?? 0).map((c) => rows.map((row) => row[c] ?? null));

/**
 * A result needs at least one row and one column. Taking 0 columns leaves rows of no width, which
 * count as empty too.
 */
const full = (rows: readonly (readonly CellValue[])[], otherwise?: Value): Value =>
  rows.length > 0 && (rows[0]?.length ?? 0) > 0 ? new Matrix(rows) : (otherwise ?? fail(CALC));

function filter(value: Value, kept: Value, otherwise?: Value): Value {
  const [rows, marks] = [rowsOf(value), gridOf(kept)];
  // An error among the marks becomes the error of the whole result, instead of just leaving its
  // line out.
  const holds = (mark: CellValue) => (isError(mark) ? fail(mark) : toBoolean(mark));
  // Compared with the height of the grid itself, since `rows` may have been cut to the used size.
  if (marks.width === 1 && marks.height === gridOf(value).height) {
    return full(
      rows.filter((_, r) => holds(marks.get(r, 0))),
      otherwise,
    );
  }
  if (marks.height !== 1 || marks.width !== gridOf(value).width) return fail(VALUE);
  const columns = turned(rows).filter((_, c) => holds(marks.get(0, c)));
  // Tested before turning back, because no columns would turn into no rows at all.
  return columns.length === 0 ? (otherwise ?? fail(CALC)) : new Matrix(turned(columns));
}

/** Empty cells come last whichever way things are sorted. */
function order(a: CellValue, b: CellValue, direction: number): number {
  if (a === null || b === null) return Number(a === null) - Number(b === null);
  // Errors follow all other values and stand just before the empty cells, also regardless of
  // direction. Two errors tie, so the next key decides.
  if (isError(a) || isError(b)) return Number(isError(a)) - Number(isError(b));
  return compare(a, b) * direction;
}

const directionOf = (value: CellValue) => (value === -1 ? -1 : value === 1 || value === null ? 1 : fail(VALUE));

function sort(value: Value, by: Value = 1, directions: Value = 1, byColumn = false): Matrix {
  const lines = byColumn ? turned(rowsOf(value)) : rowsOf(value);
  const [keys, ways] = [rowsOf(by).flat(), rowsOf(directions).flat()];
  const places = keys.map((key) => Number(key) - 1);
  // Written as a negated range so that NaN, which comes from a key that is no number, fails as
  // well.
  if (places.some((place) => !(place >= 0 && place < (lines[0]?.length ?? 0)))) return fail(VALUE);
  const sorted = [...lines].sort((a, b) => {
    for (const [i, place] of places.entries()) {
      // Keys without a direction of their own take the first one: keys 2 and 1 with the single
      // direction -1 both sort downwards.
      const result = order(a[place] ?? null, b[place] ?? null, directionOf(ways[i] ?? ways[0] ?? 1));
      if (result !== 0) return result;
    }
    // Lines that tie in every key keep their order, as the built-in sort is stable.
    return 0;
  });
  return new Matrix(byColumn ? turned(sorted) : sorted);
}

function sortBy(value: Value, ...keys: Value[]): Matrix {
  const rows = rowsOf(value);
  // Keys and directions alternate. Rounding up lets the last key stand without a direction: three
  // arguments make two pairs, the second ascending.
  const pairs = indexes(Math.ceil(keys.length / 2)).map((i) => ({
    key: gridOf(keys[2 * i] ?? null),
    direction: directionOf(gridOf(keys[2 * i + 1] ?? 1).get(0, 0)),
  }));
  const byColumn = pairs[0]?.key.height === 1 && rows.length > 1;
  const lines = byColumn ? turned(rows) : rows;
  if (pairs.some(({ key }) => key.height * key.width !== lines.length)) return fail(VALUE);
  const at = (key: Grid, i: number) => (key.height === 1 ? key.get(0, i) : key.get(i, 0));
  // Positions are sorted rather than lines, because the keys lie in grids of their own and are
  // found by position.
  const places = indexes(lines.length).sort((a, b) => {
    for (const { key, direction } of pairs) {
      const result = order(at(key, a), at(key, b), direction);
      if (result !== 0) return result;
    }
    return 0;
  });
  const sorted = places.map((place) => lines[place] ?? []);
  return new Matrix(byColumn ? turned(sorted) : sorted);
}

function unique(value: Value, byColumn = false, once = false): Value {
  const lines = byColumn ? turned(rowsOf(value)) : rowsOf(value);
  // JSON keeps the number 1 and the text "1" apart, and makes equal errors alike by content.
  const keyOf = (line: readonly CellValue[]) =>
    JSON.stringify(line.map((cell) => (typeof cell === 'string' ? cell.toLowerCase() : cell)));
  // Counted beforehand, since `once` must also drop a line whose repeat comes later: of A, B, a
  // only B is left, otherwise A and B.
  const counts = new Map<string, number>();
  for (const line of lines) counts.set(keyOf(line), (counts.get(keyOf(line)) ?? 0) + 1);
  const seen = new Set<string>();
  const left = lines.filter((line) => {
    const key = keyOf(line);
    if (seen.has(key) || (once && counts.get(key) !== 1)) return false;
    seen.add(key);
    return true;
  });
  return left.length === 0 ? fail(CALC) : new Matrix(byColumn ? turned(left) : left);
}

/** So many from the start, or from the end when negative; all without a number. */
function taken<T>(list: readonly T[], count: number | undefined): T[] {
  if (count === undefined) return [...list];
  const size = Math.trunc(count);
  return size < 0 ? list.slice(size) : list.slice(0, size);
}

function dropped<T>(list: readonly T[], count: number | undefined): T[] {
  // Mirrors `taken`: of five items, 2 leaves the last three and -2 the first three.
  const size = Math.trunc(count ?? 0);
  return size < 0 ? list.slice(0, size) : list.slice(size);
}

/**
 * Places count from 1, or from the end when negative, so -1 is the last. Zero is caught
 * separately, as `at(0)` would give the first item.
 */
function chosen<T>(list: readonly T[], places: readonly Value[]): T[] {
  return places.flatMap((place) =>
    rowsOf(place)
      .flat()
      .map(
        (number) =>
          (number === 0 ? undefined : list.at(Number(number) > 0 ? Number(number) - 1 : Number(number))) ?? fail(VALUE),
      ),
  );
}

function stacked(values: readonly Value[]): Matrix {
  const blocks = values.map(rowsOf);
  // Narrower blocks are filled up to the widest with #N/A, while empty cells within a block stay
  // empty.
  const width = Math.max(...blocks.map((rows) => rows[0]?.length ?? 0));
  return new Matrix(
    blocks.flatMap((rows) => rows.map((row) => indexes(width).map((c) => (c < row.length ? (row[c] ?? null) : NA)))),
  );
}

function beside(values: readonly Value[]): Matrix {
  const blocks = values.map(rowsOf);
  const height = Math.max(...blocks.map((rows) => rows.length));
  return new Matrix(
    indexes(height).map((r) => blocks.flatMap((rows) => rows[r] ?? indexes(rows[0]?.length ?? 0).map(() => NA))),
  );
}

/** All values one after the other. `ignore`: 1 leaves out empty cells, 2 errors, 3 both. */
function flat(value: Value, ignore = 0, byColumn = false): CellValue[] {
  // Turned first, the rows 1, 2 and 3, 4 are read as 1, 3, 2, 4.
  const rows = byColumn ? turned(rowsOf(value)) : rowsOf(value);
  const left = rows.flat().filter((cell) => !((ignore & 1 && cell === null) || (ignore & 2 && isError(cell))));
  return left.length === 0 ? fail(CALC) : left;
}

function wrapped(value: Value, length: number, pad: CellValue = NA): CellValue[][] {
  const cells = rowsOf(value).flat();
  const size = Math.trunc(length);
  if (size < 1) return fail(VALUE);
  // Seven cells at length 3 make three lines, the last with one cell and two pads. The limit below
  // therefore counts the pads too.
  const lines = Math.ceil(cells.length / size);
  if (lines * size > MOST_RESULTS) return fail(NUM);
  return indexes(lines).map((line) =>
    indexes(size).map((i) => (line * size + i < cells.length ? (cells[line * size + i] ?? null) : pad)),
  );
}

/** Functions that give many values at once. */
export const ARRAYS: Record<string, Definition> = {
  TRANSPOSE: fn('a', (value) => new Matrix(turned(rowsOf(value)))),
  FILTER: fn('aaa?', filter),
  SORT: fn('aa?a?b?', sort),
  SORTBY: fn('aa*', sortBy),
  UNIQUE: fn('ab?b?', unique),
  SEQUENCE: fn('nn?n?n?', (rows, columns = 1, start = 1, step = 1) => {
    const [height, width] = [Math.trunc(rows), Math.trunc(columns)];
    if (height < 1 || width < 1 || height * width > MOST_RESULTS) return fail(height * width > 0 ? VALUE : CALC);
    // Numbers run along each row first: with 3 columns, start 10 and step 5, the second row begins
    // at 10 + 3 * 5 = 25.
    return Matrix.build(height, width, (r, c) => start + (r * width + c) * step);
  }),
  TAKE: fn('an?n?', (value, rows, columns) => full(taken(rowsOf(value), rows).map((row) => taken(row, columns)))),
  DROP: fn('an?n?', (value, rows, columns) => full(dropped(rowsOf(value), rows).map((row) => dropped(row, columns)))),
  CHOOSEROWS: fn('aa*', (value, ...places) => new Matrix(chosen(rowsOf(value), places))),
  CHOOSECOLS: fn('aa*', (value, ...places) => new Matrix(rowsOf(value).map((row) => chosen(row, places)))),
  EXPAND: fn('an?n?v?', (value, height, width, pad = NA) => {
    const rows = rowsOf(value);
    const [h, w] = [height ?? rows.length, width ?? rows[0]?.length ?? 0];
    // The grid can only grow; a size below the present one is an error.
    if (h < rows.length || w < (rows[0]?.length ?? 0)) return fail(VALUE);
    return Matrix.build(h, w, (r, c) => (rows[r] && c < rows[r].length ? (rows[r][c] ?? null) : pad));
  }),
  VSTACK: fn('a*', (...values) => stacked(values)),
  HSTACK: fn('a*', (...values) => beside(values)),
  TOCOL: fn('an?b?', (value, ignore, byColumn) => new Matrix(flat(value, ignore, byColumn).map((cell) => [cell]))),
  TOROW: fn('an?b?', (value, ignore, byColumn) => new Matrix([flat(value, ignore, byColumn)])),
  WRAPROWS: fn('anv?', (value, length, pad) => new Matrix(wrapped(value, length, pad))),
  WRAPCOLS: fn('anv?', (value, length, pad) => new Matrix(turned(wrapped(value, length, pad)))),
};
