import type { WindowRecord } from '../records/window.ts';
import { store } from '../store.ts';
import { frontmost, visibleWindows } from './lookup.ts';

let lastChatWinId = '';

/** The chat window that was opened, reused or focused last. It may have closed since. */
export function lastFocusedChatWinId(): string {
  return lastChatWinId;
}

export function noteWindowUsed(win: WindowRecord): void {
  if (win.appId === 'chat') lastChatWinId = win.id;
}

/** Brings a window to the front and gives it the keyboard. A minimised window stays minimised. */
export function focusWindow(win: WindowRecord): void {
  win.z = ++store.zTop;
  store.keyFocusId = win.id;
  noteWindowUsed(win);
}

/** The window that gets the shortcuts and the menu bar. */
export function focusedWindow(): WindowRecord | null {
  const visible = visibleWindows();
  return visible.find((win) => win.id === store.keyFocusId) ?? frontmost(visible);
}

/** Passes the keyboard on when its window has gone or was minimised. */
export function healKeyFocus(): void {
  store.keyFocusId = focusedWindow()?.id ?? null;
}

export function syncTopZ(): void {
  store.zTop = frontmost(visibleWindows())?.z ?? store.zTop;
}
