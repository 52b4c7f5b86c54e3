/*
 * Moves or copies text dragged within one block of the document by hand, so that the tags inside
 * the selection go along. A drop is handled only if the drag began in this document, the editor is
 * writable and the target lies in the content; anything else is left to the browser. The moved
 * text ends up selected and an input is reported.
 */
import { isMac } from '../../suite/core/platform.ts';
import { nodeElement, select, selectedRange } from './dom.ts';
import { contentRoot, dispatchEditorInput } from './library.ts';
import { UNDERLINE_PAINT_BLOCK } from './mark-stream.ts';

/** The browser moves a dragged text without the hidden tags around it, and a paragraph loses its underlines by that. */
export function bindTextDrag(doc: Document, isReadonly: () => boolean, signal: AbortSignal): void {
  let isOwn = false;
  const listener = { capture: true, signal };
  doc.addEventListener('dragstart', () => (isOwn = true), listener);
  doc.addEventListener('dragend', () => (isOwn = false), listener);

  doc.addEventListener(
    'drop',
    (event) => {
      const root = contentRoot(doc);
      const source = isOwn && !isReadonly() ? selectedRange(doc) : null;
      const target = doc.caretRangeFromPoint?.(event.clientX, event.clientY);
      if (!root || !source || source.collapsed || !target || !root.contains(target.startContainer)) return;
      // Text of several paragraphs has to be joined again, which the browser does.
      const block = nodeElement(source.commonAncestorContainer)?.closest(UNDERLINE_PAINT_BLOCK);
      if (!block || !root.contains(block)) return;
      event.preventDefault();
      event.stopPropagation();
      // Dropped onto itself, the text stays; the browser's own move is already prevented by then.
      if (source.isPointInRange(target.startContainer, target.startOffset)) return;
      const isCopy = isMac ? event.altKey : event.ctrlKey;
      const moved = isCopy ? source.cloneContents() : source.extractContents();
      // Read before the insertion, which empties the fragment.
      const [first, last] = [moved.firstChild, moved.lastChild];
      target.insertNode(moved);
      if (first && last) {
        target.setStartBefore(first);
        target.setEndAfter(last);
      }
      select(doc, target);
      dispatchEditorInput(root, 'insertFromDrop');
    },
    listener,
  );
}
