/** Pairs equal texts of two lists, in order: those that stand in both only once guide the rest. */
export function matchInOrder(before: readonly string[], after: readonly string[]): [number, number][] {
  const pairs: [number, number][] = [];
  matchRange(0, before.length, 0, after.length);
  return pairs.toSorted(([a], [b]) => a - b);

  function matchRange(from: number, to: number, start: number, end: number): void {
    while (from < to && start < end && before[from] === after[start]) pairs.push([from++, start++]);
    while (from < to && start < end && before[to - 1] === after[end - 1]) pairs.push([--to, --end]);
    if (from === to || start === end) return;

    const anchors = longestRise(uniqueInBoth(from, to, start, end));
    if (anchors.length === 0) return;
    for (const [a, b] of [...anchors, [to, end] as const]) {
      matchRange(from, a, start, b);
      if (a < to) pairs.push([a, b]);
      from = a + 1;
      start = b + 1;
    }
  }

  function uniqueInBoth(from: number, to: number, start: number, end: number): [number, number][] {
    const places = new Map<string, { a: number; b: number; count: number }>();
    for (let a = from; a < to; a++) {
      const text = before[a] ?? '';
      const place = places.get(text);
      if (place) place.count++;
      else places.set(text, { a, b: -1, count: 1 });
    }
    for (let b = start; b < end; b++) {
      const place = places.get(after[b] ?? '');
      if (!place) continue;
      if (place.b >= 0) place.count++;
      place.b = b;
    }
    return [...places.values()].filter(({ b, count }) => b >= 0 && count === 1).map(({ a, b }) => [a, b]);
  }
}

/** The longest selection of the pairs whose second numbers rise as the first ones do. */
function longestRise(pairs: [number, number][]): [number, number][] {
  /** By length: the index of the pair with which a rise of that length can end lowest. */
  const ends: number[] = [];
  const previous: number[] = [];
  pairs.forEach(([, place], index) => {
    let low = 0;
    for (let high = ends.length; low < high;) {
      const middle = (low + high) >> 1;
      if ((pairs[ends[middle] ?? 0]?.[1] ?? 0) < place) low = middle + 1;
      else high = middle;
    }
    previous[index] = ends[low - 1] ?? -1;
    ends[low] = index;
  });
  const rise: [number, number][] = [];
  for (let index = ends.at(-1) ?? -1; index >= 0; index = previous[index] ?? -1) {
    const pair = pairs[index];
    if (pair) rise.unshift(pair);
  }
  return rise;
}
