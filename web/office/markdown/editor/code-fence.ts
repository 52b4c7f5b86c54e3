import { nodeElement, placeCaretAt, withoutZeroWidth } from './dom.ts';
import { contentRoot, dispatchEditorInput, SOURCE_LAYER, SPECIAL_BLOCK } from './library.ts';

/**
 * The library opens a block of code at the third backtick. What is typed behind it up to Enter is the block's language,
 * as in Markdown, and no code.
 */
export function bindCodeFence(doc: Document, isLanguage: (name: string) => boolean, signal: AbortSignal): void {
  /** The caret still stands in the line that opened the block. */
  let isFence = false;

  // The library makes the block anew at each key.
  const codeAtCaret = () =>
    nodeElement(doc.getSelection()?.anchorNode)
      ?.closest(`${SPECIAL_BLOCK}[data-type="code-block"]`)
      ?.querySelector(`:scope > .${SOURCE_LAYER} > code`);
  const textOf = (code: Element) => withoutZeroWidth(code.textContent).trim();

  function onKey(event: KeyboardEvent): void {
    if (!isFence || event.isComposing || event.key.length === 1 || /^(Shift|Backspace)$/.test(event.key)) return;
    isFence = false;
    const code = event.key === 'Enter' && codeAtCaret();
    if (!code) return;
    const language = textOf(code);
    if (language && !isLanguage(language)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!language) return;
    code.className = `language-${language}`;
    code.textContent = '\n';
    placeCaretAt(doc, code.firstChild ?? code, 0);
    const root = contentRoot(doc);
    if (root) dispatchEditorInput(root, 'insertText');
  }

  const onInput = (event: Event) => {
    if ((event as InputEvent).data !== '`') return;
    const code = codeAtCaret();
    isFence = !!code && textOf(code) === '';
  };
  doc.addEventListener('input', onInput, { signal });
  doc.addEventListener('keydown', onKey, { capture: true, signal });
  doc.addEventListener('pointerdown', () => (isFence = false), { capture: true, signal });
}
