import { INLINE_MARK } from '../headings.ts';
import { isElement, isText, nodeElement, withoutZeroWidth } from './dom.ts';
import { SPECIAL_BLOCK } from './library.ts';

// Underlines and faces stand in the Markdown as HTML tags, which the library shows as marks among the text. Here a
// block's text is a line of numbered places, on which marks take no room.

/** Where marks are written, and where they are painted: those of a table's cells are left as they are. */
export const UNDERLINE_BLOCK = 'p, h1, h2, h3, h4, h5, h6, li';
export const UNDERLINE_PAINT_BLOCK = `${UNDERLINE_BLOCK}, td, th`;

/** Marks that belong to a painted pair are hidden. */
export const UNDERLINE_MARK_CLASS = 'omd-u-mark';

/** These stand on their own within a list item, which has a line of places to itself. */
const NESTED_BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, table, div, hr';

const FACE_OPEN = /^<span\s+data-face="(fang|xiao|hei|kai)"\s*>$/i;
const SPAN_CLOSE = /^<\/span\s*>$/i;

export type Face = 'fang' | 'xiao' | 'hei' | 'kai';

interface StreamItem {
  node: Node;
  /** An "atom" is one place wide, and marks never enter it. */
  kind: 'text' | 'open' | 'close' | 'font' | 'atom';
  start: number;
  end: number;
}

export interface TextStream {
  block: Element;
  items: StreamItem[];
  length: number;
}

/** The block around a node that can hold marks of its own. */
export function underlineBlock(node: Node | null, root: Element, selector = UNDERLINE_BLOCK): HTMLElement | null {
  const block = nodeElement(node)?.closest<HTMLElement>(selector);
  if (!block || block === root || !root.contains(block)) return null;
  const pre = block.closest('pre');
  if ((pre && pre !== root) || block.closest(SPECIAL_BLOCK)) return null;
  return selector === UNDERLINE_BLOCK && block.closest('table') ? null : block;
}

export function underlineStream(block: Element): TextStream {
  const items: StreamItem[] = [];
  let length = 0;
  const add = (node: Node, kind: StreamItem['kind'], width: number) => {
    items.push({ node, kind, start: length, end: length + width });
    length += width;
  };
  const walk = (parent: Node) => {
    for (const node of parent.childNodes) {
      if (isText(node)) {
        add(node, 'text', withoutZeroWidth(node.data) ? node.length : 0);
      } else if (isElement(node) && !node.matches(NESTED_BLOCKS)) {
        const underline = underlineMarkKind(node);
        if (underline) add(node, underline, 0);
        else if (fontMarkInfo(node)) add(node, 'font', 0);
        else if (node.matches(`code, ${SPECIAL_BLOCK}`)) add(node, 'atom', 1);
        else walk(node);
      }
    }
  };
  walk(block);
  return { block, items, length };
}

function markText(element: Element): string {
  return element.matches(INLINE_MARK) ? withoutZeroWidth(element.textContent).trim() : '';
}

export function underlineMarkKind(element: Element): 'open' | 'close' | undefined {
  const text = markText(element);
  if (/^<u(?:\s[^>]*)?>$/i.test(text)) return 'open';
  return /^<\/u>$/i.test(text) ? 'close' : undefined;
}

export function fontMarkInfo(element: Element): { kind: 'open'; face: Face } | { kind: 'close'; face: '' } | null {
  const text = markText(element);
  const face = FACE_OPEN.exec(text)?.[1]?.toLowerCase();
  if (face) return { kind: 'open', face: face as Face };
  return SPAN_CLOSE.test(text) ? { kind: 'close', face: '' } : null;
}

/** The place of a selection's start or end. One inside an atom takes in the whole of it. */
export function underlineOffset(stream: TextStream, node: Node, offset: number, side: 'start' | 'end'): number {
  const { block, items, length } = stream;
  const atom = nodeElement(node)?.closest(`code, ${SPECIAL_BLOCK}`);
  if (atom && atom !== block && block.contains(atom)) {
    const item = items.find((candidate) => candidate.node.contains(atom));
    if (item) return item[side];
  }
  const own = items.find((item) => item.node === node && item.kind === 'text');
  if (own) return own.start + Math.min(offset, own.end - own.start);
  const point = (block.ownerDocument ?? document).createRange();
  point.setStart(node, offset);
  const next = items.find((item) => {
    const { parentNode } = item.node;
    return (
      parentNode && point.comparePoint(parentNode, [...parentNode.childNodes].indexOf(item.node as ChildNode)) >= 0
    );
  });
  return next?.start ?? length;
}

