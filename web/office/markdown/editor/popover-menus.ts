/*
 * Builds the controls of a writing panel: plain buttons, a menu of actions and a menu of fonts. A
 * press first stores or protects the text selection, and a choice in a menu closes the list, puts
 * the selection back and then reports a command name through the callback. Both menus share one
 * drop-down behaviour, whose open state is kept per panel so that it outlives a redraw. The font
 * menu also mirrors the place of the caret, which is read from the document and handed to it.
 */
import { officeHost } from '../../config.ts';
import type { BlockAction } from './contract.ts';
import { nodeElement, select, selectedRange } from './dom.ts';

export type OnAction = (name: string, blockType: string, popover: HTMLElement) => void;

const FMT_ICON_NAME: Readonly<Record<string, string>> = {
  bold: 'bold',
  italic: 'italic',
  strike: 'strikethrough',
  link: 'link',
  list: 'list',
  quote: 'quote',
  'inline-code': 'code',
  underline: 'underline',
};

/**
 * Keyed by the control that was pressed, so a removed control takes its range with it.
 */
const selections = new WeakMap<Element, Range>();

/** A press on a control takes the selection away in some browsers. */
export function rememberSelection(doc: Document, owner: Element): void {
  const range = selectedRange(doc);
  if (range) selections.set(owner, range.cloneRange());
}

/**
 * Without a stored range the present selection stays as it is.
 */
export function restoreSelection(doc: Document, owner: Element): void {
  const range = selections.get(owner);
  if (range) select(doc, range);
}

interface ButtonLook {
  className: string;
  name: string;
  title: string;
  html?: string;
  text?: string;
}

/**
 * The action name is written to the button's dataset, where mountWysiwygActions looks for it to
 * avoid adding a control twice. An icon wins over text, and the title stands in when there is
 * neither.
 */
function makeButton(doc: Document, { className, name, title, html, text }: ButtonLook): HTMLButtonElement {
  const button = doc.createElement('button');
  button.type = 'button';
  button.className = className;
  button.dataset.omdAction = name;
  button.setAttribute('aria-label', title);
  if (html) button.innerHTML = html;
  else button.textContent = text ?? title;
  return button;
}

const LIBRARY_BUTTON = 'vditor-icon vditor-tooltipped vditor-tooltipped__n';

const labelOf = ({ name, label }: BlockAction) => label || name;
const tipOf = (item: BlockAction) => item.tip || labelOf(item);

export function actionButton(popover: HTMLElement, item: BlockAction, onAction: OnAction, type: string): HTMLElement {
  const doc = popover.ownerDocument;
  const isFormat = item.name.startsWith('fmt-');
  const button = makeButton(doc, {
    className: `${LIBRARY_BUTTON} ${isFormat ? 'omd-fmt-action' : 'omd-ai-action'}`,
    name: item.name,
    title: tipOf(item),
    html: officeHost().icon?.(FMT_ICON_NAME[item.command ?? ''] ?? ''),
    text: labelOf(item),
  });
  // Cancelling the press keeps the browser from moving focus and selection to the button, so the
  // click still finds the selected text.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', () => onAction(item.name, type, popover));
  return button;
}

/** The library draws a panel anew a moment after the selection, and a list that the user has just opened stays so. */
const REDRAWN_WITHIN_MS = 2000;
/**
 * Holds one entry per panel, so opening a second list replaces the first.
 */
const unfolded = new WeakMap<HTMLElement, { name?: string; at: number }>();

