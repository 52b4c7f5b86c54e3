import type { SheetRange } from '../model/ranges.ts';
import { rangeOf } from './compile.ts';
import { parseFormula } from './parser.ts';
import { printFormula } from './print.ts';
import type { Corner, Node, Reference, SheetNames } from './syntax.ts';
import { REF } from './values.ts';

interface Place {
  r: number;
  c: number;
}

export interface Changes {
  /** Where the cell stands that has the formula, and where it will. References that are relative count from it. */
  from: Place;
  to?: Place;
  /** Where the named cells will be: the same record for cells that stay, null for cells that are gone. */
  range?: (range: SheetRange, sheets: SheetNames | undefined) => SheetRange | null;
  /** The sheets under their new names: the same record if none changes, null for sheets that are gone. */
  sheets?: (sheets: SheetNames) => SheetNames | null;
  /** Other names, as those of tables and of what the workbook defines. */
  name?: (name: string, kind: 'table' | 'name') => string;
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
  const changed = change(tree, changes, to);
  return changed === tree ? text : printFormula(changed, to.r, to.c, { stored: true });
}

function change(node: Node, changes: Changes, to: Place): Node {
  const inner = (child: Node) => change(child, changes, to);
  const all = (children: Node[]): Node[] => {
    const changed = children.map(inner);
    return changed.every((child, i) => child === children[i]) ? children : changed;
  };
  switch (node.k) {
    case 'ref':
      return changeReference(node, changes, to);
    case 'name':
    case 'table': {
      const sheets = 'sheets' in node && node.sheets ? (changes.sheets?.(node.sheets) ?? null) : undefined;
      if (sheets === null && changes.sheets) return { k: 'value', v: REF };
      const old = node.k === 'name' ? node.name : node.table;
      const name = old && (changes.name?.(old, node.k) ?? old);
      const sameSheets = !('sheets' in node) || !changes.sheets || sheets === node.sheets;
      if (name === old && sameSheets) return node;
      return node.k === 'name' ? { ...node, name, ...(sheets && { sheets }) } : { ...node, table: name };
    }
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

function changeReference(node: Reference, { from, range: moved, sheets: renamed }: Changes, to: Place): Node {
  const sheets = node.sheets && renamed ? renamed(node.sheets) : node.sheets;
  if (sheets === null) return { k: 'value', v: REF };
  const old = rangeOf(node, from.r, from.c);
  const range = moved && !node.sheets?.book ? moved(old, node.sheets) : old;
  if (!range) return { k: 'value', v: REF };
  const stays = from.r === to.r && from.c === to.c;
  if (range === old && sheets === node.sheets && stays) return node;

  const corner = (end: Corner, r: number, c: number): Corner => ({
    ...end,
    ...(end.r !== undefined && { r: end.absR ? r : r - to.r }),
    ...(end.c !== undefined && { c: end.absC ? c : c - to.c }),
  });
  const [first, last] = ordered(node, from);
  return {
    k: 'ref',
    ...(sheets && { sheets }),
    from: corner(first, range.r1, range.c1),
    ...(node.to && { to: corner(last, range.r2, range.c2) }),
  };
}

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
