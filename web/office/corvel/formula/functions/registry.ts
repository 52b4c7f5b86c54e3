/*
 * Turns the definitions of the function tables into compiled sheet functions and puts them into
 * the shared map `functions`, which happens as a side effect of loading this module. Each wrapped
 * function works in two stages: `compile` checks the number of arguments and compiles them once,
 * and the closure it returns evaluates, converts and calls for a given scope. The entries of
 * `LOGIC` skip this wrapping and are stored as they are. The list of names is taken last, since it
 * must see the filled map.
 */
import type { CellValue } from '../../model/cell.ts';
import { compile, liftAll, single } from '../compile.ts';
import { type Compiled, functions, type SheetFunction } from '../scope.ts';
import { fail, Failure, isError, isGrid, NA, toBoolean, toNumber, toText, VALUE } from '../values.ts';
import { ARRAYS } from './arrays.ts';
import { DATABASE } from './database.ts';
import { DATES } from './dates.ts';
import { type Definition, fn, type Kinds } from './definition.ts';
import { DISTRIBUTIONS } from './distributions.ts';
import { ENGINEERING } from './engineering.ts';
import { FINANCE } from './finance.ts';
import { INFORMATION } from './information.ts';
import { LOGIC, TRUTH } from './logic.ts';
import { LOOKUP } from './lookup.ts';
import { MATH } from './math.ts';
import { SECURITIES } from './securities.ts';
import { STATISTICS } from './statistics.ts';
import { SUMS } from './sums.ts';
import { TEXT } from './text.ts';
import { TOTALS } from './totals.ts';

interface Parameter {
  kind: keyof Kinds;
  optional: boolean;
}

/**
 * Reads a string such as `nn?` as a required and an optional number. A star also counts as
 * optional, so `a*` accepts no arguments at all. Only a star on the last parameter makes it
 * repeat.
 */
function parametersOf(params: string): { list: Parameter[]; rest: Parameter | null } {
  const list = Array.from(params.matchAll(/([a-z])([?*]?)/g), ([, kind, mark]) => ({
    kind: kind as keyof Kinds,
    optional: mark !== '',
    repeats: mark === '*',
  }));
  const last = list.at(-1);
  return { list, rest: last?.repeats ? last : null };
}

/**
 * Kinds `r` and `a` have no entry because their values are handed over before any conversion.
 */
const CONVERSIONS: Partial<Record<keyof Kinds, (value: CellValue) => unknown>> = {
  n: toNumber,
  t: toText,
  b: toBoolean,
  v: (value) => (isError(value) ? fail(value) : value),
  e: (value) => value,
};

/** An error is a value here like any other. */
const settled =
  (of: Compiled, array: boolean): Compiled =>
  (scope) => {
    // `single` runs inside the `try`, so a failure there becomes a value too. Anything other than
    // a `Failure` is a defect in the program and is thrown on.
    try {
      const value = of(scope);
      return array ? value : single(value, scope);
    } catch (thrown) {
      if (thrown instanceof Failure) return thrown.error;
      throw thrown;
    }
  };

function sheetFunction({ params, call, volatile }: Definition): SheetFunction {
  const { list, rest } = parametersOf(params);
  const least = list.filter(({ optional }) => !optional).length;
  const parameter = (i: number) => list[i] ?? rest;

  return {
    volatile,
    compile: (args, array) => {
      // A wrong number of arguments doesn't stop compilation; the error appears when the formula
      // is evaluated.
      if (args.length < least || (!rest && args.length > list.length)) return () => fail(VALUE);
      const compiled = args.map((arg, i) => {
        const kind = parameter(i)?.kind ?? 'r';
        // An optional argument left empty becomes undefined, so the default in the function's own
        // parameter list applies. Repeating functions get no such treatment.
        const missing = arg.k === 'missing' && parameter(i)?.optional === true && !rest;
        // Kind `a` wants the entire array, so its argument is compiled in array mode even in an
        // ordinary formula.
        const of = compile(arg, array || kind === 'a');
        return { kind, missing, of: kind === 'e' ? settled(of, array) : of };
      });
      const convert = (value: CellValue, i: number) => CONVERSIONS[compiled[i]?.kind ?? 'v']?.(value);

      return (scope) => {
        const values = compiled.map(({ of, missing }) => (missing ? undefined : of(scope)));
        const many: number[] = [];
        const ready = values.map((value, i) => {
          const kind = compiled[i]?.kind ?? 'r';
          if (value === undefined || kind === 'r' || kind === 'a') return value;
          // Only a grid of more than one cell is spread out; a single cell is read as a plain
          // value. The undefined left here is a placeholder that is filled for each cell.
          if (array && isGrid(value) && value.height * value.width > 1) {
            many.push(i);
            return undefined;
          }
          return convert(array && isGrid(value) ? value.get(0, 0) : single(value, scope), i);
        });
        if (many.length === 0) return call(ready as never[], scope);
        // Several values where one is wanted: the function is worked out for each.
        return liftAll(
          many.map((i) => values[i] ?? null),
          (cells) => {
            // Each call starts from a copy of the values that stay the same. Rounding three cells
            // to 1 digit keeps [undefined, 1] in `ready` and puts the converted cell into place 0.
            const own = [...ready];
            many.forEach((i, at) => (own[i] = convert(cells[at] ?? null, i)));
            const result = call(own as never[], scope);
            // One cell of the result can hold only one value, so a grid gives its top left cell.
            return isGrid(result) ? result.get(0, 0) : result;
          },
          { varies: volatile },
        );
      };
    },
  };
}

/**
 * If two tables share a name, the later one wins.
 */
const described: Record<string, Definition> = {
  ...TRUTH,
  ...MATH,
  ...SUMS,
  ...STATISTICS,
  ...TOTALS,
  ...DISTRIBUTIONS,
  ...TEXT,
  ...DATES,
  ...LOOKUP,
  ...INFORMATION,
  ...FINANCE,
  ...SECURITIES,
  ...ENGINEERING,
  ...DATABASE,
  ...ARRAYS,
  NA: fn('', () => fail(NA)),
};

for (const [name, own] of Object.entries(LOGIC)) functions.set(name, own);
for (const [name, definition] of Object.entries(described)) functions.set(name, sheetFunction(definition));

/** All names, for the function wizard and for completing what is typed. */
export const FUNCTION_NAMES: readonly string[] = [...functions.keys()].sort();
