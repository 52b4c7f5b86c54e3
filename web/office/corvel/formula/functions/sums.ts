/*
 * Gathers numbers out of arguments and ranges, adds, counts and compares them, and offers the
 * results to formulas through the SUMS table. Written-out arguments and cells are treated
 * differently, and numbersIn, valuesIn and counted each hold their own version of that rule.
 * Functions with criteria collect their numbers through matching and then reduce them like the
 * rest. Totals over one plain range may be kept in the notes of its reader, so repeated formulas
 * need not read the range again.
 */
import type { CellValue } from '../../model/cell.ts';
import { DIV0, eachValue, fail, gridOf, isError, isGrid, NUM, Ref, toNumber, VALUE, type Value } from '../values.ts';
import { beside, condition, conditionsOf, countInRange, countMatches, eachMatch, sameSize } from './criteria.ts';
import { type Definition, fn } from './definition.ts';

/** The numbers among the arguments: texts and truth values count where they are written out, not in ranges. */
export function numbersIn(args: readonly (Value | undefined)[]): number[] {
  const numbers: number[] = [];
  for (const arg of args) {
    // An optional argument that was left out adds nothing.
    if (arg === undefined) continue;
    if (!isGrid(arg)) {
      numbers.push(toNumber(arg));
      continue;
    }
    // Texts, truth values and empty cells in a range are passed over, but an error among them ends
    // the whole calculation.
    eachValue(arg, (value) => {
      if (typeof value === 'number') numbers.push(value);
      else if (isError(value)) fail(value);
    });
  }
  return numbers;
}

/** The same, with texts as 0 and truth values as 0 or 1. */
export function valuesIn(args: readonly Value[]): number[] {
  // Only cells get the rule of texts as 0; a text written out still goes through toNumber.
  const numbers: number[] = [];
  for (const arg of args) {
    if (!isGrid(arg)) numbers.push(toNumber(arg));
    else {
      eachValue(arg, (value) => {
        if (isError(value)) fail(value);
        // Empty cells are left out altogether, so they do not pull down an average the way a text
        // does.
        if (value !== null) numbers.push(typeof value === 'string' ? 0 : Number(value));
      });
    }
  }
  return numbers;
}

/** Adds up with the lost bits kept aside, so that the order makes no difference. */
export function sum(numbers: readonly number[]): number {
  let [total, lost] = [0, 0];
  for (const number of numbers) {
    const next = total + number;
    // Whatever the rounding of next dropped is recovered by subtracting the larger part first. For
    // 1e16, 1, -1e16 the total ends at 0 but lost holds 1, and the answer is 1.
    lost += Math.abs(total) >= Math.abs(number) ? total - next + number : number - next + total;
    total = next;
  }
  // Once the total overflows, lost is no longer finite, and the total is returned alone so that
  // infinity does not become NaN.
  return Number.isFinite(lost) ? total + lost : total;
}

/**
 * Callers lean on the failure for an empty list and do not test for it themselves.
 */
export const mean = (numbers: readonly number[]) => (numbers.length === 0 ? fail(DIV0) : sum(numbers) / numbers.length);

/**
 * The same adding as in sum, but straight from the cells without a list in between. Both must stay
 * alike, or SUM would round differently from the other totals.
 */
function sumOf(args: readonly Value[]): number {
  let total = 0;
  let lost = 0;
  const take = (number: number) => {
    const next = total + number;
    lost += Math.abs(total) >= Math.abs(number) ? total - next + number : number - next + total;
    total = next;
  };
  for (const arg of args) {
    if (isGrid(arg)) {
      eachValue(arg, (value) => {
        if (typeof value === 'number') take(value);
        else if (typeof value === 'object' && value !== null) fail(value);
      });
    } else take(toNumber(arg));
  }
  return Number.isFinite(lost) ? total + lost : total;
}

/**
 * Folding pair by pair works for lists too long to be spread into the arguments of Math.min. An
 * empty list gives infinity, which orZero turns into 0.
 */
const smallest = (numbers: readonly number[]) => numbers.reduce((a, b) => Math.min(a, b), Infinity);
const largest = (numbers: readonly number[]) => numbers.reduce((a, b) => Math.max(a, b), -Infinity);
const orZero = (number: number) => (Number.isFinite(number) ? number : 0);

