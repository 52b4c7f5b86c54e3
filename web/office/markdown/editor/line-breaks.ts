import { isText, placeCaretAt } from './dom.ts';

/**
 * A line break at the end of a paragraph begins no line until something follows, and browsers write the next word before
 * it. So a zero-width space follows, which the library leaves out of the text.
 */
export function bindLineBreaks(content: HTMLElement, isWriting: () => boolean, signal: AbortSignal): void {
  function beginLine({ inputType }: InputEvent): void {
    if (inputType !== 'insertLineBreak' || !isWriting()) return;
    const doc = content.ownerDocument;
    const selection = doc.getSelection();
    const text = selection?.isCollapsed ? selection.anchorNode : null;
    if (!isText(text) || text.parentElement?.localName !== 'p' || text.nextSibling) return;
    if (selection?.anchorOffset !== text.length || !text.data.endsWith('\n')) return;
    text.appendData('\u200b');
    placeCaretAt(doc, text, text.length);
  }
  content.addEventListener('input', (event) => beginLine(event as InputEvent), { signal });
}
