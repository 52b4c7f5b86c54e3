import { esc, parse as parseTree, source, tagEnd, type XmlElement } from './xml-tree.ts';

/** The characters from `start` up to `end` become `value`. Equal bounds insert. */
export interface XmlEdit {
  start: number;
  end: number;
  value: unknown;
}

/** Of a worksheet, the cells are most of the text, and a tree of them would take gigabytes. They stay text. */
const VERBATIM = ['sheetData'];

/** A well-formed text as a tree that knows its source. The cells of a worksheet stay one verbatim text. */
export function parse(text: string): XmlElement {
  return parseTree(text, { keepWhitespace: true, source: true, strict: true, verbatim: VERBATIM });
}

/** The tree of a text in which nothing is left verbatim. */
export function parseWhole(text: string): XmlElement {
  return parseTree(text, { keepWhitespace: true, source: true, strict: true });
}

/** Edits may touch but not overlap. Of several insertions at one place, the last comes first. */
export function patch(text: string, edits: readonly XmlEdit[]): string {
  const pieces: string[] = [];
  let bound = text.length;
  for (const { start, end, value } of edits.toSorted((a, b) => b.start - a.start || b.end - a.end)) {
    if (!(start >= 0 && end >= start && end <= bound)) throw new Error('Overlapping XML edits');
    pieces.push(text.slice(end, bound), String(value));
    bound = start;
  }
  if (pieces.length === 0) return text;
  pieces.push(text.slice(0, bound));
  return pieces.reverse().join('');
}

/** For an attribute that stands in the text already, in quotes of either kind. */
export const escapeValue = (value: unknown): string => esc(value).replaceAll("'", '&apos;');

/** An element's own characters in the text it was parsed from; undefined for one that has none or never ended. */
export function placeOf(
  element: XmlElement,
): { text: string; start: number; openEnd: number; end: number } | undefined {
  const place = source.get(element);
  if (!place || place.end === null) return undefined;
  return { text: place.text, start: place.start, openEnd: place.openEnd, end: place.end };
}

/** `placeOf` for an element of a tree that `parse` made, where every element has a place. */
export function placed(element: XmlElement): { text: string; start: number; openEnd: number; end: number } {
  const place = placeOf(element);
  if (!place) throw new Error(`The element ${element.nodeName} has no source text`);
  return place;
}

/**
 * The elements in whose start tags the pattern is found, in document order. Branches without any are passed over unread:
 * going through all attributes of a long part takes longer than parsing it.
 */
export function elementsMentioning(root: XmlElement, pattern: RegExp): XmlElement[] {
  const mentions = Array.from(placed(root).text.matchAll(pattern), ({ index }) => index);
  const found: XmlElement[] = [];
  const waiting = [root];
  let next = 0;
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    const { start, openEnd, end } = placed(element);
    while ((mentions[next] ?? start) < start) next++;
    const mention = mentions[next] ?? Infinity;
    if (mention < openEnd) found.push(element);
    if (mention < end) waiting.push(...element.children.toReversed());
  }
  return found;
}

/** Where a start tag takes further attributes: before its ">" or "/>". */
export function attributesEnd({ text, openEnd }: { text: string; openEnd: number }): number {
  return text[openEnd - 2] === '/' ? openEnd - 2 : openEnd - 1;
}

/** The root element's start tag, found without parsing; null when something unusual stands before it. */
export function rootTag(text: string): { tag: string; start: number; end: number } | null {
  let start = text.indexOf('<');
  while (text.startsWith('<?', start) || text.startsWith('<!--', start)) {
    const mark = text[start + 1] === '?' ? '?>' : '-->';
    const end = text.indexOf(mark, start);
    start = end < 0 ? -1 : text.indexOf('<', end);
  }
  if (start < 0 || text[start + 1] === '!') return null;
  const close = tagEnd(text, start);
  return close < 0 ? null : { tag: text.slice(start, close + 1), start, end: close + 1 };
}

/** Sets the root element of one text into another; what stands around the root there stays. */
export function partXML(text: string, generated: string): string {
  const root = parse(generated);
  const fresh = placed(root);
  // The old root is only looked for, as parsing a long part takes its time.
  const start = rootTag(text)?.start ?? -1;
  const end = text.indexOf('>', text.lastIndexOf(`</${root.nodeName}`)) + 1;
  const found = start >= 0 && end > start && text.startsWith(`<${root.nodeName}`, start);
  const old = found ? { text, start, end } : placed(parse(text));
  return old.text.slice(0, old.start) + fresh.text.slice(fresh.start, fresh.end) + old.text.slice(old.end);
}
