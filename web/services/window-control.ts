import { bus } from '../core/bus.ts';
import { closeAppWindows, restartWindow } from '../core/windows/close.ts';
import { windowsOf } from '../core/windows/lookup.ts';
import { openWindow } from '../core/windows/open.ts';

const ACTIONS = new Map<string, (appId: string) => unknown>([
  ['open', (appId) => openWindow(appId)],
  ['close', closeAppWindows],
  ['restart', restartApp],
]);

function restartApp(appId: string): void {
  const windows = windowsOf(appId);
  if (windows.length === 0) openWindow(appId);
  for (const win of windows) void restartWindow(win);
}

/** Opens, closes and restarts windows for the agent of a session that this page watches. */
export function obeyWindowControl(): void {
  bus.on('ev:app_control', ({ action, app }) => app && ACTIONS.get(action)?.(app));

  bus.on('ev:live_start', ({ sid, streamId, name, fps }) => {
    if (!sid || !streamId) return;
    // Not as `sid`: a window that shows the session would be reused for it, and each stream is to have its own.
    openWindow('preview', { live: true, liveSid: sid, streamId, name, fps, dedupe: `live:${streamId}` });
  });
}
