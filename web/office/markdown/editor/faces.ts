/*
 * Sets stretches of text in a face by way of paired marks that stand in the text as inline code.
 * To apply a face, the marks of each selected block are read into spans of text places, the spans
 * are recomputed, and the marks are written anew from them. Painting is a separate step that wraps
 * the text between two marks in an element and hides the marks. The places come from the same
 * stream as those of the underlines, so the two kinds of span can be compared.
 */
import { INLINE_MARK } from '../headings.ts';
import { isElement, selectedRange, unwrapElement, withoutZeroWidth } from './dom.ts';
import { contentRoot, dispatchEditorInput } from './library.ts';
import {
  type Face,
  fontMarkInfo,
  insertInlineMark,
  pairUnderlineMarks,
  selectedMarkBlocks,
  selectedPart,
  UNDERLINE_MARK_CLASS,
  UNDERLINE_PAINT_BLOCK,
  underlineBlock,
  underlinesIn,
  underlineStream,
} from './mark-stream.ts';

export const INLINE_FACES: readonly Face[] = ['fang', 'xiao', 'hei', 'kai'];

/**
 * A stretch of a block's text from start up to, but not including, end.
 */
export interface FaceSpan {
  start: number;
  end: number;
  face: Face;
}

const PAINTED = 'omd-inline-font';
const NESTED_BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, table, div, hr';

/** The spans after setting one stretch of text in a face, which replaces what was there. */
export function setFaceSpans(spans: readonly FaceSpan[], start: number, end: number, face: Face): FaceSpan[] {
  // Even when nothing changes the caller gets copies, so it may alter the result freely.
  if (start >= end || !INLINE_FACES.includes(face)) return spans.map((span) => ({ ...span }));
  // Each old span leaves a part before the stretch and a part after it. Setting 3 to 5 within 0 to
  // 9 leaves 0 to 3 and 5 to 9. For a span wholly on one side, one of the parts comes out empty or
  // reversed and is dropped below.
  const rest = spans.flatMap((span) => [
    { ...span, end: Math.min(span.end, start) },
    { ...span, start: Math.max(span.start, end) },
  ]);
  const merged: FaceSpan[] = [];
  for (const span of [...rest, { start, end, face }].toSorted((a, b) => a.start - b.start || a.end - b.end)) {
    const last = merged.at(-1);
    if (span.start >= span.end) continue;
    // Sorted order makes it enough to look at the last span. Equal faces that touch become one: 0
    // to 9 and 9 to 12 give 0 to 12.
    if (last?.face === span.face && span.start <= last.end) last.end = Math.max(last.end, span.end);
    else merged.push({ ...span });
  }
  return merged;
}

/**
 * Goes down through inline elements but stops at nested blocks, so a list item does not claim the
 * marks of a list inside it.
 */
function fontMarks(block: Element): Element[] {
  return [...block.children].flatMap((child) => {
    if (fontMarkInfo(child)) return [child];
    return child.matches(NESTED_BLOCKS) ? [] : fontMarks(child);
  });
}

function fontPairs(block: Element): { open: Element; close: Element; face: Face }[] {
  const marks = fontMarks(block);
  // The pairs are indexes into the marks. Only the opening mark names a face, and a pair without
  // one is left out.
  return pairUnderlineMarks(marks.map((mark) => fontMarkInfo(mark)?.kind)).pairs.flatMap(([first, second]) => {
    const [open, close] = [marks[first], marks[second]];
    const info = open && fontMarkInfo(open);
    return open && close && info?.face ? [{ open, close, face: info.face }] : [];
  });
}

export function faceSpansIn(block: Element): FaceSpan[] {
  // Maps each node of the stream to its place in the text, which turns a pair of marks into a
  // span.
  const places = new Map(underlineStream(block).items.map(({ node, start }) => [node, start]));
  return fontPairs(block)
    .map(({ open, close, face }) => ({ start: places.get(open) ?? 0, end: places.get(close) ?? 0, face }))
    .filter(({ start, end }) => start < end);
}

/**
 * The spans must have been read before this call, for it removes the marks that they were read
 * from.
 */
export function rewriteFaceMarks(block: Element, spans: readonly FaceSpan[]): void {
  for (const mark of fontMarks(block)) mark.remove();
  // The painted wrappers go too, as they show the old faces. Their text stays.
  for (const painted of block.querySelectorAll(`.${PAINTED}`)) unwrapElement(painted);
  // From the end, so that the places before stay right.
  for (const { start, end, face } of splitAtUnderlines(spans, block).toReversed()) {
    insertInlineMark(block, end, '</span>');
    insertInlineMark(block, start, `<span data-face="${face}">`);
  }
}

