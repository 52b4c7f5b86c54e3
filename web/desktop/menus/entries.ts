// The entries of the context menus of apps, shortcuts and the dock.

import { openAskOstrelChat } from '../../chat/entry/open-chat.ts';
import { openAppFromUi, setAppEnabled } from '../../core/apps/app-list.ts';
import { isSystemOsApp } from '../../core/apps/catalogue.ts';
import { appIsSubmittable, appIsUninstallable, appIsUserOwned } from '../../core/apps/ownership.ts';
import type { AppTileRef } from '../../core/apps/properties.ts';
import { openCtxMenu } from '../../core/context-menu/context-menu.ts';
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import type { FileShortcut } from '../../core/records/desktop.ts';
import type { MenuItem, MenuRow } from '../../core/records/menu.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { findApp, store } from '../../core/store.ts';
import { closeAppWindows, closeWindow } from '../../core/windows/close.ts';
import { windowsOf } from '../../core/windows/lookup.ts';
import { openWindow } from '../../core/windows/open.ts';
import { downloadFile } from '../../services/files/text-files.ts';
import type { IconName } from '../../widgets/icons/icons.ts';
import { setDockPos, toggleDockAutoHide, toggleDockPin } from '../prefs/dock-prefs.ts';
import { improveApp, openAppProps, submitApp, uninstallApp, viewAppSource } from '../properties/app-actions.ts';
import { removeFileShortcut } from '../shortcuts/shortcuts.ts';
import { deleteShortcutTarget, openFileProps, openFileShortcut, renameShortcutTarget } from '../shortcuts/targets.ts';

/**
 * The label is translated when the row is built, so a menu has to be built anew to follow a change
 * of language. `fn` is only stored here.
 */
export const entry = (icon: IconName, label: MessageKey, fn: () => unknown): MenuRow => ({ icon, label: t(label), fn });
/**
 * Returns a marked copy and leaves the given row unchanged.
 */
export const dangerous = (row: MenuRow): MenuRow => ({ ...row, danger: true });
/**
 * Shows a check for the option in force and a circle for the others.
 */
const choice = (on: boolean, label: MessageKey, fn: () => unknown) => entry(on ? 'check' : 'circle', label, fn);

/** The catalogue's entry of an app that is not part of the system. */
const addedApp = (key: string) => (isSystemOsApp(key) ? undefined : findApp(key));

/**
 * Gives null for a system app or an unknown key, which leaves a gap in the list instead of a row.
 */
export function enablingEntry(key: string): MenuItem {
  const app = addedApp(key);
  if (!app) return null;
  // The row names the change it makes, not the present state: an enabled app gets pause, a
  // disabled one play. The state is read when the menu is built, and the value to set is fixed
  // with it.
  return app.enabled
    ? entry('pause', 'menuDisableApp', () => setAppEnabled(key, false))
    : entry('play', 'menuEnableApp', () => setAppEnabled(key, true));
}

/** `win` is given for a dock icon that stands for one window of the app. */
export function appMenuItems(item: AppTileRef, win: WindowRecord | null = null): MenuItem[] {
  const { key } = item;
  const app = addedApp(key);
  // Read once, so that icon and label agree. The toggle itself gets only the key.
  const pinned = store.dockPins.includes(key);
  // Entries that do not apply evaluate to false, null or undefined and stay in the array until the
  // menu is normalized. At most one closing row results: with `win` it closes that window alone,
  // without it all windows of the app, and only if there are some. For a system app `app` is
  // undefined, so what depends on ownership is decided without a record. Submitting also needs the
  // market to be enabled.
  return [
    entry('external', 'menuNewWindow', () => openAppFromUi(key)),
    win && dangerous(entry('close', 'menuCloseWindow', () => closeWindow(win))),
    !win && windowsOf(key).length > 0 && dangerous(entry('close', 'menuCloseApp', () => closeAppWindows(key))),
    entry(pinned ? 'pinOff' : 'pin', pinned ? 'menuUnpinDock' : 'menuPinDock', () => toggleDockPin(key)),
    '-',
    entry('doc', 'menuViewSource', () => viewAppSource(key)),
    appIsUserOwned(app) && entry('ostrel', 'menuImprove', () => improveApp(item)),
    appIsSubmittable(app) && store.market.enabled && entry('mivo', 'menuSubmitMarket', () => submitApp(key)),
    enablingEntry(key),
    appIsUninstallable(app) && dangerous(entry('trash', 'menuUninstall', () => uninstallApp(key))),
    entry('info', 'menuProps', () => openAppProps(item)),
  ];
}

/**
 * A function rather than a constant, so that the mark and the label are current each time a menu
 * is built.
 */
const dockAutoHideMenuItem = () => choice(store.dockAutoHide, 'menuDockAutoHide', toggleDockAutoHide);

export function dockPrefsMenuItems(): MenuItem[] {
  // In this style the position is not offered, only hiding.
  if (store.osStyle === 'windows') return [dockAutoHideMenuItem()];
  // Hiding is offered only for a dock at the bottom: 'bottom' gives three rows, 'top' gives two
  // and a false.
  return [
    choice(store.dockPos === 'top', 'menuDockPosTop', () => setDockPos('top')),
    choice(store.dockPos === 'bottom', 'menuDockPosBottom', () => setDockPos('bottom')),
    store.dockPos === 'bottom' && dockAutoHideMenuItem(),
  ];
}

/** For a right click on the dock or its bar, between the icons. */
export function dockMenu(event: MouseEvent): void {
  openCtxMenu(event, dockPrefsMenuItems());
}

/**
 * `dir` decides the first row and whether there is a download, which is for files only. Two rows
 * take something away: one passes just the id and removes the shortcut, the other passes the whole
 * shortcut to delete its target, and only that one is marked as dangerous.
 */
export function fileShortcutMenu(shortcut: FileShortcut): MenuItem[] {
  const { id, path, dir } = shortcut;
  return [
    entry(dir ? 'folder' : 'eye', dir ? 'menuOpen' : 'menuPreview', () => openFileShortcut(shortcut)),
    entry('reveal', 'menuReveal', () => openWindow('files', { reveal: path })),
    entry('ostrel', 'menuAskOstrel', () => openAskOstrelChat(path)),
    !dir && entry('download', 'download', () => downloadFile(path)),
    '-',
    entry('edit', 'menuRenameFolder', () => renameShortcutTarget(shortcut)),
    entry('close', 'menuRemoveShortcut', () => removeFileShortcut(id)),
    dangerous(entry('trash', 'menuDeleteFile', () => deleteShortcutTarget(shortcut))),
    '-',
    entry('info', 'menuProps', () => openFileProps(shortcut)),
  ];
}
