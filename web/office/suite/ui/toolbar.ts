/*
 * Builds toolbar controls as DOM elements around command ids. A control takes its label, icon and
 * tip from the command table at the moment it is built, while a press on a command button goes
 * through `exec` with the same id. Drop-down controls hand their opener an anchor made by `below`
 * and the element itself, and leave the menu to it. `toolbar` puts the pieces in a row, turning
 * plain ids into buttons on the way.
 */
import type { CommandSpec, MenuAnchor } from '../contract.ts';
import { h } from '../core/dom.ts';
import { icons } from '../icons/icons.ts';
import { cmds, exec, refreshed } from './commands.ts';
import { ampHTML, keyText, stripAmp } from './labels.ts';

export interface ButtonOptions {
  label?: string;
  icon?: string;
  arg?: unknown;
}

/** Opens what a drop-down holds, below the control. */
export type DropOpener = (anchor: MenuAnchor, element: HTMLElement) => void;

const ARROW = '<span class="dd-arrow"></span>';

/** A press on the chrome is not to take the focus, and with it the selection, from the document. */
export function keepFocus(element: HTMLElement): void {
  element.addEventListener('pointerdown', (event) => event.preventDefault());
}

export function below(element: HTMLElement): MenuAnchor {
  const { left, bottom } = element.getBoundingClientRect();
  return { left, bottom };
}

export function tbButton(id: string, options: ButtonOptions = {}): HTMLButtonElement {
  // An id that no command has still gives a button: the empty object lets each lookup fall
  // through, and the id itself serves as name and tip.
  const command: Partial<CommandSpec> = cmds[id] ?? {};
  const label = options.label ?? command.tbLabel;
  const icon = options.icon ?? command.icon;
  const key = command.key ? ` (${keyText(command.key)})` : '';
  const button = h('button', {
    type: 'button',
    class: `tb-btn${label ? ' with-label' : ''}`,
    'data-cmd': id,
    onclick: (event: MouseEvent) => exec(id, options.arg, event),
  });
  button.setAttribute('aria-label', stripAmp(command.label ?? id));
  // Falls back from tip to label to id; the key follows in brackets, so the tip also teaches the
  // shortcut.
  button.setAttribute('data-tip', stripAmp(command.tip ?? command.label ?? id) + key);
  button.innerHTML = `${icon ? icons.get(icon) : ''}${label ? `<span class="tb-lbl">${ampHTML(label)}</span>` : ''}`;
  keepFocus(button);
  refreshed(button);
  return button;
}

export function tbSplit(id: string, open: DropOpener, options?: ButtonOptions): HTMLElement {
  const split = h('span', { class: 'tb-split', 'data-cmd': id }, tbButton(id, options));
  const arrow = h('button', {
    type: 'button',
    class: 'tb-dd',
    'aria-label': 'More options',
    'aria-haspopup': 'true',
    html: ARROW,
    // Anchored to the whole pair and not to the arrow, so the menu lines up with the left edge of
    // the command button.
    onclick: () => open(below(split), split),
  });
  arrow.setAttribute('data-tip', stripAmp(cmds[id]?.label ?? ''));
  keepFocus(arrow);
  split.append(arrow);
  return split;
}

export function tbDrop(label: string, icon: string, open: DropOpener, tip?: string): HTMLButtonElement {
  // The type is written out because the click handler names `button` inside its own initializer,
  // where TypeScript cannot infer it.
  const button: HTMLButtonElement = h('button', {
    type: 'button',
    class: `tb-btn tb-drop${label ? ' with-label' : ''}`,
    'aria-haspopup': 'true',
    onclick: () => open(below(button), button),
  });
  const name = stripAmp(tip ?? label);
  button.setAttribute('aria-label', name);
  button.setAttribute('data-tip', name);
  const text = label ? `<span class="tb-lbl">${ampHTML(label)}</span>` : '';
  button.innerHTML = `${icon ? icons.get(icon) : ''}${text}${ARROW}`;
  keepFocus(button);
  return button;
}

/** Takes command ids, "|" for a separator, and elements. */
export function toolbar(name: string, label: string, items: (string | Node)[]): HTMLElement {
  const bar = h('div', { class: 'toolbar', id: `tb-${name}`, role: 'toolbar', 'aria-label': label });
  bar.append(h('span', { class: 'tb-grip', 'aria-hidden': 'true' }));
  for (const item of items) {
    if (item === '|') bar.append(h('span', { class: 'tb-sep' }));
    else bar.append(typeof item === 'string' ? tbButton(item) : item);
  }
  bar.append(h('span', { class: 'tb-end' }));
  return bar;
}
