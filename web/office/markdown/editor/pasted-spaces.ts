/*
 * Carries the spaces at the ends of a phrase through copy, cut and paste. Two listeners on the
 * content element share the work: the capture one runs first and notes the spaces in "around", the
 * bubble one runs after the handlers further down and puts them back. Code, links and text with
 * line breaks are left as they are.
 */
import { isText, nodeElement, selectedRange } from './dom.ts';

/** The library cuts off the spaces around a copied phrase, and again around a pasted one, which would join two words. */
export function keepSpacesAround(content: HTMLElement, isWriting: () => boolean, signal: AbortSignal): void {
  const doc = content.ownerDocument;
  const isCode = () => !!nodeElement(selectedRange(doc)?.commonAncestorContainer)?.closest('code, a');
  let around = { before: '', after: '' };

  const onCopy = () => (around = isWriting() && !isCode() ? spacesAround(doc.getSelection()?.toString()) : NONE);
  const afterCopy = ({ clipboardData }: ClipboardEvent) => {
    const text = clipboardData?.getData('text/plain');
    // Only text that was trimmed gets its spaces back, so none are doubled: with " big " selected
    // and "big" on the clipboard, " big " is written.
    if (text && text === text.trim() && !text.includes('\n'))
      clipboardData?.setData('text/plain', around.before + text + around.after);
  };
  const onPaste = ({ clipboardData }: ClipboardEvent) => {
    const isText = isWriting() && !isCode() && clipboardData?.files.length === 0;
    around = isText ? spacesAround(clipboardData?.getData('text/plain')) : NONE;
    // Typed ahead of the paste, since the caret stands behind the phrase afterwards.
    if (around.before && isBehindWord(doc)) doc.execCommand('insertText', false, ' ');
  };
  const afterPaste = ({ clipboardData }: ClipboardEvent) => {
    if (!around.after) return;
    const add = () => void doc.execCommand('insertText', false, ' ');
    // The library waits a moment before it inserts HTML.
    if (clipboardData?.getData('text/html')) setTimeout(add);
    else add();
  };
  for (const type of ['copy', 'cut'] as const) {
    content.addEventListener(type, onCopy, { capture: true, signal });
    content.addEventListener(type, afterCopy, { signal });
  }
  content.addEventListener('paste', onPaste, { capture: true, signal });
  content.addEventListener('paste', afterPaste, { signal });
}

const NONE = { before: '', after: '' };

/** Those of a phrase; whole lines have none that matter. */
function spacesAround(text = ''): typeof NONE {
  if (!text.trim() || text.includes('\n')) return NONE;
  return { before: /^\s/.test(text) ? ' ' : '', after: /\s$/.test(text) ? ' ' : '' };
}

/**
 * False for a selection that isn't empty, since typing a space would replace it, and for a caret
 * that isn't in a text node.
 */
function isBehindWord(doc: Document): boolean {
  const range = selectedRange(doc);
  const node = range?.startContainer;
  return !!range?.collapsed && isText(node) && /\S$/.test(node.data.slice(0, range.startOffset));
}
