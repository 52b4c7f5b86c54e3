import { isText, nodeElement, placeCaretAt } from './dom.ts';

/** Behind a subscript or superscript stands a character that nobody sees, which would take a Backspace of its own. */
export function bindScriptKeys(doc: Document, isWriting: () => boolean, signal: AbortSignal): void {
  function onKey({ key, isComposing }: KeyboardEvent): void {
    if (key !== 'Backspace' || isComposing || !isWriting()) return;
    const selection = doc.getSelection();
    const text = selection?.isCollapsed ? selection.anchorNode : null;
    if (!isText(text) || selection?.anchorOffset !== 1 || !text.data.startsWith('\u200b')) return;
    const last = text.previousSibling?.lastChild;
    if (isText(last) && nodeElement(last)?.matches('sub, sup')) placeCaretAt(doc, last, last.length);
  }
  doc.addEventListener('keydown', onKey, { capture: true, signal });
}
