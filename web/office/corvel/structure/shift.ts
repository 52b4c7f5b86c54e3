import { intersection, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';

/**
 * Cells that come in or go, and push all behind them along. `from` and `to` bound those that move across the direction,
 * which are whole rows or columns but for single cells.
 */
export interface Shift {
  axis: 'r' | 'c';
  at: number;
  /** Below 0, so many go. */
  count: number;
  from: number;
  to: number;
}

export const rowShift = (at: number, count: number): Shift => ({ axis: 'r', at, count, from: 0, to: LAST_COLUMN });
export const columnShift = (at: number, count: number): Shift => ({ axis: 'c', at, count, from: 0, to: LAST_ROW });

export const isWhole = ({ axis, from, to }: Shift): boolean =>
  from === 0 && to === (axis === 'r' ? LAST_COLUMN : LAST_ROW);

/** Everything that moves or goes. */
export const areaOf = ({ axis, at, from, to }: Shift): SheetRange =>
  axis === 'r' ? { r1: at, c1: from, r2: LAST_ROW, c2: to } : { r1: from, c1: at, r2: to, c2: LAST_COLUMN };

/** The places of a row or column's ends afterwards; null when nothing is left between them. */
export function shiftedSpan(
  first: number,
  last: number,
  { axis, at, count }: Pick<Shift, 'axis' | 'at' | 'count'>,
): readonly [number, number] | null {
  const end = axis === 'r' ? LAST_ROW : LAST_COLUMN;
  // Whole columns stay whole.
  if (last < at || (first === 0 && last === end)) return [first, last];
  if (count > 0) {
    const start = first >= at ? first + count : first;
    return start > end ? null : [start, Math.min(last + count, end)];
  }
  const next = at - count;
  const start = first < at ? first : first >= next ? first + count : at;
  const stop = last >= next ? last + count : at - 1;
  return start > stop ? null : [start, stop];
}

/** Where a range is afterwards, which lies between the bounds of the shift: the same record if it stays. */
export function shifted(range: SheetRange, shift: Shift): SheetRange | null {
  const isRows = shift.axis === 'r';
  const [first, last] = isRows ? [range.r1, range.r2] : [range.c1, range.c2];
  const span = shiftedSpan(first, last, shift);
  if (!span) return null;
  const [start, stop] = span;
  if (start === first && stop === last) return range;
  return isRows ? { ...range, r1: start, r2: stop } : { ...range, c1: start, c2: stop };
}

/** True when a range moves as a whole, or not at all. */
export function isCovered({ r1, c1, r2, c2 }: SheetRange, { axis, from, to }: Shift): boolean {
  const [first, last] = axis === 'r' ? [c1, c2] : [r1, r2];
  return first >= from && last <= to;
}

/** The same for references, which don't follow while only a part of their cells moves. */
export const followed = (range: SheetRange, shift: Shift): SheetRange | null =>
  isCovered(range, shift) ? shifted(range, shift) : range;

/** A range without the cells of another. */
export function without(range: SheetRange, hole: SheetRange): SheetRange[] {
  const common = intersection(range, hole);
  if (!common) return [range];
  const { r1, c1, r2, c2 } = common;
  return [
    { ...range, r2: r1 - 1 },
    { ...range, r1: r2 + 1 },
    { r1, r2, c1: range.c1, c2: c1 - 1 },
    { r1, r2, c1: c2 + 1, c2: range.c2 },
  ].filter((piece) => piece.r1 <= piece.r2 && piece.c1 <= piece.c2);
}

/** What becomes of a range that belongs to its cells, as a rule does: parts of it may go apart. */
export function shiftedPieces(range: SheetRange, shift: Shift): SheetRange[] {
  const { axis, from, to } = shift;
  const band = axis === 'r' ? { r1: 0, r2: LAST_ROW, c1: from, c2: to } : { r1: from, r2: to, c1: 0, c2: LAST_COLUMN };
  const inside = intersection(range, band);
  if (!inside) return [range];
  const moved = shifted(inside, shift);
  if (moved === inside) return [range];
  return [...(moved ? [moved] : []), ...without(range, band)];
}
