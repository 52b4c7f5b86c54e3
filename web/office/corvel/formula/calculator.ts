/*
 * Makes the calculator of a workbook, which turns typed text into formula records, prints them for
 * display and evaluates them. Typed text is parsed, its table references are completed, and the
 * tree is printed in the form that is stored; a trial run may then decide whether the formula
 * spills. All of this shares one Recalculation, which supplies the scopes and does the work on the
 * workbook's cells. Methods that run a formula here hand back its value and leave the cells to
 * that object.
 */
import type { Formula } from '../model/cell.ts';
import { contains } from '../model/ranges.ts';
import type { Calculator, CellPlace, Workbook } from '../model/workbook.ts';
import { attempt, compile, single, UNKNOWN } from './compile.ts';
import { parseFormula } from './parser.ts';
import { printFormula } from './print.ts';
import { programOf } from './program.ts';
import { Recalculation } from './recalculation.ts';
import { rewriteTree, type TableNode } from './rewrite.ts';
import type { Scope } from './scope.ts';
import { storedText } from './stored-text.ts';
import { FormulaError, type Node } from './syntax.ts';
import { Failure, isGrid, Ref } from './values.ts';

/** How many results these have depends on the data. */
const MANY_RESULTS = new Set(
  `BYCOL BYROW CHOOSECOLS CHOOSEROWS DROP EXPAND FILTER HSTACK MAKEARRAY MAP MODE.MULT RANDARRAY SCAN SEQUENCE SORT SORTBY TAKE
  TEXTSPLIT TOCOL TOROW TRANSPOSE UNIQUE VSTACK WRAPCOLS WRAPROWS`.split(/\s+/),
);

/**
 * Judged by the outermost function, looking through operators, signs and brackets:
 * FILTER(A1:A4,B1:B4)*2 may give many, but SUM around the same FILTER does not.
 */
const givesMany = (node: Node): boolean =>
  node.k === 'call'
    ? MANY_RESULTS.has(node.name)
    : node.k === 'binary'
      ? givesMany(node.a) || givesMany(node.b)
      : 'of' in node && givesMany(node.of);

/** True when the formula fills more than its own cell as things are. */
function fillsMore(node: Node, scope: Scope): boolean {
  try {
    // Runs the formula once with the present data: A1:A3*2 gives three results and has to spill.
    const value = compile(node, true)(scope);
    return isGrid(value) && value.height * value.width > 1;
  } catch (thrown) {
    // A run that fails says nothing about the size, so the formula keeps to its one cell. Anything
    // unexpected is passed on.
    if (thrown instanceof Failure || thrown === UNKNOWN || thrown instanceof RangeError) return false;
    throw thrown;
  }
}

export function createCalculator(wb: Workbook): Calculator {
  const recalculation = new Recalculation(wb);

  function tableNamed(name: string): TableNode | undefined {
    const tables = wb.sheets.flatMap((sheet) => sheet.tables);
    // Names match whatever their case, and the node takes the table's own spelling.
    const found = tables.find((table) => table.name.toLowerCase() === name.toLowerCase());
    return found && { k: 'table', table: found.name, items: [] };
  }

  function read(typed: string, at: CellPlace): Formula | { fault: string; at: number } {
    try {
      const { r, c } = at;
      const own = at.sheet.tables.find(({ range }) => contains(range, r, c))?.name;
      // Within a table one may leave out its name, and elsewhere the brackets behind it. Files need both.
      const cells = (node: TableNode) => (node.table || !own ? node : { ...node, table: own });
      // These name things of their own.
      const table = /\b(?:LET|LAMBDA)\(/i.test(typed) ? undefined : tableNamed;
      const tree = rewriteTree(parseFormula(typed, r, c), { from: { r, c }, cells, table });
      const record = { text: printFormula(tree, r, c, { stored: true }), r, c };
      // Functions with a varying number of results count even if they give one now, since a FILTER
      // that finds one row today may find three after a change. Asking them first also spares the
      // trial run.
      if (!givesMany(tree) && !fillsMore(tree, recalculation.scopeOf(at))) return record;
      // The array begins as the formula's own cell; how far it reaches comes out when it is worked
      // out.
      return { ...record, array: { r1: r, c1: c, r2: r, c2: c }, spills: true };
    } catch (error) {
      if (error instanceof FormulaError) return { fault: error.message, at: error.at };
      throw error;
    }
  }

  function shown(formula: Formula, place: CellPlace): string {
    const program = programOf(formula);
    // All cells of an array say what its first one does.
    const { r, c } = formula.array ? formula : place;
    // Relative references are printed as seen from this place. A formula without a program shows
    // its text as it is.
    return program ? printFormula(program.tree, r, c, { stored: false }) : formula.text;
  }

  function ranges(text: string, at: CellPlace) {
    try {
      const value = compile(parseFormula(text, at.r, at.c), false)(recalculation.scopeOf(at));
      // One text may name several areas, parted by commas. Whatever is no reference, or can't be
      // read, gives an empty list.
      return value instanceof Ref ? value.areas.map(({ sheet, ...range }) => ({ sheet, range })) : [];
    } catch {
      return [];
    }
  }

  return {
    read,
    shown,
    stored: storedText,
    ranges,
    evaluate: (formula, at, entered) => {
      const scope = recalculation.scopeOf(at, entered);
      const program = programOf(formula);
      try {
        return program && attempt(() => single(program.run(scope), scope));
      } catch {
        // Null stands for a formula that can't be worked out, so callers need not catch anything.
        return null;
      }
    },
    // A getter, because a plain property would keep the state from when the calculator was made.
    get busy() {
      return recalculation.busy;
    },
    settled: () => recalculation.settled(),
    recalculate: () => recalculation.recalculate(),
    onResults: (listener) => recalculation.onResults(listener),
  };
}
