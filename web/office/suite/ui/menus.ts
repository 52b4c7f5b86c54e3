/*
 * Draws menus and submenus and runs what is chosen in them. The open menus form one stack, where a
 * menu's depth is its index, and opening at some depth first closes whatever stands there or
 * deeper. Entries are turned into items and items into rows, each time a menu opens. Pointer and
 * keyboard meet in the same choosing step, which closes the whole stack before it runs anything.
 * Keys are not listened for here: a caller has to pass them in, and they go to the innermost menu.
 */
import type { MenuAnchor, MenuEntries, MenuItem, MenuOptions } from '../contract.ts';
import { h } from '../core/dom.ts';
import { replaceable } from '../core/replaceable.ts';
import { esc } from '../core/text.ts';
import { icons } from '../icons/icons.ts';
import { cmds, exec } from './commands.ts';
import { dialogOpen, rememberFocus } from './dialog.ts';
import { hooks } from './hooks.ts';
import { accessKey, accessKeyOf, ampHTML, keyText, markedHTML } from './labels.ts';
import { addMenuStyles, menuHostFor, menuZoomFor } from './menu-host.ts';
import { hideTip } from './tooltips.ts';

interface Row {
  element: HTMLElement;
  item: MenuItem;
  usable: boolean;
  key: string | null;
}

interface OpenMenu {
  element: HTMLElement;
  rows: Row[];
  active: Row | null;
  options: MenuOptions;
  /** For when something in the menu has taken the focus. */
  giveFocusBack: () => void;
}

/** The menus on screen: the first is the one opened first, and each further one a submenu of the one before. */
const stack: OpenMenu[] = [];
const closeListeners = new Set<() => void>();

/** Hears that all menus have closed. */
export function onMenusClosed(listener: () => void): void {
  closeListeners.add(listener);
}

export function menuOpen(): boolean {
  return stack.length > 0;
}

export function menuDepth(): number {
  return stack.length;
}

/** Whether the selected row of the innermost menu leads to a submenu. */
export function activeHasSubmenu(): boolean {
  return Boolean(stack.at(-1)?.active?.item.sub);
}

/**
 * Closes from the innermost menu outwards until `depth` of them are left: with three open,
 * closeMenus(1) removes the third, then the second. The listeners hear of depth 0 even if nothing
 * was open, and also when a new first menu is about to open, so they must bear being called for
 * nothing.
 */
export function closeMenus(depth = 0): void {
  while (stack.length > depth) {
    const menu = stack.pop();
    // Has to be asked before the element is removed, as removal takes the focus away from anything
    // inside it.
    const hadFocus = menu?.element.contains(document.activeElement);
    menu?.element.remove();
    if (hadFocus) menu?.giveFocusBack();
    menu?.options.onClose?.();
  }
  if (depth === 0) for (const listener of closeListeners) listener();
}

/** The entries as rows: a command's own texts and states, overlaid by what the entry says itself. */
export function menuItems(entries: MenuEntries): MenuItem[] {
  // A function is called anew at each opening, so its entries can follow the state of the app.
  const list = typeof entries === 'function' ? entries() : entries;
  return list
    .filter((entry) => entry !== null && entry !== undefined && entry !== false)
    .map((entry): MenuItem => {
      if (entry === '-' || entry === '|') return { sep: true };
      // A string that names no command still shows, as a disabled row with that string for its
      // label.
      if (typeof entry === 'string') return cmds[entry] ? fromCommand(entry) : { label: entry, disabled: true };
      // The entry is spread last, so its members win over the command's. A member that is present
      // but undefined wins too, and blanks the command's value.
      return entry.cmd && cmds[entry.cmd] ? { ...fromCommand(entry.cmd), ...entry } : entry;
    })
    .filter((item) => !item.hidden);
}

function fromCommand(id: string): MenuItem {
  const command = cmds[id];
  if (!command) return {};
  const { label, menuLabel, icon, key, enabled, checked, radio } = command;
  return { cmd: id, label: menuLabel ?? label, icon, key, enabled, checked, radio };
}

