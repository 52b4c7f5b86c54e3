import type { Formula } from '../model/cell.ts';
import { LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';
import type { DefinedName, Sheet, Workbook } from '../model/workbook.ts';
import { compile, rangeOf, sheetsNamed } from './compile.ts';
import './functions/registry.ts';
import { parseFormula } from './parser.ts';
import { type Compiled, functions } from './scope.ts';
import type { Corner, Node, Reference } from './syntax.ts';
import { tableAreas } from './table-references.ts';
import type { Area } from './values.ts';

/** A formula made ready to run. All cells that it was filled into share it. */
export interface Program {
  tree: Node;
  run: Compiled;
  /** The single cells of its own sheet that it names. */
  cells: readonly Corner[];
  /** What else it reads, as far as its text says. */
  sources: readonly Source[];
  /** Its result may change by itself. */
  volatile: boolean;
}

type Source = Reference | Extract<Node, { k: 'table' | 'name' }>;

/** These want to know where a reference leads, and never read there. */
const LOOKS_ONLY_AT_PLACE = new Set([
  'ROW',
  'COLUMN',
  'ROWS',
  'COLUMNS',
  'AREAS',
  'SHEET',
  'ISREF',
  'OFFSET',
  'FORMULATEXT',
  'ISFORMULA',
]);

/** These add up as many cells as they test, from the first one on that they are given. */
const READS_FURTHER = new Set(['SUMIF', 'AVERAGEIF']);

const sizeOf = (reference: Reference): string => {
  // Seen from the middle of a sheet, hardly any reference leads over its edge.
  const { r1, c1, r2, c2 } = rangeOf(reference, LAST_ROW >> 1, LAST_COLUMN >> 1);
  return `${r2 - r1},${c2 - c1}`;
};

const readsFurther = ({ name, args: [tested, , target] }: Extract<Node, { k: 'call' }>): boolean =>
  READS_FURTHER.has(name) && tested?.k === 'ref' && target?.k === 'ref' && sizeOf(tested) !== sizeOf(target);

function collect(node: Node, sources: Source[]): boolean {
  switch (node.k) {
    case 'ref':
    case 'table':
    case 'name':
      sources.push(node);
      return false;
    case 'unary':
    case 'postfix':
    case 'group':
      return collect(node.of, sources);
    case 'binary': {
      const left = collect(node.a, sources);
      return collect(node.b, sources) || left;
    }
    case 'apply':
      return [node.of, ...node.args].map((inner) => collect(inner, sources)).some(Boolean);
    case 'call': {
      const read = LOOKS_ONLY_AT_PLACE.has(node.name) ? node.args.filter(({ k }) => k !== 'ref') : node.args;
      // What isn't named may change too.
      let changes = functions.get(node.name)?.volatile === true || readsFurther(node);
      for (const arg of read) changes = collect(arg, sources) || changes;
      return changes;
    }
    case 'value':
    case 'array':
    case 'missing':
      return false;
  }
}

const isOwnCell = (source: Source): source is Reference =>
  source.k === 'ref' && !source.to && !source.sheets && source.from.r !== undefined && source.from.c !== undefined;

function programFrom(text: string, r: number, c: number, array: boolean): Program | null {
  try {
    const tree = parseFormula(text, r, c);
    const sources: Source[] = [];
    const volatile = collect(tree, sources);
    const cells = sources.flatMap((source) => (isOwnCell(source) ? [source.from] : []));
    return {
      tree,
      run: compile(tree, array),
      cells,
      sources: sources.filter((source) => !isOwnCell(source)),
      volatile,
    };
  } catch {
    // Its cells keep the results that they have.
    return null;
  }
}

const programs = new WeakMap<Formula | DefinedName, Program | null>();

function remembered(key: Formula | DefinedName, make: () => Program | null): Program | null {
  const known = programs.get(key);
  if (known !== undefined) return known;
  const made = make();
  programs.set(key, made);
  return made;
}

/** Null for a formula that can't be read. */
export const programOf = (formula: Formula): Program | null =>
  remembered(formula, () =>
    formula.kept ? null : programFrom(formula.text, formula.r, formula.c, formula.array !== undefined),
  );

export const programOfName = (name: DefinedName): Program | null =>
  remembered(name, () => programFrom(name.text, 0, 0, true));

/** A name that is known in the sheet itself comes first. */
export function findName(wb: Workbook, sheet: Sheet, name: string): DefinedName | undefined {
  const wanted = name.toLowerCase();
  const named = wb.names.filter((one) => one.name.toLowerCase() === wanted);
  return named.find((one) => one.sheet === sheet) ?? named.find((one) => !one.sheet);
}

/** The ranges that a formula reads from its place, but for `cells`. References that lead nowhere are left out: they fail when it runs. */
export function areasRead(program: Program, wb: Workbook, sheet: Sheet, r: number, c: number, depth = 0): Area[] {
  const areas: Area[] = [];
  for (const source of program.sources) {
    try {
      if (source.k === 'ref') {
        const range = rangeOf(source, r, c);
        for (const one of sheetsNamed({ wb, sheet }, source.sheets)) areas.push({ sheet: one, ...range });
      } else if (source.k === 'table') areas.push(...tableAreas(source, { wb, sheet, r, c }));
      else if (depth < 20) {
        const owner = source.sheets ? (wb.sheetByName(source.sheets.first) ?? sheet) : sheet;
        const name = findName(wb, owner, source.name);
        const of = name && programOfName(name);
        if (of) areas.push(...areasRead(of, wb, sheet, r, c, depth + 1));
      }
    } catch {
      // See above.
    }
  }
  return areas;
}

/** True when a name that the formula uses changes by itself. */
export function isVolatile(program: Program, wb: Workbook, sheet: Sheet, depth = 0): boolean {
  if (program.volatile) return true;
  return program.sources.some((source) => {
    const name = source.k === 'name' && depth < 20 ? findName(wb, sheet, source.name) : undefined;
    const of = name && programOfName(name);
    return of ? isVolatile(of, wb, sheet, depth + 1) : false;
  });
}
