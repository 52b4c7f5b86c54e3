/*
 * Builds the elements of ribbon groups from plain items, which are command ids, control objects or
 * the separator `|`. `ribbonGroup` puts a fold button, a body and a label into one element. The
 * body passes its items to `ribbonControl`, which turns a row back into calls of itself with small
 * as the usual size. Icon and label are looked up through the control's id when the item gives
 * none. Nothing is kept here between calls, so keeping the elements and their state is up to the
 * caller.
 */
import type { RibbonControl, RibbonGroup, RibbonItem, RibbonSize } from '../contract.ts';
import { h } from '../core/dom.ts';
import { icons } from '../icons/icons.ts';
import { cmds, exec } from '../ui/commands.ts';
import { labelText, plainAmp } from '../ui/labels.ts';
import { keepFocus, tbButton, tbDrop, tbSplit } from '../ui/toolbar.ts';

/** Icons by command id, for items that name none. */
export type DefaultIcons = Readonly<Record<string, string>>;

const LARGE_ICON = 32;
const CORNER =
  '<svg width="9" height="9" viewBox="0 0 9 9" fill="none" stroke="currentColor" aria-hidden="true"><path d="M1 5V1h4M4 4l4 4M8 4.8V8H4.8"/></svg>';

/** How many controls stand above one another. */
const COLUMN_ROOM = { stack: 3, rows: 2 } as const;

/**
 * A control with neither `cmd` nor `split`, such as a plain drop, has no id, so its icon and label
 * can come only from the control itself.
 */
const idOf = ({ cmd, split }: RibbonControl) => cmd ?? split;
const asControl = (item: RibbonItem): RibbonControl => (typeof item === 'string' ? { cmd: item } : item);

function iconOf(control: RibbonControl, defaults: DefaultIcons): string | undefined {
  const id = idOf(control);
  // The item's own icon wins, then the default for its id, then the icon of the command.
  return control.icon ?? (id === undefined ? undefined : (defaults[id] ?? cmds[id]?.icon));
}

export function commandLabel(id: string): string {
  // `||` also catches an empty label, so a command without text shows its id.
  return labelText(cmds[id]?.label ?? '') || id;
}

/** One control of the ribbon, a task pane or the quick-access toolbar. */
export function ribbonControl(item: RibbonItem, defaults: DefaultIcons, usual: RibbonSize = 'medium'): HTMLElement {
  const control = asControl(item);
  // A row returns before any size is set, so `size` on a row has no effect.
  if (control.row) return rowOf(control.row, defaults);
  const size = control.size ?? usual;
  const icon = iconOf(control, defaults);
  const element = elementOf(control, icon, size === 'small');
  element.classList.add(`rb-${size}`);
  // The button is made with an icon of the usual size, and its first `svg` is then swapped for the
  // large drawing. This also reaches an element that came from `make`, if the control has an icon.
  if (size === 'large' && icon) {
    const drawing = element.querySelector('svg');
    if (drawing) drawing.outerHTML = icons.get(icon, LARGE_ICON);
  }
  return element;
}

/**
 * The order of the tests decides when a control has several of these fields: `make`, then `split`,
 * then `drop`, and last a plain button.
 */
function elementOf(control: RibbonControl, icon: string | undefined, isSmall: boolean): HTMLElement {
  const { make, split, drop, cmd = '', menu = () => {}, arg, tip } = control;
  const id = idOf(control);
  const label = isSmall ? '' : (control.label ?? (id === undefined ? '' : commandLabel(id)));
  if (make) return make();
  if (split !== undefined) return tbSplit(split, menu, { label, icon });
  if (drop === undefined) return tbButton(cmd, { label, icon, arg });
  // The text of `drop` is both label and tip unless the control gives its own.
  return tbDrop(isSmall ? '' : (control.label ?? drop), icon ?? '', menu, tip ?? plainAmp(drop));
}

function rowOf(items: readonly RibbonItem[], defaults: DefaultIcons): HTMLElement {
  // A separator is a visible gap here, while in a group's body it only ends the column.
  const controls = items.map((item) =>
    item === '|' ? h('span', { class: 'rb-gap' }) : ribbonControl(item, defaults, 'small'),
  );
  return h('div', { class: 'rb-row' }, controls);
}

/** Large controls stand alone; the others fill columns, each with controls of one kind. */
function bodyOf(items: readonly RibbonItem[], defaults: DefaultIcons): HTMLElement {
  const body = h('div', { class: 'rb-body' });
  let column: { element: HTMLElement; kind: keyof typeof COLUMN_ROOM } | undefined;
  for (const item of items) {
    if (item === '|') {
      // No element is added: the next control simply starts a new column. Two separators in a row
      // act as one.
      column = undefined;
      continue;
    }
    const control = asControl(item);
    const element = ribbonControl(control, defaults);
    if (control.size === 'large' && !control.row) {
      body.append(element);
      column = undefined;
      continue;
    }
    const kind = control.row ? 'rows' : 'stack';
    // A full column or a change of kind starts the next one. Four medium commands give a column of
    // three and one of one; a row after them opens a third column.
    if (column?.kind !== kind || column.element.childElementCount === COLUMN_ROOM[kind]) {
      column = { element: h('div', { class: 'rb-col', dataset: { kind } }), kind };
      body.append(column.element);
    }
    column.element.append(element);
  }
  return body;
}

function launcherOf(id: string): HTMLElement {
  const name = commandLabel(id);
  const button = h('button', {
    type: 'button',
    class: 'rb-launch',
    'aria-label': name,
    'data-tip': name,
    html: CORNER,
    onclick: (event: MouseEvent) => exec(id, undefined, event),
  });
  keepFocus(button);
  return button;
}

function foldIcon({ icon, items }: RibbonGroup, defaults: DefaultIcons): string | undefined {
  if (icon) return icon;
  // Rows are opened so that their first control counts too. A separator has become a control with
  // `cmd` of `|` by then, which is why it is sorted out by that name.
  const [first] = items
    .map(asControl)
    .flatMap((control) => control.row?.map(asControl) ?? [control])
    .filter(({ make, cmd }) => !make && cmd !== '|');
  return first && iconOf(first, defaults);
}

/** A group with the button that stands for it while there is no room: `open` shows it elsewhere. */
export function ribbonGroup(
  group: RibbonGroup,
  defaults: DefaultIcons,
  open: (group: HTMLElement, button: HTMLElement) => void,
): HTMLElement {
  const icon = foldIcon(group, defaults);
  const element = h('div', { class: 'rb-group', role: 'group', 'aria-label': group.label });
  // The type is written out because the click handler refers to `fold` inside its own initializer.
  const fold: HTMLElement = h(
    'button',
    {
      type: 'button',
      class: 'tb-btn rb-large rb-fold tb-drop with-label',
      'aria-label': group.label,
      'aria-haspopup': 'true',
      'data-tip': group.label,
      html: icon ? icons.get(icon, LARGE_ICON) : '',
      onclick: () => open(element, fold),
    },
    h('span', { class: 'tb-lbl' }, group.label),
    h('span', { class: 'dd-arrow' }),
  );
  keepFocus(fold);
  const label = h('div', { class: 'rb-label' }, group.label, group.launcher && launcherOf(group.launcher));
  // The fold button must be a direct child of the group: `FoldedGroups` moves its siblings into
  // the popup and puts them back after it.
  element.append(fold, bodyOf(group.items, defaults), label);
  return element;
}
