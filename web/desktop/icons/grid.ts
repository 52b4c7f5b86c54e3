// The arithmetic of the icon grid, which fills column by column from the top left.

import { asRecord } from '../../../src/common/json.ts';
import { isWholeNumber, numberOr, positiveOr } from '../../../src/common/numbers.ts';
import type { IconCell, IconPositionMap } from '../../core/records/desktop.ts';
import { clamp } from '../../../src/common/clamp.ts';

export const DESKTOP_ICON_CELL_W = 86;
export const DESKTOP_ICON_CELL_H = 105;
export const DESKTOP_ICON_GAP = 6;
/** The style sheets use the same breakpoint. */
export const DESKTOP_PAGING_MQ = '(max-width: 768px)';

export interface Keyed {
  key: string;
}

export type Placed<Item = Keyed> = Item & IconCell;

export function isDesktopCell(value: unknown): value is IconCell {
  const { col, row } = asRecord(value);
  return [col, row].every((index) => isWholeNumber(index));
}

export const cellOf = ({ col, row }: IconCell): IconCell => ({ col, row });
export const cellId = ({ col, row }: IconCell): string => `${col}:${row}`;
export const nthCell = (index: number, rows: number): IconCell => ({
  col: Math.floor(index / rows),
  row: index % rows,
});

/** Never less than one cell, so that no icon is computed out of existence. */
export function desktopIconGrid(width: number, height: number, cellW: number, cellH: number, gap: number) {
  const fit = (length: number, cell: number) => Math.max(1, Math.floor((numberOr(length, 0) + gap) / (cell + gap)));
  const cols = fit(width, positiveOr(cellW, DESKTOP_ICON_CELL_W));
  const rows = fit(height, positiveOr(cellH, DESKTOP_ICON_CELL_H));
  return { cols, rows, perPage: cols * rows };
}

export function desktopCellAt(
  x: number,
  y: number,
  cellW: number,
  cellH: number,
  gap: number,
  cols: number,
  rows: number,
): IconCell {
  return {
    col: clamp(Math.floor(x / (cellW + gap)), 0, cols - 1),
    row: clamp(Math.floor(y / (cellH + gap)), 0, rows - 1),
  };
}

/** Puts each item on its stored cell where it can have it, and the rest on the first free ones, in sight or not. */
export function layoutDesktopIcons<Item extends Keyed>(
  items: readonly Item[],
  pos: IconPositionMap,
  cols: number,
  rows: number,
): Placed<Item>[] {
  const placed: Placed<Item>[] = [];
  const pending: Item[] = [];
  const taken = new Set<string>();
  for (const item of items) {
    const cell = pos[item.key];
    if (isDesktopCell(cell) && cell.col < cols && cell.row < rows && !taken.has(cellId(cell))) {
      taken.add(cellId(cell));
      placed.push({ ...item, ...cellOf(cell) });
    } else pending.push(item);
  }

  let index = 0;
  for (const item of pending) {
    while (taken.has(cellId(nthCell(index, rows)))) index++;
    placed.push({ ...item, ...nthCell(index++, rows) });
  }
  return placed;
}

/** The bound keeps one corrupt record from making thousands of empty pages. */
export const maxPageCount = (itemCount: number): number => Math.max(2, itemCount + 1);

/** The narrow grid is one long strip of columns, which `pageIconLayout` cuts into pages. */
export function layoutNarrowIcons<Item extends Keyed>(
  items: readonly Item[],
  positions: IconPositionMap,
  cols: number,
  rows: number,
): Placed<Item>[] {
  return layoutDesktopIcons(items, positions, maxPageCount(items.length) * cols, rows);
}

export function pageIconLayout<Item extends IconCell>(layout: readonly Item[], cols: number): Item[][] {
  const pages: Item[][] = [[]];
  for (const item of layout) {
    const page = Math.floor(item.col / cols);
    while (pages.length <= page) pages.push([]);
    pages[page]?.push(item);
  }
  return pages;
}

/** Among equally near cells the same column wins, then the upper row, then the left column. */
export function nearestFreeCell(
  taken: ReadonlySet<string>,
  col: number,
  row: number,
  cols: number,
  rows: number,
): IconCell | null {
  const distance = (cell: IconCell) => Math.abs(cell.col - col) + Math.abs(cell.row - row);
  const aside = (cell: IconCell) => Number(cell.col !== col);
  const free = Array.from({ length: cols * rows }, (_, index) => nthCell(index, rows)).filter(
    (cell) => !taken.has(cellId(cell)),
  );
  free.sort((a, b) => distance(a) - distance(b) || aside(a) - aside(b) || a.row - b.row || a.col - b.col);
  return free[0] ?? null;
}

/**
 * The moves that put `src` on a cell and push the unbroken run of icons from there onwards, from the foot of one
 * column to the head of the next. Null when the run would leave the grid.
 */
export function insertIconInColumn(
  layout: readonly Placed[],
  src: string,
  col: number,
  row: number,
  rows: number,
  cols: number,
): IconPositionMap | null {
  if (!isDesktopCell({ col, row })) return null;
  const target = row < rows ? { col, row } : { col: col + 1, row: 0 };
  if (target.col >= cols) return null;

  const own = layout.find(({ key }) => key === src);
  if (own?.col === target.col && (own.row === target.row || own.row === target.row - 1)) return {};

  const occupants = new Map(layout.filter((item) => item !== own).map((item) => [cellId(item), item.key]));
  const moves: IconPositionMap = {};
  let moving: string | undefined = src;
  for (let index = target.col * rows + target.row; moving !== undefined; index++) {
    const cell = nthCell(index, rows);
    if (cell.col >= cols) return null;
    moves[moving] = cell;
    moving = occupants.get(cellId(cell));
  }
  return moves;
}
