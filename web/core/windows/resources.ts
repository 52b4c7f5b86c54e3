import type { WindowRecord } from '../records/window.ts';

export interface WinDisposable {
  dispose(): void;
}

export interface Managed extends WinDisposable {
  readonly disposed: boolean;
}

/** Null stands for no window: the resource is then its creator's to dispose. */
type Owner = Pick<WindowRecord, 'id'> | null | undefined;

const winDisposables = new Map<string, Set<WinDisposable>>();

/** Windows that have been cleaned up. A library that finishes loading after that must not leave anything behind. */
const ended = new WeakSet<object>();

export function addWinDisposable(win: Owner, handle: WinDisposable): void {
  if (!win) return;
  if (ended.has(win)) queueMicrotask(() => disposeQuietly(handle));
  else winDisposables.set(win.id, (winDisposables.get(win.id) ?? new Set()).add(handle));
}

export function removeWinDisposable(win: Owner, handle: WinDisposable): void {
  if (win) winDisposables.get(win.id)?.delete(handle);
}

/** Disposes whatever the window's app has not disposed itself. */
export function disposeWinResources(win: NonNullable<Owner>): void {
  const handles = winDisposables.get(win.id) ?? [];
  winDisposables.delete(win.id);
  ended.add(win);
  for (const handle of handles) disposeQuietly(handle);
}

/** Makes `members` a handle that is released once: by its `dispose`, or else with the window. */
export function manage<Members extends object>(win: Owner, members: Members, release: () => void): Members & Managed {
  let disposed = false;
  function dispose(): void {
    if (disposed) return;
    disposed = true;
    removeWinDisposable(win, handle);
    disposeQuietly({ dispose: release });
  }
  const handle = Object.assign(members, { dispose, disposed });
  Object.defineProperty(handle, 'disposed', { get: () => disposed });
  addWinDisposable(win, handle);
  return handle;
}

function disposeQuietly(handle: WinDisposable): void {
  try {
    handle.dispose();
  } catch {
    // The resource is gone for its owner either way, and a window must always be able to close.
  }
}
