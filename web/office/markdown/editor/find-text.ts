import { textNodes, withoutZeroWidth } from './dom.ts';

type Place = [text: number, offset: number];

/** About where a passage begins in a text, and how long it is, in characters without white space. */
export interface Extent {
  at: number;
  length: number;
}

/** The occurrence that lies closest to a place. */
function closest(text: string, needle: string, wanted: number, from = 0): number {
  let best = text.indexOf(needle, from);
  for (let at = best; at >= 0 && Math.abs(at - wanted) <= Math.abs(best - wanted); at = text.indexOf(needle, at + 1)) {
    best = at;
  }
  return best;
}

/**
 * Finds a passage by its first and last words, whatever white space stands between them. Where they occur several times,
 * the extent decides; without one, the first occurrence.
 */
export function findTextRange(
  texts: readonly string[],
  start: string,
  end = '',
  extent: Extent = { at: 0, length: 0 },
): { from: Place; to: Place } | null {
  const squeeze = (text: string) => text.replace(/[\s\u200b]+/g, '');
  const first = squeeze(start);
  if (!first) return null;
  const places: Place[] = [];
  let flat = '';
  texts.forEach((text, index) => {
    for (let offset = 0; offset < text.length; offset++) {
      const character = text.charAt(offset);
      if (/[\s\u200b]/.test(character)) continue;
      flat += character;
      places.push([index, offset]);
    }
  });
  const at = closest(flat, first, extent.at);
  if (at < 0) return null;
  const last = squeeze(end);
  const tail = last ? closest(flat, last, at + extent.length - last.length, at + first.length) : -1;
  const from = places[at];
  const to = places[(tail < 0 ? at + first.length : tail + last.length) - 1];
  return from && to ? { from, to: [to[0], to[1] + 1] } : null;
}

export function passageRange(root: Element, start: string, end?: string, extent?: Extent): Range | null {
  const texts = textNodes(root);
  const found = findTextRange(
    texts.map(({ data }) => data),
    start,
    end,
    extent,
  );
  const [from, to] = [found && texts[found.from[0]], found && texts[found.to[0]]];
  if (!found || !from || !to) return null;
  const range = root.ownerDocument.createRange();
  range.setStart(from, found.from[1]);
  range.setEnd(to, found.to[1]);
  return range;
}

/** The match with a number, from 0, among those that lie within one piece of text. */
export function nthMatch(root: Element, query: string, nth: number): Range | null {
  const needle = query.trim().toLowerCase();
  let left = nth;
  if (!needle || left < 0) return null;
  for (const text of textNodes(root)) {
    const data = text.data.toLowerCase();
    for (let at = data.indexOf(needle); at >= 0; at = data.indexOf(needle, at + needle.length)) {
      if (left-- > 0) continue;
      const range = root.ownerDocument.createRange();
      range.setStart(text, at);
      range.setEnd(text, Math.min(text.length, at + needle.length));
      return range;
    }
  }
  return null;
}

/** The next match after the selection, and from the start again after the last. */
export function nextMatch(root: Element, query: string, selection: Selection): Range | null {
  const needle = query.toLowerCase();
  const texts = textNodes(root);
  let all = '';
  let from = 0;
  for (const text of texts) {
    if (text === selection.focusNode) from = all.length + selection.focusOffset;
    all += text.data.toLowerCase();
  }
  const next = all.indexOf(needle, from);
  let at = next < 0 ? all.indexOf(needle) : next;
  if (!needle || at < 0) return null;
  for (const text of texts) {
    if (at < text.length) {
      const range = root.ownerDocument.createRange();
      range.setStart(text, at);
      range.setEnd(text, Math.min(text.length, at + needle.length));
      return range;
    }
    at -= text.length;
  }
  return null;
}

const TEXT_BLOCKS = 'p, li, h1, h2, h3, h4, h5, h6, td, th, blockquote, pre';

export function blockWithText(root: Element, needle: string): Element | null {
  const holds = (block: Element) => withoutZeroWidth(block.textContent).includes(needle);
  return [...root.querySelectorAll(TEXT_BLOCKS)].find(holds) ?? [...root.children].find(holds) ?? null;
}
