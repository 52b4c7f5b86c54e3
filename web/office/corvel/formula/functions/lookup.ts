/*
 * Finds values in tables and builds references from numbers or text. The lookups bring the
 * searched cells into a Line and go through it chiefly by `exact` for equality, `upTo` for
 * bisection in an ordered list, or `nearest` for the closest value without order. These give a
 * place from 0, or -1 for nothing, which the callers turn into a cell, a row or column, or a
 * number from 1. The reference functions make a new Ref with the reader they were given, so its
 * cells are read in the same way.
 */
import type { CellValue } from '../../model/cell.ts';
import { columnName, LAST_COLUMN, LAST_ROW } from '../../model/ranges.ts';
import { compile, sheetsNamed, UNKNOWN } from '../compile.ts';
import { parseFormula } from '../parser.ts';
import { sheetPrefix } from '../print.ts';
import type { Scope } from '../scope.ts';
import {
  type Area,
  compare,
  fail,
  type Grid,
  gridOf,
  isError,
  isGrid,
  Matrix,
  NA,
  Ref,
  REF,
  usedSize,
  VALUE,
  type Value,
} from '../values.ts';
import { criterion, wildcards } from './criteria.ts';
import { type Definition, fn, placed } from './definition.ts';

/* ------------------------------------------------------------------ searching */

/** A row or a column, as the list that is searched. */
interface Line {
  length: number;
  at: (i: number) => CellValue;
  /** The cells that it is made of, when they stand in one column. */
  column?: { ref: Ref; area: Area };
}

function lineOf(grid: Grid, across: boolean): Line {
  // Only the used part is searched, so a reference to a whole column needn't run through all its
  // rows.
  const used = usedSize(grid);
  // Only a reference that is searched downwards can be handed to the reader's own search in
  // `exact`.
  const ref = grid instanceof Ref && !across ? grid : null;
  return {
    length: across ? used.width : used.height,
    at: across ? (i) => grid.get(0, i) : (i) => grid.get(i, 0),
    ...(ref && { column: { ref, area: ref.area } }),
  };
}

/** The one row or column that a search goes through. */
function vector(value: Value): Line & { across: boolean } {
  const grid = gridOf(value);
  if (grid.height > 1 && grid.width > 1) return fail(VALUE);
  // A single cell counts as a column of length 1.
  const across = grid.height === 1 && grid.width > 1;
  return { ...lineOf(grid, across), across };
}

/**
 * Numbers match only numbers and texts only texts, while empty cells and errors match nothing. It
 * is asked before `compare`, so that 1 and "1" don't meet there.
 */
const sameKind = (a: CellValue, b: CellValue) => typeof a === typeof b && a !== null && !isError(a);

/** The first place that holds the value; -1 without one. */
function exact({ length, at, column }: Line, wanted: CellValue, patterns: boolean): number {
  const pattern = patterns && typeof wanted === 'string' ? wildcards(wanted) : null;
  if (column && !pattern && wanted !== null) {
    const { ref, area } = column;
    // The reader may have a search of its own for a column. Undefined means that it gives no
    // answer and the loop below has to search; any number, -1 included, is final.
    const found = ref.reader.find?.(area, wanted);
    if (found !== undefined) return found;
  }
  const test = pattern
    ? (value: CellValue) => typeof value === 'string' && pattern.test(value)
    : (value: CellValue) => sameKind(value, wanted) && compare(value, wanted) === 0;
  for (let i = 0; i < length; i++) if (test(at(i))) return i;
  return -1;
}

/** In an ordered list, the last place whose value is not beyond the wanted one; -1 without one. */
function upTo({ length, at }: Line, wanted: CellValue, descending = false): number {
  // Halves the range until it is empty and remembers the last place that fits. For 25 in 10, 20,
  // 30, 40 the middle 1 holds 20 and fits, then the middle 2 holds 30 and doesn't, so the result
  // is 1. Among equal values the last one is found. The list has to be in order, which isn't
  // checked.
  let [low, high, found] = [0, length - 1, -1];
  while (low <= high) {
    const middle = (low + high) >> 1;
    // Values of another kind lie between those that count.
    let probe = middle;
    while (probe >= low && !sameKind(at(probe), wanted)) probe--;
    // From `low` to the middle there is nothing to compare, so only the upper half is left.
    if (probe < low) {
      low = middle + 1;
      continue;
    }
    // The places between `probe` and `middle` hold other kinds, so if this value lies beyond the
    // wanted one, the search can go on right below `probe`.
    const order = compare(at(probe), wanted);
    if (descending ? order >= 0 : order <= 0) {
      found = probe;
      low = middle + 1;
    } else high = probe - 1;
  }
  return found;
}

