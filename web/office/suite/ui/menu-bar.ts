import type { BarKeys, BarMenu } from '../contract.ts';
import { h } from '../core/dom.ts';
import { i18n } from '../page/i18n.ts';
import { accessKey, ampHTML } from './labels.ts';
import { activeHasSubmenu, closeMenus, keyInMenu, menuDepth, menuOpen, onMenusClosed, openMenu } from './menus.ts';

/** Shared with whoever looks for commands in the menus, and with the ribbon, whose key tips come first. */
export const bars: { menus: BarMenu[]; barKeys: BarKeys | null } = { menus: [], barKeys: null };

export interface MenuBar extends HTMLElement {
  openByKey: (key: string) => boolean;
  openIndex: (i: number) => void;
  menus: BarMenu[];
}

/** The open menu of a bar: `go` opens the one so many places further. */
let openBar: { go: (distance: number) => void; items: HTMLElement[]; index: number } | null = null;

onMenusClosed(() => {
  for (const item of openBar?.items ?? []) item.classList.remove('open');
  openBar = null;
});

export function menuBar(container: HTMLElement, menus: BarMenu[]): MenuBar {
  const bar = h('div', { class: 'menubar', role: 'menubar' });
  const items = menus.map(({ label }, i) => {
    const item = h('div', { class: 'mb-item', role: 'menuitem', tabindex: -1, 'aria-haspopup': 'menu' });
    item.innerHTML = ampHTML(label);
    // The bar stands before the dictionary is there.
    void i18n.ready.then(() => {
      item.innerHTML = ampHTML(label);
    });
    item.addEventListener('pointerdown', (event) => {
      event.preventDefault();
      if (openBar?.items === items && openBar.index === i) closeMenus();
      else open(i);
    });
    item.addEventListener('pointerenter', () => {
      if (openBar?.items === items && openBar.index !== i) open(i);
    });
    return item;
  });

  function open(i: number, selectFirst = false): void {
    const menu = menus[i];
    const item = items[i];
    if (!menu || !item) return;
    closeMenus();
    item.classList.add('open');
    const { left, bottom } = item.getBoundingClientRect();
    openMenu(menu.items, { left, bottom: bottom - 1 }, { cls: 'from-bar', selectFirst });
    openBar = { items, index: i, go: (distance) => open((i + distance + menus.length) % menus.length, true) };
  }

  bar.append(...items);
  container.append(bar);
  bars.menus = menus;
  return Object.assign(bar, {
    menus,
    openByKey: (key: string) => {
      if (bars.barKeys?.active()) return bars.barKeys.byKey(key);
      // An embedding page may hide the menus.
      if (!bar.checkVisibility()) return false;
      const i = menus.findIndex(({ label }) => accessKey(label) === key.toLowerCase());
      open(i, true);
      return i >= 0;
    },
    openIndex: (i: number) => {
      if (bars.barKeys?.active()) bars.barKeys.index(i);
      else if (bar.checkVisibility()) open(i, true);
    },
  });
}

/** Called before the app's own shortcuts. True when the open menus took the key. */
export function menuKey(event: KeyboardEvent): boolean {
  if (!menuOpen()) return false;
  const depth = menuDepth();
  if (event.key === 'Escape') closeMenus(depth > 1 ? depth - 1 : 0);
  else if (event.key === 'ArrowLeft' && depth > 1) closeMenus(depth - 1);
  else if (event.key === 'ArrowLeft' && openBar) openBar.go(-1);
  else if (event.key === 'ArrowRight' && openBar && !activeHasSubmenu()) openBar.go(1);
  else keyInMenu(event);
  return true;
}
