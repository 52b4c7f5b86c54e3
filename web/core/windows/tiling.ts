import { clamp } from '../../../src/common/clamp.ts';
import type { Rect, Size } from '../records/window.ts';
import { MIN_WINDOW } from './geometry.ts';

const GAP = 10;

/** What an empty cell, and a grid that is not square, cost beside cells that are not square. */
const EMPTY_W = 0.3;
const SHAPE_W = 0.02;

/** Gives each window a cell of the grid that suits `desk` best, keeping the order in which they lie now. */
export function tileRects<Win extends Rect>(windows: readonly Win[], desk: Size): [Win, Rect][] {
  const area = { width: desk.width - 2 * GAP, height: desk.height - 2 * GAP };
  const cols = bestColumnCount(windows.length, area);
  const w = Math.floor(cellLength(area.width, cols));
  const h = Math.max(MIN_WINDOW.height, Math.floor(cellLength(area.height, Math.ceil(windows.length / cols))));

  return inReadingOrder(windows, h + GAP).map((win, index) => {
    const row = Math.floor(index / cols);
    const inRow = Math.min(cols, windows.length - row * cols);
    const centring = Math.round((area.width - (inRow * (w + GAP) - GAP)) / 2);
    return [win, { x: GAP + centring + (index % cols) * (w + GAP), y: GAP + row * (h + GAP), w, h }];
  });
}

function bestColumnCount(count: number, area: Size): number {
  const maxCols = clamp(cellsThatFit(area.width, MIN_WINDOW.width), 1, count);
  const maxRows = Math.max(1, cellsThatFit(area.height, MIN_WINDOW.height));

  // With too many windows for any grid, the widest one runs past the bottom.
  let best = { cols: maxCols, score: Infinity };
  for (let cols = 1; cols <= maxCols; cols++) {
    const rows = Math.ceil(count / cols);
    if (rows > maxRows) continue;
    const aspect = cellLength(area.width, cols) / cellLength(area.height, rows);
    const score = Math.abs(Math.log(aspect)) + EMPTY_W * (cols * rows - count) + SHAPE_W * Math.abs(cols - rows);
    if (score < best.score) best = { cols, score };
  }
  return best.cols;
}

function cellsThatFit(length: number, cell: number): number {
  return Math.floor((length + GAP) / (cell + GAP));
}

function cellLength(length: number, cells: number): number {
  return (length - (cells - 1) * GAP) / cells;
}

function inReadingOrder<Win extends Rect>(windows: readonly Win[], rowHeight: number): Win[] {
  return windows.toSorted((a, b) => {
    const down = a.y + a.h / 2 - (b.y + b.h / 2);
    return Math.abs(down) > rowHeight / 2 ? down : a.x + a.w / 2 - (b.x + b.w / 2);
  });
}