/** The closest value on one side, in a list without order. */
function nearest({ length, at }: Line, wanted: CellValue, larger: boolean, backwards: boolean): number {
  let found = -1;
  for (let i = 0; i < length; i++) {
    // Running from the end changes which of several equal values wins, since the one met first is
    // kept.
    const place = backwards ? length - 1 - i : i;
    const value = at(place);
    if (!sameKind(value, wanted)) continue;
    const order = compare(value, wanted);
    if (order === 0) return place;
    if (order > 0 !== larger) continue;
    // Above the wanted value the smaller candidate is the closer one, so the sign is turned. For
    // 25 in 10, 40, 30 with `larger`, 10 is passed over, 40 is taken first and 30 then replaces
    // it.
    const better = found < 0 ? 1 : compare(value, at(found)) * (larger ? -1 : 1);
    if (better > 0) found = place;
  }
  return found;
}

function match(wanted: CellValue, list: Value, kind: number): number {
  const line = vector(list);
  // Kind 0 looks for equality and allows wildcards. A positive kind expects an ascending list, a
  // negative one a descending list.
  const found = kind === 0 ? exact(line, wanted, true) : upTo(line, wanted, kind < 0);
  // A descending list has its match at the first of equal values.
  const first = kind < 0 && found >= 0 ? exact(line, line.at(found), false) : found;
  return first < 0 ? fail(NA) : first;
}

/** `mode`: 0 the same, -1 or the next smaller, 1 or the next larger, 2 with wildcards. */
function find(wanted: CellValue, list: Value, mode: number, direction: number): number {
  const line = vector(list);
  if (isError(wanted)) return fail(wanted);
  const backwards = direction === -1;
  // Directions 2 and -2 stand for a list in ascending or descending order, which allows bisection.
  if (Math.abs(direction) === 2) {
    const place = upTo(line, wanted, direction === -2);
    if (place >= 0 && compare(line.at(place), wanted) === 0) return place;
    // The neighbours of a value that isn't there lie on both sides of the gap. For 25 in 10, 20,
    // 30 the place is 1, so the smaller is at 1 and the larger at 2. In 30, 20, 10 the place is 0,
    // so the larger is at 0 and the smaller at 1. A neighbour outside the list becomes -1.
    const smaller = direction === 2 ? place : place + 1;
    const larger = direction === 2 ? place + 1 : place;
    const next = mode === -1 ? smaller : mode === 1 ? larger : -1;
    return next >= 0 && next < line.length ? next : -1;
  }
  if (mode === -1 || mode === 1) return nearest(line, wanted, mode === 1, backwards);
  // Only mode 2 reads * and ? as wildcards; in mode 0 they are plain characters.
  if (!backwards) return exact(line, wanted, mode === 2);
  const test =
    mode === 2 ? criterion(wanted) : (value: CellValue) => sameKind(value, wanted) && compare(value, wanted) === 0;
  // The search in `exact` starts at the front, so finding the last match takes a loop of its own.
  for (let i = line.length - 1; i >= 0; i--) if (test(line.at(i))) return i;
  return -1;
}

function tableLookup(wanted: CellValue, table: Value, index: number, near: boolean, across: boolean): CellValue {
  const grid = gridOf(table);
  // The index counts from 1 along the other side of the table. Below 1 it gives #VALUE!, and past
  // the edge #REF!.
  const at = Math.trunc(index) - 1;
  if (isError(wanted)) return fail(wanted);
  if (at < 0) return fail(VALUE);
  if (at >= (across ? grid.height : grid.width)) return fail(REF);
  const line = lineOf(firstLine(grid, across), across);
  // An empty wanted value is looked up as 0. The near search bisects, so it relies on an ascending
  // first line.
  const found = near ? upTo(line, wanted ?? 0) : exact(line, wanted ?? 0, true);
  if (found < 0) return fail(NA);
  return across ? grid.get(at, found) : grid.get(found, at);
}

