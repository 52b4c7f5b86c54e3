// The maps in which the cells of the icons are stored.

import { asRecord } from '../../../src/common/json.ts';
import type { IconPositionMap } from '../../core/records/desktop.ts';
import { cellOf, isDesktopCell, type Keyed, nthCell, type Placed } from './grid.ts';

export interface IconLayouts {
  version: 2;
  wide: IconPositionMap;
  /** Null until the desktop has been narrow once. */
  narrow: IconPositionMap | null;
}

/** Reads the layout file, whose first version was the wide map alone. */
export function normalizeIconLayouts(data: unknown): IconLayouts {
  const { version, wide, narrow } = asRecord(data);
  if (version !== 2) return { version: 2, wide: validCells(data), narrow: null };
  return { version, wide: validCells(wide), narrow: narrow == null ? null : validCells(narrow) };
}

function validCells(map: unknown): IconPositionMap {
  return Object.fromEntries(
    Object.entries(asRecord(map)).flatMap(([key, cell]) => (isDesktopCell(cell) ? [[key, cellOf(cell)]] : [])),
  );
}

/** Gives the items the cells of the grid in their order. */
export function flowPositions(items: readonly Keyed[], rows: number): IconPositionMap {
  return Object.fromEntries(items.map(({ key }, index) => [key, nthCell(index, rows)]));
}

export function orderFromIconPos(pos: IconPositionMap): string[] {
  return Object.entries(pos)
    .sort(([, a], [, b]) => a.col - b.col || a.row - b.row)
    .map(([key]) => key);
}

/** Items that `order` does not name come last, in the order that they had. */
export function sortDesktopItems<Item extends Keyed>(items: readonly Item[], order: readonly string[]): Item[] {
  const rank = ({ key }: Item) => (order.includes(key) ? order.indexOf(key) : order.length);
  return items.toSorted((a, b) => rank(a) - rank(b));
}

/** Records the cell of every visible icon that has none, and tells whether there was one. */
export function pinLayoutCells(pos: IconPositionMap, layout: readonly Placed[], cols: number): boolean {
  const loose = layout.filter((item) => !Object.hasOwn(pos, item.key) && item.col < cols);
  for (const item of loose) pos[item.key] = cellOf(item);
  return loose.length > 0;
}

/** Forgets `keys` in each map, where `replacement` takes over the cell of `inheritKey`. */
export function replaceLayoutIcons(
  layouts: readonly (IconPositionMap | null)[],
  keys: readonly string[],
  replacement = '',
  inheritKey = keys[0] ?? '',
): void {
  for (const pos of layouts) {
    if (!pos) continue;
    const inherited = pos[inheritKey];
    for (const key of keys) delete pos[key];
    if (replacement && isDesktopCell(inherited)) pos[replacement] = cellOf(inherited);
  }
}
