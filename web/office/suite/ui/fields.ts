/*
 * Builds form controls as plain elements, wires their change events to the caller's callbacks, and
 * puts them into labelled rows, groups and tabs. Ids come from one counter, so that `field` can
 * tie a label to a control. Where the useful part sits inside a wrapper, the returned element
 * carries extra members, such as `input` or `set`, to reach it.
 */
import { clamp } from '../../../../src/common/clamp.ts';
import { type Attributes, h } from '../core/dom.ts';
import { round } from '../core/units.ts';
import { ampHTML } from './labels.ts';

/**
 * Shared by all prefixes, so the numbers run on: 'ck1' may be followed by 'sel2'.
 */
let made = 0;
const nextId = (prefix: string) => `${prefix}${++made}`;

export function button(label: string, onClick: (event: MouseEvent) => void, attrs: Attributes = {}): HTMLButtonElement {
  // `attrs` can replace the type and the class, but not the click handler, which is set after it.
  const element = h('button', { type: 'button', class: 'btn', ...attrs, onclick: onClick });
  element.innerHTML = ampHTML(label);
  return element;
}

export type Choice = HTMLLabelElement & { input: HTMLInputElement };

function choice(type: 'checkbox' | 'radio', label: string, value: unknown, attrs: Attributes): Choice {
  const input = h('input', { type, ...attrs });
  input.checked = Boolean(value);
  const text = h('span');
  text.innerHTML = ampHTML(label);
  // The input lies inside its label, so a click on the text works without a `for`.
  return Object.assign(h('label', { class: 'ck' }, input, text), { input });
}

export function check(
  label: string,
  value: unknown,
  onChange?: (checked: boolean) => void,
  { id = nextId('ck') }: { id?: string } = {},
): Choice {
  const element = choice('checkbox', label, value, { id });
  // Setting `checked` from code fires no change event and so doesn't reach `onChange`.
  element.input.addEventListener('change', () => onChange?.(element.input.checked));
  return element;
}

export function radio(
  name: string,
  label: string,
  value: unknown,
  onSelect?: () => void,
  { id = nextId('rd') }: { id?: string } = {},
): Choice {
  const element = choice('radio', label, value, { id, name });
  element.input.addEventListener('change', () => {
    if (element.input.checked) onSelect?.();
  });
  return element;
}

/** A pair is a value and its label, which is translated; a plain option is both, and is not. */
export type SelectOption = string | number | readonly [value: string | number, label: string];

export function select(
  options: readonly SelectOption[],
  value: unknown,
  onChange?: (value: string) => void,
  attrs: Attributes = {},
): HTMLSelectElement {
  const element = h('select', { id: nextId('sel'), ...attrs });
  for (const option of options) {
    // A plain 12 becomes the value 12 with the label '12', marked as not to be translated; a pair
    // takes `translate` from `attrs`.
    const [own, label] = typeof option === 'object' ? option : [option, String(option)];
    const translate = typeof option === 'object' ? attrs.translate : 'no';
    const row = h('option', { value: own, translate }, label);
    // Compared as strings, so 12 selects '12'. If nothing matches, an ordinary drop-down stands on
    // its first option, and `onChange` isn't told.
    row.selected = String(own) === String(value);
    element.append(row);
  }
  element.addEventListener('change', () => onChange?.(element.value));
  return element;
}

export interface SpinSpec {
  id?: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  /** Decimals shown. */
  dec?: number;
  unit?: string;
  /**
   * Replaces `dec` and `unit`. The number is read back from this text, so it must hold no other
   * digits, dots or minus signs.
   */
  fmt?: (value: number) => string;
  onChange?: (value: number) => void;
}

export type Spin = HTMLSpanElement & {
  input: HTMLInputElement;
  get: () => number;
  set: (value: number) => void;
  setDisabled: (disabled: boolean) => void;
};

