import type { TaskPane, TaskPaneManager } from '../contract.ts';
import { h } from '../core/dom.ts';
import { icons } from '../icons/icons.ts';
import { forgetControls } from './commands.ts';
import { hooks } from './hooks.ts';

/** A row of a pane that does something. The label is shown as it is. */
export const paneLink = (icon: string, label: string, run: () => void, tip?: string): HTMLButtonElement =>
  h(
    'button',
    { type: 'button', class: 'tp-link', translate: 'no', title: tip, onclick: run },
    h('span', { html: icons.get(icon) }),
    label,
  );

/** The panes that an app shows beside its document, one at a time. */
export class TaskPanes implements TaskPaneManager {
  readonly el: HTMLElement;
  readonly registry: Record<string, TaskPane> = {};
  current: string | null = null;

  constructor(el: HTMLElement) {
    this.el = el;
  }

  register(pane: TaskPane): void {
    this.registry[pane.id] = pane;
  }

  show(id: string): void {
    const pane = this.registry[id];
    if (!pane) return;
    this.current = id;
    const body = h('div', { class: 'tp-body' });
    const close = h(
      'button',
      { class: 'tp-close', type: 'button', 'aria-label': 'Close', onclick: () => this.close() },
      '×',
    );
    forgetControls(this.el);
    this.el.replaceChildren(h('div', { class: 'tp-title' }, h('span', null, pane.title), close), body);
    this.el.hidden = false;
    pane.render(body);
  }

  /** Draws the pane that shows once more, after what it tells of has changed. */
  refresh(id: string): void {
    const body = this.el.querySelector<HTMLElement>('.tp-body');
    if (this.current !== id || !body) return;
    forgetControls(body);
    this.registry[id]?.render(body);
  }

  close(): void {
    if (this.el.hidden) return;
    this.current = null;
    this.el.hidden = true;
    hooks.refocus();
  }
}
