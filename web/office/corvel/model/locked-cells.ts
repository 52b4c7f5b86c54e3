import { intersection, isOneCell, type SheetRange } from './ranges.ts';
import type { Sheet } from './workbook.ts';

/** Whether any of these cells has the format of a locked one. */
export function hasLocked(sheet: Sheet, ranges: readonly SheetRange[]): boolean {
  const isLocked = (r: number, c: number) => sheet.styleOf(r, c).locked;
  if (ranges.every(isOneCell)) return ranges.some(({ r1, c1 }) => isLocked(r1, c1));
  const used = sheet.used() ?? { r1: 0, c1: 0, r2: 0, c2: 0 };
  return ranges.some((range) => {
    const { r1, c1, r2, c2 } = intersection(range, { r1: 0, c1: 0, r2: used.r2 + 1, c2: used.c2 + 1 }) ?? {
      ...range,
      // Cells beyond those that are stored are like the first of them.
      r2: range.r1,
      c2: range.c1,
    };
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) if (isLocked(r, c)) return true;
    }
    return false;
  });
}

/** Whether the sheet's protection lets these cells be selected. */
export function isSelectable(sheet: Sheet, ranges: readonly SheetRange[]): boolean {
  const allowed = sheet.protection?.allowed;
  if (!allowed || allowed.has('selectLockedCells')) return true;
  return allowed.has('selectUnlockedCells') && !hasLocked(sheet, ranges);
}

/** On a protected sheet, the next cell to fill in: row by row, and round again at the end. */
export function nextUnlocked(
  sheet: Sheet,
  from: { r: number; c: number },
  way: 1 | -1,
): { r: number; c: number } | null {
  const used = sheet.used();
  if (!sheet.protection || !used) return null;
  const width = used.c2 + 1;
  const count = width * (used.r2 + 1);
  const start = from.r * width + Math.min(from.c, used.c2);
  for (let step = 1; step <= count; step++) {
    const at = (((start + way * step) % count) + count) % count;
    const [r, c] = [Math.floor(at / width), at % width];
    const isCovered = sheet.merges.some(
      (merge) => r >= merge.r1 && r <= merge.r2 && c >= merge.c1 && c <= merge.c2 && (r > merge.r1 || c > merge.c1),
    );
    const isHidden = sheet.rows[r]?.hidden || sheet.rows[r]?.filtered || sheet.column(c)?.hidden;
    if (!isCovered && !isHidden && !sheet.styleOf(r, c).locked) return { r, c };
  }
  return null;
}
