import { toRaw } from 'vue';
import { ports } from '../ports.ts';
import type { WindowOptions, WindowRecord } from '../records/window.ts';
import { store } from '../store.ts';
import { healKeyFocus, syncTopZ } from './focus.ts';
import { rectOf } from './geometry.ts';
import { findWindowBy, type WindowQuery, windowsOf } from './lookup.ts';
import { openWindow } from './open.ts';

type CloseResult = true | Promise<boolean>;
type Reopened = WindowRecord | null;

/** Closes a window at once, or, when its app wants a say, promises whether it did. The app is asked only once. */
export function closeWindow(win: WindowRecord): CloseResult {
  if (!win.beforeClose) {
    removeWindow(win);
    return true;
  }
  win._closeAsk ??= askToClose(win);
  return win._closeAsk;
}

async function askToClose(win: WindowRecord): Promise<boolean> {
  try {
    // A microtask later, so that a hook which itself closes the window finds this question already pending.
    const answer = await Promise.resolve().then(() => win.beforeClose?.());
    if (answer === false) return false;
  } catch (error) {
    console.warn('[beforeClose]', error);
    return false;
  } finally {
    win._closeAsk = null;
  }
  win.beforeClose = null;
  removeWindow(win);
  return true;
}

function removeWindow(win: WindowRecord): void {
  try {
    win.cleanup?.();
  } catch (error) {
    console.error('[app cleanup]', error);
  }
  const index = store.windows.findIndex(({ id }) => id === win.id);
  if (index >= 0) store.windows.splice(index, 1);
  syncTopZ();
  healKeyFocus();
  ports().scheduleSaveWindowLayout();
}

export function closeAppWindows(appId: string): void {
  for (const win of windowsOf(appId)) void closeWindow(win);
}

/** Closes the window that a record or a query names. True says that closing has begun; the app may still refuse. */
export function closeWindowBy(target: WindowQuery | null | undefined): boolean {
  const win = target && findWindowBy(target.id ? { id: target.id } : target);
  if (win) void closeWindow(win);
  return Boolean(win);
}

/** Loads a window's app afresh in a new window at the same place. Null when the app refused to close. */
export function restartWindow(win: WindowRecord, openOpts: WindowOptions = {}): Reopened | Promise<Reopened> {
  const rect = rectOf(win);
  const options = { ...cloneWindowOptions(win.options), ...openOpts };
  return reopenAfterClose(closeWindow(win), () => {
    const fresh = openWindow(win.appId, options);
    return fresh && Object.assign(fresh, rect);
  });
}

export function reopenAfterClose(closed: CloseResult, reopen: () => Reopened): Reopened | Promise<Reopened> {
  return closed === true ? reopen() : closed.then((agreed) => (agreed ? reopen() : null));
}

/** A copy that shares nothing with the app's instance. What JSON cannot carry is dropped. */
export function cloneWindowOptions(options: WindowOptions): WindowOptions {
  const plain = toRaw(options);
  try {
    return JSON.parse(JSON.stringify(plain));
  } catch {
    // Circular options cannot be copied in depth, but are still better than none.
    return { ...plain };
  }
}
