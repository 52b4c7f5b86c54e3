/*
 * Gathers what is known about one app into a single record, from the app list where that has the
 * key and from the tile's own fields otherwise. The fields common to both kinds are built first,
 * and the builtin or the user part is then added to them.
 */
import type { AppProperties } from '../records/desktop.ts';
import { findApp } from '../store.ts';
import { appDescription, appDisplayTitle } from '../titles.ts';
import { appGlyph, appIconFromRemote, FALLBACK_EMOJI, isSystemOsApp } from './catalogue.ts';
import { appIsSubmittable } from './ownership.ts';

/** An icon that stands for an app. What it shows counts only when the catalogue does not know its key. */
export interface AppTileRef {
  key: string;
  title?: string;
  icon?: string;
  logoUrl?: string;
}

export function appPropsData(item: AppTileRef): AppProperties {
  const app = findApp(item.key);
  const logoUrl = item.logoUrl ?? '';
  const icon = app ? appIconFromRemote(app) : { logoUrl, emoji: logoUrl ? '' : item.icon || FALLBACK_EMOJI };
  const common = {
    id: item.key,
    title: appDisplayTitle(app) || item.title || item.key,
    logoUrl: icon.logoUrl,
    description: appDescription(app),
    dir: app?.dir ?? '',
    updatedAt: app?.mtime ?? 0,
    window: app?.window ?? null,
    version: app?.version ?? '',
  };
  // A key that the app list does not know counts as builtin too, so past this point `app` is
  // present and its own fields can be read.
  if (!app || isSystemOsApp(item.key)) {
    return { ...common, ...appGlyph(item.key, icon), kind: 'builtin', icon: icon.emoji, installedAt: 0, enabled: true };
  }
  return {
    ...common,
    kind: 'user',
    icon: icon.emoji || FALLBACK_EMOJI,
    installedAt: app.installedAt,
    enabled: app.enabled,
    marketId: app.marketId || app.name,
    source: app.source,
    submittable: appIsSubmittable(app),
  };
}
