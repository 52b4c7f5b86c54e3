import { h } from '../core/dom.ts';
import { ampHTML } from './labels.ts';

let element: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/** A short notice that goes by itself. A new one takes the place of the last. */
export function toast(text: string, ms = 2600, action?: { label: string; run: () => void }): void {
  element ??= h('div', { class: 'toast', role: 'status' });
  const hide = () => {
    if (element) element.hidden = true;
  };
  element.replaceChildren(h('span', null, text));
  if (action) {
    const run = () => {
      hide();
      action.run();
    };
    element.append(' ', h('button', { type: 'button', class: 'toast-act', html: ampHTML(action.label), onclick: run }));
  }
  element.hidden = false;
  document.body.append(element);
  clearTimeout(timer);
  timer = setTimeout(hide, ms);
}
