import type { AppListEntry } from '../../src/common/app-list.ts';
import { resolveUiLanguage, translate } from './i18n/translate.ts';
import type { WindowRecord } from './records/window.ts';
import { findApp, store } from './store.ts';

export interface Titled {
  title?: string;
  titleEn?: string;
  name?: string;
  id?: string;
}

/** An app's title in the user's language. */
export function appDisplayTitle(meta: Titled | null | undefined): string {
  if (!meta) return '';
  if (resolveUiLanguage() !== 'zh-CN' && meta.titleEn) return meta.titleEn;
  return meta.title || meta.titleEn || meta.name || meta.id || '';
}

export function appDescription(app: AppListEntry | undefined): string {
  return (resolveUiLanguage() === 'zh-CN' && app?.descriptionZh) || (app?.description ?? '');
}

export function appTitleById(id: string): string {
  const app = findApp(id);
  return app ? appDisplayTitle(app) : translate(id);
}

/** The title that a window has for as long as its app sets none. */
export function windowMetaTitle(win: WindowRecord): string {
  return win.options.title || appDisplayTitle(findApp(win.appId)) || win.title || win.appId;
}

/** Re-titles the windows that are named after their app, once the language has changed. */
export function syncMetaWindowTitles(): void {
  for (const win of store.windows) {
    if (win.titleFromMeta) win.title = windowMetaTitle(win);
  }
}