/** Opens a menu below a rectangle or at a point, and gives its element. */
export const openMenu = replaceable(
  (entries: MenuEntries, anchor: MenuAnchor, options: MenuOptions = {}): HTMLElement => {
    const depth = options.depth ?? 0;
    closeMenus(depth);
    hideTip();
    const overDialog = document.querySelector('.dlg-overlay') ? ' over-dlg' : '';
    const element = h('div', {
      class: `menu${options.cls ? ` ${options.cls}` : ''}${overDialog}`,
      role: 'menu',
      tabindex: -1,
    });
    // Remembered only after closeMenus, which may itself have moved the focus.
    const menu: OpenMenu = { element, rows: [], active: null, options, giveFocusBack: rememberFocus() };
    for (const item of menuItems(entries)) element.append(rowOf(menu, item, depth));
    const host = document.querySelector<HTMLElement>('.show') ?? menuHostFor(document);
    // Without a host the element is returned unattached and not put on the stack, so menuOpen does
    // not count it.
    if (!host) return element;
    addMenuStyles(host, document);
    host.append(element);
    if (host !== document.body) element.style.position = 'absolute';
    // Placing needs the element in the page, since a detached one measures 0 by 0.
    place(element, anchor, menuZoomFor(document, host));
    stack.push(menu);
    if (options.selectFirst)
      activate(
        menu,
        menu.rows.find((row) => row.usable),
      );
    return element;
  },
);

function place(element: HTMLElement, anchor: MenuAnchor, zoom: number): void {
  const { width, height } = element.getBoundingClientRect();
  // Rectangles and window sizes are divided by the host's zoom, because the host enlarges `left`
  // and `top` again. At zoom 2 an anchor at 300 becomes 150.
  const [w, hgt, maxX, maxY] = [width / zoom, height / zoom, innerWidth / zoom, innerHeight / zoom];
  let x = ('bottom' in anchor ? anchor.left : anchor.x) / zoom;
  let y = ('bottom' in anchor ? anchor.bottom : anchor.y) / zoom;
  const side = 'side' in anchor && anchor.side !== undefined ? anchor.side / zoom : undefined;
  // A menu too far right is pushed back inside, but a submenu flips to the other side of its
  // parent row. In a window 1000 wide, a menu of 200 at x 900 moves to 798; with a `side` of 700
  // it goes to 503, overlapping the row by 3.
  if (x + w > maxX - 2) x = side === undefined ? maxX - w - 2 : side - w + 3;
  if (y + hgt > maxY - 2) y = Math.max(2, maxY - hgt - 2);
  // The lower bound matters for a menu wider than the window, whose x would otherwise turn
  // negative and hide its beginning.
  element.style.left = `${Math.max(2, x)}px`;
  element.style.top = `${Math.max(2, y)}px`;
}

/**
 * Separators, headings and custom elements return early and never enter `menu.rows`, so the
 * keyboard passes over them.
 */
function rowOf(menu: OpenMenu, item: MenuItem, depth: number): HTMLElement {
  if (item.sep) return h('div', { class: 'm-sep', role: 'separator' });
  if (item.heading) return h('div', { class: 'm-head' }, item.heading);
  if (item.custom) return item.custom(() => closeMenus());
  const label = item.label ?? '';
  // `enabled` and `checked` are asked once, as the row is built; an open menu does not follow
  // later changes.
  const usable = !item.disabled && (!item.enabled || Boolean(item.enabled()));
  const isChecked = Boolean(item.checked?.());
  const toggles = item.checked ? { 'aria-checked': String(isChecked) } : {};
  const classes = ['m-item', !usable && 'dis', isChecked && 'chk', item.sub && 'has-sub', item.bold && 'bold'];
  const element = h('div', {
    class: classes.filter(Boolean).join(' '),
    role: item.checked ? (item.radio ? 'menuitemradio' : 'menuitemcheckbox') : 'menuitem',
    'aria-disabled': usable ? null : 'true',
    'aria-haspopup': item.sub ? 'menu' : null,
    title: item.tip,
    translate: item.raw ? 'no' : null,
    tabindex: -1,
    ...toggles,
  });
  element.innerHTML = [
    `<span class="m-ico${isChecked && item.icon ? ' on' : ''}">${iconCell(item, isChecked)}</span>`,
    `<span class="m-lbl">${item.raw ? markedHTML(label) : ampHTML(label)}</span>`,
    `<span class="m-key">${esc(item.raw ? (item.key ?? '') : keyText(item.key))}</span>`,
    `<span class="m-sub">${item.sub ? '▶' : ''}</span>`,
  ].join('');
  // The key is sought in the same text as the label shows, translated or raw, so that the
  // underlined letter is the one that works.
  const row: Row = { element, item, usable, key: item.raw ? accessKeyOf(label) : accessKey(label) };
  menu.rows.push(row);
  // The number passed to closeMenus is how many menus stay: from a row at depth 0, closeMenus(1)
  // leaves just its own menu. Entering a row thus shuts a neighbour's submenu.
  element.addEventListener('pointerenter', () => {
    activate(menu, row);
    if (usable && item.sub) openSubmenu(row, depth + 1);
    else closeMenus(depth + 1);
  });
  element.addEventListener('click', (event) => {
    event.stopPropagation();
    choose(row, depth);
  });
  return element;
}