/** A button that unfolds a list; a choice is made with the selection as it was before the press. */
function dropDown(
  popover: HTMLElement,
  wrapper: HTMLElement,
  button: HTMLElement,
  openClass: string,
): { close(): void } {
  const doc = wrapper.ownerDocument;
  const name = button.dataset.omdAction;
  const show = (isOpen: boolean) => {
    wrapper.classList.toggle(openClass, isOpen);
    button.setAttribute('aria-expanded', String(isOpen));
  };
  const close = () => {
    show(false);
    unfolded.delete(popover);
  };
  // A redraw builds a new wrapper in the same panel, which starts closed. A list opened at 10,000
  // ms is shown open again if rebuilt at 11,500, but not at 12,500.
  const before = unfolded.get(popover);
  if (before?.name === name && performance.now() - (before?.at ?? 0) < REDRAWN_WITHIN_MS) show(true);
  wrapper.addEventListener('mousedown', (event) => {
    event.preventDefault();
    rememberSelection(doc, wrapper);
  });
  // The click stays within the button, so handlers further up don't see it.
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    if (wrapper.classList.contains(openClass)) return close();
    show(true);
    unfolded.set(popover, { name, at: performance.now() });
  });
  // Runs for closed lists too, so a press on another menu of the panel drops the stored entry; the
  // click that follows stores the new one. The wrapper must be in the document before the next
  // press, or its listener takes itself off. That same removal clears up after wrappers that a
  // redraw threw away.
  const closeOutside = ({ target }: Event) => {
    if (!wrapper.isConnected) doc.removeEventListener('mousedown', closeOutside, true);
    else if (!wrapper.contains(target as Node)) close();
  };
  doc.addEventListener('mousedown', closeOutside, true);
  return { close };
}

function labelAndCaret(doc: Document, prefix: string, text: string): HTMLElement[] {
  const label = Object.assign(doc.createElement('span'), { className: `${prefix}-label`, textContent: text });
  const caret = Object.assign(doc.createElement('span'), { className: `${prefix}-caret`, textContent: '▾' });
  caret.setAttribute('aria-hidden', 'true');
  return [label, caret];
}

export function mountActionMenu(
  popover: HTMLElement,
  item: BlockAction,
  onAction: OnAction,
  type: string,
): HTMLElement {
  const doc = popover.ownerDocument;
  const wrapper = Object.assign(doc.createElement('div'), { className: 'omd-ai-menu' });
  const button = makeButton(doc, {
    className: `${LIBRARY_BUTTON} omd-ai-action omd-ai-menu-btn`,
    name: item.name,
    title: tipOf(item),
  });
  button.setAttribute('aria-haspopup', 'menu');
  button.replaceChildren(...labelAndCaret(doc, 'omd-ai-menu', labelOf(item)));
  const { close } = dropDown(popover, wrapper, button, 'omd-ai-menu-open');
  const list = Object.assign(doc.createElement('div'), { className: 'omd-ai-menu-list' });
  list.setAttribute('role', 'menu');
  for (const entry of item.menu ?? []) {
    // A blank name could not be reported as an action, so the entry is left out.
    if (!entry.name.trim()) continue;
    const option = makeButton(doc, {
      className: 'omd-ai-menu-option',
      name: entry.name,
      title: tipOf(entry),
      text: labelOf(entry),
    });
    option.setAttribute('role', 'menuitem');
    // The selection has to be back before the callback runs, as the action may work on it.
    option.addEventListener('click', () => {
      close();
      restoreSelection(doc, wrapper);
      onAction(entry.name, type, popover);
    });
    list.append(option);
  }
  wrapper.append(button, list);
  return wrapper;
}

interface FontChoice {
  tag: '' | 'h1' | 'h2' | 'h3';
  face: string;
  zh: string;
  en: string;
}

/**
 * The tag serves in both lists to find the choice for a heading, but it becomes a command only
 * where the face is empty.
 */
const POPOVER_FONTS: Readonly<Record<'official' | 'plain', readonly FontChoice[]>> = {
  official: [
    { tag: '', face: 'fang', zh: '仿宋', en: 'FangSong' },
    { tag: 'h1', face: 'xiao', zh: '小标宋', en: 'XiaoBiaoSong' },
    { tag: 'h2', face: 'hei', zh: '黑体', en: 'Hei' },
    { tag: 'h3', face: 'kai', zh: '楷体', en: 'Kai' },
  ],
  plain: [
    { tag: '', face: '', zh: '正文', en: 'Body' },
    { tag: 'h1', face: '', zh: '标题', en: 'Title' },
    { tag: 'h2', face: '', zh: '标题 2', en: 'Heading 2' },
    { tag: 'h3', face: '', zh: '标题 3', en: 'Heading 3' },
  ],
};

