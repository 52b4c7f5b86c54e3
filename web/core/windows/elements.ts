// All that the window manager knows of the markup of the desktop and of the window frame.

import type { WindowRecord } from '../records/window.ts';

/** The dock at the bottom and the small one in the menu bar. */
const DOCKS = ':is(.dock, .mb-dock)';

/** The element in which the windows are positioned. */
export function windowLayerEl(): HTMLElement | null {
  return document.querySelector('.window-layer');
}

export function bottomDockEl(): HTMLElement | null {
  return document.querySelector('.dock-wrap');
}

export function windowEl(win: WindowRecord): HTMLElement | null {
  return document.querySelector(`.window[data-win-id="${win.id}"]`);
}

/** Where a window goes in the dock: its own item, else the overflow item, else the dock itself. */
export function dockIconElFor(win: WindowRecord): HTMLElement | null {
  return (
    document.querySelector<HTMLElement>(`${DOCKS} [data-win-id="${win.id}"]`) ??
    document.querySelector<HTMLElement>(`${DOCKS} .dock-more`) ??
    document.querySelector<HTMLElement>(DOCKS)
  );
}
