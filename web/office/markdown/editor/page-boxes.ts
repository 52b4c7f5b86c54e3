import { pageChrome, type PageMeta } from '../page-chrome.ts';
import type { Layout } from '../look.ts';
import { CONTENT_ROOT, WRITING_SURFACE } from './library.ts';

// Around the text stand the boxes of a page: letterhead, title, signature. They are no part of the Markdown, so they are
// siblings of the element that the library writes out.

const BOXES = ['head', 'title', 'lead', 'foot', 'extra'].map((name) => `omd-page-${name}`);
const ANY_BOX = BOXES.map((name) => `.${name}`).join(', ');

interface PageBoxes {
  /** Paper, as opposed to a plain title above the text. */
  isPaper: boolean;
  meta?: PageMeta | null;
  layout: Layout;
  /** Makes the title's element; undefined without one. */
  title?: () => HTMLElement;
}

/** Builds the boxes anew, but for a title that is being edited. */
export function syncPageBoxes(doc: Document, { isPaper, meta, layout, title }: PageBoxes): void {
  const surface = doc.querySelector(WRITING_SURFACE);
  const content = doc.querySelector<HTMLElement>(CONTENT_ROOT);
  if (!surface || !content) return;
  const edited = title && surface.querySelector<HTMLElement>(':scope > .omd-page-title:focus');
  for (const box of surface.querySelectorAll(`:scope > :is(${ANY_BOX})`)) if (box !== edited) box.remove();
  ejectStrayBoxes(content);

  const heading = edited ?? title?.();
  if (!isPaper) {
    if (heading && !edited) content.before(heading);
    return;
  }
  const { head, lead, foot, extra } = pageChrome(meta, layout);
  const box = (name: string, html: string) =>
    Object.assign(doc.createElement('div'), {
      className: `omd-page-${name}`,
      innerHTML: html,
      contentEditable: 'false',
    });
  if (edited) {
    edited.before(box('head', head));
    edited.after(box('lead', lead));
  } else {
    content.before(...[box('head', head), heading, box('lead', lead)].filter((piece) => piece !== undefined));
  }
  content.after(box('foot', foot), ...(extra ? [box('extra', extra)] : []));
}

/** A deletion across the text's edge can draw a box into the text. */
export function ejectStrayBoxes(content: Element): void {
  for (const box of content.querySelectorAll(ANY_BOX)) box.remove();
}

export function pageBoxes(surface: Element): HTMLElement[] {
  return [...surface.querySelectorAll<HTMLElement>(`:scope > :is(${ANY_BOX}, .vditor-reset)`)];
}

interface TitleBlock {
  title: string;
  placeholder?: string;
  editable: boolean;
  /** The title as the host has it now. */
  current: () => string;
  commit: (title: string) => void;
  /** The caret goes on into the text. */
  leave: () => void;
}

/** The document's title as one line of text above the body. */
export function makePageTitle(doc: Document, block: TitleBlock): HTMLElement {
  const element = doc.createElement('div');
  element.className = 'omd-page-title';
  element.contentEditable = block.editable ? 'plaintext-only' : 'false';
  element.dataset.placeholder = block.placeholder ?? '';
  element.textContent = block.title;
  element.setAttribute('role', 'textbox');
  if (block.editable) bindPageTitle(element, block);
  return element;
}

function bindPageTitle(element: HTMLElement, { current, commit, leave }: TitleBlock): void {
  let sent: string | null = null;
  /** The title from before the editing. The host may have taken over since what is being typed, to keep it safe. */
  let before = current();
  /** The Enter that ends a composition of the input method comes right after it. */
  let locked = false;

  function commitTitle(): void {
    const title = element.textContent.trim();
    if (!title || (title === current() && title === before)) {
      element.textContent = current();
    } else if (title !== sent) {
      sent = title;
      commit(title);
    }
  }

  element.addEventListener('compositionstart', () => (locked = true));
  element.addEventListener('compositionend', () => setTimeout(() => (locked = false)));
  element.addEventListener('keydown', (event) => {
    if (event.isComposing || event.keyCode === 229) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      element.textContent = before;
      element.blur();
    } else if (event.key === 'Enter') {
      event.preventDefault();
      if (locked) return;
      commitTitle();
      leave();
    }
  });
  element.addEventListener('focus', () => {
    sent = null;
    before = current();
  });
  element.addEventListener('blur', commitTitle);
  element.addEventListener('paste', (event) => {
    event.preventDefault();
    const text = event.clipboardData?.getData('text/plain').replace(/[\r\n]+/g, '') ?? '';
    element.ownerDocument.execCommand('insertText', false, text);
  });
  element.addEventListener('beforeinput', (event) => {
    if (event.inputType === 'insertParagraph' || event.inputType === 'insertLineBreak') event.preventDefault();
  });
}
