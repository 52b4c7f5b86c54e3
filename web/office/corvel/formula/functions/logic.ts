/*
 * Implements the functions that choose between calculations, name them or repeat them over cells.
 * An entry of LOGIC gets the syntax nodes of its arguments, compiles them once and returns a
 * function of the scope, so it decides itself which argument runs and when. Names bound by LET and
 * LAMBDA travel in the scope, where `withLocals` lays them over the outer ones. A failure is
 * thrown until `settled` turns it into a value, which array results need. The functions of TRUTH
 * are ordinary ones, whose arguments arrive worked out.
 */
import { attempt, compile, liftAll, single } from '../compile.ts';
import { type Compiled, Lambda, type Scope, type SheetFunction } from '../scope.ts';
import type { Node } from '../syntax.ts';
import {
  compare,
  eachValue,
  fail,
  Failure,
  isError,
  isGrid,
  Matrix,
  NA,
  toBoolean,
  VALUE,
  type Value,
} from '../values.ts';
import { type Definition, fn } from './definition.ts';

/**
 * A grid of one cell counts as a single value, even in an array formula.
 */
const isMany = (value: Value) => isGrid(value) && value.height * value.width > 1;

/** Only what is needed is worked out, but for an array formula, where each cell may need another branch. */
function ifs(
  pairs: readonly [test: Node, value: Node | undefined][],
  otherwise: Node | undefined,
  array: boolean,
): Compiled {
  // A test that has no value beside it gives TRUE when it is met.
  const compiled = pairs.map(
    ([test, value]) => [compile(test, array), value ? compile(value, array) : () => true] as const,
  );
  const last = otherwise && compile(otherwise, array);
  const from = (at: number, scope: Scope): Value => {
    const [test, value] = compiled[at] ?? [];
    // Past the last pair the fallback decides. IF(FALSE,1) has one pair and no fallback, so the
    // step to `at` = 1 finds nothing and gives FALSE.
    if (!test || !value) return last ? last(scope) : pairs.length > 1 ? fail(NA) : false;
    const tested = test(scope);
    // A single test decides for the whole formula. The branch that isn't taken doesn't run, so an
    // error in it can't show.
    if (!array || !isMany(tested)) return toBoolean(single(tested, scope)) ? value(scope) : from(at + 1, scope);
    // With many tests both sides are worked out before the cells choose. In IF({TRUE,FALSE},1,1/0)
    // the first cell takes the 1, and only the second takes the error.
    const [yes, no] = [settled(() => value(scope)), settled(() => from(at + 1, scope))];
    return liftAll([tested, yes, no], ([is = null, a = null, b = null]) => (toBoolean(is) ? a : b));
  };
  return (scope) => from(0, scope);
}

/** An error becomes a value, since only some cells may meet it. */
function settled(work: () => Value): Value {
  try {
    return work();
  } catch (thrown) {
    // Only a Failure carries an error value; whatever else is thrown goes on to the caller.
    if (thrown instanceof Failure) return thrown.error;
    throw thrown;
  }
}

/**
 * Builds IFERROR and IFNA, which differ in the error names that `caught` accepts. For a single
 * value, the replacement runs only after a caught error.
 */
function onError(caught: (name: string) => boolean): SheetFunction {
  return {
    compile: ([tried, instead], array) => {
      if (!tried || !instead) return () => fail(VALUE);
      const [a, b] = [compile(tried, array), compile(instead, array)];
      return (scope) => {
        // Cutting a grid to one value happens inside `settled` too, so a failure in that step is
        // caught like one of the argument itself.
        const value = settled(() => {
          const result = a(scope);
          return array ? result : single(result, scope);
        });
        if (!isMany(value)) {
          // An error may come as a plain value or inside a grid of one cell, so the check unwraps
          // it first. If nothing is caught, the value leaves in the shape it had.
          const one = isGrid(value) ? value.get(0, 0) : value;
          return isError(one) && caught(one.e) ? b(scope) : value;
        }
        // Here the replacement is worked out once for all cells, even if none needs it. Its own
        // error, held by `settled`, reaches only the cells that are replaced.
        return liftAll([value, settled(() => b(scope))], ([cell = null, other = null]) =>
          isError(cell) && caught(cell.e) ? other : cell,
        );
      };
    },
  };
}

/**
 * Names are kept in lower case and looked up that way, so their case doesn't matter. A node that
 * is no name fails during compiling, before there is a scope.
 */
const nameOf = (node: Node | undefined) => (node?.k === 'name' ? node.name.toLowerCase() : fail(VALUE));

/**
 * The given scope stays as it is; only what runs in the returned one sees the added names. A name
 * added later hides an equal one from further out.
 */
const withLocals = (scope: Scope, added: Iterable<readonly [string, Value | Lambda]>): Scope => ({
  ...scope,
  locals: new Map([...(scope.locals ?? []), ...added]),
  // Local names win over the outer lookup, but a name with sheets given passes them by. The test
  // is for undefined, since null is a proper value: that of an argument left out.
  name: (name, sheets, inner) => {
    const local = sheets ? undefined : inner.locals?.get(name.toLowerCase());
    return local === undefined ? scope.name(name, sheets, inner) : (local as Value);
  },
});