function deviations(numbers: readonly number[]): number {
  const middle = mean(numbers);
  return sum(numbers.map((number) => (number - middle) ** 2));
}

export function variance(numbers: readonly number[], whole = false): number {
  // A sample loses one from its count, the whole does not: 2, 4, 6 have squares of 8, giving 8 / 2
  // = 4 or 8 / 3.
  const count = numbers.length - (whole ? 0 : 1);
  return count <= 0 ? fail(DIV0) : deviations(numbers) / count;
}

/**
 * The test is told whether a value was written out as an argument or came from a cell, since COUNT
 * judges the two differently.
 */
function counted(args: readonly Value[], test: (value: CellValue, direct: boolean) => boolean): number {
  let count = 0;
  for (const arg of args) {
    if (!isGrid(arg)) count += test(arg, true) ? 1 : 0;
    else eachValue(arg, (value) => (count += test(value, false) ? 1 : 0));
  }
  return count;
}

/**
 * A written-out "12" or TRUE counts as a number; the same in a cell does not.
 */
const countNumbers = (args: readonly Value[]) =>
  counted(
    args,
    (value, direct) =>
      typeof value === 'number' || (direct && value !== null && !isError(value) && Number.isFinite(Number(value))),
  );
/**
 * Errors and empty texts count as well, as only null is left out.
 */
const countAll = (args: readonly Value[]) => counted(args, (value) => value !== null);

/** The numbers of `target` that stand where the criteria are met. */
function matching(target: Value, criteria: readonly Value[]): number[] {
  const numbers: number[] = [];
  const grid = gridOf(target);
  const take = (r: number, c: number) => {
    // Errors in the target matter only at places where the criteria hold.
    const value = beside(grid, r, c);
    if (typeof value === 'number') numbers.push(value);
    else if (isError(value)) fail(value);
  };
  eachMatch(conditionsOf(criteria), take, grid);
  return numbers;
}

/** The value below which a share of the sorted numbers lies. */
export function quantile(sorted: readonly number[], share: number): number {
  // The numbers must already be in rising order, as nothing here checks it.
  if (sorted.length === 0 || share < 0 || share > 1) return fail(NUM);
  // Positions run from the first number to the last: for 10, 20, 30, 40 and a share of 0.25, at is
  // 0.75 and the result is 17.5.
  const at = share * (sorted.length - 1);
  const [low = 0, high = low] = [sorted[Math.floor(at)], sorted[Math.ceil(at)]];
  return low + (high - low) * (at - Math.floor(at));
}

/** Pairs of numbers that stand at the same place of two ranges. */
export function pairsIn(a: Value, b: Value): [x: number, y: number][] {
  const [left, right] = [gridOf(a), gridOf(b)];
  // Only the number of cells has to agree, so a row can be paired with a column.
  if (left.height * left.width !== right.height * right.width) return fail({ e: '#N/A' });
  const pairs: [number, number][] = [];
  for (let i = 0; i < left.height * left.width; i++) {
    // Both grids are read row by row, each by its own width, so that i means the same place in the
    // sequence.
    const x = left.get(Math.floor(i / left.width), i % left.width);
    const y = right.get(Math.floor(i / right.width), i % right.width);
    if (isError(x)) fail(x);
    if (isError(y)) fail(y);
    // A place where either side is not a number is dropped on both, which keeps the pairs aligned.
    if (typeof x === 'number' && typeof y === 'number') pairs.push([x, y]);
  }
  return pairs;
}

function sumProduct(...args: Value[]): Value {
  const grids = args.map(gridOf);
  const [first] = grids;
  if (!first) return 0;
  const { height, width } = first;
  // Here the shapes themselves must agree, so a row against a column fails.
  if (grids.some((grid) => grid.height !== height || grid.width !== width)) return fail(VALUE);
  const numbers: number[] = [];
  eachValue(first, (value, r, c) => {
    let product = 1;
    for (const grid of grids) {
      const cell = grid === first ? value : grid.get(r, c);
      // An error counts even where another factor is 0.
      if (isError(cell)) fail(cell);
      // Anything that is not a number makes its product 0.
      product *= typeof cell === 'number' ? cell : 0;
    }
    numbers.push(product);
  });
  return sum(numbers);
}

