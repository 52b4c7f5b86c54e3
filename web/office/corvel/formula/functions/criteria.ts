import { parseInput, parseNumber } from '../../../../../src/common/number-formats/typed-input.ts';
import type { CellValue } from '../../model/cell.ts';
import {
  type Area,
  compare,
  eachValue,
  fail,
  type Grid,
  gridOf,
  isError,
  isGrid,
  nearly,
  Ref,
  usedSize,
  VALUE,
  type Value,
} from '../values.ts';

export type Test = (value: CellValue) => boolean;

const WILDCARDS = /[*?~]/;
/** No pattern of a text holds it, as brackets are escaped there. */
const STAR = '[^]*?';

/** A text with "*" and "?", as a pattern for the whole of another. "~" takes their meaning away. */
export function wildcards(text: string): RegExp | null {
  if (!WILDCARDS.test(text)) return null;
  const pattern = text.replace(/~[*?~]|[*?]|[^*?~]+|~/g, (part) => {
    if (part === '*') return STAR;
    if (part === '?') return '[^]';
    return (part.length === 2 && part.startsWith('~') ? (part[1] ?? '') : part).replace(/[$()*+.?[\\\]^{|}]/g, '\\$&');
  });
  const [start = '', ...pieces] = pattern.split(STAR);
  const end = pieces.pop();
  // What stands between two stars is looked for once: if the rest doesn't follow its first place, it follows no other.
  const between = pieces.map((piece, i) => (piece === '' ? '' : `(?=(?<p${i}>[^]*?${piece}))\\k<p${i}>`));
  return new RegExp(`^${start}${between.join('')}${end === undefined ? '' : `[^]*?${end}`}$`, 'iu');
}

interface Criterion {
  test: Test;
  /** Whatever passes is written like one of these or is the same number. Missing where other values pass too. */
  like?: readonly CellValue[];
  /** Only numbers pass, and all on one side of some number. */
  isBound?: boolean;
}

/** What a criterion as ">=5", "<2026-04-01" or "a*" lets through. */
export const criterion = (value: CellValue, date1904 = false): Test => readCriterion(value, date1904).test;

function readCriterion(value: CellValue, date1904: boolean): Criterion {
  if (typeof value !== 'string') return { test: equalTo(value ?? 0), like: [value ?? 0] };
  const [, operator = '', rest = ''] = /^(<=|>=|<>|=|<|>)?([^]*)$/.exec(value) ?? [];
  const number = rest.trim() === '' ? null : (parseNumber(rest.trim())?.v ?? null);
  const typed = number === null ? parseInput(rest.trim(), { date1904 }).v : null;
  const day = typeof typed === 'number' ? typed : null;
  const operand = number ?? day ?? (/^(?:true|false)$/i.test(rest) ? rest.toLowerCase() === 'true' : rest);
  const isOperand = equalTo(operand);
  const isWritten = equalTo(rest);
  // A text may say the day in the same words.
  const equalDay: Test = (cell) => isOperand(cell) || isWritten(cell);
  // Numbers of identity cards differ in digits that no number holds.
  const equalDigits: Test = (cell) => (typeof cell === 'string' ? isWritten(cell) : isOperand(cell));
  const equal = /^\s*\d{16,}\s*$/.test(rest) ? equalDigits : day === null ? isOperand : equalDay;
  if (operator === '' || operator === '=') {
    if (rest === '') return { test: (cell) => cell === null || (operator === '' && cell === '') };
    if (WILDCARDS.test(rest)) return { test: equal };
    return { test: equal, like: equal === isOperand ? [operand] : [operand, rest] };
  }
  if (operator === '<>') return { test: rest === '' ? (cell) => cell !== null : (cell) => !equal(cell) };
  const holds = {
    '<': (d: number) => d < 0,
    '<=': (d: number) => d <= 0,
    '>': (d: number) => d > 0,
    '>=': (d: number) => d >= 0,
  }[operator];
  // Only values of the same kind are larger or smaller.
  return {
    test: (cell) =>
      cell !== null && typeof cell === typeof operand && !isError(cell) && holds?.(compare(cell, operand)) === true,
    isBound: typeof operand === 'number',
  };
}

function equalTo(operand: CellValue): Test {
  if (typeof operand === 'number') {
    return (cell) => {
      if (typeof cell === 'number') return nearly(cell, operand);
      return typeof cell === 'string' && cell !== '' && parseNumber(cell)?.v === operand;
    };
  }
  if (isError(operand)) return (cell) => isError(cell) && cell.e === operand.e;
  if (typeof operand !== 'string') return (cell) => cell === operand;
  const pattern = wildcards(operand);
  if (pattern) return (cell) => typeof cell === 'string' && pattern.test(cell);
  const wanted = operand.toLowerCase();
  return (cell) => typeof cell === 'string' && cell.toLowerCase() === wanted;
}

export const countsFrom1904 = (range: Value): boolean => range instanceof Ref && range.area.sheet.wb.date1904;

/** The summed range begins where it is given, and is as large as the one that is tested. */
export function sameSize(target: Value | undefined, tested: Value): Value {
  if (!(target instanceof Ref) || !isGrid(tested)) return target ?? tested;
  const { sheet, r1, c1 } = target.area;
  return new Ref([{ sheet, r1, c1, r2: r1 + tested.height - 1, c2: c1 + tested.width - 1 }], target.reader);
}

