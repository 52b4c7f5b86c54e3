import { asList, asRecord, asText } from '../../../src/common/json.ts';
import { runGuarded } from '../guarded.ts';
import type { AppMenu, AppMenuEntry } from '../records/menu.ts';
import type { WindowRecord } from '../records/window.ts';
import { accelLabel, normalizeAccel } from './accelerators.ts';

type MenuEntry = AppMenu['items'][number];

interface MenuItemSpec {
  label: string;
  icon?: string;
  accel?: string;
  onClick?: (() => unknown) | null;
  enabled?: boolean;
  checked?: boolean;
  danger?: boolean;
}

/** A menu as an app declares it. */
export interface MenuSpec {
  label: string;
  items: readonly (MenuItemSpec | '-' | 'separator' | false | null | undefined)[];
}

/** A bad menu or item is dropped, never the whole declaration. */
export function normalizeMenus(menus: unknown): AppMenu[] {
  return asList(menus)
    .map(asRecord)
    .map(({ label, items }) => ({ label: asText(label), items: asList(items).flatMap(normalizeEntry) }))
    .filter(({ label, items }) => label && items.length > 0);
}

function normalizeEntry(item: unknown): MenuEntry[] {
  if (item === '-' || item === 'separator') return [{ sep: true }];
  const { label, icon, accel, onClick, enabled, checked, danger } = asRecord(item);
  if (!label) return [];
  const entry: AppMenuEntry = {
    label: asText(label),
    icon: asText(icon),
    accel: normalizeAccel(accel),
    accelLabel: accelLabel(accel),
    onClick: typeof onClick === 'function' ? (onClick as () => unknown) : null,
    enabled: enabled !== false,
    checked: Boolean(checked),
    danger: Boolean(danger),
  };
  return [entry];
}

/** What a window does for a signature: its own shortcut, else a menu item, else the same without Shift. */
export function findAccelHandler(
  win: Pick<WindowRecord, 'shortcuts' | 'menus'> | null | undefined,
  signature: string,
): ((event: KeyboardEvent) => unknown) | null {
  if (!win || !signature) return null;
  const handler = win.shortcuts.get(signature) ?? menuHandler(win.menus, signature);
  return handler ?? findAccelHandler(win, /^shift\+([a-z])$/.exec(signature)?.[1] ?? '');
}

function menuHandler(menus: readonly AppMenu[], signature: string): AppMenuEntry['onClick'] {
  for (const item of menus.flatMap((menu) => menu.items)) {
    if (!item.sep && item.accel === signature && item.enabled && item.onClick) return item.onClick;
  }
  return null;
}

/** Closes the menu and runs the entry, unless it is one that does nothing. */
export function runMenuEntry(entry: MenuEntry, closeMenu: () => void): void {
  if (entry.sep || !entry.enabled || !entry.onClick) return;
  closeMenu();
  runGuarded('[menu]', entry.onClick);
}
