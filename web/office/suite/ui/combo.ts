/*
 * Builds a text field with a drop-down list whose value lives with the caller: the field shows
 * what `value` returns and hands typed text and picked values to `onChange`. The list is made anew
 * at each opening, so its options, notes and checked row are current then. Between openings, a
 * callback registered with `refreshed` keeps the text and the disabled state in step.
 */
import type { MenuItem } from '../contract.ts';
import { isComposing } from '../../../widgets/composing.ts';
import { h } from '../core/dom.ts';
import { refreshed } from './commands.ts';
import { hooks } from './hooks.ts';
import { openMenu } from './menus.ts';
import { below } from './toolbar.ts';

export type ComboOption =
  | string
  | number
  | { heading: string }
  | { sep: true }
  | { label: string; run: () => unknown }
  | { value: string | number; label?: string };

export interface ComboSpec {
  /**
   * Names the field for screen readers too when there is no `tip`.
   */
  id?: string;
  width?: number;
  tip?: string;
  value: () => string | number;
  /**
   * Gets text just as typed, not parsed or checked, or the value of a picked row as a string.
   */
  onChange: (text: string) => void;
  options: () => ComboOption[];
  /** A remark at the right of a row, as "Not installed". */
  note?: (value: string) => string | { text: string; tip: string } | undefined;
  enabled?: () => unknown;
  /** CSS that shows what a row stands for, as a font in its own face. */
  preview?: (value: string) => string | undefined;
  listCls?: string;
}

/** Their letters are signs, so their names would be unreadable in them. */
const SYMBOL_FONTS = /^(?:symbol|wingdings|webdings|marlett|mt extra)(?: \d)?$/i;

/** A text field with a list. It takes any text, on Enter. */
export function combo(spec: ComboSpec): HTMLElement {
  const input = h('input', {
    type: 'text',
    class: 'combo-in',
    id: spec.id,
    autocomplete: 'off',
    spellcheck: 'false',
    'aria-label': spec.tip ?? spec.id,
  });
  const button = h('button', { type: 'button', class: 'combo-btn', tabindex: -1, 'aria-label': 'Open list' });
  button.innerHTML = '<span class="dd-arrow"></span>';
  const style = { width: `${spec.width ?? 120}px` };
  const box = h('span', { class: 'combo', style, 'data-tip': spec.tip }, input, button);

  function commit(text: string): void {
    // Once the field has lost the focus, the next refresh overwrites the typed text with `value`,
    // so text that `onChange` turned down disappears.
    spec.onChange(text);
    input.blur();
    hooks.refocus();
  }

  input.addEventListener('keydown', (event) => {
    // Keeps typing from the key listener on the document, which would run commands by it.
    event.stopPropagation();
    if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Enter') {
      commit(input.value);
      return;
    }
    // Escape puts the current value back and leaves without calling `onChange`.
    input.value = String(spec.value());
    input.blur();
    hooks.refocus();
  });
  input.addEventListener('focus', () => {
    hooks.commitEdit();
    box.classList.add('focus');
    input.select();
  });
  input.addEventListener('blur', () => box.classList.remove('focus'));

  button.addEventListener('pointerdown', (event) => event.preventDefault());
  button.addEventListener('click', () => {
    hooks.commitEdit();
    const current = String(spec.value());
    const options = spec.options();
    const items = options.map((option) => rowOf(option, current));
    const list = openMenu(items, below(box), { cls: `combo-list ${spec.listCls ?? ''}`.trim() });
    // With no checked row the list stays where it opened.
    list.querySelector('.chk')?.scrollIntoView({ block: 'nearest' });
    if (spec.preview) previewRows(list, items, spec.preview);
  });

  function rowOf(option: ComboOption, current: string): MenuItem {
    if (typeof option === 'object' && ('heading' in option || 'sep' in option)) return option;
    if (typeof option === 'object' && 'run' in option) {
      // The list opens again after the action is done, so `options` is asked anew and can show its
      // effect. If the action rejects, the list stays closed.
      const runAndReopen = async () => {
        await option.run();
        button.click();
      };
      return { label: option.label, run: runAndReopen };
    }
    // Values are compared as strings, so an option 10.5 is checked when `value` gives '10.5'.
    const value = String(typeof option === 'object' ? option.value : option);
    const label = typeof option === 'object' ? (option.label ?? value) : value;
    const note = spec.note?.(value);
    return {
      value,
      label: label.replaceAll('&', '&&'),
      raw: true,
      checked: () => value === current,
      key: typeof note === 'object' ? note.text : note,
      tip: typeof note === 'object' ? note.tip : undefined,
      run: () => {
        // Shows the choice at once, without waiting for a refresh to read `value`.
        input.value = value;
        spec.onChange(value);
        hooks.refocus();
      },
    };
  }

  refreshed(box, () => {
    // A refresh may come while the user types, and must not wipe out half-written text.
    if (document.activeElement !== input) input.value = String(spec.value());
    const usable = !spec.enabled || Boolean(spec.enabled());
    input.disabled = !usable;
    button.disabled = !usable;
    box.classList.toggle('dis', !usable);
  });
  return box;
}

/** Styles a row when it first comes into view: a list of fonts would otherwise load them all. */
function previewRows(list: HTMLElement, items: MenuItem[], preview: (value: string) => string | undefined): void {
  // Rows and items are matched by position, so the list needs one child for each item, in the same
  // order.
  const rows = [...list.children];
  const style = (row: Element) => {
    const value = items[rows.indexOf(row)]?.value;
    const label = row.querySelector<HTMLElement>('.m-lbl');
    // A name such as 'Wingdings 2' matches the pattern and keeps the ordinary face.
    const css = typeof value === 'string' && !SYMBOL_FONTS.test(value) ? preview(value) : undefined;
    if (label && css) label.style.cssText = css;
  };
  if (!('IntersectionObserver' in globalThis)) {
    rows.forEach(style);
    return;
  }
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue;
        style(target);
        // A row is styled once; scrolling back to it costs nothing more.
        observer.unobserve(target);
      }
    },
    { root: list },
  );
  for (const row of rows) observer.observe(row);
}