function iconCell(item: MenuItem, isChecked: boolean): string {
  if (item.html !== undefined && item.html !== '') return item.html;
  if (item.icon) return icons.get(item.icon);
  if (!isChecked) return '';
  return item.radio ? '<span class="m-radio">●</span>' : '<span class="m-check">✓</span>';
}

/**
 * The pointer can make an unusable row active, whereas the arrow keys move among usable ones.
 * Passing undefined clears the selection.
 */
function activate(menu: OpenMenu, row: Row | undefined): void {
  menu.active?.element.classList.remove('act');
  menu.active = row ?? null;
  row?.element.classList.add('act');
  row?.element.scrollIntoView({ block: 'nearest' });
}

function openSubmenu(row: Row, depth: number, selectFirst = false): void {
  if (!row.item.sub) return;
  const { left, right, top } = row.element.getBoundingClientRect();
  openMenu(row.item.sub, { x: right - 3, y: top - 3, side: left }, { depth, selectFirst });
}

function choose(row: Row, depth: number): void {
  if (!row.usable) return;
  if (row.item.sub) {
    openSubmenu(row, depth + 1);
    return;
  }
  // Closing comes first, so that focus held by a menu is handed back before the command acts.
  closeMenus();
  // An item's own `run` takes precedence over its `cmd`.
  if (row.item.run) row.item.run();
  else if (row.item.cmd) exec(row.item.cmd, row.item.arg);
  // Looked at after the command, which may have moved the focus itself. The app is asked to take
  // it back only if it rests nowhere and no dialog is open.
  const focused = document.activeElement;
  const nowhere = !focused || focused === document.body || !focused.isConnected;
  if (nowhere && !dialogOpen()) hooks.refocus();
}

/** Lets the innermost menu have the key. Every key is taken while a menu is open, whether it does something or not. */
export function keyInMenu(event: KeyboardEvent): void {
  const menu = stack.at(-1);
  if (!menu) return;
  const { target } = event;
  // A panel, as the one with colours, has controls of its own. They keep their keys once one of them has the focus.
  if (target instanceof Element && target.matches('button,input') && menu.element.contains(target)) return;
  const depth = stack.length - 1;
  const usable = menu.rows.filter((row) => row.usable);
  // An index of -1 stands for no active row or an unusable one. ArrowDown then goes to the first
  // usable row and ArrowUp to the last; both wrap at the ends. With no usable rows the lookup
  // gives undefined, which just clears the selection.
  const at = menu.active ? usable.indexOf(menu.active) : -1;
  event.preventDefault();
  // A menu made up of custom elements has no rows, so these keys move the focus to its first
  // button instead.
  if (menu.rows.length === 0 && /^(?:Tab|ArrowDown)$/.test(event.key)) menu.element.querySelector('button')?.focus();
  else if (event.key === 'ArrowDown') activate(menu, usable[(at + 1) % usable.length]);
  else if (event.key === 'ArrowUp') activate(menu, usable.at(at < 0 ? -1 : at - 1));
  else if (event.key === 'Home') activate(menu, usable[0]);
  else if (event.key === 'End') activate(menu, usable.at(-1));
  else if (event.key === 'ArrowRight' && menu.active?.usable) openSubmenu(menu.active, depth + 1, true);
  else if (event.key === 'Enter' || event.key === ' ') {
    // Handled here and not left to `choose`, which would open the submenu without selecting its
    // first row.
    if (menu.active?.usable && menu.active.item.sub) openSubmenu(menu.active, depth + 1, true);
    else if (menu.active) choose(menu.active, depth);
  } else if (event.key.length === 1) {
    // If two usable rows share a letter, the upper one is taken.
    const row = usable.find(({ key }) => key === event.key.toLowerCase());
    if (!row) return;
    activate(menu, row);
    choose(row, depth);
  }
}

export function contextMenu(event: MouseEvent, entries: MenuEntries): void {
  event.preventDefault();
  openMenu(entries, { x: event.clientX, y: event.clientY });
}
