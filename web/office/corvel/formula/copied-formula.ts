import type { Formula } from '../model/cell.ts';
import { LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';
import { printFormula } from './print.ts';
import { rewriteTree } from './rewrite.ts';
import { treeOf } from './stored-text.ts';
import type { Corner, Node, Reference } from './syntax.ts';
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
  // An array belongs to the cells that it was entered for.
  if (!formula || formula.array) return null;
  const tree = formula.kept ? null : treeOf(formula);
  if (!tree || !referencesIn(formula, tree).some((one) => leavesSheet(one, r, c))) return formula;
  const reference = (one: Reference): Node => (leavesSheet(one, r, c) ? { k: 'value', v: REF } : one);
  const changed = rewriteTree(tree, { from: { r, c }, reference });
  return { text: printFormula(changed, r, c, { stored: true }), r, c };
}