/** A range, and what is asked of its cells. */
interface Condition extends Criterion {
  grid: Grid;
}

export function condition(range: Value, asked: Value): Condition {
  // Cells that were deleted don't count as none.
  if (isError(range)) fail(range);
  return { grid: gridOf(range), ...readCriterion(gridOf(asked).get(0, 0), countsFrom1904(range)) };
}

/** From arguments that give ranges and what is asked of them in turn. */
export const conditionsOf = (args: readonly Value[]): Condition[] =>
  Array.from({ length: args.length / 2 }, (_, i) => condition(args[2 * i] ?? null, args[2 * i + 1] ?? null));

/** Sorting the numbers of a range takes as long as comparing them so many times. */
const COMPARISONS = 16;

/** How many cells meet a condition that no empty one does. */
export function countInRange(asking: Condition): number {
  const { grid, test, isBound } = asking;
  const notes = isBound && grid instanceof Ref ? grid.reader.notes?.(grid.area) : undefined;
  if (!notes || notes.comparisons++ < COMPARISONS) {
    const likely = likelyRows([asking]);
    if (likely) return likely.filter((r) => test(grid.get(r, 0))).length;
    let count = 0;
    eachValue(grid, (value) => (count += test(value) ? 1 : 0));
    return count;
  }
  if (!notes.sorted) {
    const numbers: number[] = [];
    eachValue(grid, (value) => typeof value === 'number' && numbers.push(value));
    notes.sorted = Float64Array.from(numbers).sort();
  }
  const { sorted } = notes;
  const isBelow = test(sorted[0] ?? null);
  // The first that doesn't do as the smallest one does.
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (test(sorted[middle] ?? null) === isBelow) low = middle + 1;
    else high = middle;
  }
  return isBelow ? low : sorted.length - low;
}

/** Visits the places that meet all conditions. With a target, those may be left out where it is empty. */
export function eachMatch(
  conditions: readonly Condition[],
  visit: (r: number, c: number) => void,
  target?: Grid,
): void {
  const [first, ...others] = conditions;
  if (!first) return;
  const { height, width } = first.grid;
  if (others.some(({ grid }) => grid.height !== height || grid.width !== width)) fail(VALUE);
  const likely = likelyRows(conditions);
  if (likely) {
    for (const r of likely) if (conditions.every(({ grid, test }) => test(grid.get(r, 0)))) visit(r, 0);
    return;
  }
  const passes = (r: number, c: number) => others.every(({ grid, test }) => test(grid.get(r, c)));
  if (!first.test(null)) {
    eachValue(first.grid, (value, r, c) => {
      if (first.test(value) && passes(r, c)) visit(r, c);
    });
    return;
  }
  // Empty cells pass too, so every cell counts, but none beyond what any of the ranges holds.
  const used = conditions.map(({ grid }) => usedSize(grid));
  const isBounded = others.some(({ test }) => !test(null));
  if (!isBounded && target) used.push(usedSize(gridOf(sameSize(target, first.grid))));
  const rows = isBounded || target ? Math.max(...used.map((size) => size.height)) : height;
  const columns = isBounded || target ? Math.max(...used.map((size) => size.width)) : width;
  for (let r = 0; r < rows; r++) {
    for (let c = 0; c < columns; c++) if (first.test(first.grid.get(r, c)) && passes(r, c)) visit(r, c);
  }
}

/** How many places meet all conditions. Where empty cells do, those beyond what the ranges hold are not visited for it. */
export function countMatches(conditions: readonly Condition[]): number {
  const [first] = conditions;
  let count = 0;
  eachMatch(conditions, () => count++, first?.grid);
  if (!first || conditions.some(({ test }) => !test(null))) return count;
  const used = conditions.map(({ grid }) => usedSize(grid));
  const visited = Math.max(...used.map(({ height }) => height)) * Math.max(...used.map(({ width }) => width));
  return count + first.grid.height * first.grid.width - visited;
}

/** The few rows of long columns that may pass, in order. Null where only reading them all tells. */
function likelyRows(conditions: readonly Condition[]): number[] | null {
  let fewest: { lists: (readonly number[])[]; count: number; area: Area } | null = null;
  for (const { grid, like } of conditions) {
    const lists = grid instanceof Ref ? grid.reader.rowsLike?.(grid.area, like ?? []) : undefined;
    // One that still waits for results has to be read in the usual order, by which circles of formulas are found.
    if (!lists || !(grid instanceof Ref)) return null;
    if (!like) continue;
    const count = lists.reduce((total, { length }) => total + length, 0);
    if (!fewest || count < fewest.count) fewest = { lists, count, area: grid.area };
  }
  if (!fewest) return null;
  const { lists, count, area } = fewest;
  const { r1, r2 } = area;
  if (count > r2 - r1) return null;
  const filled = lists.filter(({ length }) => length > 0);
  const rows = filled.length > 1 ? [...new Set(filled.flat())].sort((a, b) => a - b) : (filled[0] ?? []);
  return rows.flatMap((r) => (r >= r1 && r <= r2 ? [r - r1] : []));
}

/** The cell of another range that stands where one was found. */
export const beside = (grid: Grid, r: number, c: number): CellValue => grid.get(r, c);
