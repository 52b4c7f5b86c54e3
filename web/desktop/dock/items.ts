import { computed } from 'vue';
import { openAppFromUi } from '../../core/apps/app-list.ts';
import type { AppTileRef } from '../../core/apps/properties.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { store } from '../../core/store.ts';
import { focusedWindow, focusWindow } from '../../core/windows/focus.ts';
import { ensureWindowVisible } from '../../core/windows/layout.ts';
import { minimizeWindow, restoreWindow } from '../../core/windows/minimize.ts';
import { allApps, type AppItem } from '../icons/items.ts';

export interface DockItem extends Pick<AppItem, 'key' | 'title' | 'icon' | 'logoUrl' | 'svgIcon' | 'svgTint'> {
  /** "pin:" and the app's key, or "win:" and the window's id. */
  uid: string;
  app: AppTileRef;
  win: WindowRecord | null;
}

const appOf = (key: string) => allApps.value.find((app) => app.key === key);

/** The pinned apps that are installed, each standing for its first window. */
export const pinnedItems = computed<DockItem[]>(() =>
  [...new Set(store.dockPins)].flatMap((key) => {
    const app = appOf(key);
    const win = store.windows.find(({ appId }) => appId === key) ?? null;
    return app ? { ...app, uid: `pin:${key}`, app, win, title: win?.title || app.title } : [];
  }),
);

/** The pins, and then an item for every other window. */
export const dockItems = computed<DockItem[]>(() => {
  const bound = new Set(pinnedItems.value.map(({ win }) => win));
  return [...pinnedItems.value, ...store.windows.filter((win) => !bound.has(win)).map(windowItem)];
});

function windowItem(win: WindowRecord): DockItem {
  const { appId: key, title, icon, logoUrl } = win;
  const app = appOf(key);
  return {
    uid: `win:${win.id}`,
    key,
    app: app ?? { key, title, icon, logoUrl },
    win,
    title: title || app?.title || key,
    icon: logoUrl ? '' : icon || app?.icon || '',
    logoUrl: logoUrl || app?.logoUrl || '',
    svgIcon: win.svgIcon || app?.svgIcon || '',
    svgTint: win.svgTint || app?.svgTint || '',
  };
}

export function dockActive({ win }: DockItem): boolean {
  return win !== null && win === focusedWindow();
}

/** Never opens a second window: it starts the app, or shows, hides or raises the window that it has. */
export function dockClick(item: DockItem): void {
  const { win } = item;
  if (!win) void openAppFromUi(item.key);
  else if (win.minimized) restoreWindow(win);
  else if (dockActive(item)) minimizeWindow(win);
  else {
    ensureWindowVisible(win);
    focusWindow(win);
  }
}
