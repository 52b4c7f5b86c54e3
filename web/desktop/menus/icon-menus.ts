/*
 * Builds the context menus of the desktop: one for an icon, one for an item inside a folder, and
 * one for the empty desktop. The two icon menus go through openIconMenu, which may empty the list
 * after a touch gesture, while the desktop's own menu calls openCtxMenu directly. Choosing an
 * entry either sets the store or calls the folder, window and layout functions; nothing is kept
 * here between menus.
 */
import { pickDirChat, pickFileChat } from '../../chat/entry/open-chat.ts';
import { openAppFromUi } from '../../core/apps/app-list.ts';
import { type MenuTrigger, openCtxMenu } from '../../core/context-menu/context-menu.ts';
import type { MenuItem } from '../../core/records/menu.ts';
import { store } from '../../core/store.ts';
import { tileWindows } from '../../core/windows/layout.ts';
import { visibleWindows } from '../../core/windows/lookup.ts';
import { openWindow } from '../../core/windows/open.ts';
import type { IconName } from '../../widgets/icons/icons.ts';
import { closeFolder, createFolder, dissolveFolder, renameFolder, takeOutOfFolders } from '../folders/folders.ts';
import { CLEAN_UP_FIELDS, type CleanUpField } from '../icons/clean-up.ts';
import { iconClicksSuppressed } from '../icons/drag-state.ts';
import type { DesktopItem } from '../icons/items.ts';
import { arrangeDesktopBy, desktopNarrow } from '../icons/layout.ts';
import { isWithin } from '../within.ts';
import { appMenuItems, dangerous, enablingEntry, entry, fileShortcutMenu } from './entries.ts';

/**
 * Typed as a full Record, so a new clean-up field does not compile until it has an icon here.
 */
const CLEAN_UP_ICONS: Record<CleanUpField, IconName> = {
  name: 'sortAz',
  kind: 'tiles',
  modified: 'clock',
  created: 'clock',
  size: 'file',
  tags: 'tags',
};

/** Just after a touch gesture the event is only swallowed: the browser sends it for the same long press. */
function openIconMenu(event: MenuTrigger, items: MenuItem[]): void {
  // Both conditions must hold: in the wide layout a menu still opens while icon clicks are
  // suppressed.
  openCtxMenu(event, desktopNarrow.value && iconClicksSuppressed() ? [] : items);
}

export function iconMenu(event: MenuTrigger, item: DesktopItem): void {
  if (item.kind === 'app') return openIconMenu(event, appMenuItems(item));
  if (item.kind === 'file') return openIconMenu(event, fileShortcutMenu(item.shortcut));
  // The two returns above leave only folders, so a further kind of item needs its own branch
  // before this line.
  const { folder } = item;
  openIconMenu(event, [
    entry('external', 'menuOpen', () => (store.folderOpen = folder.id)),
    entry('edit', 'menuRenameFolder', () => renameFolder(folder)),
    dangerous(entry('trash', 'menuDissolveFolder', () => dissolveFolder(folder))),
  ]);
}

export function folderItemMenu(event: MenuTrigger, { key }: DesktopItem): void {
  openIconMenu(event, [
    entry('external', 'menuOpen', () => {
      // The folder is closed first, and the launch is not awaited.
      closeFolder();
      void openAppFromUi(key);
    }),
    entry('logout', 'menuRemoveFromFolder', () => takeOutOfFolders(key)),
    enablingEntry(key),
  ]);
}

export function desktopMenu(event: MouseEvent): void {
  // Sheets and pop-overs hold text fields, whose own menu is the one that is wanted there.
  if (isWithin(event.target, '.window, .dock-wrap, .sys-pop, .sys-mask')) return;
  // With no visible window the first element is `false` instead of an entry, so the list may hold
  // gaps.
  openCtxMenu(event, [
    visibleWindows().length > 0 && entry('tiles', 'menuTileWindows', tileWindows),
    '-',
    { ...entry('doc', 'menuOpenFileChat', pickFileChat), gesture: true },
    { ...entry('folder', 'menuOpenDirChat', pickDirChat), gesture: true },
    '-',
    entry('folderPlus', 'menuNewFolder', createFolder),
    entry('sortAsc', 'menuCleanUpBy', () => openCleanUpByMenu(event)),
    '-',
    entry('image', 'menuWallpaper', () => openWindow('settings', { section: 'appearance' })),
    entry('gear', 'menuSettings', () => openWindow('settings')),
  ]);
}

/**
 * Second step of the clean-up entry: it opens another menu at the point of the original click.
 * Only the coordinates are passed on, since that event has long been handled by the time an entry
 * is chosen.
 */
function openCleanUpByMenu({ clientX, clientY }: MouseEvent): void {
  // The message key is put together from the field, so `size` needs a text named
  // `menuCleanUpBy_size`.
  const items = CLEAN_UP_FIELDS.map((field) =>
    entry(CLEAN_UP_ICONS[field], `menuCleanUpBy_${field}`, () => arrangeDesktopBy(field)),
  );
  openCtxMenu({ clientX, clientY }, items);
}
