import type { MenuRow } from '../records/menu.ts';
import { store } from '../store.ts';
import { closeCtxMenu, placeCtxSub } from './context-menu.ts';

/** Long enough for the pointer to cross other rows on its way into the submenu. */
const SUBMENU_GRACE_MS = 220;

let ctxSubTimer: ReturnType<typeof setTimeout> | undefined;

export function runMenuItem(row: MenuRow | undefined, index = -1): void {
  if (!row || row.sep || row.head || row.prov || row.disabled) return;
  if (row.children) {
    openCtxSub(store.ctxMenu?.openSub === index ? -1 : index);
  } else if (row.gesture) {
    // A file chooser opens only within the click, which ends for the browser when the clicked row is removed.
    try {
      row.fn?.();
    } finally {
      closeCtxMenu();
    }
  } else {
    closeCtxMenu();
    row.fn?.();
  }
}

export function hoverMenuItem(row: MenuRow, index: number): void {
  if (row.sep || row.head) return;
  if (row.children) {
    openCtxSub(index);
  } else if ((store.ctxMenu?.openSub ?? -1) >= 0) {
    keepCtxSub();
    ctxSubTimer = setTimeout(() => openCtxSub(-1), SUBMENU_GRACE_MS);
  }
}

/** The pointer has reached the open submenu. */
export function keepCtxSub(): void {
  clearTimeout(ctxSubTimer);
}

/** The row's own close button was clicked. */
export function runMenuClose(row: MenuRow): void {
  closeCtxMenu();
  row.close?.();
}

/** Opens the submenu of a row, or with -1 closes the open one. */
export function openCtxSub(index: number): void {
  keepCtxSub();
  const menu = store.ctxMenu;
  if (!menu || menu.openSub === index) return;
  store.ctxMenu = { ...menu, openSub: index, subFlip: false, subDy: 0 };
  if (index >= 0) placeCtxSub();
}

export function closeCtxMenuOnEscape(): void {
  addEventListener('keydown', onKeydown, { capture: true });
}

function onKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || !store.ctxMenu) return;
  event.preventDefault();
  // One press closes one thing, so the desktop's own key listener must not see it either.
  event.stopImmediatePropagation();
  closeCtxMenu();
}
