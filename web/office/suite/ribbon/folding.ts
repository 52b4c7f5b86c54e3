import { clamp } from '../../../../src/common/clamp.ts';
import { h } from '../core/dom.ts';
import { refresh } from '../ui/commands.ts';
import { menuOpen } from '../ui/menus.ts';

const POPUP_WIDTH = 320;
const EDGE = 2;

/** Whether a press on the element has done what it can, and opens nothing further. */
export function endsPopup(target: EventTarget | null): boolean {
  const button = target instanceof Element ? target.closest('.tb-btn') : null;
  return button !== null && !button.classList.contains('tb-drop');
}

/** Groups that have no room become buttons, from the right; a press on one shows the group below it. */
export class FoldedGroups {
  #close: (() => void) | null = null;

  /** Folds as many groups of the panel as it takes for the others to fit. The first one always stays. */
  fit(panel: HTMLElement): void {
    this.close();
    const groups = [...panel.querySelectorAll<HTMLElement>('.rb-group')];
    for (const group of groups) group.classList.remove('folded');
    for (const group of groups.slice(1).reverse()) {
      if (panel.scrollWidth <= panel.clientWidth + 1) return;
      group.classList.add('folded');
    }
  }

  open(group: HTMLElement, button: HTMLElement): void {
    this.close();
    const parts = [...group.children].filter((part) => part !== button);
    const { left, bottom } = button.getBoundingClientRect();
    const style = { left: `${clamp(left, EDGE, innerWidth - POPUP_WIDTH)}px`, top: `${bottom}px` };
    const popup = h('div', { class: 'rb-pop rb-group', style }, parts);
    document.body.append(popup);
    refresh();

    const listeners = new AbortController();
    const { signal } = listeners;
    const onPress = (event: Event) => {
      const inside = event.composedPath().some((node) => node === popup || (node as Element).matches?.('.menu'));
      if (!inside) this.close();
    };
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || menuOpen()) return;
      event.preventDefault();
      event.stopPropagation();
      this.close();
      button.focus();
    };
    document.addEventListener('pointerdown', onPress, { capture: true, signal });
    document.addEventListener('keydown', onKey, { capture: true, signal });
    popup.addEventListener('click', (event) => {
      // The button's own work comes first: it may open a menu below itself.
      if (endsPopup(event.target)) setTimeout(() => this.#close === close && this.close());
    });
    const close = () => {
      listeners.abort();
      button.after(...parts);
      popup.remove();
    };
    this.#close = close;
  }

  close(): void {
    const close = this.#close;
    this.#close = null;
    close?.();
  }
}
