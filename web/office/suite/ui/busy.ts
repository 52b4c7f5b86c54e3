import { h } from '../core/dom.ts';
import { replaceable } from '../core/replaceable.ts';

let veil: { element: HTMLElement; text: HTMLElement } | null = null;

/** Covers the window while something long goes on. It fades in late, so that short work never flashes it. */
export const busy = replaceable((on: boolean, text?: string): void => {
  const words = text ?? 'Working...';
  const shown = veil !== null && !veil.element.hidden;
  if (on !== shown) window.dispatchEvent(new CustomEvent('mo-busy', { detail: { on, text: on ? words : '' } }));
  if (!on) {
    if (veil) veil.element.hidden = true;
    return;
  }
  if (!veil) {
    const place = h('span', { class: 'busy-text' });
    const box = h('div', { class: 'busy-box' }, h('span', { class: 'busy-spin', 'aria-hidden': 'true' }), place);
    veil = { element: h('div', { class: 'busy', role: 'status' }, box), text: place };
  }
  veil.text.replaceChildren(h('span', null, words));
  veil.element.hidden = false;
  document.body.append(veil.element);
});
