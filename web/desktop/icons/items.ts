/*
 * Turns the folders, apps and file shortcuts in the store into one list of desktop icons that can
 * be sorted by the same fields. The app list is computed once from the store and shared: folders
 * look up their members, sizes and previews in it, and the desktop shows what no folder holds.
 * Nothing here stores a position; the result is rebuilt from the store on each call.
 */
import { computed } from 'vue';
import type { AppListEntry } from '../../../src/common/app-list.ts';
import { type AppEntry, remoteAppEntry } from '../../core/apps/catalogue.ts';
import type { DesktopFolder, FileShortcut } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import type { Glyph } from '../../widgets/icons/app-glyphs.ts';
import { fileGlyph } from '../../widgets/icons/file-glyph.ts';

/** What every icon can be sorted by. */
export type Sortable = Pick<
  AppEntry,
  'key' | 'title' | 'installedAt' | 'mtime' | 'size' | 'category' | 'tags' | 'system'
>;

export type AppItem = AppEntry & { kind: 'app' };
type FolderItem = Sortable & { kind: 'folder'; folder: DesktopFolder; preview: AppEntry[] };
type FileItem = Sortable & { kind: 'file'; shortcut: FileShortcut; glyph: Glyph };
export type DesktopItem = AppItem | FolderItem | FileItem;

const PREVIEW_COUNT = 4;
/**
 * The spread into folder and file items is shallow, so they all share this one `tags` array.
 * Changing it in place would change every one of them.
 */
const UNCLASSIFIED = { category: '', tags: [], system: false };

export const folderKey = (id: string): string => `folder:${id}`;
export const fileKey = (id: string): string => `file:${id}`;
/**
 * An app key has no prefix, so whatever is not empty and does not start with `folder:` or `file:`
 * counts as one, installed or not.
 */
export const isAppKey = (key: string): boolean => key !== '' && !/^(?:folder|file):/.test(key);

export function baseName(path: string): string {
  // Empty parts are skipped, so '/home/docs/' gives 'docs'. A path of slashes alone gives an empty
  // string.
  return path.split('/').findLast(Boolean) ?? '';
}

export function compareUserApps(a: AppListEntry, b: AppListEntry): number {
  // A missing install time counts as 0 and sorts first; equal times fall back to the name.
  return (a.installedAt || 0) - (b.installedAt || 0) || a.name.localeCompare(b.name);
}

/** The apps that the desktop, its folders and the dock can show: the system's, then the others as they came. */
export const allApps = computed<AppItem[]>(() => {
  const system = store.apps.filter((app) => app.system && app.desktop && (app.name !== 'mivo' || store.market.enabled));
  // `filter` returns a new array, so the sort leaves the order of `store.apps` alone.
  const others = store.apps.filter((app) => !app.system).sort(compareUserApps);
  return [...system, ...others].map((app) => ({ ...remoteAppEntry(app), kind: 'app' }));
});

/** The members of a folder that are still installed. */
export function appsIn(folder: DesktopFolder): AppItem[] {
  // A key without an app becomes an empty array, which `flatMap` drops, while the folder's own
  // order is kept.
  return folder.items.flatMap((key) => allApps.value.find((app) => app.key === key) ?? []);
}

export function folderContentSize(itemKeys: readonly string[], apps: readonly AppEntry[]): number {
  // Going through the apps rather than the keys counts an app once even if its key is listed
  // twice.
  return apps.reduce((sum, app) => sum + (itemKeys.includes(app.key) ? app.size : 0), 0);
}

/** Everything on the desktop, in the order in which icons without a stored cell are placed. */
export function buildDesktopItems(): DesktopItem[] {
  const inFolders = new Set(store.folders.flatMap((folder) => folder.items));
  return [
    ...store.folders.map(folderItem),
    ...allApps.value.filter((app) => !inFolders.has(app.key)),
    ...store.fileShortcuts.map(fileItem),
  ];
}

function folderItem(folder: DesktopFolder): FolderItem {
  return {
    ...UNCLASSIFIED,
    kind: 'folder',
    key: folderKey(folder.id),
    title: folder.name,
    installedAt: folder.createdAt,
    mtime: folder.mtime,
    size: folderContentSize(folder.items, allApps.value),
    folder,
    preview: appsIn(folder).slice(0, PREVIEW_COUNT),
  };
}

function fileItem(shortcut: FileShortcut): FileItem {
  // These defaults replace only undefined, so that sorting has numbers to compare.
  const { id, path, dir, installedAt = 0, mtime = 0, size = 0 } = shortcut;
  const title = baseName(path);
  return {
    ...UNCLASSIFIED,
    kind: 'file',
    key: fileKey(id),
    title,
    installedAt,
    mtime,
    size,
    shortcut,
    glyph: fileGlyph(title, dir),
  };
}
