/*
 * Toggles underlines, which are stored as pairs of inline tags, and draws them as a CSS highlight
 * without wrapping the text. toggleUnderline turns the selection into start and end places per
 * block, computes the new spans, and replaces the block's tags by fresh ones. paintMarkScope works
 * the other way: from mutation records it picks the changed blocks, pairs their tags and registers
 * a Range for each pair. The highlight set in the frame's window is shared by all blocks, so
 * painting one block has to carry over the ranges of the others.
 */
import { INLINE_MARK } from '../headings.ts';
import { isElement, nodeElement, placeCaretAt, selectedRange, withoutZeroWidth } from './dom.ts';
import { faceSpansIn, paintInlineFont, rewriteFaceMarks, stripPlainMarks } from './faces.ts';
import { contentRoot, dispatchEditorInput, SPECIAL_BLOCK } from './library.ts';
import {
  insertInlineMark,
  pairUnderlineMarks,
  selectedMarkBlocks,
  selectedPart,
  type Span,
  UNDERLINE_MARK_CLASS,
  UNDERLINE_PAINT_BLOCK,
  underlineBlock,
  underlineMarkKind,
  underlinesIn,
  underlineStream,
} from './mark-stream.ts';

const UNDERLINE_HIGHLIGHT = 'omd-underline';

/** Underlines the selection, or takes the underline off when all of it has one. */
export function toggleUnderline(doc: Document): true {
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  if (!root || !range || range.collapsed || !root.contains(range.commonAncestorContainer)) return true;
  const clips = selectedMarkBlocks(root, range).flatMap((block) => {
    const [start, end] = selectedPart(range, underlineStream(block));
    return start < end ? [{ block, start, end, ...underlinesIn(block) }] : [];
  });
  if (clips.length === 0) return true;
  // One clip that isn't fully underlined makes the whole action add: with one paragraph underlined
  // and the next plain, both end up underlined.
  const remove = clips.every(({ spans, start, end }) => underlineCovered(spans, start, end));
  for (const { block, start, end, spans, marks } of clips) {
    rewriteUnderline(block, toggleUnderlineSpans(spans, start, end, remove), marks);
    // The face spans are read only now, from the block as it stands with its new underline tags.
    rewriteFaceMarks(block, faceSpansIn(block));
  }
  dispatchEditorInput(root, 'formatUnderline');
  return true;
}

function mergeUnderlineSpans(spans: readonly Span[]): Span[] {
  const merged: [number, number][] = [];
  // Spans that touch are joined as well: [0,3] and [3,5] become [0,5]. The pairs are built anew,
  // so the caller's spans stay unchanged.
  for (const [start, end] of spans.toSorted(([a], [b]) => a - b)) {
    const last = merged.at(-1);
    if (last && start <= last[1]) last[1] = Math.max(last[1], end);
    else merged.push([start, end]);
  }
  return merged;
}

export function underlineCovered(spans: readonly Span[], start: number, end: number): boolean {
  // Merging first lets two touching spans cover a selection together. An empty selection is never
  // covered.
  return start < end && mergeUnderlineSpans(spans).some(([from, to]) => from <= start && end <= to);
}

export function toggleUnderlineSpans(
  spans: readonly Span[],
  start: number,
  end: number,
  remove = underlineCovered(spans, start, end),
): Span[] {
  const merged = mergeUnderlineSpans(spans);
  if (start >= end) return merged;
  if (!remove) return mergeUnderlineSpans([...merged, [start, end]]);
  // Each span leaves what lies before and behind the selection: [2,10] without 4 to 6 gives [2,4]
  // and [6,10]. For a span outside it, such as [12,15], the first part comes out as [12,4] and the
  // filter drops it.
  const rest = merged.flatMap(([from, to]): Span[] => {
    return [
      [from, Math.min(to, start)],
      [Math.max(from, end), to],
    ];
  });
  return rest.filter(([from, to]) => from < to);
}

/**
 * Expects spans in order and without overlap, as toggleUnderlineSpans returns them.
 */
function rewriteUnderline(block: Element, spans: readonly Span[], marks: readonly Element[]): void {
  for (const mark of marks) mark.remove();
  // From the end, so that the places before stay right.
  for (const [start, end] of spans.toReversed()) {
    // Read anew for each span, because the tags inserted before have changed the nodes.
    const items = underlineStream(block).items.filter((item) => item.end > item.start);
    // An item that only touches the span is left out: with items 0 to 4 and 4 to 9, the span [4,9]
    // begins at the second. The nearest element around first and last then serves as the same
    // limit for both tags.
    const first = items.find((item) => item.end > start)?.node;
    const last = items.findLast((item) => item.start < end)?.node;
    let stop = block;
    if (first && last) {
      const both = block.ownerDocument.createRange();
      both.setStartBefore(first);
      both.setEndAfter(last);
      const ancestor = nodeElement(both.commonAncestorContainer);
      if (ancestor && block.contains(ancestor)) stop = ancestor;
    }
    // The closing tag goes in first, so that the start place is still right for the opening one.
    insertInlineMark(block, end, '</u>', stop);
    insertInlineMark(block, start, '<u>', stop);
  }
}

/** The frame's own window, whose highlights are another set than the page's. */
type HighlightWindow = Window & {
  CSS?: { highlights?: Map<string, Set<Range>> };
  Highlight?: new (...ranges: Range[]) => Set<Range>;
};

