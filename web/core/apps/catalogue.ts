import { type AppListEntry, SYSTEM_OS_IDS } from '../../../src/common/app-list.ts';
import { APP_GLYPHS } from '../../widgets/icons/app-glyphs.ts';
import { apiUrl } from '../api-url.ts';
import { findApp, store } from '../store.ts';
import { appDisplayTitle } from '../titles.ts';

export const FALLBACK_EMOJI = '📦';

/** One of the two is empty. */
export interface AppIcon {
  emoji: string;
  logoUrl: string;
}

/** An app as the desktop, its folders, the dock and Spotlight show it. */
export interface AppEntry {
  key: string;
  title: string;
  icon: string;
  logoUrl: string;
  iconKind: AppListEntry['iconKind'];
  /** The built-in glyph and its colour, for a system app without a logo. */
  svgIcon: string;
  svgTint: string;
  enabled: boolean;
  /** Never opened yet: it wears the "new" dot. */
  fresh: boolean;
  system: boolean;
  desktop: boolean;
  installedAt: number;
  mtime: number;
  category: string;
  size: number;
  tags: string[];
}

export function isSystemOsApp(id: string): boolean {
  return SYSTEM_OS_IDS.includes(id) || findApp(id)?.system === true;
}

export function systemRemoteApps(): AppListEntry[] {
  return store.apps.filter((app) => app.system);
}

export function userRemoteApps(): AppListEntry[] {
  return store.apps.filter((app) => !app.system);
}

export function appIconFromRemote(app: AppListEntry | undefined): AppIcon {
  if (!app) return { emoji: FALLBACK_EMOJI, logoUrl: '' };
  if (app.logoUrl) return { emoji: '', logoUrl: apiUrl(app.logoUrl) };

  const icon = app.icon.trim();
  const namesLogo = /^svg:/i.test(icon);
  if (app.hasLogo && (namesLogo || app.iconKind === 'svg')) {
    return { emoji: '', logoUrl: apiUrl(`/api/apps/${encodeURIComponent(app.name)}/logo?v=${app.mtime}`) };
  }
  return { emoji: icon && !namesLogo ? icon : FALLBACK_EMOJI, logoUrl: '' };
}

/** The built-in glyph of an app. A logo always wins over it. */
export function appGlyph(id: string, { logoUrl }: AppIcon): Pick<AppEntry, 'svgIcon' | 'svgTint'> {
  const glyph = logoUrl ? undefined : APP_GLYPHS[id];
  return { svgIcon: glyph?.icon ?? '', svgTint: glyph?.tint ?? '' };
}

export function remoteAppEntry(app: AppListEntry): AppEntry {
  const icon = appIconFromRemote(app);
  const system = app.system || SYSTEM_OS_IDS.includes(app.name);
  return {
    key: app.name,
    title: appDisplayTitle(app),
    icon: icon.emoji,
    logoUrl: icon.logoUrl,
    iconKind: app.iconKind,
    ...appGlyph(app.name, icon),
    enabled: system || app.enabled,
    fresh: !system && store.seenApps !== null && !store.seenApps.includes(app.name),
    system,
    desktop: app.desktop,
    installedAt: app.installedAt,
    mtime: app.mtime,
    category: app.category,
    size: app.pkgSize,
    tags: app.tags.filter((tag) => tag.trim()),
  };
}
