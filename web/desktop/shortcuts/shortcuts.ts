// Desktop icons that point at a file or a directory. They never move or copy it.

import { pathAfterMove } from '../../../src/common/browser-path.ts';
import { t } from '../../core/i18n/translate.ts';
import { store } from '../../core/store.ts';
import { statBrowserPath } from '../../services/files/stat.ts';
import { notify } from '../../services/notices/notify.ts';
import { fileKey } from '../icons/items.ts';
import { forgetIconPos, saveFileShortcuts } from '../prefs/save.ts';

const TOAST_MS = 2600;

/** Tells whether a shortcut was added. */
export function addToDesktop(target: unknown, options?: { dir?: boolean }): boolean {
  const path = String(target ?? '')
    .trim()
    .replace(/(?<!\/)\/+$/, '');
  if (!path || path === '.') return false;
  if (store.fileShortcuts.some((shortcut) => shortcut.path === path)) {
    notify(t('fileShortcutExists'), path, { timeout: TOAST_MS });
    return false;
  }

  const id = Date.now().toString(36) + Math.random().toString(36).slice(2, 5);
  store.fileShortcuts.push({ id, path, dir: Boolean(options?.dir) });
  saveFileShortcuts();
  void refreshShortcutStats();
  notify(t('fileShortcutAdded'), path, { type: 'success', timeout: TOAST_MS });
  return true;
}

/** Goes by the id, since any reload of the preferences replaces the records themselves. */
export function updateFileShortcut(id: string, changes: { path: string } | { dir: boolean }): void {
  store.fileShortcuts = store.fileShortcuts.map((shortcut) =>
    shortcut.id === id ? { ...shortcut, ...changes } : shortcut,
  );
  saveFileShortcuts();
}

/** Shortcuts go on pointing at what the user has renamed or moved. */
export function followMovedFile(move: { from: string; to: string }): void {
  const followed = store.fileShortcuts.map((shortcut) => ({ ...shortcut, path: pathAfterMove(shortcut.path, move) }));
  if (followed.every(({ path }, at) => path === store.fileShortcuts[at]?.path)) return;
  store.fileShortcuts = followed;
  saveFileShortcuts();
}

export function removeFileShortcut(id: string): void {
  store.fileShortcuts = store.fileShortcuts.filter((shortcut) => shortcut.id !== id);
  saveFileShortcuts();
  forgetIconPos(fileKey(id));
}

/** Reads the sizes and times by which a clean-up sorts. Those of a target that cannot be read are 0. */
export async function refreshShortcutStats(): Promise<void> {
  await Promise.all(
    store.fileShortcuts.map(async (shortcut) => {
      const { data } = await statBrowserPath(shortcut.path).catch(() => ({ data: undefined }));
      Object.assign(shortcut, { size: data?.size ?? 0, mtime: data?.mtime ?? 0, installedAt: data?.birthtime ?? 0 });
    }),
  );
}