/** Draws the text between paired marks as underlined and hides the marks; tells how many texts that are. */
export function paintUnderline(root: HTMLElement, block?: HTMLElement): number {
  const doc = root.ownerDocument;
  const { CSS: css, Highlight } = (doc.defaultView ?? {}) as HighlightWindow;
  const highlights = css?.highlights;
  if (!highlights || !Highlight) return 0;
  const registered = [...(highlights.get(UNDERLINE_HIGHLIGHT) ?? [])];
  // A shortcut for typing in plain text: nothing is drawn anywhere and the block has no marks.
  if (block && registered.length === 0 && !block.querySelector(INLINE_MARK)) return 0;
  // A range whose text is gone has shrunk to a place in what is left.
  const isElsewhere = ({ startContainer, collapsed }: Range) =>
    !collapsed && startContainer.isConnected && !block?.contains(startContainer);
  const others = block ? registered.filter(isElsewhere) : [];

  // Marks are paired within their own block, so an opening tag can't reach into the next
  // paragraph.
  const groups = new Map<Element, Element[]>();
  for (const mark of (block ?? root).querySelectorAll(INLINE_MARK)) {
    const owner = underlineMarkKind(mark) && underlineBlock(mark, root, UNDERLINE_PAINT_BLOCK);
    if (owner) groups.set(owner, [...(groups.get(owner) ?? []), mark]);
  }
  const painted = [...groups.values()].flatMap(paintMarks);
  const ranges = [...others, ...painted];
  if (ranges.length === 0) highlights.delete(UNDERLINE_HIGHLIGHT);
  else if (painted.length > 0 || others.length < registered.length) {
    // Set only when something was painted or dropped. If the one range of this block is gone, two
    // others out of three registered are enough to get here; with nothing changed the old set
    // stays.
    highlights.set(UNDERLINE_HIGHLIGHT, new Highlight(...ranges));
  }
  leaveHiddenMark(doc);
  return painted.length;
}

function paintMarks(marks: Element[]): Range[] {
  return pairUnderlineMarks(marks.map(underlineMarkKind)).pairs.flatMap(([open, close]) => {
    const [from, to] = [marks[open], marks[close]];
    if (!from || !to) return [];
    const range = from.ownerDocument.createRange();
    range.setStartAfter(from);
    range.setEndBefore(to);
    // An image or code has no text of its own to show here, yet still counts as content. A pair
    // with nothing in between gets neither a range nor the class.
    const holdsThings = range.cloneContents().querySelector(`img, code, ${SPECIAL_BLOCK}`);
    if (!withoutZeroWidth(range.toString()) && !holdsThings) return [];
    from.classList.add(UNDERLINE_MARK_CLASS);
    to.classList.add(UNDERLINE_MARK_CLASS);
    return [range];
  });
}

/** What is typed must not go into a tag that nobody sees. */
function leaveHiddenMark(doc: Document): void {
  const selection = doc.getSelection();
  const mark = selection?.isCollapsed && nodeElement(selection.anchorNode)?.closest(`.${UNDERLINE_MARK_CLASS}`);
  // The place just behind the mark, counted among its parent's children.
  if (mark && mark.parentNode) placeCaretAt(doc, mark.parentNode, [...mark.parentNode.childNodes].indexOf(mark) + 1);
}

/** The blocks that changed. The library puts new ones in place of those that were typed in. */
function changedMarkBlocks(root: HTMLElement, records: readonly MutationRecord[]): Set<HTMLElement> {
  const blocks = new Set<HTMLElement>();
  const add = (block: Element | null | undefined) => {
    if (block && block !== root && root.contains(block)) blocks.add(block as HTMLElement);
  };
  for (const { target, addedNodes } of records) {
    const around = nodeElement(target)?.closest(UNDERLINE_PAINT_BLOCK);
    add(around);
    // A change inside a block is settled by that block. Only when the target lies outside, as when
    // the library swaps whole blocks, are the added nodes searched, themselves included.
    if (around && around !== root && root.contains(around)) continue;
    for (const node of addedNodes) {
      if (!isElement(node)) continue;
      if (node.matches(UNDERLINE_PAINT_BLOCK)) add(node);
      for (const block of node.querySelectorAll(UNDERLINE_PAINT_BLOCK)) add(block);
    }
  }
  return blocks;
}

/** From more changed blocks on, all of the document is painted at once. */
const MOST_BLOCKS = 20;

/** Shows the underlines and faces that the marks stand for, anew only where something changed. */
export function paintMarkScope(root: HTMLElement, records?: readonly MutationRecord[]): number {
  let faces = 0;
  let stripped = false;
  // Without records this is undefined and the whole document is painted once; an empty set means
  // that no block is painted at all.
  const changed = records && changedMarkBlocks(root, records);
  // Each block goes through all underlines of the document.
  for (const block of changed && changed.size <= MOST_BLOCKS ? changed : [undefined]) {
    // The call stands before the ||, so that it runs for each block even after one was stripped.
    // The input is then reported once, after the loop.
    stripped = stripPlainMarks(root, block) || stripped;
    paintUnderline(root, block);
    faces += paintInlineFont(root, block);
  }
  if (stripped) dispatchEditorInput(root, 'formatFont');
  return faces;
}
