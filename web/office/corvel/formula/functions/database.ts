/*
 * Computes totals, extremes, counts and single values over the records of a table that meet a
 * block of conditions. The first row of the table and of the conditions holds titles, by which the
 * two are joined. field collects the values of the passing records, and over hands their numbers
 * to a total; the counting functions and DGET take the collected values directly.
 */
import type { CellValue } from '../../model/cell.ts';
import { DIV0, fail, gridOf, isError, NUM, usedSize, VALUE, type Value } from '../values.ts';
import { countsFrom1904, criterion, type Test } from './criteria.ts';
import { type Definition, fn } from './definition.ts';
import { mean, sum, variance } from './sums.ts';

/** The values of a field in the records that meet the conditions. */
function field(table: Value, name: Value | undefined, conditions: Value): CellValue[] {
  const [grid, asked] = [gridOf(table), gridOf(conditions)];
  const titles = Array.from({ length: grid.width }, (_, c) => String(grid.get(0, c) ?? '').toLowerCase());
  const wanted = name === undefined ? null : gridOf(name).get(0, 0);
  // A number is a column position from 1, anything else a title compared without regard to case.
  // Where titles repeat, the first column wins.
  const column = typeof wanted === 'number' ? wanted - 1 : titles.indexOf(String(wanted).toLowerCase());
  if (wanted !== null && (column < 0 || column >= grid.width)) return fail(VALUE);

  // A record passes when one row of the conditions holds as a whole.
  const rows = Array.from({ length: asked.height - 1 }, (_, i) =>
    Array.from({ length: asked.width }, (_cell, c): { at: number; test: Test } | null => {
      const condition = asked.get(i + 1, c);
      const at = titles.indexOf(String(asked.get(0, c) ?? '').toLowerCase());
      // An empty condition asks nothing and is dropped before its title is checked. A row of empty
      // conditions therefore lets every record pass, while conditions with only a title row let
      // none pass.
      if (condition === null) return null;
      return at < 0 ? fail(VALUE) : { at, test: startsWith(condition, countsFrom1904(table)) };
    }).filter((condition) => condition !== null),
  );
  const values: CellValue[] = [];
  for (let r = 1; r < usedSize(grid).height; r++) {
    if (rows.some((row) => row.every(({ at, test }) => test(grid.get(r, at))))) {
      // Without a field, each passing record leaves true, so that the records themselves can be
      // counted.
      values.push(wanted === null ? true : grid.get(r, column));
    }
  }
  return values;
}

/** A plain text finds all that begins with it; "=text" asks for the same. */
function startsWith(condition: CellValue, date1904: boolean): Test {
  // "ab" becomes "ab*", while texts that read as numbers or begin with an operator go on
  // unchanged.
  const plain = typeof condition === 'string' && !/^[<=>]/.test(condition) && Number.isNaN(Number(condition));
  return criterion(plain ? `${condition}*` : condition, date1904);
}

function numbers(values: CellValue[]): number[] {
  // An error in a passing record fails the whole function; texts, truth values and empty cells are
  // left out.
  return values.flatMap((value) => (isError(value) ? fail(value) : typeof value === 'number' ? [value] : []));
}

const over = (total: (numbers: number[]) => number) =>
  fn('rrr', (table, name, conditions) => total(numbers(field(table, name, conditions))));

/** Functions over the records of a table that meet conditions. */
export const DATABASE: Record<string, Definition> = {
  DSUM: over(sum),
  DAVERAGE: over(mean),
  DPRODUCT: over((list) => (list.length === 0 ? 0 : list.reduce((a, b) => a * b, 1))),
  DMAX: over((list) => (list.length === 0 ? 0 : list.reduce((a, b) => Math.max(a, b)))),
  DMIN: over((list) => (list.length === 0 ? 0 : list.reduce((a, b) => Math.min(a, b)))),
  DSTDEV: over((list) => Math.sqrt(variance(list))),
  DSTDEVP: over((list) => (list.length === 0 ? fail(DIV0) : Math.sqrt(variance(list, true)))),
  DVAR: over((list) => variance(list)),
  DVARP: over((list) => variance(list, true)),
  DCOUNT: fn('rr?r', (table, name, conditions) => {
    // Skips the numbers helper, so an error in the field is not counted here but doesn't fail the
    // function either.
    const found = field(table, name, conditions);
    return name === undefined ? found.length : found.filter((value) => typeof value === 'number').length;
  }),
  DCOUNTA: fn(
    'rr?r',
    (table, name, conditions) => field(table, name, conditions).filter((value) => value !== null).length,
  ),
  DGET: fn('rrr', (table, name, conditions) => {
    // The default applies only when no record passed. An empty cell is null, not undefined, and is
    // returned as it is.
    const [value = fail(VALUE), ...others] = field(table, name, conditions);
    return others.length > 0 ? fail(NUM) : value;
  }),
};
