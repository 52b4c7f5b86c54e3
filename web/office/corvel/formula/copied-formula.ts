import type { Formula } from '../model/cell.ts';
import { contains, isOneCell, LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';
import type { Table } from '../model/tables.ts';
import type { CellPlace } from '../model/workbook.ts';
import { printFormula } from './print.ts';
import { rewriteTree, type TableNode } from './rewrite.ts';
import { storedText, treeOf } from './stored-text.ts';
import type { Corner, Node, Reference } from './syntax.ts';
import { tableAreas } from './table-references.ts';
import { REF } from './values.ts';

const references = new WeakMap<Formula, readonly Reference[]>();

function referencesIn(formula: Formula, tree: Node): readonly Reference[] {
  const known = references.get(formula);
  if (known) return known;
  const found: Reference[] = [];
  const reference = (one: Reference) => {
    found.push(one);
    return one;
  };
  rewriteTree(tree, { from: formula, reference });
  references.set(formula, found);
  return found;
}

const isOff = (place: number, last: number): boolean => place < 0 || place > last;

function leavesSheet({ from, to }: Reference, r: number, c: number): boolean {
  const leaves = (corner: Corner) =>
    (corner.r !== undefined && !corner.absR && isOff(r + corner.r, LAST_ROW)) ||
    (corner.c !== undefined && !corner.absC && isOff(c + corner.c, LAST_COLUMN));
  return leaves(from) || (to !== undefined && leaves(to));
}

/** A formula for another cell that it is copied to. What would lie beyond the sheet's edge there is an error. */
export function copiedFormula(formula: Formula | null | undefined, r: number, c: number): Formula | null {
  if (!formula) return null;
  // An array belongs to the cells that it was entered for, unless it has just one.
  if (formula.array) return isOneCell(formula.array) && !formula.kept ? copiedArray(formula, r, c) : null;
  const tree = formula.kept ? null : treeOf(formula);
  if (!tree || !referencesIn(formula, tree).some((one) => leavesSheet(one, r, c))) return formula;
  const reference = (one: Reference): Node => (leavesSheet(one, r, c) ? { k: 'value', v: REF } : one);
  const changed = rewriteTree(tree, { from: { r, c }, reference });
  return { text: printFormula(changed, r, c, { stored: true }), r, c };
}

/** A formula that names cells where it named some tables, which are copied with it and are none at the new place. */
export function withoutTables(formula: Formula, place: CellPlace, tables: readonly Table[]): Formula {
  const { sheet, r, c } = place;
  const tree = formula.kept || formula.array ? null : treeOf(formula);
  const cells = (node: TableNode): Node => {
    const isCopied = tables.some(({ name, range }) =>
      node.table ? name.toLowerCase() === node.table.toLowerCase() : contains(range, r, c),
    );
    if (!isCopied) return node;
    try {
      const [area] = tableAreas(node, { wb: sheet.wb, sheet, r, c });
      const corner = (row: number, column: number) => ({ r: row - r, c: column - c, absR: false, absC: false });
      if (!area) return node;
      const from = corner(area.r1, area.c1);
      return { k: 'ref', from, ...(!isOneCell(area) && { to: corner(area.r2, area.c2) }) };
    } catch {
      // It names no cells at all.
      return node;
    }
  };
  const changed = tree && rewriteTree(tree, { from: { r, c }, cells });
  return changed === tree || !changed ? formula : { text: printFormula(changed, r, c, { stored: true }), r, c };
}

/** An array formula for another cell, which is the only one that it has there for the time being. */
export function copiedArray({ text, r: row, c: column, spills }: Formula, r: number, c: number): Formula {
  const plain = { text, r: row, c: column };
  const copied = storedText(copiedFormula(plain, r, c) ?? plain, r, c);
  return { text: copied, r, c, array: { r1: r, c1: c, r2: r, c2: c }, ...(spills && { spills }) };
}
