import type { XmlEdit } from '../package/source-text.ts';
import { type Origin, originOf } from './origins.ts';

export interface ListPlace {
  /** The part's text, with the old items in their order. */
  text: string;
  items: readonly Pick<Origin, 'start' | 'end'>[];
  /** Where a first item goes when there was none. */
  start: number;
}

/**
 * The edits that turn an old list of elements into a new one. What is unchanged and in its old order stays untouched,
 * with the white space and the comments around it; only the rest is written.
 */
export function replaceList<T extends object>(
  place: ListPlace,
  records: readonly T[],
  write: (record: T) => string,
): XmlEdit[] {
  const positions = new Map(place.items.map((item, i) => [item.start, i]));
  const olds = records.map((record) => {
    const origin = originOf(record);
    return origin?.text === place.text ? (positions.get(origin.start) ?? -1) : -1;
  });
  return replaceItems(place, records, olds, write);
}

/** The same for a text that the records were not read from: `olds` says which old item each still is, or -1. */
export function replaceItems<T>(
  place: ListPlace,
  records: readonly T[],
  olds: readonly number[],
  write: (record: T) => string,
): XmlEdit[] {
  const kept = longestRun(olds);
  // Some lists give the place behind all of their items, where a first one would go.
  const front = Math.min(place.start, place.items[0]?.start ?? Infinity);
  const edits: XmlEdit[] = [];
  let pending: T[] = [];
  let next = 0;

  /** Writes what came up since the last kept item in place of the old ones up to `until`. */
  function settle(until: number): void {
    const removed = place.items.slice(next, until);
    const value = pending.map(write).join('');
    const [first, ...others] = removed;
    const before = place.items[next - 1]?.end ?? front;
    if (first) edits.push({ start: first.start, end: first.end, value });
    else if (value) edits.push({ start: before, end: before, value });
    for (const { start, end } of others) edits.push({ start, end, value: '' });
    pending = [];
  }

  for (const [i, record] of records.entries()) {
    const old = olds[i] ?? -1;
    if (!kept.has(i)) {
      pending.push(record);
      continue;
    }
    settle(old);
    next = old + 1;
  }
  settle(place.items.length);
  return edits;
}

/** The indexes of the longest ascending run among the old positions; -1 stands for none. */
function longestRun(positions: readonly number[]): Set<number> {
  const tails: number[] = [];
  const before: number[] = [];
  for (const [i, position] of positions.entries()) {
    if (position < 0) continue;
    let [low, high] = [0, tails.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((positions[tails[middle] ?? 0] ?? 0) < position) low = middle + 1;
      else high = middle;
    }
    before[i] = tails[low - 1] ?? -1;
    tails[low] = i;
  }
  const run = new Set<number>();
  for (let i = tails.at(-1) ?? -1; i >= 0; i = before[i] ?? -1) run.add(i);
  return run;
}
