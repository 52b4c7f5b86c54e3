import { contains, intersection, LAST_COLUMN, LAST_ROW, type SheetRange, wholeColumns, wholeRows } from './ranges.ts';

interface Merged {
  readonly merges: readonly SheetRange[];
}

interface Place {
  readonly r: number;
  readonly c: number;
}

/** Cells never take only a part of merged ones. Whole columns and rows do: a title above them is no part of them. */
export function withMerges({ merges }: Merged, range: SheetRange): SheetRange {
  if (wholeColumns(range) || wholeRows(range)) return range;
  let grown = range;
  for (;;) {
    const next = merges.reduce((sum, merge) => {
      if (!intersection(sum, merge)) return sum;
      return {
        r1: Math.min(sum.r1, merge.r1),
        c1: Math.min(sum.c1, merge.c1),
        r2: Math.max(sum.r2, merge.r2),
        c2: Math.max(sum.c2, merge.c2),
      };
    }, grown);
    if (next.r1 === grown.r1 && next.c1 === grown.c1 && next.r2 === grown.r2 && next.c2 === grown.c2) return grown;
    grown = next;
  }
}

/** Those that no table has among its cells: other programs would take the file for damaged. */
export const outsideTables = (
  { tables }: { readonly tables: readonly { readonly range: SheetRange }[] },
  merges: readonly SheetRange[],
): SheetRange[] => merges.filter((merge) => !tables.some(({ range }) => intersection(range, merge)));

/** Merged cells show the first of them alone. */
export const isBehindMerge = ({ merges }: Merged, { r, c }: Place): boolean =>
  merges.some((merge) => contains(merge, r, c) && (merge.r1 !== r || merge.c1 !== c));

/** The cell that is written to at a place of a selection. Merged cells are written to in their first one. */
export function activeCell(sheet: Merged, ranges: readonly SheetRange[], { r, c }: Place): Place {
  const merge = sheet.merges.find((range) => contains(range, r, c));
  if (!merge) return { r, c };
  const first = { r: merge.r1, c: merge.c1 };
  if (ranges.some((range) => contains(range, first.r, first.c))) return first;
  // The first one is in another column or row than those selected.
  const range = ranges.find((one) => contains(one, r, c));
  if (range && wholeColumns(range) && merge.r2 < LAST_ROW) return activeCell(sheet, ranges, { r: merge.r2 + 1, c });
  if (range && wholeRows(range) && merge.c2 < LAST_COLUMN) return activeCell(sheet, ranges, { r, c: merge.c2 + 1 });
  return first;
}
