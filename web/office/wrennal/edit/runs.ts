import { equal } from '../../suite/core/data.ts';
import { edited } from '../../suite/source/origins.ts';
import type { Item, TextItem } from '../model/blocks.ts';
import { ilen, splitRuns } from '../model/text.ts';

/**
 * Steps from one paragraph's items to the next. Marks of fields, bookmarks, comments and controls have no length, so where
 * text goes in or out among them is decided here.
 */

const ENDS: Partial<Record<Item['t'], Item['t']>> = { bme: 'bms', cme: 'cms', sdte: 'sdts', we: 'ws', fe: 'fb' };
const BEGINS = new Set<Item['t'] | undefined>(Object.values(ENDS));

const idOf = (item: Item): string => ('id' in item ? item.id : '');

/** The items before and after the place at which text is typed: behind what ends there, before what begins there. */
export function splitAt(runs: readonly Item[], o: number): [Item[], Item[]] {
  const [left, right] = splitRuns(runs, o, { marks: 'after' });
  const open: Item['t'][] = [];
  let at = 0;
  for (const [i, item] of right.entries()) {
    if (ilen(item) > 0) break;
    const begin = ENDS[item.t];
    // An empty control is there to be filled.
    if (item.t === 'sdts' && right[i + 1]?.t === 'sdte') at = i + 1;
    else if (begin && open.includes(begin)) open.splice(open.lastIndexOf(begin), 1);
    else if (begin && !(item.t === 'sdte' && right[i - 1]?.t === 'sdts')) at = i + 1;
    else if (BEGINS.has(item.t)) open.push(item.t);
  }
  return [[...left, ...right.slice(0, at)], right.slice(at)];
}

/** Which side of the removed text a mark stands on: before it, in it or after it. */
type Zone = 0 | 1 | 2;

interface Mark {
  item: Item;
  zone: Zone;
}

/** The marks that go with the text among them. */
function goneWith(marks: readonly Mark[]): ReadonlySet<Item> {
  const gone = new Set<Item>();
  const open: { item: Item; zone: Zone; inner: Item[] }[] = [];
  for (const { item, zone } of marks) {
    const begin = ENDS[item.t];
    if (item.t === 'instr' || item.t === 'fs') open.findLast(({ item: { t } }) => t === 'fb')?.inner.push(item);
    else if (BEGINS.has(item.t)) open.push({ item, zone, inner: [] });
    else if (begin) {
      const at = open.findLastIndex(({ item: other }) => other.t === begin && idOf(other) === idOf(item));
      const [pair] = at < 0 ? [] : open.splice(at, 1);
      // A field without its result is gone; bookmarks and controls at the border may be filled again.
      const isResult = begin === 'fb' || begin === 'ws';
      const goes = isResult ? pair?.zone !== zone || zone === 1 : pair?.zone === 1 && zone === 1;
      if (pair && goes) for (const each of [pair.item, item, ...pair.inner]) gone.add(each);
    } else if (zone === 1) {
      const isRange = ({ item: other }: { item: Item }) => other.t === 'cms' && idOf(other) === idOf(item);
      if (item.t !== 'cm' || !marks.some((mark) => isRange(mark) && !gone.has(mark.item))) gone.add(item);
    }
  }
  return gone;
}

/** The text between two offsets with the marks in it and at its borders, and what stands around that. */
function marksIn(runs: readonly Item[], from: number, to: number): { head: Item[]; marks: Mark[]; tail: Item[] } {
  const [head, rest] = splitRuns(runs, from, { marks: 'after' });
  const inside: Mark[] = [];
  const [pieces, tail] = splitRuns(rest, to - from, { marks: 'after' });
  let at = 0;
  for (const item of pieces) {
    if (ilen(item) === 0) inside.push({ item, zone: at === 0 ? 0 : 1 });
    at += ilen(item);
  }
  const next = tail.findIndex((item) => ilen(item) > 0);
  const marks = next < 0 ? tail : tail.slice(0, next);
  inside.push(...marks.map((item) => ({ item, zone: from === to ? 0 : 2 }) as const));
  return { head, marks: inside, tail: tail.slice(marks.length) };
}

/** What is left of the items before and after a gap when the text between two offsets goes. */
export function withoutText(runs: readonly Item[], from: number, to: number): { before: Item[]; after: Item[] } {
  const { head, marks, tail } = marksIn(runs, from, to);
  const gone = goneWith(marks);
  const left = marks.filter(({ item }) => !gone.has(item));
  return {
    before: [...head, ...left.flatMap(({ item, zone }) => (zone < 2 ? [item] : []))],
    after: [...left.flatMap(({ item, zone }) => (zone === 2 ? [item] : [])), ...tail],
  };
}

const IN_RUNS = new Set<Item['t']>(['fb', 'instr', 'fs', 'fe', 'drawing']);

/** What has no length, stands in runs as text does, and goes with the text between two offsets: fields and drawings. */
export const takenAlong = (runs: readonly Item[], from: number, to: number): ReadonlySet<Item> =>
  new Set(Array.from(goneWith(marksIn(runs, from, to).marks)).filter(({ t }) => IN_RUNS.has(t)));

const isAlike = (a: Item, b: Item): boolean =>
  a.link === b.link && a.ins === b.ins && a.del === b.del && (a.rPr === b.rPr || equal(a.rPr, b.rPr));

/** Two lists of items as one. Texts that look the same where they meet become one again. */
export function joined(before: readonly Item[], after: readonly Item[]): Item[] {
  const [last, next] = [before.at(-1), after[0]];
  if (last?.t !== 'text' || next?.t !== 'text' || !isAlike(last, next)) return [...before, ...after];
  const whole: TextItem = edited(last, { text: last.text + next.text });
  return [...before.slice(0, -1), whole, ...after.slice(1)];
}

/** The items with others put in at an offset. */
export function withItems(runs: readonly Item[], o: number, items: readonly Item[]): Item[] {
  const [before, after] = splitAt(runs, o);
  return joined(joined(before, items), after);
}

/**
 * A stretch of items with a plain text in the place of what they show. Bookmarks and the like stay, and a control within
 * the stretch keeps it as it is.
 */
export function filled(items: readonly Item[], text: string): Item[] {
  if (items.some(({ t }) => t === 'sdts')) return [...items];
  const rPr = { ...items.find(({ t }) => t === 'text' || t === 'sym')?.rPr };
  const kept = items.filter((item) => ilen(item) === 0 && !['fb', 'fs', 'fe'].includes(item.t));
  const lines = text
    .split(/\r?\n/)
    .flatMap((line, i): Item[] => [
      ...(i > 0 ? [{ t: 'br', type: 'line', rPr } as const] : []),
      ...(line ? [{ t: 'text', text: line, rPr } as const] : []),
    ]);
  return [...kept, ...lines];
}