/** A number with a unit, two small buttons, and the arrow keys. */
export function spin(spec: SpinSpec): Spin {
  const { min = -1e9, max = 1e9, step = 1, dec = 2, unit = '' } = spec;
  const input = h('input', { type: 'text', id: spec.id ?? nextId('sp'), autocomplete: 'off' });
  let current = spec.value;

  // Also serves as `set`: it neither clamps nor calls `onChange`, so the caller must pass a value
  // within the range.
  function show(value: number): void {
    current = value;
    input.value = spec.fmt ? spec.fmt(value) : `${round(value, dec)}${unit}`;
  }
  function read(): number {
    // Drops units and separators: '1,250 pt' gives 1250. Text without a number falls back to the
    // last value shown.
    const value = Number.parseFloat(input.value.replace(/[^\d.-]/g, ''));
    return Number.isNaN(value) ? current : value;
  }
  function commit(value: number): void {
    // Clamps before reporting: with a maximum of 100, a typed 250 is shown and passed on as 100.
    show(clamp(value, min, max));
    spec.onChange?.(current);
  }

  const nudge = (by: number, name: string, cls: string) =>
    h('button', {
      type: 'button',
      class: cls,
      tabindex: -1,
      'aria-label': name,
      // Starts from the text in the field, even if not yet committed. Rounding to four places
      // removes floating-point remainders: 0.1 + 0.2 gives 0.3.
      onclick: () => commit(round(read() + by, 4)),
    });
  const up = nudge(step, 'Increase', 'sp-up');
  const down = nudge(-step, 'Decrease', 'sp-down');
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    // Goes through the button, so that the arrow keys do nothing while it is disabled.
    (event.key === 'ArrowUp' ? up : down).click();
  });
  input.addEventListener('change', () => commit(read()));
  show(spec.value);

  return Object.assign(h('span', { class: 'spin' }, input, h('span', { class: 'sp-btns' }, up, down)), {
    input,
    get: read,
    set: show,
    setDisabled: (disabled: boolean) => {
      for (const control of [input, up, down]) control.disabled = disabled;
    },
  });
}

/** A labelled control in a row of its own. */
export function field(label: string, control: HTMLElement & { input?: HTMLElement }, { cls = '' } = {}): HTMLElement {
  // A control with an `input` member is labelled by that, a wrapper by the first control in it,
  // and a bare control by itself. An id it already has is kept.
  const named = control.input ?? control.querySelector('input, select, textarea') ?? control;
  named.id ||= nextId('field');
  const text = h('label', { for: named.id });
  text.innerHTML = ampHTML(label);
  return h('div', { class: `field ${cls}`.trim() }, text, control);
}

export function group(legend: string, ...children: (Node | null)[]): HTMLElement {
  const title = h('legend');
  title.innerHTML = ampHTML(legend);
  return h('fieldset', { class: 'grp' }, title, children);
}

export interface TabPage {
  label: string;
  body: HTMLElement;
  onShow?: () => void;
}

export function tabs(pages: TabPage[], index = 0): HTMLElement & { select: (i: number) => void } {
  const heads = pages.map(({ label }, i) => {
    const head = h('button', { type: 'button', class: 'tab', role: 'tab', onclick: () => choose(i) });
    head.innerHTML = ampHTML(label);
    return head;
  });
  for (const { body } of pages) {
    body.classList.add('tab-pane');
    body.setAttribute('role', 'tabpanel');
  }

  function choose(i: number): void {
    for (const [at, head] of heads.entries()) {
      head.classList.toggle('on', at === i);
      head.setAttribute('aria-selected', String(at === i));
      // Just the chosen tab is a stop for the Tab key; the arrow keys reach the others.
      head.tabIndex = at === i ? 0 : -1;
    }
    // Pages are hidden, not removed, so what was entered in them stays.
    for (const [at, { body }] of pages.entries()) body.hidden = at !== i;
    pages[i]?.onShow?.();
  }

  const list = h('div', { class: 'tab-head', role: 'tablist' }, heads);
  list.addEventListener('keydown', (event) => {
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (by === undefined) return;
    // Adding the length keeps the index from going negative: with three tabs, left from the first
    // is (0 - 1 + 3) % 3 = 2, the last.
    const next = (heads.indexOf(event.target as HTMLButtonElement) + by + heads.length) % heads.length;
    event.preventDefault();
    choose(next);
    heads[next]?.focus();
  });
  const element = h(
    'div',
    { class: 'tabs' },
    list,
    h(
      'div',
      { class: 'tab-body' },
      pages.map(({ body }) => body),
    ),
  );
  // The first page's `onShow` runs here, before the caller has the returned element.
  choose(index);
  return Object.assign(element, { select: choose });
}
