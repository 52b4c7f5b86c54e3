import type { Item, Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import {
  blockAt,
  blocksAt,
  paragraphOf,
  paragraphsIn,
  type Path,
  placeOf,
  type Point,
  type Selection,
} from '../model/places.ts';
import { ilen, plen } from '../model/text.ts';

/** Steps of the caret through the text. Those from line to line need the page, and are in `lines.ts`. */

/** The paragraph after or before another in the same text, in tables as well. */
export function neighbour(doc: Doc, key: number, step: 1 | -1): Paragraph | undefined {
  const place = placeOf(doc, key);
  if (!place) return undefined;
  const { path, i } = place;
  const blocks = blocksAt(doc, path);
  for (let at = i + step; at >= 0 && at < blocks.length; at += step) {
    const block = blocks[at];
    const inside = block ? Array.from(paragraphsIn([block])) : [];
    const found = inside.at(step > 0 ? 0 : -1);
    if (found) return found;
  }
  return outside(doc, path, step);
}

/** From the end of a cell to the next one, and from the last cell to what follows the table. */
function outside(doc: Doc, path: Path, step: 1 | -1): Paragraph | undefined {
  const at = path.lastIndexOf('rows');
  if (at < 0 || path.lastIndexOf('content') > at) return undefined;
  const place = { path: path.slice(0, at - 1), i: path[at - 1] as number };
  const table = blockAt(doc, place);
  if (table?.t !== 'tbl') return undefined;
  const cells = table.rows.flatMap((row) => row.cells);
  const own = table.rows[path[at + 1] as number]?.cells[path[at + 3] as number];
  for (let i = cells.findIndex((cell) => cell === own) + step; i >= 0 && i < cells.length; i += step) {
    const cell = cells[i];
    const found = cell && cell.tcPr.merge !== 'continue' && Array.from(paragraphsIn(cell.blocks)).at(step > 0 ? 0 : -1);
    if (found) return found;
  }
  return neighbour(doc, table.key, step);
}

/** A paragraph's characters, in which every other thing in the line is one sign. */
export function signsOf({ runs }: Pick<Paragraph, 'runs'>): string {
  return runs.map((item) => (item.t === 'text' ? item.text : '\ufffc'.repeat(ilen(item)))).join('');
}

export type Unit = 'letter' | 'word';

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
const words = new Intl.Segmenter(undefined, { granularity: 'word' });
/** No letter is made of more signs. */
const LONGEST = 40;

function letterAfter(text: string, o: number): number {
  const [first] = letters.segment(text.slice(o, o + LONGEST));
  return o + (first?.segment.length ?? 1);
}

function letterBefore(text: string, o: number): number {
  const from = Math.max(0, o - LONGEST);
  const last = Array.from(letters.segment(text.slice(from, o))).at(-1);
  return o - (last?.segment.length ?? 1);
}

/** The next word's beginning. */
function wordAfter(text: string, o: number): number {
  let isPast = false;
  for (const { index, segment } of words.segment(text)) {
    const end = index + segment.length;
    if (end <= o) continue;
    const isSpace = segment.trim() === '';
    if (isPast && !isSpace) return index;
    isPast = true;
  }
  return text.length;
}

function wordBefore(text: string, o: number): number {
  const before = Array.from(words.segment(text)).filter(({ index }) => index < o);
  return before.findLast(({ segment }) => segment.trim() !== '')?.index ?? 0;
}

/** The word at an offset. */
export function wordAt(p: Paragraph, o: number): { start: number; end: number } {
  const text = signsOf(p);
  const found = words.segment(text).containing(Math.min(o, Math.max(0, text.length - 1)));
  return found ? { start: found.index, end: found.index + found.segment.length } : { start: 0, end: 0 };
}

/** Items that are in the text but not on the page. */
function isShown(doc: Doc, p: Paragraph, item: Item): boolean {
  return cascadeOf(doc).run(p, item).hidden !== true;
}

/** The next place that the caret can be at, over text that does not show. */
function past(doc: Doc, p: Paragraph, o: number, step: 1 | -1): number {
  let at = 0;
  for (const item of p.runs) {
    const end = at + ilen(item);
    const isInside = step > 0 ? o > at && o <= end : o >= at && o < end;
    if (isInside && !isShown(doc, p, item)) return step > 0 ? past(doc, p, end + 1, step) : Math.max(0, at);
    at = end;
  }
  return Math.min(o, at);
}

/** One letter or word on or back, from paragraph to paragraph too. */
export function step(doc: Doc, from: Point, direction: 1 | -1, unit: Unit): Point {
  const p = paragraphOf(doc, from.key);
  if (!p) return from;
  const length = plen(p);
  const isAtEnd = direction > 0 ? from.o >= length : from.o <= 0;
  if (isAtEnd) {
    const next = neighbour(doc, from.key, direction);
    return next ? { key: next.key, o: direction > 0 ? 0 : plen(next) } : from;
  }
  const text = signsOf(p);
  const [after, before] = unit === 'word' ? [wordAfter, wordBefore] : [letterAfter, letterBefore];
  const o = direction > 0 ? after(text, from.o) : before(text, from.o);
  return { key: from.key, o: past(doc, p, o, direction) };
}

/** The first or the last place of the text that a place is in: a story or a text box. */
export function endOfText(doc: Doc, key: number, direction: 1 | -1): Point {
  let path = placeOf(doc, key)?.path ?? [];
  for (let at = path.lastIndexOf('rows'); at > path.lastIndexOf('content'); at = path.lastIndexOf('rows'))
    path = path.slice(0, at - 1);
  const all = Array.from(paragraphsIn(blocksAt(doc, path)));
  const p = all.at(direction > 0 ? -1 : 0);
  return p ? { key: p.key, o: direction > 0 ? plen(p) : 0 } : { key, o: 0 };
}

/** All of the text that a place is in. */
export const wholeText = (doc: Doc, key: number): Selection => ({
  a: endOfText(doc, key, -1),
  f: endOfText(doc, key, 1),
});
