// The open windows, saved as they change and brought back at the next start.

import { SYSTEM_OS_IDS } from '../../../src/common/app-list.ts';
import { asList, asNumber, asRecord, isRecord, type JsonObject } from '../../../src/common/json.ts';
import { BOOT_VERIFY } from '../../core/boot-params.ts';
import type { Rect, WindowOptions, WindowRecord } from '../../core/records/window.ts';
import { findApp, store } from '../../core/store.ts';
import { cloneWindowOptions } from '../../core/windows/close.ts';
import { healKeyFocus, syncTopZ } from '../../core/windows/focus.ts';
import { rectOf } from '../../core/windows/geometry.ts';
import { clampWindowsToViewport } from '../../core/windows/layout.ts';
import { isSingleton, openWindow } from '../../core/windows/open.ts';
import { osStorage } from '../../services/storage.ts';
import { savePref } from './save.ts';

export const WINDOW_LAYOUT_KEY = 'windowLayout';

/** The options that say what a window shows. The others, such as a draft to send, must not happen twice. */
const WINDOW_OPTION_KEYS = [
  'sid',
  'path',
  'reveal',
  'section',
  'dedupe',
  'name',
  'workspacePath',
  'readonly',
  'dirMount',
  'markdown',
  'live',
  'liveSid',
  'streamId',
  'fps',
];
const RECT_FIELDS = ['x', 'y', 'w', 'h'] as const;
const SAVE_DELAY_MS = 400;

type SavedWindow = JsonObject & { appId: string; options: WindowOptions };

let windowLayoutTimer: ReturnType<typeof setTimeout> | undefined;
let windowLayoutRestoring = false;

/** A page that has not shown a window yet has nothing to say, and must not wipe out the layout it was to restore. */
let windowsChanged = false;

export function sanitizeWindowOptions(options: WindowOptions): WindowOptions {
  const kept = WINDOW_OPTION_KEYS.filter((key) => options[key] != null && options[key] !== '');
  return cloneWindowOptions(Object.fromEntries(kept.map((key) => [key, options[key]])));
}

/** Addresses are not stored, so a preview of nothing else would come back empty. */
function canComeBack({ appId, options }: WindowRecord): boolean {
  return !options.ephemeral && (appId !== 'preview' || Boolean(options.path || options.streamId));
}

export function snapshotWindowLayout() {
  const windows = store.windows.filter(canComeBack).map((win) => ({
    appId: win.appId,
    ...rectOf({ ...rectOf(win), ...win.fitFrom }),
    z: win.z,
    minimized: win.minimized,
    layout: win.layout,
    prevRect: win.prevRect && rectOf(win.prevRect),
    options: sanitizeWindowOptions(win.options),
  }));
  return { v: 1, windows };
}

export function scheduleSaveWindowLayout(): void {
  if (windowLayoutRestoring || BOOT_VERIFY) return;
  windowsChanged ||= store.windows.length > 0;
  clearTimeout(windowLayoutTimer);
  windowLayoutTimer = setTimeout(saveWindowLayoutNow, SAVE_DELAY_MS);
}

export function saveWindowLayoutNow(): void {
  clearTimeout(windowLayoutTimer);
  if (windowLayoutRestoring || BOOT_VERIFY || !windowsChanged) return;
  savePref(WINDOW_LAYOUT_KEY, snapshotWindowLayout(), { keepalive: true });
}

export function parseWindowLayout(raw: unknown): SavedWindow[] {
  return asList(isRecord(raw) ? raw.windows : raw)
    .filter(isRecord)
    .flatMap(({ appId, options, ...place }) =>
      typeof appId === 'string' && appId ? { ...place, appId, options: sanitizeWindowOptions(asRecord(options)) } : [],
    );
}

export function canRestoreApp(appId: string): boolean {
  return SYSTEM_OS_IDS.includes(appId) || findApp(appId)?.enabled === true;
}

export function shouldRestoreEntry({ appId, options }: SavedWindow): boolean {
  return canRestoreApp(appId) && (appId !== 'chat' || Boolean(options.sid));
}

export function applyWindowSnap(win: WindowRecord, snap: JsonObject): void {
  for (const field of [...RECT_FIELDS, 'z'] as const) {
    if (Number.isFinite(snap[field])) win[field] = Number(snap[field]);
  }
  win.minimized = Boolean(snap.minimized);
  win.layout = snap.layout === 'max' || snap.layout === 'twoThirds' ? snap.layout : null;
  win.prevRect = isRect(snap.prevRect) ? rectOf(snap.prevRect) : null;
}

function isRect(value: unknown): value is Rect {
  return RECT_FIELDS.every((field) => Number.isFinite(asRecord(value)[field]));
}

/** Reopens the saved windows, and tells whether that brought any back. It needs the app list. */
export async function restoreWindowLayout(): Promise<boolean> {
  windowLayoutRestoring = true;
  try {
    const entries = parseWindowLayout(await osStorage.get(WINDOW_LAYOUT_KEY)).filter(shouldRestoreEntry);
    if (entries.length === 0) return false;
    reopen(entries.sort((a, b) => asNumber(a.z) - asNumber(b.z)));
    windowsChanged = true;
    return store.windows.length > 0;
  } catch {
    // The desktop is of use without its windows, too.
    return false;
  } finally {
    windowLayoutRestoring = false;
  }
}

function reopen(entries: readonly SavedWindow[]): void {
  // What the user has opened while the layout was on its way.
  const opened = new Set(store.windows.map(({ appId }) => appId).filter(isSingleton));
  const top = entries.findLast((entry) => !entry.minimized) ?? entries.at(-1);
  for (const entry of entries) {
    if (opened.delete(entry.appId)) continue;
    // Each was a window of its own, and must not take the place of the one before.
    const options = { ...entry.options, forceNew: true, ...(entry !== top && { activate: false }) };
    const win = openWindow(entry.appId, options);
    if (!win) continue;
    win.restored = true;
    applyWindowSnap(win, entry);
  }
  store.zTop = Math.max(store.zTop, ...entries.map(({ z }) => asNumber(z)));
  clampWindowsToViewport();
  healKeyFocus();
  syncTopZ();
}
