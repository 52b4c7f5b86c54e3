import { EDGE, extentOf } from '../layout/paragraph.ts';
import type { Point } from '../model/places.ts';

/** Stands for what is in the line and is no text. */
const OTHER = '\ufffc';

interface Written {
  text: string;
  /** The first character's place in its paragraph. */
  from: number;
}

/** A paragraph's letters as the page has them, of which an input method has changed some. */
function lettersIn(paragraph: Element): Written {
  let text = '';
  let from: number | undefined;
  for (const node of paragraph.childNodes) {
    const extent = node instanceof Element ? extentOf(node) : undefined;
    if (node instanceof Element && !extent && node.matches('.lb, .away')) continue;
    if (extent) from ??= extent.from;
    const isText = !(node instanceof HTMLElement) || !(node.contentEditable === 'false' || node.matches('.tb, .pb'));
    const isBreak =
      extent && extent.to > extent.from && node instanceof Element && node.firstElementChild?.localName === 'br';
    if (extent && (!isText || isBreak)) text += OTHER.repeat(extent.to - extent.from);
    else text += (node.textContent ?? '').replaceAll(EDGE, '');
  }
  return { text, from: from ?? 0 };
}

const isHalf = (text: string, at: number): boolean => /^[\udc00-\udfff]/.test(text.charAt(at));

/** What an input method writes into a paragraph of the page, read back when it has finished. */
export class Composition {
  readonly paragraph: HTMLElement;
  private readonly before: Written;

  constructor(paragraph: HTMLElement) {
    this.paragraph = paragraph;
    this.before = lettersIn(paragraph);
  }

  /** The stretch that was replaced, and its new text. Null when all is as it was. */
  result(): { from: Point; to: Point; text: string } | null {
    const { text: old, from } = this.before;
    const { text: now } = lettersIn(this.paragraph);
    if (old === now) return null;
    const longest = Math.min(old.length, now.length);
    let start = 0;
    while (start < longest && old[start] === now[start]) start++;
    let same = 0;
    while (same < longest - start && old.at(-1 - same) === now.at(-1 - same)) same++;
    if (start > 0 && (isHalf(old, start) || isHalf(now, start))) start--;
    if (same > 0 && (isHalf(old, old.length - same) || isHalf(now, now.length - same))) same--;
    const key = Number(this.paragraph.dataset.key);
    const text = now.slice(start, now.length - same).replaceAll(OTHER, '');
    return { from: { key, o: from + start }, to: { key, o: from + old.length - same }, text };
  }
}
