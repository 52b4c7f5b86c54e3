// The desktop's preferences are written and forgotten: when a write fails, the screen stays as the user left it.

import type { ClockFormat } from '../../core/clock-formats.ts';
import { store } from '../../core/store.ts';
import { osStorage } from '../../services/storage.ts';
import { normalizeIconLayouts, replaceLayoutIcons } from '../icons/positions.ts';

const ignore = () => {};

let iconSaveQueue = Promise.resolve();

/** The latest write of each key. */
const writes = new Map<string, Promise<void>>();

/** Reads a key behind every write of this page, so that a reload cannot take back what the user has just done. */
export async function readPref(key: string): Promise<unknown> {
  const write = writes.get(key);
  await write;
  const stored = await osStorage.get(key);
  return writes.get(key) === write ? stored : readPref(key);
}

export function savePref(key: string, value: unknown, options?: { keepalive: boolean }): void {
  writes.set(key, osStorage.set(key, value, options).catch(ignore));
}

export function removePref(key: string): void {
  writes.set(key, osStorage.remove(key).catch(ignore));
}

/** These writes go one at a time, so that in quick dragging an older layout cannot land after a newer one. */
export function saveIconPos(): void {
  const layouts = normalizeIconLayouts({ version: 2, wide: store.iconPos, narrow: store.narrowIconPos });
  iconSaveQueue = iconSaveQueue.then(() => osStorage.set('iconPos', layouts)).catch(ignore);
  writes.set('iconPos', iconSaveQueue);
}

export function forgetIconPos(...keys: string[]): void {
  replaceLayoutIcons([store.iconPos, store.narrowIconPos], keys);
  saveIconPos();
}

export function saveFolders(): void {
  savePref('folders', store.folders);
}

export function saveFileShortcuts(): void {
  savePref(
    'fileShortcuts',
    store.fileShortcuts.map(({ id, path, dir }) => ({ id, path, dir })),
  );
}

export function saveClockPrefs(changes: { visible?: boolean; format?: ClockFormat }): void {
  store.clockPrefs = { ...store.clockPrefs, ...changes };
  savePref('clock', store.clockPrefs);
}