interface Pairing {
  pairs: [open: number, close: number][];
  /** The marks without a partner. */
  orphans: number[];
}

/** Pairs opening and closing marks like brackets; other kinds only take up their place in the list. */
export function pairUnderlineMarks(kinds: readonly (string | undefined)[]): Pairing {
  const pairs: Pairing['pairs'] = [];
  const orphans: number[] = [];
  const opened: number[] = [];
  kinds.forEach((kind, index) => {
    if (kind === 'open') opened.push(index);
    if (kind !== 'close') return;
    const open = opened.pop();
    if (open === undefined) orphans.push(index);
    else pairs.push([open, index]);
  });
  return { pairs: pairs.toSorted(([a], [b]) => a - b), orphans: [...orphans, ...opened].toSorted((a, b) => a - b) };
}

/**
 * Inserts a tag as a mark. A mark at the edge of bold, a link or the like goes outside of it, but not out of `stop`, so
 * that the tags of a pair stay nested as HTML wants it.
 */
export function insertInlineMark(block: Element, offset: number, html: string, stop: Element = block): void {
  const mark = (block.ownerDocument ?? document).createElement('code');
  mark.dataset.type = 'html-inline';
  mark.textContent = html;
  const items = underlineStream(block).items.filter(({ start, end }) => end > start);
  const split = items.find(({ kind, start, end }) => kind === 'text' && start < offset && offset < end);
  if (split) {
    (split.node as Text).splitText(offset - split.start).before(mark);
    return;
  }
  const closes = html.trim().startsWith('</');
  const anchor = closes ? items.findLast(({ end }) => end <= offset) : items.find(({ start }) => start >= offset);
  if (!anchor) {
    if (closes) block.prepend(mark);
    else block.append(mark);
    return;
  }
  let node = anchor.node as ChildNode;
  while (
    node.parentElement &&
    node.parentElement !== stop &&
    node.parentElement !== block &&
    atUnderlineEdge(node, closes)
  ) {
    node = node.parentElement;
  }
  if (closes) node.after(mark);
  else node.before(mark);
}

/** Whether nothing that shows follows the node (or stands before it) within its parent. */
function atUnderlineEdge(node: Node, last: boolean): boolean {
  const sibling = (from: Node) => (last ? from.nextSibling : from.previousSibling);
  for (let next = sibling(node); next; next = sibling(next)) {
    if (isText(next) ? withoutZeroWidth(next.data) : isElement(next) && next.localName !== 'wbr') return false;
  }
  return true;
}

/** The range's part in the block, as places. */
export function selectedPart(range: Range, stream: TextStream): [start: number, end: number] {
  const { block, length } = stream;
  const { startContainer, startOffset, endContainer, endOffset } = range;
  return [
    block.contains(startContainer) ? underlineOffset(stream, startContainer, startOffset, 'start') : 0,
    block.contains(endContainer) ? underlineOffset(stream, endContainer, endOffset, 'end') : length,
  ];
}

/** The blocks in the selection that can hold marks. */
export function selectedMarkBlocks(root: Element, range: Range): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(UNDERLINE_BLOCK)].filter(
    (block) => underlineBlock(block, root) === block && range.intersectsNode(block),
  );
}

/** From one place of a block's text to another. */
export type Span = readonly [start: number, end: number];

/** A block's underlines and the marks that make them. Empty pairs and marks without a partner stay as they are. */
export function underlinesIn(block: Element): { spans: Span[]; marks: Element[] } {
  const items = underlineStream(block).items.filter(({ kind }) => kind === 'open' || kind === 'close');
  const found = pairUnderlineMarks(items.map(({ kind }) => kind)).pairs.flatMap(([open, close]) => {
    const [from, to] = [items[open], items[close]];
    return from && to && from.start < to.start
      ? [{ span: [from.start, to.start] as const, marks: [from.node, to.node] }]
      : [];
  });
  return { spans: found.map(({ span }) => span), marks: found.flatMap(({ marks }) => marks as Element[]) };
}
