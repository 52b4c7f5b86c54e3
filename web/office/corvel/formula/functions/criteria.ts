import { parseInput, parseNumber } from '../../../../../src/common/number-formats/typed-input.ts';
import type { CellValue } from '../../model/cell.ts';
import {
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

/** A text with "*" and "?", as a pattern for the whole of another. "~" takes their meaning away. */
export function wildcards(text: string): RegExp | null {
  if (!/[*?~]/.test(text)) return null;
  const pattern = text.replace(/~[*?~]|[*?]|[^*?~]+|~/g, (part) => {
    if (part === '*') return '[^]*?';
    if (part === '?') return '[^]';
    return (part.length === 2 && part.startsWith('~') ? (part[1] ?? '') : part).replace(/[$()*+.?[\\\]^{|}]/g, '\\$&');
  });
  return new RegExp(`^${pattern}$`, 'iu');
}

/** What a criterion as ">=5", "<2026-04-01" or "a*" lets through. */
export function criterion(value: CellValue, date1904 = false): Test {
  if (typeof value !== 'string') return equalTo(value ?? 0);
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
  if (operator === '' || operator === '=')
    return rest === '' ? (cell) => cell === null || (operator === '' && cell === '') : equal;
  if (operator === '<>') {
    if (rest === '') return (cell) => cell !== null;
    return (cell) => !equal(cell);
  }
  const holds = {
    '<': (d: number) => d < 0,
    '<=': (d: number) => d <= 0,
    '>': (d: number) => d > 0,
    '>=': (d: number) => d >= 0,
  }[operator];
  // Only values of the same kind are larger or smaller.
  return (cell) =>
    cell !== null && typeof cell === typeof operand && !isError(cell) && holds?.(compare(cell, operand)) === true;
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

/**
 * Visits the places that pass all criteria, given as ranges and what is asked of them in turn. With a target, those may be left
 * out where it is empty.
 */
export function eachMatch(criteria: readonly Value[], visit: (r: number, c: number) => void, target?: Grid): void {
  const pairs = Array.from({ length: criteria.length / 2 }, (_, i) => {
    const [range = null, asked = null] = criteria.slice(2 * i, 2 * i + 2);
    // Cells that were deleted don't count as none.
    if (isError(range)) fail(range);
    return { grid: gridOf(range), test: criterion(gridOf(asked).get(0, 0), countsFrom1904(range)) };
  });
  const [first, ...others] = pairs;
  if (!first) return;
  const { height, width } = first.grid;
  if (others.some(({ grid }) => grid.height !== height || grid.width !== width)) fail(VALUE);
  const passes = (r: number, c: number) => others.every(({ grid, test }) => test(grid.get(r, c)));
  if (!first.test(null)) {
    eachValue(first.grid, (value, r, c) => {
      if (first.test(value) && passes(r, c)) visit(r, c);
    });
    return;
  }
  // Empty cells pass too, so every cell counts, but none beyond what any of the ranges holds.
  const used = pairs.map(({ grid }) => usedSize(grid));
  const isBounded = others.some(({ test }) => !test(null));
  if (!isBounded && target) used.push(usedSize(gridOf(sameSize(target, first.grid))));
  const rows = isBounded || target ? Math.max(...used.map((size) => size.height)) : height;
  const columns = isBounded || target ? Math.max(...used.map((size) => size.width)) : width;
  for (let r = 0; r < rows; r++) {
    for (let c = 0; c < columns; c++) if (first.test(first.grid.get(r, c)) && passes(r, c)) visit(r, c);
  }
}

/** The cell of another range that stands where one was found. */
export const beside = (grid: Grid, r: number, c: number): CellValue => grid.get(r, c);
