import type { Text } from '../texts/texts.ts';
import { entryKind, type Row } from './kinds.ts';

export type SortKey = 'name' | 'size' | 'kind' | 'date';

export interface Sort {
  key: SortKey;
  asc: boolean;
}

type Compare = (a: Row, b: Row) => number;

/** Folders first, then by the column, and among equals by name. */
export function comparison({ key, asc }: Sort, language: string, t: Text): Compare {
  const { compare } = new Intl.Collator(language === 'zh-CN' ? 'zh-CN' : 'en', { sensitivity: 'base' });
  const byName: Compare = (a, b) => compare(a.label, b.label);
  const columns: Record<SortKey, Compare> = {
    name: byName,
    size: (a, b) => a.size - b.size,
    kind: (a, b) => compare(entryKind(a, t), entryKind(b, t)),
    date: (a, b) => a.mtime - b.mtime,
  };
  const byColumn = columns[key];
  return (a, b) => Number(b.dir) - Number(a.dir) || (asc ? 1 : -1) * byColumn(a, b) || byName(a, b);
}

/** Sorts lists that mostly grow at their end: only what is new is sorted, and merged into the rest. */
export function createSorter() {
  let known: { compare: Compare; source: readonly Row[]; sorted: readonly Row[] } | undefined;

  return (source: readonly Row[], compare: Compare): readonly Row[] => {
    // Rows are never made anew while a list grows, so an old last row in its old place means that all are in theirs.
    const count = known?.source.length ?? 0;
    const grown = known && known.compare === compare && count > 0 && source[count - 1] === known.source[count - 1];
    const sorted = grown ? merge(known!.sorted, source.slice(count).sort(compare), compare) : [...source].sort(compare);
    known = { compare, source, sorted };
    return sorted;
  };
}

function merge(one: readonly Row[], other: readonly Row[], compare: Compare): readonly Row[] {
  if (other.length === 0) return one;
  const merged: Row[] = [];
  let at = 0;
  for (const row of other) {
    const end = firstAfter(one, row, at, compare);
    while (at < end) merged.push(one[at++]!);
    merged.push(row);
  }
  while (at < one.length) merged.push(one[at++]!);
  return merged;
}

/** The place from `start` on where `row` belongs. */
function firstAfter(rows: readonly Row[], row: Row, start: number, compare: Compare): number {
  let [low, high] = [start, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (compare(rows[middle]!, row) <= 0) low = middle + 1;
    else high = middle;
  }
  return low;
}
