import type { SheetRange } from './ranges.ts';
import type { Sheet } from './workbook.ts';

/** Ranges without the rows that a filter hides: whoever selects cells around them doesn't mean them. */
export function withoutFiltered(sheet: Sheet, ranges: readonly SheetRange[]): readonly SheetRange[] {
  if (!sheet.rows.some((row) => row?.filtered)) return ranges;
  return ranges.flatMap((range) => {
    const pieces: SheetRange[] = [];
    let first = range.r1;
    for (let { r1: r } = range; r <= Math.min(range.r2, sheet.rows.length - 1); r++) {
      if (!sheet.rows[r]?.filtered) continue;
      if (r > first) pieces.push({ ...range, r1: first, r2: r - 1 });
      first = r + 1;
    }
    if (first <= range.r2) pieces.push({ ...range, r1: first });
    return pieces;
  });
}
