import type { AppListEntry } from '../../src/common/app-list.ts';
import { withBrowserToken } from './browser-token.ts';

export type AppLook = Pick<AppListEntry, 'name' | 'icon' | 'logoUrl' | 'hasLogo' | 'mtime'>;

/** The picture of an installed app; empty when it has none. */
export function appLogoUrl({ logoUrl, hasLogo, name, mtime }: AppLook): string {
  const url = logoUrl || (hasLogo && name ? `/api/apps/${encodeURIComponent(name)}/logo?v=${mtime || 0}` : '');
  return url && withBrowserToken(url);
}

/** What stands in for a missing picture. */
export function appEmoji({ icon = '' }: Partial<Pick<AppListEntry, 'icon'>>): string {
  const emoji = icon.trim();
  return emoji && !emoji.startsWith('svg:') ? emoji : '📦';
}
