/*
 * Works out how far a dragged box must shift for one of its edges or middles to meet a line of the
 * still boxes. Those lines are sorted once, when the still boxes are handed in, and the function
 * that comes back searches them for each new position. The two axes are settled apart, so a box
 * can be pulled along one, both or neither.
 */
import type { Rect } from '../../core/geometry.ts';

/** A line that an object has lined up with, to be shown while it is dragged. */
export interface Guide {
  way: 'across' | 'down';
  at: number;
}

export interface Snapped {
  dx: number;
  dy: number;
  guides: Guide[];
}

const marks = (start: number, size: number): number[] => [start, start + size / 2, start + size];

function nearest(sorted: readonly number[], value: number): number | undefined {
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((sorted[middle] ?? 0) < value) low = middle + 1;
    else high = middle;
  }
  // Here low is the first place whose value isn't below the wanted one. For 60 in [0, 50, 100] the
  // neighbours are 50 and 100, and 50 wins.
  const [before, after] = [sorted[low - 1], sorted[low]];
  if (before === undefined || after === undefined) return before ?? after;
  return value - before < after - value ? before : after;
}

/** Pulls a dragged box to the edges and middles of the boxes that lie still. */
export function snapping(still: readonly Rect[]): (box: Rect, reach: number) => Snapped {
  const across = still.flatMap(({ x, w }) => marks(x, w)).sort((a, b) => a - b);
  const down = still.flatMap(({ y, h }) => marks(y, h)).sort((a, b) => a - b);

  function pull(lines: readonly number[], own: readonly number[], reach: number): { by: number; at?: number } {
    let best: { by: number; at?: number } = { by: 0 };
    let distance = reach;
    for (const mark of own) {
      const line = nearest(lines, mark);
      // The limit tightens with each match, so a later mark wins only if it is strictly closer.
      if (line === undefined || Math.abs(line - mark) >= distance) continue;
      distance = Math.abs(line - mark);
      best = { by: line - mark, at: line };
    }
    return best;
  }

  return (box, reach) => {
    const [x, y] = [pull(across, marks(box.x, box.w), reach), pull(down, marks(box.y, box.h), reach)];
    const guides: Guide[] = [];
    if (x.at !== undefined) guides.push({ way: 'down', at: x.at });
    if (y.at !== undefined) guides.push({ way: 'across', at: y.at });
    return { dx: x.by, dy: y.by, guides };
  };
}
