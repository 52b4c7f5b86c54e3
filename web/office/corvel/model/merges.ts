import { intersection, type SheetRange } from './ranges.ts';

/** A range never takes only a part of merged cells. */
export function withMerges({ merges }: { readonly merges: readonly SheetRange[] }, range: SheetRange): SheetRange {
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
