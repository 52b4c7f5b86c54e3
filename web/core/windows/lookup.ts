import type { WindowRecord } from '../records/window.ts';
import { store } from '../store.ts';

/** Whatever is left out matches any window. */
export interface WindowQuery {
  id?: string | null;
  appId?: string;
  dedupe?: string | null;
}

export function findWindowBy({ id, appId, dedupe }: WindowQuery = {}): WindowRecord | null {
  const found = store.windows.find(
    (win) =>
      (id == null || win.id === id) &&
      (!appId || win.appId === appId) &&
      (dedupe == null || win.options.dedupe === dedupe),
  );
  return found ?? null;
}

/** A new list, so its windows may be closed while it is walked. */
export function windowsOf(appId: string): WindowRecord[] {
  return store.windows.filter((win) => win.appId === appId);
}

export function hasChatWindow(sid: string): boolean {
  return windowsOf('chat').some(({ options }) => options.sid === sid);
}

export function visibleWindows(): WindowRecord[] {
  return store.windows.filter((win) => !win.minimized);
}

export function frontmost(windows: readonly WindowRecord[]): WindowRecord | null {
  return windows.reduce<WindowRecord | null>((front, win) => (front && front.z >= win.z ? front : win), null);
}

/** The chat window to switch to another session instead of opening one more. */
export function findReusableChatWindow(): WindowRecord | null {
  const chats = windowsOf('chat');
  return chats.find((win) => win.id === store.keyFocusId) ?? frontmost(chats);
}

/** The chat window that the user saw last. */
export function findRecentChatWindow(): WindowRecord | null {
  const chats = windowsOf('chat');
  return frontmost(chats.filter((win) => !win.minimized)) ?? frontmost(chats);
}
