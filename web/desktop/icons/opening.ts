/*
 * Decides what a click on a desktop icon opens, on the desktop itself or inside an open folder,
 * unless clicks are suppressed at that moment.
 */
import { ref } from 'vue';
import { openAppFromUi } from '../../core/apps/app-list.ts';
import { store } from '../../core/store.ts';
import { closeFolder } from '../folders/folders.ts';
import { openFileShortcut } from '../shortcuts/targets.ts';
import { iconClicksSuppressed } from './drag-state.ts';
import type { DesktopItem } from './items.ts';

/** While this is on, a touch picks an icon up at once, and only folders open. */
export const desktopEditing = ref(false);

export function itemClick(item: DesktopItem): void {
  if (iconClicksSuppressed()) return;
  // Folders are handled before the check for editing, which is why they still open in that mode.
  if (item.kind === 'folder') store.folderOpen = item.folder.id;
  else if (desktopEditing.value) return;
  else if (item.kind === 'file') void openFileShortcut(item.shortcut);
  else void openAppFromUi(item.key);
}

export function folderItemClick(item: DesktopItem): void {
  if (desktopEditing.value || iconClicksSuppressed()) return;
  // The folder closes first, then the click is handled like one on the desktop.
  closeFolder();
  itemClick(item);
}
