import { isText, placeCaretAt, selectedRange } from './dom.ts';
import { DRAWING_LAYER, type EditorInstance } from './library.ts';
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

/** The same place in its line, and where that has changed as well, the end of the change. */
function placeInChanged(before: string, place: number, after: string): number {
  const shorter = Math.min(before.length, after.length);
  let same = 0;
  while (same < shorter && before[same] === after[same]) same++;
  if (place <= same) return place;
  let kept = 0;
  while (kept < shorter - same && before.at(-1 - kept) === after.at(-1 - kept)) kept++;
  if (before.length - place <= kept) return after.length - before.length + place;
  const start = before.lastIndexOf('\n', place - 1) + 1;
  const line = before.slice(start).split('\n', 1)[0];
  const found = line ? after.indexOf(line, same) : -1;
  return found < 0 ? after.length - kept : found + place - start;
}
