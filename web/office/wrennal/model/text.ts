import type { WordStats } from '../../suite/contract/wrennal.ts';
import type { Item, Paragraph, TextItem } from './blocks.ts';
import { paragraphOf, paragraphsIn, placeOf, recordAt, type Point } from './places.ts';
import type { Doc } from './document.ts';

/** The text of paragraphs, counted in characters: what stands in the line counts as one, marks and floats as none. */

const ONE = new Set<Item['t']>(['tab', 'br', 'sym', 'note', 'noteNumber', 'math']);

export function ilen(item: Item): number {
  if (item.t === 'text') return item.text.length;
  if (item.t === 'drawing') return item.float ? 0 : 1;
  if (item.t === 'kept') return item.text?.length ? 1 : 0;
  return ONE.has(item.t) ? 1 : 0;
}

const lengths = new WeakMap<Paragraph, number>();

export function plen(p: Paragraph): number {
  let length = lengths.get(p);
  if (length === undefined) {
    length = p.runs.reduce((sum, item) => sum + ilen(item), 0);
    lengths.set(p, length);
  }
  return length;
}

/** Part of a text item. */
export const cut = (item: TextItem, from: number, to?: number): TextItem => ({
  ...item,
  text: item.text.slice(from, to),
});

/** The items before an offset, and those after it. Marks at the offset go with what is before, unless `marks` is "after". */
export function splitRuns(
  runs: readonly Item[],
  offset: number,
  { marks = 'before' }: { marks?: 'before' | 'after' } = {},
): [Item[], Item[]] {
  let left = offset;
  for (const [i, item] of runs.entries()) {
    const length = ilen(item);
    if (left === 0 && (length > 0 || marks === 'after')) return [runs.slice(0, i), runs.slice(i)];
    if (item.t === 'text' && left < length) {
      return [
        [...runs.slice(0, i), cut(item, 0, left)],
        [cut(item, left), ...runs.slice(i + 1)],
      ];
    }
    left -= length;
  }
  return [[...runs], []];
}

/** The items between two offsets of a paragraph. */
export function sliceRuns(runs: readonly Item[], from: number, to: number): Item[] {
  const [, after] = splitRuns(runs, from, { marks: 'after' });
  return splitRuns(after, to - from)[0];
}

function plain(item: Item): string {
  switch (item.t) {
    case 'text':
      return item.text.replaceAll('\u00ad', '').replaceAll('\u2011', '-');
    case 'tab':
      return '\t';
    case 'br':
      return item.type === 'line' ? '\n' : '';
    case 'sym':
      return item.char;
    case 'kept':
      return item.text ?? '';
    default:
      return '';
  }
}

/** What a reader would copy. */
export function textOf(runs: readonly Item[]): string {
  return runs.map(plain).join('');
}

/** The text between two places of one story, in which `separator` stands for each end of a paragraph. */
export function textRange(doc: Doc, from: Point, to: Point, separator: string): string {
  return paragraphsBetween(doc, from.key, to.key)
    .map((p) => {
      const [start, end] = [p.key === from.key ? from.o : 0, p.key === to.key ? to.o : plen(p)];
      return textOf(sliceRuns(p.runs, start, end));
    })
    .join(separator);
}

/** The paragraphs of a story from one to another, both included. */
export function paragraphsBetween(doc: Doc, from: number, to: number): Paragraph[] {
  const only = from === to ? paragraphOf(doc, from) : undefined;
  if (only) return [only];
  const [first, last] = [placeOf(doc, from), placeOf(doc, to)];
  if (!first || !last) return [];
  // What both have in common may be a cell or a text box.
  const shared = first.path.findIndex((step, i) => step !== last.path[i]);
  const common = first.path.slice(0, shared < 0 ? first.path.length : shared);
  const list = recordAt(doc, common.slice(0, common.lastIndexOf('blocks') + 1));
  const found: Paragraph[] = [];
  for (const p of paragraphsIn((list ?? []) as Parameters<typeof paragraphsIn>[0], {
    boxes: common.includes('runs'),
  })) {
    if (found.length > 0 || p.key === from) found.push(p);
    if (p.key === to) break;
  }
  return found;
}

type Counts = Omit<WordStats, 'paras'>;

const counts = new WeakMap<Paragraph, Counts>();
const CJK = /[\u3005-\u3007\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\u{20000}-\u{3ffff}]/gu;
const WORD = /[^\s\u2014\u2026\u3000-\u303f\uff00-\uff65]+/gu;

/** Each Chinese character counts as a word. A paragraph is counted once. */
export function countsOf(p: Paragraph): Counts {
  let known = counts.get(p);
  if (!known) {
    const text = textOf(p.runs);
    const own = text.match(CJK)?.length ?? 0;
    const words =
      text
        .replace(CJK, ' ')
        .match(WORD)
        ?.filter((word) => /[\p{L}\p{N}]/u.test(word)).length ?? 0;
    const plainText = text.replaceAll('\n', '');
    known = { words: own + words, chars: plainText.length, charsNoSp: plainText.replaceAll(/\s/g, '').length };
    counts.set(p, known);
  }
  return known;
}

export function statsOf(paragraphs: readonly Paragraph[]): WordStats {
  const all = paragraphs.map(countsOf);
  const sum = (key: keyof Counts) => all.reduce((total, counts) => total + counts[key], 0);
  const paras = all.filter(({ chars }) => chars > 0).length;
  return { words: sum('words'), chars: sum('chars'), charsNoSp: sum('charsNoSp'), paras };
}
