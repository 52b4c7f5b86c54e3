import { LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import { rangeOf } from './compile.ts';
import { parseFormula } from './parser.ts';
import { printFormula } from './print.ts';
import type { Corner, Node, Reference, SheetNames } from './syntax.ts';
import { REF } from './values.ts';

export type TableNode = Extract<Node, { k: 'table' }>;

interface Place {
  r: number;
  c: number;
}

/** The cells that a reference names; without sheets, those of the formula's own. */
export interface Target {
  range: SheetRange;
  sheets: SheetNames | undefined;
  /** The last row is counted from the formula's own cell. */
  isRelative?: boolean;
}

export interface Changes {
  /** Where the cell stands that has the formula, and where it will. References that are relative count from it. */
  from: Place;
  to?: Place;
  /** The formula belongs to a name, so that what is relative counts from any cell that uses it, and means no certain ones. */
  isName?: boolean;
  /** Where the named cells will be: the same record while nothing changes, null for cells that are gone. */
  target?: (target: Target) => Target | null;
  /** The sheets before a name: the same record while nothing changes, null for sheets that are gone. */
  sheets?: (sheets: SheetNames) => SheetNames | null;
  /** Other names, as those of tables and of what the workbook defines; null for what is gone. */
  name?: (name: string, kind: 'table' | 'name') => string | null;
  /** Other names of a table's columns; null for one that is gone. */
  column?: (table: string, column: string) => string | null;
  /** What stands in place of a reference, instead of `target` and `sheets`. */
  reference?: (reference: Reference) => Node;
  /** What stands in place of a table that is one no longer. */
  cells?: (node: TableNode) => Node;
  /** What stands in place of a name that is a table's. */
  table?: (name: string) => TableNode | undefined;
}

/**
 * A formula's text after cells, sheets or names have changed, in the spelling of files. What nothing happens to comes back
 * as it was, spaces included.
 */
export function rewriteFormula(text: string, changes: Changes): string {
  const { from, to = from } = changes;
  let tree: Node;
  try {
    tree = parseFormula(text, from.r, from.c);
  } catch {
    return text;
  }
  const changed = rewriteTree(tree, changes);
  const moves = from.r !== to.r || from.c !== to.c;
  return changed === tree && !moves ? text : printFormula(changed, to.r, to.c, { stored: true });
}

/** The same for a formula that was read. The tree stays the same record while its references, as they count, do. */
export function rewriteTree(node: Node, changes: Changes): Node {
  const inner = (child: Node) => rewriteTree(child, changes);
  const all = (children: Node[]): Node[] => {
    const changed = children.map(inner);
    return changed.every((child, i) => child === children[i]) ? children : changed;
  };
  switch (node.k) {
    case 'ref':
      return changes.reference ? changes.reference(node) : changeReference(node, changes);
    case 'name': {
      const table = node.sheets ? undefined : changes.table?.(node.name);
      if (table) return table;
      const sheets = node.sheets && changes.sheets ? changes.sheets(node.sheets) : node.sheets;
      if (sheets === null) return { k: 'value', v: REF };
      const name = changes.name ? changes.name(node.name, 'name') : node.name;
      if (name === null) return { k: 'value', v: REF };
      return name === node.name && sheets === node.sheets ? node : { k: 'name', name, ...(sheets && { sheets }) };
    }
    case 'table':
      return changeTable(node, changes);
    case 'unary':
    case 'postfix':
    case 'group': {
      const of = inner(node.of);
      return of === node.of ? node : { ...node, of };
    }
    case 'binary': {
      const [a, b] = [inner(node.a), inner(node.b)];
      return a === node.a && b === node.b ? node : { ...node, a, b };
    }
    case 'call': {
      const args = all(node.args);
      return args === node.args ? node : { ...node, args };
    }
    case 'apply': {
      const [of, args] = [inner(node.of), all(node.args)];
      return of === node.of && args === node.args ? node : { ...node, of, args };
    }
    case 'array':
    case 'value':
    case 'missing':
      return node;
  }
}

function changeTable(node: TableNode, { name, column, cells }: Changes): Node {
  const cellsOf = cells?.(node) ?? node;
  if (cellsOf !== node) return cellsOf;
  const table = node.table && name ? name(node.table, 'table') : node.table;
  const [first, last] = [node.first, node.last].map((one) =>
    one === undefined || !column ? one : column(node.table, one),
  );
  if (table === null || first === null || last === null) return { k: 'value', v: REF };
  if (table === node.table && first === node.first && last === node.last) return node;
  return { ...node, table, ...(first !== undefined && { first }), ...(last !== undefined && { last }) };
}

function changeReference(node: Reference, { from, to = from, target, isName = false }: Changes): Node {
  const ends = [node.from, node.to ?? node.from];
  const anyRow = isName && ends.some(({ r, absR }) => r !== undefined && !absR);
  const anyColumn = isName && ends.some(({ c, absC }) => c !== undefined && !absC);
  const old: Target = {
    range: {
      ...rangeOf(node, from.r, from.c),
      ...(anyRow && { r1: 0, r2: LAST_ROW }),
      ...(anyColumn && { c1: 0, c2: LAST_COLUMN }),
    },
    sheets: node.sheets,
    isRelative: node.to?.absR === false,
  };
  const next = target ? target(old) : old;
  if (!next) return { k: 'value', v: REF };
  const stays = from.r === to.r && from.c === to.c;
  if (next.range === old.range && next.sheets === node.sheets && stays) return node;

  const corner = (end: Corner, r: number, c: number): Corner => ({
    ...end,
    ...(end.r !== undefined && !anyRow && { r: end.absR ? r : r - to.r }),
    ...(end.c !== undefined && !anyColumn && { c: end.absC ? c : c - to.c }),
  });
  const [first, last] = ordered(node, from);
  const { range, sheets } = next;
  const [start, end] = [corner(first, range.r1, range.c1), node.to && corner(last, range.r2, range.c2)];
  // A cell that moved along with those that it names says the same as before.
  if (sheets === node.sheets && isSame(start, node.from) && (end ? isSame(end, node.to) : !node.to)) return node;
  return { k: 'ref', ...(sheets && { sheets }), from: start, ...(end && { to: end }) };
}

const isSame = (a: Corner, b: Corner | undefined): boolean =>
  a.r === b?.r && a.c === b?.c && a.absR === b?.absR && a.absC === b?.absC;

/** The corners as the upper left and the lower right one, whichever way they were written. */
function ordered({ from, to = from }: Reference, home: Place): [Corner, Corner] {
  const at = (end: Corner) => rangeOf({ k: 'ref', from: end }, home.r, home.c);
  const [a, b] = [at(from), at(to)];
  const [top, bottom] = a.r1 <= b.r1 ? [from, to] : [to, from];
  const [left, right] = a.c1 === b.c1 ? [top, bottom] : a.c1 < b.c1 ? [from, to] : [to, from];
  const joined = (row: Corner, column: Corner): Corner => ({
    ...(row.r !== undefined && { r: row.r }),
    ...(column.c !== undefined && { c: column.c }),
    absR: row.absR,
    absC: column.absC,
  });
  return [joined(top, left), joined(bottom, right)];
}
