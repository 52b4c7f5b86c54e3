import { ports } from '../ports.ts';
import type { WindowRecord } from '../records/window.ts';
import { store } from '../store.ts';
import { animateWindowFromDock, animateWindowToDock } from './dock-flight.ts';
import { focusWindow, healKeyFocus, syncTopZ } from './focus.ts';
import { ensureWindowVisible } from './layout.ts';
import { visibleWindows } from './lookup.ts';

export function minimizeWindow(win: WindowRecord): void {
  if (win.minimized) return;
  sendToDock(win);
  syncTopZ();
  healKeyFocus();
  ports().scheduleSaveWindowLayout();
}

/** Leaves `win` alone on the desktop. */
export function minimizeOtherWindows(win: WindowRecord): void {
  for (const other of visibleWindows()) {
    if (other.id !== win.id) sendToDock(other);
  }
  win.minimized = false;
  focusWindow(win);
  syncTopZ();
  ports().scheduleSaveWindowLayout();
}

function sendToDock(win: WindowRecord): void {
  animateWindowToDock(win);
  win.minimized = true;
}

/** Shows a window, wherever it was, and gives it the keyboard. */
export function restoreWindow(win: WindowRecord): void {
  const wasMinimized = win.minimized;
  win.minimized = false;
  ensureWindowVisible(win);
  focusWindow(win);
  ports().scheduleSaveWindowLayout();
  animateWindowFromDock(win, wasMinimized);
}

/** Shows a window in front of the others without taking the keyboard from them. */
export function raiseWindow(win: WindowRecord): void {
  win.minimized = false;
  ensureWindowVisible(win);
  win.z = ++store.zTop;
}
