// What every frame with a document needs from the page around it.

import { deepActiveElement } from '../../widgets/active-element.ts';

/** The documents whose presses are passed on already. */
const forwarded = new WeakSet<Document>();

/**
 * Lets the page around a frame know of presses in it, so that menus close and the window comes to the front. Escape
 * closes a menu of the toolbar too, whose document has the keyboard all along.
 */
export function forwardPresses(frame: HTMLIFrameElement): void {
  const page = frame.contentDocument;
  if (!page || forwarded.has(page)) return;
  forwarded.add(page);
  const forward = () => frame.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }));
  page.addEventListener('pointerdown', forward, true);
  page.addEventListener('keydown', closeMenuByEscape, true);
}

/** For a key in a frame, where the bars around it don't hear it. */
export function closeMenuByEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  const isHeard = !dispatchEvent(new CustomEvent('ostrel-doc-toolbar-pop', { detail: 'escape', cancelable: true }));
  if (!isHeard) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * Gives a frame the keyboard that the window around it has, now and later, so that whoever opens the document or comes
 * back to it can go on at once. What has the keyboard beside the document, as a list of files may, keeps it.
 */
export function keepKeysIn(frame: HTMLIFrameElement): () => void {
  const take = () => {
    if (frame.checkVisibility() && deepActiveElement()?.contains(frame)) frame.contentWindow?.focus();
  };
  const around = frame.getRootNode();
  around.addEventListener('focusin', take);
  take();
  return () => around.removeEventListener('focusin', take);
}

/** Gives a frame's page the shell's design tokens as they are at `from`, each under its name after `--v-`. */
export function pushTokens(page: Document, from: Element, tokens: readonly string[]): void {
  const values = getComputedStyle(from);
  const root = page.documentElement;
  for (const token of tokens) root.style.setProperty(`--v-${token}`, values.getPropertyValue(`--${token}`).trim());
  root.style.colorScheme = document.documentElement.dataset.theme === 'light' ? 'light' : 'dark';
}
