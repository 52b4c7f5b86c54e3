import type { Formula } from '../model/cell.ts';
import { parseFormula } from './parser.ts';
import { printFormula } from './print.ts';
import type { Node } from './syntax.ts';

const trees = new WeakMap<Formula, Node | null>();

/** The formula as it was read; null for one that can’t be. */
export function treeOf(formula: Formula): Node | null {
  const known = trees.get(formula);
  if (known !== undefined) return known;
  let tree: Node | null = null;
  try {
    tree = parseFormula(formula.text, formula.r, formula.c);
  } catch {
    // What can't be read keeps its text wherever it is.
  }
  trees.set(formula, tree);
  return tree;
}

/** A formula in the file's spelling, as the cell in that row and column holds it. */
export function storedText(formula: Formula, r: number, c: number): string {
  const tree = formula.r === r && formula.c === c ? null : treeOf(formula);
  return tree ? printFormula(tree, r, c, { stored: true }) : formula.text;
}
