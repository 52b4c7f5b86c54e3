import { matchInOrder } from './match-in-order.ts';

const WORDS = /[\p{L}\p{N}]+|[ \t]+|[^]/gu;

/** `text` with the edits that turned `before`, which says the same in other signs, into `after`. */
export function applyEdits(text: string, before: string, after: string): string | undefined {
  if (text === before) return after;
  const own = wordsOf(text);
  const [old, now] = [wordsOf(withoutFill(before)), wordsOf(withoutFill(after))];
  const places = new Map(matchInOrder(old, own));
  const parts: string[] = [];
  let [done, from, start] = [0, 0, 0];
  for (const [a, b] of [...matchInOrder(old, now), [old.length, now.length] as const]) {
    if (from < a || start < b) {
      const edit = widenEdit(from, a, old.length, places, own.length);
      if (edit.start < done) return undefined;
      parts.push(...own.slice(done, edit.start), ...old.slice(edit.from, from));
      parts.push(...now.slice(start, b), ...old.slice(a, edit.to));
      done = edit.end;
    }
    from = a + 1;
    start = b + 1;
  }
  return [...parts, ...own.slice(done)].join('');
}

const wordsOf = (text: string): string[] => text.match(WORDS) ?? [];

/** What only makes the columns of a table even, or a line below a heading as long as that, is no edit. */
function withoutFill(text: string): string {
  return text
    .replace(/^\|.*$/gm, (row) => row.replace(/ {2,}/g, ' '))
    .replace(/^[|: =-]+$/gm, (line) => line.replace(/([-=])\1+/g, '$1'));
}

/** The place in the text of an edit between two words, with the words around it that the text writes otherwise. */
function widenEdit(from: number, to: number, length: number, places: Map<number, number>, ownLength: number) {
  const startOf = (index: number) => places.get(index);
  const endOf = (index: number) => {
    const place = places.get(index);
    return place === undefined ? undefined : place + 1;
  };
  if (from === to) {
    // Nothing is taken away: what only the text has there stays.
    const place = endOf(from - 1) ?? startOf(from);
    if (place !== undefined) return { from, to, start: place, end: place };
  }
  let [first, last] = [from, to];
  while (first > 0 && startOf(first) === undefined && endOf(first - 1) === undefined) first--;
  while (last < length && endOf(last - 1) === undefined && startOf(last) === undefined) last++;
  const start = startOf(first) ?? endOf(first - 1) ?? 0;
  const end = endOf(last - 1) ?? startOf(last) ?? ownLength;
  return { from: first, to: last, start, end: Math.max(start, end) };
}