/** The first row or column of a table. */
function firstLine(grid: Grid, across: boolean): Grid {
  // Narrowing a reference makes the used size and the reader's search concern the first line
  // alone. Other grids can stay whole, since `lineOf` reads only their first row or column.
  if (!(grid instanceof Ref)) return grid;
  const { sheet, r1, c1, r2, c2 } = grid.area;
  return new Ref([across ? { sheet, r1, c1, r2: r1, c2 } : { sheet, r1, c1, r2, c2: c1 }], grid.reader);
}

function lookup(wanted: CellValue, list: Value, results?: Value): CellValue {
  const grid = gridOf(list);
  // A table that is wider than tall is searched along its first row, and every other, a square one
  // included, down its first column. Without results, the answer comes from the opposite edge, the
  // last row or column.
  const across = grid.width > grid.height;
  const found = upTo(lineOf(grid, across), wanted);
  if (found < 0) return fail(NA);
  if (results === undefined) return across ? grid.get(grid.height - 1, found) : grid.get(found, grid.width - 1);
  const target = gridOf(results);
  // The shape of the results decides the direction here, so a column may be searched and a row
  // give the answer.
  return target.height === 1 ? target.get(0, found) : target.get(found, 0);
}

function xlookup(
  wanted: Value,
  list: Value,
  results: Value,
  instead: Value | undefined,
  mode = 0,
  direction = 1,
): Value {
  const target = gridOf(results);
  const one = (value: CellValue): Value => {
    const found = find(value, list, mode, direction);
    if (found < 0) return instead ?? fail(NA);
    // A match in a column picks a row of the results, and a match in a row picks a column. The 0
    // asks `part` for the full extent of the other side, so one wanted value can return several
    // cells.
    return vector(list).across ? part(target, 0, found + 1) : part(target, found + 1, 0);
  };
  const grid = gridOf(wanted);
  if (grid.height * grid.width === 1) return one(grid.get(0, 0));
  // With many wanted values each has just one cell in the result, so only the first cell of its
  // row or column is kept.
  return Matrix.build(grid.height, grid.width, (r, c) => {
    const result = one(grid.get(r, c));
    return isGrid(result) ? result.get(0, 0) : result;
  });
}

/* ------------------------------------------------------------------ references */

/** One cell of a grid, or a whole row or column where the other number is 0. Both count from 1. */
function part(grid: Grid, row: number, column: number): Value {
  if (row < 0 || column < 0) return fail(VALUE);
  if (row > grid.height || column > grid.width) return fail(REF);
  // A reference gives a reference again, not its values, so the result still has a place that ROW
  // or OFFSET can use.
  if (grid instanceof Ref) {
    const { sheet, r1, c1, r2, c2 } = grid.area;
    const rows = row === 0 ? { r1, r2 } : { r1: r1 + row - 1, r2: r1 + row - 1 };
    const columns = column === 0 ? { c1, c2 } : { c1: c1 + column - 1, c2: c1 + column - 1 };
    return new Ref([{ sheet, ...rows, ...columns }], grid.reader);
  }
  if (row > 0 && column > 0) return grid.get(row - 1, column - 1);
  return Matrix.build(row === 0 ? grid.height : 1, column === 0 ? grid.width : 1, (r, c) =>
    grid.get(row === 0 ? r : row - 1, column === 0 ? c : column - 1),
  );
}