/** On official paper the menu sets faces, elsewhere headings. */
export function mountFontMenu(popover: HTMLElement, item: BlockAction, onAction: OnAction, type: string): HTMLElement {
  const doc = popover.ownerDocument;
  // Read once while mounting, so the panel must already stand inside the themed element.
  const isOfficial = popover.closest('.omd-theme-official, .omd-theme-halvorn') !== null;
  const wrapper = Object.assign(doc.createElement('div'), { className: 'omd-font' });
  wrapper.dataset.blockType = type;
  const button = makeButton(doc, { className: 'omd-font-select', name: item.name, title: tipOf(item) || '字体' });
  button.setAttribute('aria-haspopup', 'listbox');
  // The label starts empty and is filled by syncFontMenu.
  button.replaceChildren(...labelAndCaret(doc, 'omd-font', ''));
  const { close } = dropDown(popover, wrapper, button, 'omd-font-open');
  const list = Object.assign(doc.createElement('div'), { className: 'omd-font-menu' });
  list.setAttribute('role', 'listbox');
  for (const { tag, face, ...labels } of POPOVER_FONTS[isOfficial ? 'official' : 'plain']) {
    const option = doc.createElement('button');
    Object.assign(option, { type: 'button', className: 'omd-font-option', textContent: labels[item.fonts ?? 'zh'] });
    option.setAttribute('role', 'option');
    Object.assign(option.dataset, { tag, face });
    option.addEventListener('click', () => {
      close();
      restoreSelection(doc, wrapper);
      syncFontMenu(wrapper, face || tag);
      // The face goes before the tag: "hei" gives "fmt-face:hei" though its tag is h2, while the
      // plain "Heading 2" gives "fmt-h2" and "Body" gives "fmt-body".
      const command = face ? `fmt-face:${face}` : tag ? `fmt-${tag}` : 'fmt-body';
      // The menu can outlive the block it was mounted for, so the type that syncFontMenu noted
      // last is preferred.
      onAction(command, wrapper.dataset.blockType ?? type, popover);
    });
    list.append(option);
  }
  wrapper.append(button, list);
  return wrapper;
}

/** Shows the choice in which the caret stands, and greys out what the block can't become. */
export function syncFontMenu(wrapper: HTMLElement, current: string, type?: string): void {
  const options = [...wrapper.querySelectorAll<HTMLButtonElement>('.omd-font-option')];
  if (type) {
    wrapper.dataset.blockType = type;
    for (const option of options) {
      const { tag, face } = option.dataset;
      // Choices with a face stay enabled in any block. In the plain list a quotation disables all
      // four, and a list item disables the three headings but not "Body".
      option.disabled = !face && (type === 'blockquote' || (type === 'li' && !!tag));
    }
  }
  // A face is matched first, then a tag, then the first choice is taken. On official paper "kai"
  // matches by face and "h3" by tag, both giving the same choice; in the plain list "kai" matches
  // nothing and shows "Body". The check for an empty face keeps "" from matching by face.
  const picked =
    options.find(({ dataset }) => dataset.face && dataset.face === current) ??
    options.find(({ dataset }) => dataset.tag === current) ??
    options[0];
  for (const option of options) option.setAttribute('aria-checked', String(option === picked));
  const label = wrapper.querySelector<HTMLElement>('.omd-font-label');
  if (!label || !picked) return;
  label.textContent = picked.textContent;
  label.dataset.face = picked.dataset.face ?? '';
}

/**
 * Gives a face, a heading tag or "", the forms that syncFontMenu takes as its current value. A
 * font set on the text wins over the block around it. A quotation counts as "h3", and headings
 * below the third level as "".
 */
export function currentFontTag(doc: Document): string {
  const anchor = nodeElement(doc.getSelection()?.anchorNode);
  const face = anchor?.closest<HTMLElement>('.omd-inline-font')?.dataset.face;
  if (face) return face;
  const heading = anchor?.closest('h1, h2, h3')?.localName;
  return heading ?? (anchor?.closest('blockquote') ? 'h3' : '');
}
