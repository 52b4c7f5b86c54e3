/*
 * Runs SUBTOTAL and AGGREGATE by first removing cells from the arguments and then handing the rest
 * to an ordinary function picked by number. The number and the options decide which cells go;
 * `remaining` does the removing for both. It judges rows and nested totals only for references,
 * since a matrix has neither, and filters a matrix only for errors.
 */
import type { CellValue } from '../../model/cell.ts';
import type { Scope } from '../scope.ts';
import { fail, gridOf, isError, Matrix, Ref, toNumber, VALUE, type Value } from '../values.ts';
import { type Definition, placed } from './definition.ts';
import { STATISTICS } from './statistics.ts';
import { SUMS } from './sums.ts';

/**
 * The order of the names is the numbering, so a name may not be moved.
 */
const named = (names: string) => names.split(' ').map((name) => SUMS[name] ?? STATISTICS[name]);

/** What SUBTOTAL can do, by number from 1 on, and AGGREGATE. */
const SUBTOTALS = named('AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV.S STDEV.P SUM VAR.S VAR.P');
const AGGREGATES = [
  ...SUBTOTALS,
  ...named('MEDIAN MODE.SNGL LARGE SMALL PERCENTILE.INC QUARTILE.INC PERCENTILE.EXC QUARTILE.EXC'),
];
/** From LARGE on, they take a second argument. */
const [LARGE, SMALL] = [14, 15];

interface Left {
  hidden: boolean;
  filtered: boolean;
  totals: boolean;
  errors: boolean;
}

/** The cells of the arguments without those that a total leaves out. */
function remaining(args: readonly Value[], left: Left): Value[] {
  return args.map((arg) => {
    const cells: CellValue[][] = [];
    if (arg instanceof Ref) {
      for (const area of arg.areas) {
        arg.reader.each(area, (value, r, c) => {
          const row = area.sheet.rows[r];
          if ((row?.filtered && left.filtered) || (row?.hidden && left.hidden)) return;
          // Nested totals are recognised by the formula's text; the look-behind refuses longer
          // names that merely end alike.
          if (left.totals && /(?<![\w.])(?:_xlfn\.)?(?:SUBTOTAL|AGGREGATE)\(/i.test(row?.cells[c]?.f?.text ?? ''))
            return;
          if (left.errors && isError(value)) return;
          cells.push([value]);
        });
      }
    } else if (arg instanceof Matrix && left.errors) {
      for (const value of arg.rows.flat()) if (!isError(value)) cells.push([value]);
    } else return arg;
    // With nothing left, one empty cell keeps the matrix from having no rows.
    return new Matrix(cells.length > 0 ? cells : [[null]]);
  });
}

function subtotal(scope: Scope, kind: number, ...args: Value[]): Value {
  // 109 means 9, so SUM at index 8, but without hidden rows too.
  const total = SUBTOTALS[(kind > 100 ? kind - 100 : kind) - 1] ?? fail(VALUE);
  const left = { filtered: true, hidden: kind > 100, totals: true, errors: false };
  return total.call(remaining(args, left) as never[], scope);
}

function aggregate(scope: Scope, kind: number, options: number, ...args: Value[]): Value {
  const total = AGGREGATES[kind - 1] ?? fail(VALUE);
  const isHidden = [1, 3, 5, 7].includes(options);
  const left = { filtered: isHidden, hidden: isHidden, totals: options <= 3, errors: [2, 3, 6, 7].includes(options) };
  if (kind < LARGE) return total.call(remaining(args, left) as never[], scope);
  const [values = null, k = fail(VALUE)] = args;
  // The second argument isn't filtered. LARGE and SMALL get it as given, the others only its first
  // cell as a number.
  const asked = kind <= SMALL ? k : toNumber(gridOf(k).get(0, 0));
  return total.call([...remaining([values], left), asked] as never[], scope);
}

/** Totals that leave out what is hidden, other totals and errors. */
export const TOTALS: Record<string, Definition> = {
  SUBTOTAL: placed('nr*', subtotal),
  AGGREGATE: placed('nna*', aggregate),
};