function index(value: Value, row = 0, column?: number, area = 1): Value {
  // The last argument picks one of several areas, counted from 1; a number without an area gives
  // #REF!.
  const chosen = value instanceof Ref ? value.areas[Math.trunc(area) - 1] : undefined;
  if (value instanceof Ref && !chosen) return fail(REF);
  const grid = chosen && value instanceof Ref ? new Ref([chosen], value.reader) : gridOf(value);
  const [r, c] = [Math.trunc(row), Math.trunc(column ?? 0)];
  // With one number, that counts along the only row.
  if (column === undefined && grid.height === 1 && grid.width > 1) return part(grid, 1, r);
  // A row number alone gives that one cell in a grid of one column, but the whole row in a wider
  // grid, where the column stays 0.
  return part(grid, r, column === undefined && grid.width === 1 ? 1 : c);
}

function offset(base: Value, rows: number, columns: number, height?: number, width?: number): Ref {
  if (!(base instanceof Ref)) return fail(VALUE);
  const { sheet, r1, c1 } = base.area;
  const [h, w] = [Math.trunc(height ?? base.height), Math.trunc(width ?? base.width)];
  if (h === 0 || w === 0) return fail(REF);
  const [top, left] = [r1 + Math.trunc(rows), c1 + Math.trunc(columns)];
  // A negative size runs upwards or to the left and includes the starting cell. From row 5, a
  // height of 3 ends at 5 + 3 - 1 = 7 and a height of -3 at 5 - 3 + 1 = 3. The corners are put in
  // order afterwards.
  const [bottom, right] = [top + h - Math.sign(h), left + w - Math.sign(w)];
  const range = {
    r1: Math.min(top, bottom),
    c1: Math.min(left, right),
    r2: Math.max(top, bottom),
    c2: Math.max(left, right),
  };
  if (range.r1 < 0 || range.c1 < 0 || range.r2 > LAST_ROW || range.c2 > LAST_COLUMN) return fail(REF);
  return new Ref([{ sheet, ...range }], base.reader);
}

/**
 * After the sheet, each corner has two groups for the row and two for the column: a plain number,
 * or a distance in brackets. If neither is there, as in a bare R, the formula's own row or column
 * is meant.
 */
const NUMBERED =
  /^(?:(.+)!)?R(?:(\d+)|\[(-?\d+)\])?C(?:(\d+)|\[(-?\d+)\])?(?::R(?:(\d+)|\[(-?\d+)\])?C(?:(\d+)|\[(-?\d+)\])?)?$/i;

/** "R2C3" or "R[1]C[-1]", which count rows and columns. */
function numberedReference(text: string, scope: Scope): Ref {
  const [, name, r1, dr1, c1, dc1, r2, dr2, c2, dc2] = NUMBERED.exec(text.trim()) ?? fail(REF);
  // Gives a place from 0. For a formula in the row with index 4, R5 gives 4, R[-1] gives 3 and a
  // bare R gives 4.
  const end = (whole: string | undefined, relative: string | undefined, home: number) =>
    whole === undefined ? { at: home + Number(relative ?? 0) } : { at: Number(whole) - 1 };
  const [top, left] = [end(r1, dr1, scope.r).at, end(c1, dc1, scope.c).at];
  const more = text.includes(':');
  const [bottom, right] = more ? [end(r2, dr2, scope.r).at, end(c2, dc2, scope.c).at] : [top, left];
  // The outer quotes go and doubled ones become single, so 'It''s' names the sheet It's. Without a
  // name, the formula's own sheet is used.
  const [sheet = scope.sheet] = sheetsNamed(
    scope,
    name ? { first: name.replace(/^'|'$/g, '').replaceAll("''", "'") } : undefined,
  );
  // Starting from the first cell of the sheet, `offset` also checks the bounds, so a place outside
  // the sheet becomes #REF!.
  return offset(
    new Ref([{ sheet, r1: 0, c1: 0, r2: 0, c2: 0 }], scope.reader),
    top,
    left,
    bottom - top + 1,
    right - left + 1,
  );
}

function indirect(scope: Scope, text: string, letters = true): Value {
  if (!letters) return numberedReference(text, scope);
  let value: Value;
  try {
    const node = parseFormula(text, scope.r, scope.c);
    value = compile(node, false)(scope);
  } catch (error) {
    // UNKNOWN says that the value can't be worked out here, not that the text is wrong, so it has
    // to pass. Other failures, such as a text that doesn't parse, become #REF!.
    if (error === UNKNOWN) throw error;
    return fail(REF);
  }
  // The text may be any formula that the parser takes, but only one that yields a reference
  // counts.
  return value instanceof Ref ? value : fail(REF);
}

