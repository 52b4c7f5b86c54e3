import type { Point } from '../model/places.ts';
import { EDGE, type Extent, extentOf } from './paragraph.ts';

/** Between places in the text and places in the page's elements. */

const paragraphOf = (node: Node): HTMLElement | null =>
  (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('.wp') ?? null;

/** The children that show text, in its order. */
function pieces(paragraph: Element): { element: HTMLElement; extent: Extent }[] {
  return Array.from(paragraph.children as HTMLCollectionOf<HTMLElement>).flatMap((element) => {
    const extent = extentOf(element);
    return extent ? [{ element, extent }] : [];
  });
}

/** Letters that one can write among, unlike those of a field or a note's number. */
function plainText(element: HTMLElement, { from, to }: Extent): Text | null {
  const text = element.firstChild;
  const isPlain = text instanceof Text && text.length === to - from && element.contentEditable !== 'false';
  return isPlain ? text : null;
}

/** The place in the text of a place in the DOM; null outside any paragraph. */
export function pointAtDom(node: Node, offset: number): Point | null {
  const paragraph = paragraphOf(node);
  if (!paragraph) return null;
  const key = Number(paragraph.dataset.key);
  const all = pieces(paragraph);
  const [first, last] = [all[0], all.at(-1)];
  if (!first || !last) return { key, o: 0 };
  if (node === paragraph) {
    const after = Array.from(paragraph.childNodes).slice(offset);
    const next = all.find(({ element }) => after.includes(element));
    return { key, o: next ? next.extent.from : last.extent.to };
  }
  const inside = all.find(({ element }) => element.contains(node));
  if (!inside) return { key, o: first.extent.from };
  const { element, extent } = inside;
  if (node === plainText(element, extent)) return { key, o: extent.from + offset };
  return { key, o: offset === 0 ? extent.from : extent.to };
}

/** Where a place in the text is in the page; null while its page has no content. */
export function domOf(root: ParentNode, { key, o }: Point): { node: Node; offset: number } | null {
  let found: { node: Node; offset: number } | null = null;
  for (const paragraph of root.querySelectorAll<HTMLElement>(`.wp[data-key="${key}"]`)) {
    // Text boxes are edited within drawings that are not.
    if (paragraph.closest<HTMLElement>('[contenteditable]')?.contentEditable === 'false') continue;
    for (const { element, extent } of pieces(paragraph)) {
      if (o < extent.from || o > extent.to) continue;
      // The space at which a line was broken has no place to show a caret in.
      if (found && o === extent.from && element.classList.contains('gap')) return found;
      const text = plainText(element, extent);
      const isEdge = element.classList.contains('edge');
      if (isEdge && element.firstChild) return { node: element.firstChild, offset: EDGE.length };
      const place = Array.from(paragraph.childNodes).indexOf(element);
      if (text) found = { node: text, offset: o - extent.from };
      else found = { node: paragraph, offset: o > extent.from ? place + 1 : place };
      // What stands for no letter at all leaves the caret to its neighbours.
      if (extent.from === extent.to && element.contentEditable === 'false') continue;
      // At a border the caret belongs to what comes before it, unless that is on another line or page.
      if (o < extent.to || extent.from === extent.to) return found;
    }
  }
  return found;
}

/** The place nearest to a point of the window. */
export function pointAtPosition(root: HTMLElement, x: number, y: number): Point | null {
  const caret = document.caretPositionFromPoint(x, y);
  const own = caret && root.contains(caret.offsetNode) ? pointAtDom(caret.offsetNode, caret.offset) : null;
  if (own) return own;
  const distance = ({ left, right, top, bottom }: DOMRect) =>
    Math.max(0, top - y, y - bottom) * 1000 + Math.max(0, left - x, x - right);
  const near = Array.from(root.querySelectorAll<HTMLElement>('.wp'), (element) => ({
    element,
    rect: element.getBoundingClientRect(),
  })).sort((a, b) => distance(a.rect) - distance(b.rect))[0];
  if (!near) return null;
  const { element, rect } = near;
  const inside = document.caretPositionFromPoint(
    Math.min(Math.max(x, rect.left + 1), rect.right - 1),
    Math.min(Math.max(y, rect.top + 1), rect.bottom - 1),
  );
  if (inside && element.contains(inside.offsetNode)) return pointAtDom(inside.offsetNode, inside.offset);
  const all = pieces(element);
  return { key: Number(element.dataset.key), o: (y < rect.top ? all[0]?.extent.from : all.at(-1)?.extent.to) ?? 0 };
}
