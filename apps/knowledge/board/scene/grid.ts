import { bottomOf, overlaps, rightOf } from '../../../../src/common/board/geometry/boxes.ts';
import type { Box } from '../../../../src/common/board/model/records.ts';

const CELL = 1024;
/** What covers more cells is looked at on every search. */
const MAX_CELLS = 36;
/** Keeps the numbers of the cells positive, so that two of them make one key. */
const OFFSET = 2 ** 20;

interface Placed {
  bounds: Box;
}

/** Finds what lies in a part of the board without looking at everything. */
export function createGrid<Item extends Placed>() {
  const cells = new Map<number, Set<Item>>();
  const wide = new Set<Item>();
  const homes = new Map<Item, readonly number[]>();

  function cellsOf(box: Box): number[] | null {
    const [left, top, right, bottom] = [box.x, box.y, rightOf(box), bottomOf(box)].map((value) =>
      Math.floor(value / CELL),
    ) as [number, number, number, number];
    if (!((right - left + 1) * (bottom - top + 1) <= MAX_CELLS)) return null;
    const keys: number[] = [];
    for (let x = left; x <= right; x++) {
      for (let y = top; y <= bottom; y++) keys.push((x + OFFSET) * 2 * OFFSET + y + OFFSET);
    }
    return keys;
  }

  return {
    add(item: Item): void {
      const keys = cellsOf(item.bounds);
      if (!keys) wide.add(item);
      homes.set(item, keys ?? []);
      for (const key of keys ?? []) {
        const cell = cells.get(key);
        if (cell) cell.add(item);
        else cells.set(key, new Set([item]));
      }
    },

    remove(item: Item): void {
      wide.delete(item);
      for (const key of homes.get(item) ?? []) {
        const cell = cells.get(key);
        cell?.delete(item);
        if (cell?.size === 0) cells.delete(key);
      }
      homes.delete(item);
    },

    /** In no particular order. */
    inside(box: Box): Item[] {
      const keys = cellsOf(box);
      const near = keys ? new Set([...keys.flatMap((key) => [...(cells.get(key) ?? [])]), ...wide]) : homes.keys();
      return [...near].filter(({ bounds }) => overlaps(bounds, box));
    },
  };
}