/** `kind`: 1 fixes row and column, 2 the row, 3 the column, 4 neither. */
function address(row: number, column: number, kind = 1, letters = true, sheet?: string): string {
  const [r, c] = [Math.trunc(row), Math.trunc(column)];
  // The arguments count from 1 and the limits from 0, hence the added 1.
  if (r < 1 || c < 1 || r > LAST_ROW + 1 || c > LAST_COLUMN + 1) return fail(VALUE);
  const [fixedRow, fixedColumn] = [kind === 1 || kind === 2, kind === 1 || kind === 3];
  const prefix = sheet === undefined ? '' : sheet === '' ? '!' : sheetPrefix({ first: sheet });
  // Row 2 and column 3 give $C$2 with kind 1 and C$2 with kind 2. In the numbered form below, kind
  // 2 gives R2C[3].
  if (letters) return `${prefix}${fixedColumn ? '$' : ''}${columnName(c - 1)}${fixedRow ? '$' : ''}${r}`;
  return `${prefix}R${fixedRow ? r : `[${r}]`}C${fixedColumn ? c : `[${c}]`}`;
}

/**
 * Makes ROW and COLUMN. Without an argument they tell the formula's own place, counted from 1. A
 * range of several rows gives an upright list of numbers for ROW, and several columns a flat one
 * for COLUMN.
 */
const position = (side: 'r' | 'c') =>
  placed('r?', (scope, value) => {
    if (value === undefined) return scope[side] + 1;
    if (!(value instanceof Ref)) return fail(VALUE);
    const { r1, c1, r2, c2 } = value.area;
    if (side === 'r') return r1 === r2 ? r1 + 1 : Matrix.build(r2 - r1 + 1, 1, (r) => r1 + r + 1);
    return c1 === c2 ? c1 + 1 : Matrix.build(1, c2 - c1 + 1, (_, c) => c1 + c + 1);
  });

const formulaAt = (value: Value) => {
  if (!(value instanceof Ref)) return fail(VALUE);
  const { sheet, r1, c1 } = value.area;
  const formula = sheet.get(r1, c1)?.f;
  if (!formula) return fail(NA);
  // The calculator, where the workbook has one, shows the formula as it reads from its own cell;
  // otherwise the text kept in the record is used.
  return `=${sheet.wb.calculator?.shown(formula, { sheet, r: r1, c: c1 }) ?? formula.text}`;
};

/** Finding values in tables, and cells by their places. */
export const LOOKUP: Record<string, Definition> = {
  VLOOKUP: fn('vanb?', (wanted, table, at, near = true) => tableLookup(wanted, table, at, near, false)),
  HLOOKUP: fn('vanb?', (wanted, table, at, near = true) => tableLookup(wanted, table, at, near, true)),
  LOOKUP: fn('vaa?', lookup),
  MATCH: fn('van?', (wanted, list, kind = 1) => match(wanted, list, kind) + 1),
  XMATCH: fn('van?n?', (wanted, list, mode = 0, direction = 1) => {
    const found = find(wanted, list, mode, direction);
    return found < 0 ? fail(NA) : found + 1;
  }),
  XLOOKUP: fn('aaaa?n?n?', xlookup),
  INDEX: fn('an?n?n?', index),
  OFFSET: fn('rnnn?n?', offset, { volatile: true }),
  INDIRECT: placed('tb?', indirect, { volatile: true }),
  ADDRESS: fn('nnn?b?t?', address),
  ROW: position('r'),
  COLUMN: position('c'),
  ROWS: fn('a', (value) => gridOf(value).height),
  COLUMNS: fn('a', (value) => gridOf(value).width),
  AREAS: fn('r', (value) => (value instanceof Ref ? value.areas.length : fail(VALUE))),
  HYPERLINK: fn('tv?', (target, label) => label ?? target),
  FORMULATEXT: fn('r', formulaAt),
};
