import type { AppListEntry } from '../../../src/common/app-list.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { t } from '../i18n/translate.ts';
import { ports } from '../ports.ts';
import type { WindowOptions, WindowRecord } from '../records/window.ts';
import { wsSend } from '../socket/client.ts';
import { findApp, store } from '../store.ts';
import { appDisplayTitle } from '../titles.ts';
import { restartWindow } from '../windows/close.ts';
import { windowsOf } from '../windows/lookup.ts';
import { openWindow } from '../windows/open.ts';
import { isSystemOsApp } from './catalogue.ts';
import { noteAppListReceived } from './seen.ts';

/** Takes the server's new list and, where the user wants that, reloads the open apps whose code has changed. */
export function applyAppsUpdate(apps: AppListEntry[]): void {
  const stamps = new Map(store.apps.map((app) => [app.name, app.mtime]));
  store.apps = apps;
  noteAppListReceived();
  if (!store.autoReloadApps) return;

  for (const app of apps) {
    const changed = app.mtime > (stamps.get(app.name) ?? Infinity);
    if (changed && !isSystemOsApp(app.name)) reloadOpenWindows(app);
  }
}

function reloadOpenWindows(app: AppListEntry): void {
  const windows = windowsOf(app.name);
  if (windows.length === 0) return;
  for (const win of windows) void restartWindow(win);
  ports().notify(t('appReloaded', { title: app.title || app.name }));
}

/** Asks the server for the change. The list itself changes when the server sends it again. */
export function setAppEnabled(name: string, enabled: boolean): void {
  if (isSystemOsApp(name)) return;
  const disabled = new Set(store.apps.filter((app) => !app.enabled).map((app) => app.name));
  if (enabled) disabled.delete(name);
  else disabled.add(name);
  wsSend({ op: WS_OPS.configSet, key: 'web.disabledApps', value: [...disabled] });
}

/** Opens an app that the user clicked on, first offering to turn it on if it is off. */
export async function openAppFromUi(appId: string, options: WindowOptions = {}): Promise<WindowRecord | null> {
  const app = findApp(appId);
  if (app && !app.enabled) {
    if (!(await ports().confirm(t('appDisabledEnablePrompt', { name: appDisplayTitle(app) })))) return null;
    setAppEnabled(appId, true);
  }
  return openWindow(appId, options);
}
