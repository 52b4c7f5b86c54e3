/*
 * Decides whether a selection lies in a single heading and which one. Each boundary is resolved to
 * a heading by headingFrom, and headingOfRange accepts the range only if both give the same
 * element; a collapsed range needs just its start.
 */
import { HEADING_TAGS } from '../headings.ts';
import { isElement, isText, nodeElement, selectedRange, withoutZeroWidth } from './dom.ts';
import { CONTENT_ROOT, SPECIAL_BLOCK } from './library.ts';

function asHeading(node?: Node | null): Element | null {
  if (!isElement(node) || !node.matches(HEADING_TAGS) || node.closest(SPECIAL_BLOCK)) return null;
  // The content root may itself be a pre; a heading inside any other pre is not counted.
  const pre = node.closest('pre');
  return pre && !pre.matches(CONTENT_ROOT) ? null : node;
}

/**
 * The heading that a boundary of a selection belongs to. One made by a triple click ends at the start of the next block
 * and still lies in the heading.
 */
export function headingFrom(container: Node, offset: number, side: 'start' | 'end'): Element | null {
  const around = asHeading(nodeElement(container)?.closest(HEADING_TAGS));
  if (around) return around;
  if (!isElement(container)) {
    const { parentElement } = container;
    // Offset 0 in a first child is the same place as offset 0 in its parent, so the search moves
    // up a level.
    const isFirst = side === 'end' && offset === 0 && parentElement?.firstChild === container;
    return isFirst ? headingFrom(parentElement, 0, 'end') : null;
  }
  const isBlank = (node: Node) => isText(node) && !withoutZeroWidth(node.data).trim();
  if (side === 'end' && offset === 0) {
    let node = container.previousSibling;
    while (node && isBlank(node)) node = node.previousSibling;
    return asHeading(node);
  }
  const children = [...container.childNodes];
  // Looks into the selection from its boundary: an end at offset 2 tries child 1, then child 0,
  // while a start at offset 2 goes on from child 2.
  const from = side === 'end' ? children.slice(0, offset).toReversed() : children.slice(offset);
  return asHeading(from.find((node) => !isBlank(node)));
}

export function headingOfRange(range: Range): Element | null {
  const start = headingFrom(range.startContainer, range.startOffset, 'start');
  if (range.collapsed) return start;
  return headingFrom(range.endContainer, range.endOffset, 'end') === start ? start : null;
}

export function selectionInHeading(doc: Document): boolean {
  const range = selectedRange(doc);
  return range !== null && headingOfRange(range) !== null;
}