/** Every row of a list may ask for the same total, to show its share. */
const total = (name: string, work: (args: readonly Value[]) => number) =>
  fn('a*', (...args) => {
    const [range] = args;
    // Only a single range of one area can be looked up, because totals are kept by area.
    const isOne = args.length === 1 && range instanceof Ref && range.areas.length === 1;
    const totals = isOne ? range.reader.notes?.(range.area)?.totals : undefined;
    const known = totals?.get(name);
    // Compared with undefined, so that a remembered 0 is used too.
    if (known !== undefined) return known;
    const result = work(args);
    // Entries are told apart by name alone, so two functions with different work must not share
    // one.
    totals?.set(name, result);
    return result;
  });

/** Functions that add up, count, and find the largest and the smallest. */
export const SUMS: Record<string, Definition> = {
  SUM: total('SUM', sumOf),
  SUMIF: fn('rvr?', (tested, asked, target) => sum(matching(sameSize(target, tested), [tested, asked]))),
  SUMIFS: fn('r*', (target = null, ...criteria) => sum(matching(target, criteria))),
  COUNTIF: fn('rv', (tested, asked) => {
    const asking = condition(tested, asked);
    const { grid, test } = asking;
    // When empty cells match, the misses are counted and taken from the size of the grid. Ten
    // cells with one miss give 9, without having to meet the empty ones.
    if (test(null)) return grid.height * grid.width - counted([tested], (value) => !test(value));
    return countInRange(asking);
  }),
  COUNTIFS: fn('r*', (...criteria) => countMatches(conditionsOf(criteria))),
  AVERAGEIF: fn('rvr?', (tested, asked, target) => mean(matching(sameSize(target, tested), [tested, asked]))),
  AVERAGEIFS: fn('r*', (target = null, ...criteria) => mean(matching(target, criteria))),
  MAXIFS: fn('r*', (target = null, ...criteria) => orZero(largest(matching(target, criteria)))),
  MINIFS: fn('r*', (target = null, ...criteria) => orZero(smallest(matching(target, criteria)))),
  PRODUCT: fn('a*', (...args) => {
    const numbers = numbersIn(args);
    // The product of nothing would be 1, but with no numbers the answer is 0.
    return numbers.length === 0 ? 0 : numbers.reduce((a, b) => a * b, 1);
  }),
  SUMSQ: fn('a*', (...args) => sum(numbersIn(args).map((number) => number * number))),
  SUMPRODUCT: fn('a*', sumProduct),
  SUMX2MY2: fn('aa', (a, b) => sum(pairsIn(a, b).map(([x, y]) => x * x - y * y))),
  SUMX2PY2: fn('aa', (a, b) => sum(pairsIn(a, b).map(([x, y]) => x * x + y * y))),
  SUMXMY2: fn('aa', (a, b) => sum(pairsIn(a, b).map(([x, y]) => (x - y) ** 2))),
  COUNT: total('COUNT', countNumbers),
  COUNTA: total('COUNTA', countAll),
  COUNTBLANK: fn('r', (range) => {
    const { height, width } = gridOf(range);
    // Cells with content are taken from the size, and an empty text is not content: ten cells with
    // four filled, one of them by an empty text, give 10 - 3 = 7.
    return height * width - counted([range], (value) => value !== null && value !== '');
  }),
  AVERAGE: total('AVERAGE', (args) => mean(numbersIn(args))),
  AVERAGEA: fn('a*', (...args) => mean(valuesIn(args))),
  MAX: total('MAX', (args) => orZero(largest(numbersIn(args)))),
  MAXA: fn('a*', (...args) => orZero(largest(valuesIn(args)))),
  MIN: total('MIN', (args) => orZero(smallest(numbersIn(args)))),
  MINA: fn('a*', (...args) => orZero(smallest(valuesIn(args)))),
  SERIESSUM: fn('nnna', (x, start, step, coefficients) =>
    sum(numbersIn([coefficients]).map((factor, i) => factor * x ** (start + i * step))),
  ),
};
