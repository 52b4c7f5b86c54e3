/*
 * Listens to typing in the editor's content and puts blank paragraphs into the form in which they
 * can hold the caret. Enter is handled in two steps, a mark taken before the input and a
 * correction after it, while Backspace empties a paragraph first and leaves its removal to the
 * browser. Three flags keep these steps from disturbing each other or an input method.
 */
import type { EditorInstance } from './library.ts';
import {
  capturePaperEnter,
  ensurePaperCaret,
  type EnterMark,
  reseatEscapedPaperEnter,
  releasePaperBackspace,
} from './paper-caret.ts';

/** Keeps a line under the caret in the blank paragraphs of a paper layout, and lets one Backspace take any of them. */
export function bindPaperCaret(
  content: HTMLElement,
  editor: EditorInstance,
  { isWriting, isPaper }: { isWriting: () => boolean; isPaper: () => boolean },
) {
  const isOn = () => isWriting() && isPaper();
  const released = new AbortController();
  const { signal } = released;
  let composing = false;
  let merging = false;
  let seating = false;
  let mark: EnterMark | null = null;
  /** A state of the page in which a line would have changed the text. */
  let refused: string | null = null;

  function seat(): void {
    if (merging || seating || composing || signal.aborted || !isOn()) return;
    const write = () => editor.vditor.lute.VditorDOM2Md(content.innerHTML);
    let [html, markdown] = ['', ''];
    seating = true;
    // Runs before the page is changed, so html and markdown hold the state to compare with and go
    // back to.
    const isChanged = ensurePaperCaret(content, () => {
      html = content.innerHTML;
      if (html === refused) return false;
      markdown = write();
      return true;
    });
    // Zero-width spaces don't count as a difference. If anything else in the Markdown changed, the
    // page is put back.
    if (isChanged && write().replaceAll('\u200b', '') !== markdown.replaceAll('\u200b', '')) {
      content.innerHTML = html;
      refused = html;
    } else if (isChanged) {
      refused = null;
    }
    seating = false;
  }

  content.addEventListener('compositionstart', () => (composing = true), { signal });
  content.addEventListener('compositionend', () => (composing = false), { signal });
  content.addEventListener(
    'beforeinput',
    ({ inputType }) => {
      const isEnter = inputType === 'insertParagraph' || inputType === 'insertLineBreak';
      if (isEnter && !composing && isOn()) mark = capturePaperEnter(content);
    },
    { signal },
  );
  content.addEventListener(
    'input',
    () => {
      // The mark serves one input only; a later one must not be measured against old blocks.
      const entered = composing ? null : mark;
      mark = null;
      // After the library's own handling.
      queueMicrotask(() => {
        if (composing || merging || !isOn()) return;
        if (entered) reseatEscapedPaperEnter(content, entered);
        seat();
      });
    },
    { signal },
  );
  content.addEventListener(
    'keydown',
    (event) => {
      const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey && !event.defaultPrevented;
      if (event.key !== 'Backspace' || !isPlain || event.isComposing || composing || !isWriting()) return;
      // While this is set, seat leaves the emptied paragraph alone; refilled, it would cost a
      // second Backspace. The timeout runs after the browser's own deletion.
      merging = releasePaperBackspace(content);
      if (!merging) return;
      setTimeout(() => {
        merging = false;
        seat();
      });
    },
    { capture: true, signal },
  );
  return { seat, release: () => released.abort() };
}
