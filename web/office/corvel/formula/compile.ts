import type { CellValue } from '../model/cell.ts';
import { intersection, LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { columnOf, rowOf } from './print.ts';
import { type Compiled, functions, Lambda, type Scope } from './scope.ts';
import type { BinaryOperator, Node, Reference, SheetNames } from './syntax.ts';
import { tableAreas } from './table-references.ts';
import {
  add,
  type Area,
  compare,
  DIV0,
  fail,
  Failure,
  type Grid,
  isGrid,
  Matrix,
  MOST_RESULTS,
  NAME,
  NULL,
  NUM,
  Ref,
  REF,
  toNumber,
  toText,
  usedSize,
  VALUE,
  type Value,
} from './values.ts';

/** The formula can't be worked out here, as one that reads another workbook: its cell keeps the last result. */
export const UNKNOWN = Symbol('unknown');

/** Turns a formula into a function. In an array formula, ranges are worked through cell by cell. */
export function compile(node: Node, array: boolean): Compiled {
  switch (node.k) {
    case 'missing':
      return () => null;
    case 'value': {
      const { v } = node;
      return () => v;
    }
    case 'group':
      return compile(node.of, array);
    case 'ref':
      return compileReference(node);
    case 'table':
      return (scope) => new Ref(tableAreas(node, scope), scope.reader);
    case 'name':
      return (scope) => {
        const value = scope.name(node.name, node.sheets, scope);
        return value === undefined ? fail(NAME) : value;
      };
    case 'array': {
      const rows = node.rows.map((row) => row.map((cell) => (cell.k === 'value' ? cell.v : null)));
      const matrix = new Matrix(rows);
      return () => matrix;
    }
    case 'unary':
      return compileUnary(node.op, node.of, array);
    case 'postfix': {
      const of = compile(node.of, array);
      return node.op === '%'
        ? (scope) => lift(of(scope), (v) => toNumber(v) / 100, scope, array)
        : (scope) => spilled(of(scope));
    }
    case 'binary':
      return compileBinary(node.op, node.a, node.b, array);
    case 'apply': {
      const [made, args] = [compile(node.of, array), node.args.map((arg) => compile(arg, array))];
      return (scope) => {
        const called: unknown = made(scope);
        return called instanceof Lambda ? called.call(args.map((arg) => arg(scope))) : fail(VALUE);
      };
    }
    case 'call':
      return functions.get(node.name)?.compile(node.args, array) ?? compileCall(node.name, node.args, array);
  }
}

/** A function that a name or a LET stands for. */
function compileCall(name: string, args: readonly Node[], array: boolean): Compiled {
  const compiled = args.map((arg) => compile(arg, array));
  return (scope) => {
    const local = scope.locals?.get(name.toLowerCase()) ?? scope.name(name, undefined, scope);
    if (!(local instanceof Lambda)) throw UNKNOWN;
    return local.call(compiled.map((arg) => arg(scope)));
  };
}

/* -------------------------------------------------------------- references */

export function sheetsNamed({ wb, sheet }: Pick<Scope, 'wb' | 'sheet'>, names: SheetNames | undefined): Sheet[] {
  if (!names) return [sheet];
  if (names.book) throw UNKNOWN;
  const first = wb.sheetByName(names.first) ?? fail(REF);
  if (names.last === undefined) return [first];
  const last = wb.sheetByName(names.last) ?? fail(REF);
  const [from, to] = [wb.sheets.indexOf(first), wb.sheets.indexOf(last)].sort((a, b) => a - b);
  return wb.sheets.slice(from, (to ?? 0) + 1);
}

/** The cells that a reference means from a cell in row `r` and column `c`. */
export function rangeOf({ from, to = from }: Reference, r: number, c: number) {
  const rows = from.r === undefined ? [0, LAST_ROW] : [rowOf(from, r), rowOf(to, r)];
  const columns = from.c === undefined ? [0, LAST_COLUMN] : [columnOf(from, c), columnOf(to, c)];
  const [ra = 0, rb = 0, ca = 0, cb = 0] = [...rows, ...columns];
  return { r1: Math.min(ra, rb), c1: Math.min(ca, cb), r2: Math.max(ra, rb), c2: Math.max(ca, cb) };
}

function compileReference(node: Reference): Compiled {
  const { sheets } = node;
  return (scope) => {
    const range = rangeOf(node, scope.r, scope.c);
    if (!sheets) return new Ref([{ sheet: scope.sheet, ...range }], scope.reader);
    return new Ref(
      sheetsNamed(scope, sheets).map((sheet) => ({ sheet, ...range })),
      scope.reader,
    );
  };
}

/** All cells that a spilling formula fills. */
function spilled(value: Value): Value {
  if (!(value instanceof Ref)) return fail(REF);
  const { sheet, r1, c1 } = value.area;
  const range = sheet.get(r1, c1)?.f?.array;
  return range ? new Ref([{ sheet, ...range }], value.reader) : fail(REF);
}

function asRef(value: Value): Ref {
  return value instanceof Ref ? value : fail(VALUE);
}

function joined(op: ':' | ' ' | ',', left: Ref, right: Ref): Ref {
  const { reader } = left;
  if (op === ',') return new Ref([...left.areas, ...right.areas], reader);
  if (op === ':') {
    const [a, b] = [left.area, right.area];
    const [r1, c1] = [Math.min(a.r1, b.r1), Math.min(a.c1, b.c1)];
    return new Ref([{ sheet: a.sheet, r1, c1, r2: Math.max(a.r2, b.r2), c2: Math.max(a.c2, b.c2) }], reader);
  }
  const common = left.areas.flatMap((a) =>
    right.areas.flatMap((b): Area[] => {
      const range = a.sheet === b.sheet ? intersection(a, b) : null;
      return range ? [{ sheet: a.sheet, ...range }] : [];
    }),
  );
  return common.length > 0 ? new Ref(common, reader) : fail(NULL);
}

/* --------------------------------------------------------------- operators */

/** The one value that a range gives where one is wanted: that of the formula's own row or column. */
export function single(value: Value, scope: Scope): CellValue {
  if (value instanceof Matrix) return value.get(0, 0);
  if (!(value instanceof Ref)) return value;
  const { sheet, r1, c1, r2, c2 } = value.area;
  if (r1 === r2 && c1 === c2) return value.reader.value(sheet, r1, c1);
  const { r, c } = scope;
  if (c1 === c2 && r >= r1 && r <= r2) return value.reader.value(sheet, r, c1);
  if (r1 === r2 && c >= c1 && c <= c2) return value.reader.value(sheet, r1, c);
  return fail(VALUE);
}

/** Runs `work`, and gives the error that it ended with as its value. */
export function attempt(work: () => CellValue): CellValue {
  try {
    return work();
  } catch (thrown) {
    if (thrown instanceof Failure) return thrown.error;
    throw thrown;
  }
}

const isSmall = (value: Value) => !isGrid(value) || (value.height === 1 && value.width === 1);

/** Applies a function to one value, or in an array formula to each of many. */
export function lift(value: Value, work: (value: CellValue) => CellValue, scope: Scope, array: boolean): Value {
  if (!array || !isGrid(value) || isSmall(value))
    return work(array && isGrid(value) ? value.get(0, 0) : single(value, scope));
  return liftAll([value], ([cell = null]) => work(cell));
}

/** The value of one side at a place of the result: a single row or column serves for all. */
function spread(value: Value, r: number, c: number): CellValue {
  if (!isGrid(value)) return value;
  const [row, column] = [value.height === 1 ? 0 : r, value.width === 1 ? 0 : c];
  return row < value.height && column < value.width ? value.get(row, column) : { e: '#N/A' };
}

/** From which of `height` rows on all are alike: the empty ones at the end of a whole column, and what came of them. */
function alikeFrom(value: Grid, height: number): number {
  if (value.height === 1) return 0;
  if (value.height < height) return value.height;
  if (value instanceof Ref) return usedSize(value).height;
  let r = value.height - 1;
  while (r > 0 && value.rows[r - 1] === value.rows[r]) r--;
  return r;
}

/**
 * The same for several values at once, which are laid over one another. `work` is done once for all rows that are alike,
 * unless it varies by itself.
 */
export function liftAll(
  values: readonly Value[],
  work: (values: CellValue[]) => CellValue,
  { varies = false } = {},
): Value {
  const grids = values.filter(isGrid);
  const height = Math.max(1, ...grids.map((grid) => grid.height));
  const width = Math.max(1, ...grids.map((grid) => grid.width));
  if (height * width > MOST_RESULTS) return fail(NUM);
  if (height === 1 && width === 1) return work(values.map((value) => spread(value, 0, 0)));
  const alike = varies ? height : Math.max(...grids.map((grid) => alikeFrom(grid, height)));
  const last = Math.min(alike, height - 1);
  const { rows } = Matrix.build(last + 1, width, (r, c) =>
    attempt(() => work(values.map((value) => spread(value, r, c)))),
  );
  return new Matrix(Array.from({ length: height }, (_, r) => rows[Math.min(r, last)] ?? []));
}

function compileUnary(op: '-' | '+' | '@', node: Node, array: boolean): Compiled {
  const of = compile(node, array);
  if (op === '+') return of;
  if (op === '@') return (scope) => single(of(scope), scope);
  return (scope) => lift(of(scope), (value) => -toNumber(value), scope, array);
}

/** `days` is how the workbook counts them, for dates that stand there as texts. */
type Operation = (a: CellValue, b: CellValue, days: boolean) => CellValue;

const finite = (value: number) => (Number.isFinite(value) ? value : fail(NUM));

const OPERATIONS: Record<Exclude<BinaryOperator, ':' | ' ' | ','>, Operation> = {
  '+': (a, b, days) => add(toNumber(a, days), toNumber(b, days)),
  '-': (a, b, days) => add(toNumber(a, days), -toNumber(b, days)),
  '*': (a, b, days) => finite(toNumber(a, days) * toNumber(b, days)),
  '/': (a, b, days) => {
    const [x, y] = [toNumber(a, days), toNumber(b, days)];
    return y === 0 ? fail(DIV0) : finite(x / y);
  },
  '^': (a, b, days) => power(toNumber(a, days), toNumber(b, days)),
  '&': (a, b) => toText(a) + toText(b),
  '=': (a, b) => compare(a, b) === 0,
  '<>': (a, b) => compare(a, b) !== 0,
  '<': (a, b) => compare(a, b) < 0,
  '<=': (a, b) => compare(a, b) <= 0,
  '>': (a, b) => compare(a, b) > 0,
  '>=': (a, b) => compare(a, b) >= 0,
};

export function power(base: number, exponent: number): number {
  if (base === 0 && exponent === 0) return fail(NUM);
  if (base === 0 && exponent < 0) return fail(DIV0);
  return finite(base ** exponent);
}

/** The same where one value is wanted. A single cell is read without a detour, since most references are to one. */
export function compileSingle(node: Node): (scope: Scope) => CellValue {
  if (node.k === 'group') return compileSingle(node.of);
  if (node.k === 'value') {
    const { v } = node;
    return () => v;
  }
  if (node.k === 'ref' && !node.to && !node.sheets && node.from.r !== undefined && node.from.c !== undefined) {
    const { from } = node;
    return (scope) => scope.reader.value(scope.sheet, rowOf(from, scope.r), columnOf(from, scope.c));
  }
  const of = compile(node, false);
  return (scope) => single(of(scope), scope);
}

function compileBinary(op: BinaryOperator, left: Node, right: Node, array: boolean): Compiled {
  const [a, b] = [compile(left, array), compile(right, array)];
  if (op === ':' || op === ' ' || op === ',') return (scope) => joined(op, asRef(a(scope)), asRef(b(scope)));
  const operation = OPERATIONS[op];
  if (!array) {
    const [x, y] = [compileSingle(left), compileSingle(right)];
    return (scope) => operation(x(scope), y(scope), scope.wb.date1904);
  }
  return (scope) => {
    const [x, y] = [a(scope), b(scope)];
    const { date1904 } = scope.wb;
    if (!isGrid(x) && !isGrid(y)) return operation(x, y, date1904);
    return liftAll([x, y], ([p = null, q = null]) => operation(p, q, date1904));
  };
}
