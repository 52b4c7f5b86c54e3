/*
 * Carries out actions on a single app: showing its properties, opening windows for its source, for
 * a change request or for its submission, and uninstalling it. All but the last just set the store
 * or open a window. Uninstalling asks first, then calls the server, and tidies the desktop only
 * once that has succeeded.
 */
import { apiUrl } from '../../core/api-url.ts';
import { appPropsData, type AppTileRef } from '../../core/apps/properties.ts';
import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { findApp, store } from '../../core/store.ts';
import { appDisplayTitle } from '../../core/titles.ts';
import { openWindow } from '../../core/windows/open.ts';
import { osConfirm } from '../../services/dialogs/dialogs.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { notify } from '../../services/notices/notify.ts';
import { takeOutOfFolders } from '../folders/folders.ts';
import { forgetIconPos } from '../prefs/save.ts';

export function openAppProps(item: AppTileRef): void {
  store.appProps = appPropsData(item);
}

export function viewAppSource(id: string): void {
  const dir = findApp(id)?.dir;
  // Without a known `dir` the path is empty and only `url` names the source; such a window is left
  // out of the saved layout.
  openWindow('preview', {
    path: dir ? `${dir}/app.js` : '',
    url: apiUrl(`/api/apps/${encodeURIComponent(id)}/code`),
    name: `${id}/app.js`,
    dedupe: `appsrc:${id}`,
  });
}

/** Opens a chat in which the request to change the app is begun, but not sent. */
export function improveApp({ key, title = key }: AppTileRef): void {
  openWindow('chat', { draft: t('improveDraft', { key, title }) });
}

export function submitApp(id: string): void {
  openWindow('mivo', { submit: id });
}

export async function uninstallApp(name: string): Promise<void> {
  const app = findApp(name);
  // Made before the removal, because the closing notice needs the title when the app may no longer
  // be listed.
  const label = { name: appDisplayTitle(app) || name };
  if (!(await osConfirm(t('uninstallConfirm', label)))) return;
  try {
    await request(app?.source === 'mivo' ? 'mivo_remove' : 'app_remove', { name });
  } catch (error) {
    notifyError(error);
    // A failed removal leaves the icon's place and its folder as they were.
    return;
  }
  forgetIconPos(name);
  takeOutOfFolders(name);
  notify(t('uninstalled', label), '', { type: 'success' });
}
