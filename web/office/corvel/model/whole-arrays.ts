import type { Formula } from './cell.ts';
import { contains } from './ranges.ts';
import { Refusal } from './refusal.ts';
import type { CellPlace } from './workbook.ts';

/** Refuses a step that would take some cells of an array formula and leave others. */
export function keepArraysWhole(changed: readonly CellPlace[]): void {
  const checked = new Set<Formula>();
  for (const { sheet, r, c, left } of changed) {
    if (!left?.array || left.spills || checked.has(left)) continue;
    // One that has moved is whole where it is now.
    if (!contains(left.array, r, c) || sheet.get(r, c)?.f === left) continue;
    checked.add(left);
    const { r1, c1, r2, c2 } = left.array;
    sheet.each(r1, c1, r2, c2, ({ f }) => {
      if (f === left) throw new Refusal('You cannot change part of an array.');
    });
  }
}