/**
 * Compiles a LAMBDA that is written in place. Any other node, such as a name bound by LET, is
 * worked out with the scope and has to give a Lambda, or the result is #VALUE!.
 */
function lambda(node: Node | undefined, array: boolean): (scope: Scope) => Lambda {
  if (node?.k !== 'call' || node.name !== 'LAMBDA') {
    const of = node && compile(node, array);
    return (scope) => {
      const made = of?.(scope) as unknown;
      return made instanceof Lambda ? made : fail(VALUE);
    };
  }
  const names = node.args.slice(0, -1).map(nameOf);
  // The body is compiled for arrays whatever the formula around it is, since BYROW and BYCOL hand
  // in whole lines. Otherwise an IF in the body would cut its test to a single value.
  const body = compile(node.args.at(-1) ?? { k: 'missing' }, true);
  // The body runs in the scope where the lambda was made, not where it is called, so it still sees
  // the names around its definition. Parameters without an argument are null, and arguments beyond
  // the names are ignored.
  return (scope) =>
    new Lambda((args) =>
      body(
        withLocals(
          scope,
          names.map((name, i) => [name, args[i] ?? null] as const),
        ),
      ),
    );
}

const one = (value: Value) => (isGrid(value) ? value.get(0, 0) : value);

/** Functions that decide themselves what of their arguments is worked out. */
export const LOGIC: Record<string, SheetFunction> = {
  IF: {
    compile: ([test, yes, no], array) => {
      if (!test) return () => fail(VALUE);
      // An argument that is written but empty counts as 0, while one that isn't there stays
      // undefined: IF(FALSE,1,) gives 0 and IF(FALSE,1) gives FALSE.
      const chosen = no?.k === 'missing' ? ({ k: 'value', v: 0 } as const) : no;
      return ifs([[test, yes?.k === 'missing' ? { k: 'value', v: 0 } : yes]], chosen, array);
    },
  },
  IFS: {
    compile: (args, array) => {
      const pairs = Array.from({ length: Math.ceil(args.length / 2) }, (_, i): [Node, Node | undefined] => [
        args[2 * i] ?? { k: 'missing' },
        args[2 * i + 1],
      ]);
      // One test alone finds nothing, and that is an error too.
      return ifs(pairs, { k: 'value', v: NA }, array);
    },
  },
  IFERROR: onError(() => true),
  IFNA: onError((name) => name === '#N/A'),
  CHOOSE: {
    compile: ([index, ...choices], array) => {
      const [which, values] = [
        compile(index ?? { k: 'missing' }, array),
        choices.map((choice) => compile(choice, array)),
      ];
      // The number counts from 1 and loses its fraction, so 2.9 picks the second choice. With 0,
      // or a number past the last choice, there is no entry and the result is #VALUE!. Only the
      // picked choice runs.
      const pick = (number: unknown, scope: Scope) =>
        (values[Math.trunc(Number(number)) - 1] ?? (() => fail(VALUE)))(scope);
      return (scope) => {
        const number = which(scope);
        if (!array || !isMany(number)) return pick(single(number, scope), scope);
        return liftAll([number], ([cell]) => one(pick(cell, scope)), { varies: true });
      };
    },
  },
  SWITCH: {
    compile: ([tested, ...rest], array) => {
      const of = compile(tested ?? { k: 'missing' }, array);
      const values = rest.map((node) => compile(node, array));
      return (scope) => {
        const value = single(of(scope), scope);
        // Pairs are tried in order, and only the result beside the first equal candidate runs. An
        // odd count leaves a default over: in SWITCH(3,1,"a","b") the loop sees the pair 1 and
        // "a", and "b" remains.
        for (let i = 0; i + 1 < values.length; i += 2) {
          const candidate = single(values[i]?.(scope) ?? null, scope);
          if (compare(value, candidate) === 0) return values[i + 1]?.(scope) ?? null;
        }
        return values.length % 2 === 1 ? (values.at(-1)?.(scope) ?? null) : fail(NA);
      };
    },
  },
  LET: {
    compile: (args, array) => {
      const pairs = Array.from({ length: Math.floor(args.length / 2) }, (_, i) => {
        const value = args[2 * i + 1] ?? ({ k: 'missing' } as const);
        const isLambda = value.k === 'call' && value.name === 'LAMBDA';
        return [nameOf(args[2 * i]), isLambda ? lambda(value, array) : compile(value, array)] as const;
      });
      const body = compile(args.at(-1) ?? { k: 'missing' }, array);
      // Each value runs in the scope that already holds the names before it: LET(x,2,y,x+1,x*y)
      // binds y to 3 and gives 6. A value is worked out once, when it is bound, not at each use.
      return (scope) => body(pairs.reduce((inner, [name, value]) => withLocals(inner, [[name, value(inner)]]), scope));
    },
  },
  LAMBDA: {
    compile: (args, array) => {
      const make = lambda({ k: 'call', name: 'LAMBDA', args: [...args] }, array);
      // The type Value has no place for a Lambda, hence the cast; `lambda` recognises it again by
      // instanceof.
      return (scope) => make(scope) as unknown as Value;
    },
  },
  MAP: {
    compile: (args, array) => {
      const [grids, work] = [args.slice(0, -1).map((arg) => compile(arg, true)), lambda(args.at(-1), array)];
      return (scope) => {
        const { call } = work(scope);
        // The cells at one place of the grids become the arguments of one call, in the order of
        // the grids.
        return liftAll(
          grids.map((grid) => grid(scope)),
          (cells) => one(call(cells)),
          { varies: true },
        );
      };
    },
  },
  REDUCE: {
    compile: ([start, grid, work], array) => folded(start, grid, work, array, (steps) => steps.at(-1) ?? null),
  },
  SCAN: {
    // The steps lie row by row, so with 3 columns the cell at row 1 and column 2, both from 0, is
    // step 1 * 3 + 2 = 5.
    compile: ([start, grid, work], array) =>
      folded(start, grid, work, array, (steps, width) =>
        Matrix.build(steps.length / width, width, (r, c) => one(steps[r * width + c] ?? null)),
      ),
  },
  BYROW: {
    compile: ([grid, work], array) => byLine(grid, work, array, 'row'),
  },
  BYCOL: {
    compile: ([grid, work], array) => byLine(grid, work, array, 'column'),
  },
  MAKEARRAY: {
    compile: ([rows, columns, work], array) => {
      const [height, width] = [rows, columns].map((node) => compile(node ?? { k: 'missing' }, array));
      const make = lambda(work, array);
      return (scope) => {
        const { call } = make(scope);
        const size = [height, width].map((of) => Number(single(of?.(scope) ?? 1, scope)));
        // The matrix counts from 0 and the lambda from 1, so the first cell calls it with 1 and 1.
        return Matrix.build(size[0] ?? 1, size[1] ?? 1, (r, c) => attempt(() => one(call([r + 1, c + 1]))));
      };
    },
  },
};

