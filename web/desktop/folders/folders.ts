/*
 * Creates, renames, fills, reorders and dissolves the desktop's folders. The records live in
 * store.folders, and store.folderOpen holds the id of the one on show, from which the open folder
 * and its apps are derived. Changes go to the store first and are then saved, with folders and
 * icon positions saved separately. Operations that move icons between the desktop and a folder pin
 * the layout before they touch the memberships. Merging and dissolving also read the affected cell
 * beforehand, so that it can be handed on.
 */
import { computed } from 'vue';
import { t } from '../../core/i18n/translate.ts';
import type { DesktopFolder } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { osPrompt } from '../../services/dialogs/dialogs.ts';
import { notify } from '../../services/notices/notify.ts';
import { appsIn, folderKey, isAppKey } from '../icons/items.ts';
import { activeIconPos, desktopNarrow, layoutColumnLimit, pinCurrentLayout, shownCell } from '../icons/layout.ts';
import { replaceLayoutIcons } from '../icons/positions.ts';
import { saveFolders, saveIconPos } from '../prefs/save.ts';

const NAME_TOAST_MS = 2600;

/** Any reload of the preferences replaces the records, so one that was kept across a wait is looked up again. */
const findFolder = (id: string | null) => store.folders.find((folder) => folder.id === id);

/**
 * An id without a matching record gives null, so a folder that vanishes in a reload is no longer
 * shown as open.
 */
export const openFolder = computed(() => findFolder(store.folderOpen) ?? null);
export const folderApps = computed(() => (openFolder.value ? appsIn(openFolder.value) : []));

export function closeFolder(): void {
  store.folderOpen = '';
}

function touchFolder(folder: DesktopFolder): void {
  folder.mtime = Date.now();
}

/**
 * With "Work" and "Work 2" taken, "Work" becomes "Work 3". A folder being renamed excludes itself,
 * or confirming its unchanged name would add a number.
 */
export function uniqueFolderName(desired: string, { excludeId = '' } = {}): string {
  const taken = new Set(store.folders.filter(({ id }) => id !== excludeId).map(({ name }) => name));
  let name = desired;
  for (let number = 2; taken.has(name); number++) name = `${desired} ${number}`;
  return name;
}

/** A free name, about which the user is told when it is not the one that they expect. */
function claimName(desired: string, excludeId?: string): string {
  const name = uniqueFolderName(desired, { excludeId });
  if (name !== desired) notify(t('folderNameAdjusted', { name }), '', { timeout: NAME_TOAST_MS });
  return name;
}

function addFolder(name: string, items: string[]): string {
  const now = Date.now();
  const id = now.toString(36);
  store.folders.push({ id, name: claimName(name), items, createdAt: now, mtime: now });
  saveFolders();
  return id;
}

export async function createFolder(): Promise<void> {
  const name = (await osPrompt(t('folderNamePrompt'), t('folderDefault')))?.trim();
  if (name) addFolder(name, []);
}

export async function renameFolder({ id, name: current }: DesktopFolder): Promise<void> {
  const name = (await osPrompt(t('folderNamePrompt'), current))?.trim();
  const folder = findFolder(id);
  if (!name || !folder) return;
  folder.name = claimName(name, id);
  touchFolder(folder);
  saveFolders();
}

/**
 * Does not save, so that callers can finish their own changes and save once. Only folders that
 * held the app get a new mtime.
 */
function removeFromFolders(key: string): void {
  for (const folder of store.folders.filter(({ items }) => items.includes(key))) {
    folder.items = folder.items.filter((member) => member !== key);
    touchFolder(folder);
  }
}

/** Returns an app to the desktop. A folder that this empties stays. */
export function takeOutOfFolders(key: string): void {
  removeFromFolders(key);
  saveFolders();
}

export function putIntoFolder(id: string, key: string): void {
  const folder = findFolder(id);
  if (!folder) return;
  if (pinCurrentLayout()) saveIconPos();
  // Removing first keeps the app from being listed twice. An app that is already in this folder
  // moves to its end.
  removeFromFolders(key);
  folder.items.push(key);
  touchFolder(folder);
  saveFolders();
}

/** Makes a folder of two apps, in the place of the one that was dropped on, and opens it. */
export function mergeIntoFolder(targetKey: string, src: string): void {
  if (!isAppKey(targetKey) || !isAppKey(src)) return;
  pinCurrentLayout();
  // Read while the target still has its own icon, because the replacement below puts the folder's
  // key in its stead.
  const cell = shownCell(targetKey);
  removeFromFolders(src);
  const id = addFolder(t('folderDefault'), [targetKey, src]);
  replaceLayoutIcons([store.iconPos, store.narrowIconPos], [targetKey, src], folderKey(id));
  if (cell) activeIconPos.value[folderKey(id)] = cell;
  saveIconPos();
  store.folderOpen = id;
}

export function reorderFolderItem(src: string, targetKey: string, side: 'before' | 'after'): void {
  const folder = openFolder.value;
  if (!folder?.items.includes(src)) return;
  const others = folder.items.filter((key) => key !== src);
  const target = others.indexOf(targetKey);
  // The index is counted without the moved app: in [a, b, c], dropping a after b leaves [b, c],
  // finds b at 0 and inserts at 1, giving [b, a, c]. A target that is not found puts the app last.
  folder.items = others.toSpliced(target < 0 ? others.length : target + Number(side === 'after'), 0, src);
  saveFolders();
}

/** Returns a folder's apps to the desktop, where one of them takes its cell. */
export function dissolveFolder({ id, items }: DesktopFolder): void {
  const key = folderKey(id);
  pinCurrentLayout();
  // Has to be read before the folder leaves the store.
  const cell = shownCell(key);
  store.folders = store.folders.filter((folder) => folder.id !== id);
  if (store.folderOpen === id) closeFolder();
  saveFolders();

  const active = activeIconPos.value;
  // Only the layout that is not on screen is handled here, with the first app as heir. The active
  // one follows below, where the cell and the column limit are known.
  replaceLayoutIcons([desktopNarrow.value ? store.iconPos : store.narrowIconPos], [key], items[0]);
  delete active[key];
  // Apps that already have a position in the active layout keep it, so the cell goes to the first
  // one without. If the cell's column is at or past the limit, such as column 4 of 4 counted from
  // 0, it is not handed on.
  const heir = items.find((member) => !Object.hasOwn(active, member));
  if (heir && cell && cell.col < layoutColumnLimit()) active[heir] = cell;
  // Pinned a second time because the folder's apps are now back on the desktop.
  pinCurrentLayout();
  saveIconPos();
}
