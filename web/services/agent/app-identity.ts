import type { WindowRecord } from '../../core/records/window.ts';

/** The app on whose behalf a turn runs. Its sessions are listed under it. */
export interface AppIdentity {
  id: string;
  title: string;
}

/** Null for the chat app, whose turns are the user's own. */
export function appIdentity(win: Pick<WindowRecord, 'appId' | 'title'>): AppIdentity | null {
  const id = win.appId.trim();
  return id && id !== 'chat' ? { id, title: win.title || id } : null;
}