/**
 * Carries a total through the grid, row by row, for REDUCE and SCAN, and lets `finish` make the
 * result from the totals. Adding up 1, 2, 3 from 0 gives the steps 1, 3, 6: REDUCE keeps the 6 and
 * SCAN all three. The start itself is no step.
 */
function folded(
  start: Node | undefined,
  grid: Node | undefined,
  work: Node | undefined,
  array: boolean,
  finish: (steps: Value[], width: number) => Value,
): Compiled {
  const [from, over] = [start, grid].map((node) => compile(node ?? { k: 'missing' }, true));
  const make = lambda(work, array);
  return (scope) => {
    const { call } = make(scope);
    const values = over?.(scope) ?? null;
    const { height, width } = isGrid(values) ? values : new Matrix([[values]]);
    const steps: Value[] = [];
    let total: Value = from?.(scope) ?? null;
    for (let r = 0; r < height; r++) {
      for (let c = 0; c < width; c++) {
        total = call([total, isGrid(values) ? values.get(r, c) : values]);
        steps.push(total);
      }
    }
    return finish(steps, width);
  };
}

/**
 * Hands each line to the lambda as a matrix of its own and keeps one value of each answer. A grid
 * of 3 rows and 2 columns gives 3 by 1 for rows and 1 by 2 for columns.
 */
function byLine(grid: Node | undefined, work: Node | undefined, array: boolean, line: 'row' | 'column'): Compiled {
  const over = compile(grid ?? { k: 'missing' }, true);
  const make = lambda(work, array);
  return (scope) => {
    const { call } = make(scope);
    const value = over(scope);
    const cells = isGrid(value) ? value : new Matrix([[value]]);
    if (line === 'row') {
      return Matrix.build(cells.height, 1, (r) => one(call([Matrix.build(1, cells.width, (_, c) => cells.get(r, c))])));
    }
    return Matrix.build(1, cells.width, (_, c) => one(call([Matrix.build(cells.height, 1, (r) => cells.get(r, c))])));
  };
}

/** The truth values among the arguments. Texts in cells don't count. */
function truths(args: readonly Value[]): boolean[] {
  const found: boolean[] = [];
  for (const arg of args) {
    // A direct argument has to convert to a truth value, while cells that hold neither a truth
    // value nor a number are passed over.
    if (!isGrid(arg)) found.push(toBoolean(arg));
    else {
      eachValue(arg, (value) => {
        if (isError(value)) fail(value);
        if (typeof value === 'boolean' || typeof value === 'number') found.push(Boolean(value));
      });
    }
  }
  // Without this, AND over empty cells would be TRUE, since `every` holds for an empty list.
  return found.length === 0 ? fail(VALUE) : found;
}

export const TRUTH: Record<string, Definition> = {
  AND: fn('a*', (...args) => truths(args).every(Boolean)),
  OR: fn('a*', (...args) => truths(args).some(Boolean)),
  XOR: fn('a*', (...args) => truths(args).filter(Boolean).length % 2 === 1),
  NOT: fn('b', (value) => !value),
  TRUE: fn('', () => true),
  FALSE: fn('', () => false),
};
