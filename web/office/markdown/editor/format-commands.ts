import { FORMAT_POPOVER_ACTIONS } from './format-actions.ts';
import { placeCaretAt, selectedRange, withoutZeroWidth } from './dom.ts';
import { applyInlineFace, INLINE_FACES } from './faces.ts';
import { selectionInHeading } from './heading-selection.ts';
import { toggleInlineCode } from './inline-code.ts';
import { contentRoot, CURRENT, DISABLED, dispatchEditorInput, editorIn, toolbarButton } from './library.ts';
import { mountOutlineSide } from './library-outline.ts';
import { toggleQuote } from './quote.ts';
import { toggleUnderline } from './underline.ts';

const LIBRARY_COMMANDS: Readonly<Record<string, string>> = {
  ...Object.fromEntries(FORMAT_POPOVER_ACTIONS.flatMap(({ name, command }) => (command ? [[name, command]] : []))),
  'fmt-undo': 'undo',
  undo: 'undo',
  'fmt-redo': 'redo',
  redo: 'redo',
  'fmt-upload': 'upload',
  'fmt-line': 'line',
  'fmt-ordered': 'ordered-list',
  'fmt-check': 'check',
  'fmt-outline': 'outline',
  'fmt-fullscreen': 'fullscreen',
};

const OWN_COMMANDS: Readonly<Record<string, (doc: Document) => boolean>> = {
  'fmt-underline': toggleUnderline,
  'fmt-quote': toggleQuote,
  'fmt-code': toggleInlineCode,
  'fmt-code-block': (doc) => codeOfParagraphs(doc) || press(toolbarButton(doc, 'code')),
  // Only the size is asked for; the component inserts the table.
  'fmt-table': () => true,
  'fmt-body': (doc) => {
    const headings = toolbarButton(doc, 'headings');
    return headings?.classList.contains(CURRENT) ? press(headings) : headings !== null;
  },
};

/** Carries out a formatting command; true when there was such a command and it was handled. */
export function clickFormatCommand(doc: Document, name: string): boolean {
  if (Object.hasOwn(OWN_COMMANDS, name)) return OWN_COMMANDS[name]?.(doc) ?? false;
  const face = INLINE_FACES.find((known) => name === `fmt-face:${known}`);
  if (face) return applyInlineFace(doc, face);
  const level = /^fmt-h([1-4])$/.exec(name)?.[1];
  if (level) return press(doc.querySelector<HTMLElement>(`[data-tag="h${level}"]`));
  const command = Object.hasOwn(LIBRARY_COMMANDS, name) ? LIBRARY_COMMANDS[name] : undefined;
  if (!command) return false;
  // A heading is bold as it is.
  if (command === 'bold' && selectionInHeading(doc)) return true;
  const isPressed = press(toolbarButton(doc, command));
  if (isPressed && command === 'outline') mountOutlineSide(doc);
  return isPressed;
}

/** Makes one block of code of several paragraphs, which the library would write into one line. */
function codeOfParagraphs(doc: Document): boolean {
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  const editor = editorIn(doc);
  const blocks = [...(root?.children ?? [])] as HTMLElement[];
  const chosen = blocks.filter((block) => range?.intersectsNode(block));
  const [first, ...others] = chosen;
  if (!root || !editor || !first || others.length === 0) return false;
  // As one sees it: the items of a list are lines of their own, and hidden tags are no text.
  const text = chosen.map((block) => withoutZeroWidth(block.innerText).trimEnd()).join('\n');
  const fence = text.includes('```') ? '````' : '```';
  first.insertAdjacentHTML('beforebegin', editor.vditor.lute.Md2VditorDOM(`${fence}\n${text}\n${fence}`));
  const code = first.previousElementSibling?.querySelector('code');
  for (const block of chosen) block.remove();
  if (code) placeCaretAt(doc, code, 0);
  dispatchEditorInput(root, 'insertText');
  return true;
}

/** Presses one of the library's buttons, also one that it has greyed out. On iPhones they only hear touches. */
export function press(button: HTMLElement | null): boolean {
  const view = button?.ownerDocument.defaultView as (Window & typeof globalThis) | null | undefined;
  if (!button || !view) return false;
  button.classList.remove(DISABLED);
  button.firstElementChild?.classList.remove(DISABLED);
  const name = view.navigator.userAgent.includes('iPhone') ? 'touchstart' : 'click';
  button.dispatchEvent(new view.Event(name, { bubbles: true, cancelable: true }));
  return true;
}

export type MarkdownSurface = 'wysiwyg' | 'split' | 'preview';

const isCurrent = (element: Element | null) => element?.classList.contains(CURRENT) ?? false;

export function markdownSurface(doc?: Document | null): MarkdownSurface {
  if (!doc) return 'wysiwyg';
  if (isCurrent(toolbarButton(doc, 'preview'))) return 'preview';
  return isCurrent(doc.querySelector('[data-mode="sv"]')) ? 'split' : 'wysiwyg';
}

export function setMarkdownSurface(doc: Document, id: string): boolean {
  const preview = toolbarButton(doc, 'preview');
  if (id === 'preview') return isCurrent(preview) || press(preview);
  if (isCurrent(preview)) press(preview);
  const mode = doc.querySelector<HTMLElement>(`[data-mode="${id === 'split' ? 'sv' : 'wysiwyg'}"]`);
  return isCurrent(mode) || press(mode);
}
