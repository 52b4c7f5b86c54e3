/*
 * Keeps the marked entry of the library's toolbar menus in step with the choice and reports picks
 * of layouts and content themes. The two panel functions differ only in trigger and allowed ids;
 * bindToolbarMenu listens on the root, marks the entry and then calls onPick. Each returns a
 * function that ends its listening.
 */
import { BUILTIN_CONTENT_THEMES, LAYOUT_THEMES } from '../look.ts';
import { nodeElement } from './dom.ts';
import { CURRENT } from './library.ts';

/**
 * The trigger and its entries share a parent, which therefore stands for the menu.
 */
function menuOf(root: Element, trigger: string): Element | null {
  return root.querySelector(`[data-type="${trigger}"]`)?.parentElement ?? null;
}

/** Marks the current entry of a menu in the library's toolbar; false when it has no such entry. */
export function markToolbarChoice(root: Element, trigger: string, id: string): boolean {
  const entries = [...(menuOf(root, trigger)?.querySelectorAll<HTMLElement>('button[data-type]') ?? [])];
  // The trigger is a button with a data-type too, and must not be marked as an entry.
  const choices = entries.filter(({ dataset }) => dataset.type !== trigger);
  for (const entry of choices) entry.classList.toggle(CURRENT, entry.dataset.type === id);
  return choices.some(({ dataset }) => dataset.type === id);
}

function bindToolbarMenu(
  root: HTMLElement,
  trigger: string,
  allowed: readonly string[],
  onPick: (id: string) => void,
): () => void {
  const released = new AbortController();
  // In the capture phase, before the library acts on its own choice.
  root.addEventListener(
    'click',
    ({ target }) => {
      const button = nodeElement(target as Node)?.closest<HTMLElement>('button[data-type]');
      const id = button?.dataset.type ?? '';
      // An allowed id is not enough: the button also has to stand in this trigger's menu. The
      // click isn't stopped, so the library still gets it.
      if (!button || !allowed.includes(id) || !menuOf(root, trigger)?.contains(button)) return;
      markToolbarChoice(root, trigger, id);
      onPick(id);
    },
    { capture: true, signal: released.signal },
  );
  return () => released.abort();
}

export function bindLayoutPanel(root: HTMLElement, onPick: (id: string) => void): () => void {
  return bindToolbarMenu(root, 'layout', LAYOUT_THEMES, onPick);
}

export function bindContentThemePanel(root: HTMLElement, onPick: (id: string) => void): () => void {
  return bindToolbarMenu(root, 'content-theme', BUILTIN_CONTENT_THEMES, onPick);
}
