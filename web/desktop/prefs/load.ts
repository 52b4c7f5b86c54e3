// The preferences are plain files that a person or the agent may edit, so every entry is checked and repaired.

import { onMounted, onScopeDispose } from 'vue';
import { asList, asRecord, asText, isRecord, stringsIn } from '../../../src/common/json.ts';
import { positiveOr } from '../../../src/common/numbers.ts';
import { WS_EVENTS } from '../../../src/common/protocol/names.ts';
import { noteSeenListLoaded } from '../../core/apps/seen.ts';
import { bus } from '../../core/bus.ts';
import { CLOCK_FORMATS, type ClockFormat } from '../../core/clock-formats.ts';
import { t } from '../../core/i18n/translate.ts';
import type { DesktopFolder, FileShortcut } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { normalizeIconLayouts } from '../icons/positions.ts';
import { followMovedFile, refreshShortcutStats } from '../shortcuts/shortcuts.ts';
import { adoptDockPins, defaultDockPins } from './dock-prefs.ts';
import { readPref } from './save.ts';

const READERS: Record<string, (stored: unknown) => void> = {
  iconOrder(stored) {
    store.legacyIconOrder = stringsIn(stored);
  },
  iconPos(stored) {
    const { wide, narrow } = normalizeIconLayouts(stored);
    store.iconPos = wide;
    store.narrowIconPos = narrow;
  },
  folders(stored) {
    store.folders = asList(stored).flatMap(readFolder);
    if (!store.folders.some(({ id }) => id === store.folderOpen)) store.folderOpen = '';
  },
  fileShortcuts(stored) {
    store.fileShortcuts = asList(stored).flatMap(readShortcut);
  },
  dockPins(stored) {
    adoptDockPins(Array.isArray(stored) ? stringsIn(stored) : null);
  },
  clock(stored) {
    if (!isRecord(stored)) return;
    const format = asText(stored.format);
    store.clockPrefs = { visible: stored.visible !== false, format: isClockFormat(format) ? format : 'weekday' };
  },
  dock(stored) {
    const { autoHide, position } = asRecord(stored);
    store.dockAutoHide = autoHide === true;
    store.dockPos = position === 'bottom' ? 'bottom' : 'top';
  },
  seenApps(stored) {
    if (Array.isArray(stored)) store.seenApps = stringsIn(stored);
    noteSeenListLoaded();
  },
};

/** Replaces the preferences in the store by those of the server. Without a connection it stops where it is. */
export async function loadDesktopPrefs(): Promise<void> {
  store.desktopPrefsLoaded = false;
  try {
    for (const [key, apply] of Object.entries(READERS)) apply(await readPref(key));
  } catch {
    // The menu bar already shows the lost connection; the dock should just not be left empty.
    if (store.dockPins.length === 0) store.dockPins = defaultDockPins();
    return;
  }
  store.desktopPrefsLoaded = true;
  void refreshShortcutStats();
}

/**
 * Loads the preferences, again when they change, and again after a lost connection, which may have hidden a change.
 * Shortcuts follow their files.
 */
export function useDesktopPrefs(): void {
  let wasLost = false;
  onMounted(loadDesktopPrefs);
  onScopeDispose(bus.on(`ev:${WS_EVENTS.desktop.changed}`, loadDesktopPrefs));
  onScopeDispose(bus.on('files:moved', followMovedFile));
  onScopeDispose(bus.on('ws:close', () => (wasLost = true)));
  onScopeDispose(bus.on('ws:open', () => wasLost && loadDesktopPrefs()));
}

/** A folder's id is the time of its making in base 36; 0 for an id that is no such time. */
export function folderStampFromId(id: string): number {
  const time = Number.parseInt(id, 36);
  return time >= 1e12 && time < 4e12 ? time : 0;
}

function readFolder(entry: unknown): DesktopFolder[] {
  const { id, name, items, createdAt: created, mtime } = asRecord(entry);
  if (!isId(id) || id === '') return [];
  const createdAt = positiveOr(created, folderStampFromId(String(id)));
  const title = typeof name === 'string' && name ? name : t('folderDefault');
  return [{ id: String(id), name: title, items: stringsIn(items), createdAt, mtime: positiveOr(mtime, createdAt) }];
}

function readShortcut(entry: unknown): FileShortcut[] {
  const { id, path, dir } = asRecord(entry);
  return isId(id) && typeof path === 'string' && path ? [{ id: String(id), path, dir: Boolean(dir) }] : [];
}

function isId(id: unknown): id is string | number {
  return typeof id === 'string' || typeof id === 'number';
}

function isClockFormat(id: string): id is ClockFormat {
  return Object.hasOwn(CLOCK_FORMATS, id);
}