/** A face that crosses an underline's edge would lose its rest there, for tags nest. */
function splitAtUnderlines(spans: readonly FaceSpan[], block: Element): FaceSpan[] {
  const underlines = underlinesIn(block).spans;
  return spans.flatMap((span) => {
    // An underline crosses when just one of its edges lies inside the span. One that lies wholly
    // within the span, or around it, nests and needs no cut.
    const crossed = underlines.filter(([from, to]) => {
      return (
        (from < span.start && span.start < to && to < span.end) ||
        (span.start < from && from < span.end && span.end < to)
      );
    });
    const cuts = crossed.flat().filter((cut) => span.start < cut && cut < span.end);
    // A span 2 to 6 with an underline 4 to 8 has the edges 2, 4 and 6, and becomes 2 to 4 and 4 to
    // 6. The set drops an edge that two underlines share.
    const edges = [span.start, ...new Set(cuts.toSorted((a, b) => a - b)), span.end];
    return edges.slice(1).map((end, index) => ({ ...span, start: edges[index] ?? span.start, end }));
  });
}

/** Sets the selected text in a face. False only for a face that doesn't exist. */
export function applyInlineFace(doc: Document, face: string): boolean {
  const known = INLINE_FACES.find((name) => name === face);
  if (!known) return false;
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  if (!root || !range || range.collapsed || !root.contains(range.commonAncestorContainer)) return true;
  let changed = false;
  for (const block of selectedMarkBlocks(root, range)) {
    const [start, end] = selectedPart(range, underlineStream(block));
    if (start >= end) continue;
    // The old spans are read as an argument, and so before the marks are taken out.
    rewriteFaceMarks(block, setFaceSpans(faceSpansIn(block), start, end, known));
    changed = true;
  }
  // One input event covers all the blocks changed.
  if (changed) dispatchEditorInput(root, 'formatFont');
  return true;
}

/** Wraps the text between paired marks, so that it shows in its face, and hides the marks. */
export function paintInlineFont(root: HTMLElement, block?: HTMLElement): number {
  if (block && !block.querySelector(INLINE_MARK)) return 0;
  const blocks = block
    ? [block]
    : [...root.querySelectorAll<HTMLElement>(UNDERLINE_PAINT_BLOCK)].filter(
        (candidate) => underlineBlock(candidate, root, UNDERLINE_PAINT_BLOCK) === candidate,
      );
  let painted = 0;
  // All pairs are collected before the loop starts to move nodes.
  for (const { open, close, face } of blocks.flatMap(fontPairs)) {
    const range = open.ownerDocument.createRange();
    range.setStartAfter(open);
    range.setEndBefore(close);
    // A pair around nothing visible stays unpainted and its marks stay in sight.
    if (!withoutZeroWidth(range.toString())) continue;
    open.classList.add(UNDERLINE_MARK_CLASS);
    close.classList.add(UNDERLINE_MARK_CLASS);
    // Painting may run again over the same text. A wrapper that already fits is left alone, yet
    // still counts.
    if (!faceRangeReady(range, face)) {
      const wrapper = open.ownerDocument.createElement('span');
      wrapper.className = PAINTED;
      wrapper.dataset.face = face;
      wrapper.append(range.extractContents());
      range.insertNode(wrapper);
    }
    painted++;
  }
  return painted;
}

/**
 * True if exactly one node stands between the marks and it is a wrapper in this face. With the
 * opening mark, wrapper and closing mark as children 0, 1 and 2, the range runs from 1 to 2.
 */
function faceRangeReady({ startContainer, startOffset, endContainer, endOffset }: Range, face: Face): boolean {
  const child = startContainer.childNodes[startOffset];
  return (
    startContainer === endContainer &&
    endOffset === startOffset + 1 &&
    isElement(child) &&
    child.matches(`.${PAINTED}[data-face="${face}"]`)
  );
}

/** "plain" is no face: its marks and spans go, and their text stays. */
export function stripPlainMarks(root: HTMLElement, block?: HTMLElement): boolean {
  const scope = block ?? root;
  // A stack of every opening mark with a face, not just the plain ones, since a closing mark
  // doesn't say what it closes. In plain, hei, close, close, the first close belongs to hei and
  // the second to plain.
  const opened: { mark: Element; plain: boolean }[] = [];
  const removed: Element[] = [];
  for (const mark of scope.querySelectorAll(INLINE_MARK)) {
    const text = withoutZeroWidth(mark.textContent).trim();
    const face = /^<span\s+data-face="(\w+)"\s*>$/i.exec(text)?.[1]?.toLowerCase();
    if (face) opened.push({ mark, plain: face === 'plain' });
    else if (/^<\/span\s*>$/i.test(text)) {
      const open = opened.pop();
      if (open?.plain) removed.push(open.mark, mark);
    }
  }
  // A plain mark that was never closed goes as well.
  for (const { mark, plain } of opened) if (plain) removed.push(mark);
  const spans = [...scope.querySelectorAll('span[data-face="plain"]')];
  for (const mark of removed) mark.remove();
  for (const span of spans) unwrapElement(span);
  // True if anything was taken out.
  return removed.length + spans.length > 0;
}
