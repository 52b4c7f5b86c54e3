import { nodeElement, placeCaretAt, selectedRange, withoutZeroWidth } from './dom.ts';
import { CONTENT_ROOT, dispatchEditorInput } from './library.ts';

const FOOTNOTES = '[data-type="footnotes-block"]';

/**
 * Enter in a footnote begins its next paragraph, and in an empty one at the end it leaves the footnotes. The browser would
 * begin another footnote without a label, of which the library makes a jumble.
 */
export function bindFootnoteKeys(doc: Document, isWriting: () => boolean, signal: AbortSignal): void {
  function onKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (key !== 'Enter' || ctrlKey || metaKey || altKey || shiftKey || event.isComposing || !isWriting()) return;
    const range = selectedRange(doc);
    const paragraph = nodeElement(range?.endContainer)?.closest('p');
    const note = paragraph?.parentElement;
    const root = note?.closest(CONTENT_ROOT);
    if (!range || !paragraph || !root || note?.getAttribute('data-type') !== 'footnotes-li') return;
    if (!paragraph.contains(range.startContainer)) return;
    event.preventDefault();
    event.stopPropagation();

    const next = doc.createElement('p');
    next.dataset.block = '0';
    const isLast = !paragraph.nextElementSibling && !note.nextElementSibling;
    if (isLast && paragraph.previousElementSibling && !withoutZeroWidth(paragraph.textContent).trim()) {
      note.closest(FOOTNOTES)?.after(next);
      paragraph.remove();
    } else {
      range.deleteContents();
      range.setEnd(paragraph, paragraph.childNodes.length);
      next.append(range.extractContents());
      paragraph.after(next);
    }
    // An empty paragraph holds no caret.
    if (!next.textContent) next.textContent = '\u200b';
    placeCaretAt(doc, next, withoutZeroWidth(next.textContent) ? 0 : 1);
    dispatchEditorInput(root, 'insertParagraph');
  }
  doc.addEventListener('keydown', onKey, { capture: true, signal });
}
