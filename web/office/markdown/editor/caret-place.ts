import { isText, placeCaretAt, selectedRange } from './dom.ts';
import { DRAWING_LAYER, type EditorInstance } from './library.ts';
import { matchInOrder } from './match-in-order.ts';
import { isBlankPaperParagraph } from './paper-caret.ts';

/** Where a line of text begins. */
const LINES = 'p, h1, h2, h3, h4, h5, h6, li, td, th, pre';

interface Piece {
  node: Node;
  text: string;
}

/** Notes where the caret is, and answers what puts it back when the text was replaced by another form of it. */
export function keepCaret({ vditor }: EditorInstance): () => void {
  if (vditor.currentMode === 'sv') {
    const { element: source } = vditor.sv;
    const { value, selectionEnd } = source;
    return () => {
      const place = placeInChanged(value, selectionEnd, source.value);
      source.setSelectionRange(place, place);
    };
  }
  const { element } = vditor.wysiwyg;
  const doc = element.ownerDocument;
  const caret = doc.activeElement === element ? selectedRange(doc)?.cloneRange() : undefined;
  if (!caret) return () => {};
  caret.collapse();
  const pieces = piecesOf(element);
  const place = placeIn(pieces, caret);
  const last = element.lastElementChild;
  const isInNewLine = isBlankPaperParagraph(last) && last.contains(caret.startContainer);
  return () => {
    // It is no part of the text until something stands in it.
    if (isInNewLine && !isBlankPaperParagraph(element.lastElementChild)) element.append(last);
    const next = piecesOf(element);
    let left = placeInChanged(textOf(pieces), place, textOf(next));
    for (const { node, text } of next) {
      if (left <= text.length) {
        placeCaretAt(doc, node, isText(node) ? left : 0);
        return;
      }
      left -= text.length;
    }
  };
}

const textOf = (pieces: readonly Piece[]) => pieces.map(({ text }) => text).join('');

function piecesOf(root: Element): Piece[] {
  const pieces: Piece[] = [];
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    !isText(node) && (node as Element).classList.contains(DRAWING_LAYER)
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT,
  );
  for (let node; (node = walker.nextNode());) {
    if (isText(node)) pieces.push({ node, text: node.data });
    else if ((node as Element).matches(LINES)) pieces.push({ node, text: '\n' });
  }
  return pieces;
}

function placeIn(pieces: readonly Piece[], caret: Range): number {
  let place = 0;
  for (const { node, text } of pieces) {
    if (node === caret.startContainer && isText(node)) return place + caret.startOffset;
    if (caret.comparePoint(node, 0) > 0) break;
    place += text.length;
  }
  return place;
}

/** The same place in its line. Where that has changed as well, it is looked for between the lines that have not. */
function placeInChanged(before: string, place: number, after: string): number {
  const [lines, next] = [before.split('\n'), after.split('\n')];
  const row = before.slice(0, place).split('\n').length - 1;
  const pairs = matchInOrder(lines, next);
  const match = pairs.find(([line]) => line === row);
  if (match) return startOf(next, match[1]) + place - startOf(lines, row);
  const above = pairs.findLast(([line]) => line < row) ?? [-1, -1];
  const below = pairs.find(([line]) => line > row) ?? [lines.length, next.length];
  const [from, start] = [startOf(lines, above[0] + 1), startOf(next, above[1] + 1)];
  const old = before.slice(from, startOf(lines, below[0]) - 1);
  const now = after.slice(start, startOf(next, below[1]) - 1);
  return Math.min(start + placeInLine(old, place - from, now), after.length);
}

const startOf = (lines: readonly string[], row: number) =>
  lines.slice(0, row).reduce((sum, line) => sum + line.length + 1, 0);

/** The same place where only what is before or after it has changed, and else the end of the change. */
function placeInLine(before: string, place: number, after: string): number {
  const shorter = Math.min(before.length, after.length);
  let same = 0;
  while (same < shorter && before[same] === after[same]) same++;
  if (place <= same) return place;
  let kept = 0;
  while (kept < shorter - same && before.at(-1 - kept) === after.at(-1 - kept)) kept++;
  return after.length - Math.min(before.length - place, kept);
}
