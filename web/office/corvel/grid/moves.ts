import { clamp } from '../../../../src/common/clamp.ts';
import { contains, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import type { Selection, Sheet } from '../model/workbook.ts';
import type { SheetMetrics } from './metrics.ts';

export interface Place {
  r: number;
  c: number;
}

const mergeAt = (sheet: Sheet, { r, c }: Place): SheetRange | undefined =>
  sheet.merges.find((merge) => contains(merge, r, c));

/** The next cell that shows, behind the merged cells that one stands in. */
export function neighbour(sheet: Sheet, metrics: SheetMetrics, from: Place, rows: number, columns: number): Place {
  const merge = mergeAt(sheet, from);
  const edge = {
    r: rows > 0 ? (merge?.r2 ?? from.r) : (merge?.r1 ?? from.r),
    c: columns > 0 ? (merge?.c2 ?? from.c) : (merge?.c1 ?? from.c),
  };
  const r = rows === 0 ? from.r : metrics.rows.next(edge.r, rows > 0 ? 1 : -1);
  const c = columns === 0 ? from.c : metrics.columns.next(edge.c, columns > 0 ? 1 : -1);
  const next = mergeAt(sheet, { r, c });
  return next && next !== merge ? { r: next.r1, c: next.c1 } : { r, c };
}

/** Where Ctrl and an arrow lead: to the end of the filled cells, or over empty ones to the next filled one. */
export function dataEdge(sheet: Sheet, from: Place, rows: number, columns: number): Place {
  const isFilled = (r: number, c: number) => (sheet.get(r, c)?.v ?? null) !== null;
  const used = sheet.used();
  const last = rows !== 0 ? LAST_ROW : LAST_COLUMN;
  const lastUsed = (rows !== 0 ? used?.r2 : used?.c2) ?? -1;
  const step = rows + columns;
  const at = (place: number) => (rows !== 0 ? isFilled(place, from.c) : isFilled(from.r, place));
  let place = rows !== 0 ? from.r : from.c;
  const isInside = at(place) && at(place + step);
  if (isInside) while (at(place + step)) place += step;
  else {
    do place += step;
    while (place > 0 && place <= lastUsed && !at(place));
    if (place > lastUsed && !at(place)) place = step > 0 ? last : Math.max(0, Math.min(place, last));
  }
  place = clamp(place, 0, last);
  return rows !== 0 ? { r: place, c: from.c } : { r: from.r, c: place };
}

/** The corner of a selection that Shift and an arrow move: the one across from the active cell. */
export function movingCorner({ r, c, ranges }: Selection): Place {
  const range = ranges.at(-1) ?? { r1: r, c1: c, r2: r, c2: c };
  return { r: r === range.r1 ? range.r2 : range.r1, c: c === range.c1 ? range.c2 : range.c1 };
}

export const rangeBetween = (a: Place, b: Place): SheetRange => ({
  r1: Math.min(a.r, b.r),
  c1: Math.min(a.c, b.c),
  r2: Math.max(a.r, b.r),
  c2: Math.max(a.c, b.c),
});

/** The next cell of a selection of several, row by row or column by column, and round again at the end. */
export function nextInSelection(
  { r, c, ranges }: Selection,
  forward: boolean,
  byRows: boolean,
): Place & { range: number } {
  const at = Math.max(
    0,
    ranges.findLastIndex((range) => contains(range, r, c)),
  );
  const range = ranges[at] ?? { r1: r, c1: c, r2: r, c2: c };
  const step = forward ? 1 : -1;
  const [inner, outer] = byRows ? [c + step, r] : [r + step, c];
  const [first, last] = byRows ? [range.c1, range.c2] : [range.r1, range.r2];
  const [outerFirst, outerLast] = byRows ? [range.r1, range.r2] : [range.c1, range.c2];
  const place = (a: number, b: number) => (byRows ? { r: b, c: a } : { r: a, c: b });
  if (inner >= first && inner <= last) return { ...place(inner, outer), range: at };
  const next = outer + step;
  if (next >= outerFirst && next <= outerLast) return { ...place(forward ? first : last, next), range: at };
  const other = (at + step + ranges.length) % ranges.length;
  const { r1, c1, r2, c2 } = ranges[other] ?? range;
  return forward ? { r: r1, c: c1, range: other } : { r: r2, c: c2, range: other };
}

/** The block of filled cells around a cell, up to empty rows and columns. */
export function regionAround(sheet: Sheet, { r, c }: Place): SheetRange {
  const used = sheet.used();
  const start: SheetRange = mergeAt(sheet, { r, c }) ?? { r1: r, c1: c, r2: r, c2: c };
  if (!used) return start;
  const hasCells = (r1: number, c1: number, r2: number, c2: number) => {
    let found = false;
    sheet.each(Math.max(0, r1), Math.max(0, c1), r2, c2, ({ v }) => {
      found = v !== null;
      return !found;
    });
    return found;
  };
  let { r1, c1, r2, c2 } = start;
  // All rows before the next column, whose cells beside them are then looked at once.
  for (let grown = true; grown;) {
    while (r2 < used.r2 && hasCells(r2 + 1, c1 - 1, r2 + 1, c2 + 1)) r2++;
    while (r1 > 0 && hasCells(r1 - 1, c1 - 1, r1 - 1, c2 + 1)) r1--;
    const before = c1 > 0 && hasCells(r1 - 1, c1 - 1, r2 + 1, c1 - 1);
    const behind = c2 < used.c2 && hasCells(r1 - 1, c2 + 1, r2 + 1, c2 + 1);
    c1 -= Number(before);
    c2 += Number(behind);
    grown = before || behind;
  }
  return { r1, c1, r2, c2 };
}
