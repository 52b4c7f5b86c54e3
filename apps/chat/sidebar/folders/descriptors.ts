// The folder rows: which there are, in what order, and with what name, picture and count.

import type { SessionPage } from '../../../../src/common/protocol/payloads/session.ts';
import { channelCategory } from '../../../../src/common/session-channel.ts';
import { chanIcon } from '../../../../web/app-kit/channels.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import { type ChatFolder, MIVOS_FOLDER_ID } from '../../../../web/core/chat-folders.ts';
import type { SideState } from '../state.ts';
import { type ChannelPlugin, mivoAppFolderId, pluginChannel } from './placement.ts';

/** The first of `logoUrl`, `svgIcon` and `emoji` that is set is drawn, and otherwise `icon`. */
interface FolderVisual {
  icon: string;
  logoUrl?: string;
  svgIcon?: string;
  svgTint?: string;
  emoji?: string;
}

export type SideFolder = FolderVisual & { id: string; name: string; count: number } & (
    | { kind: 'custom'; pinned: boolean }
    | { kind: 'plugin'; channel: string }
    | { kind: 'mivoApp'; appId: string }
    | { kind: 'mivos'; apps: SideFolder[] }
  );

/** The Mivo folder, the user's pinned folders, those of the plugins, and then the rest of the user's. */
export function describeFolders(side: SideState, shell: Shell): SideFolder[] {
  const members = Map.groupBy(Object.values(side.membership), (id) => id);
  const custom = (folder: ChatFolder): SideFolder => ({
    ...folder,
    kind: 'custom',
    icon: side.folderOpen.has(folder.id) ? 'folderOpen' : 'folder',
    count: members.get(folder.id)?.length ?? 0,
  });
  return [
    ...mivoFolder(side, shell),
    ...side.customFolders.filter(({ pinned }) => pinned).map(custom),
    ...side.plugins.flatMap((plugin) => pluginFolder(side, plugin, shell.os.lang)),
    ...side.customFolders.filter(({ pinned }) => !pinned).map(custom),
  ];
}

/** Nothing for a plugin that is off or has no sessions. */
function pluginFolder({ channelCounts, folderData }: SideState, plugin: ChannelPlugin, lang: string): SideFolder[] {
  const channel = pluginChannel(plugin.name);
  const category = channelCategory(channel);
  // All plugins without a category of their own share "plugin", so that count says nothing about this one.
  const counted = channelCounts[channel] || (category !== 'plugin' && channelCounts[category]);
  if (!plugin.enabled || !counted) return [];

  const list = folderData.get(channel);
  const count = list?.loadedOnce ? list.total : counted;
  return [
    { kind: 'plugin', id: channel, channel, name: pluginFolderLabel(plugin, lang), icon: chanIcon(channel), count },
  ];
}

function pluginFolderLabel({ name, title, titleEn }: ChannelPlugin, lang: string): string {
  return (lang === 'en' ? titleEn || title : title || titleEn) || name;
}

function mivoFolder({ appCounts }: SideState, { os, t }: Shell): SideFolder[] {
  const sideMivoApps = orderedMivoApps(appCounts).map(({ id, title, count }): SideFolder => {
    const visual = mivoAppFolderVisual(os.resolveAppChip({ key: id, title }));
    return { kind: 'mivoApp', id: mivoAppFolderId(id), appId: id, name: title, count, ...visual };
  });
  if (sideMivoApps.length === 0) return [];
  const count = sideMivoApps.reduce((sum, app) => sum + app.count, 0);
  return [{ kind: 'mivos', id: MIVOS_FOLDER_ID, name: t('sidebarFromMivos'), icon: 'mivo', count, apps: sideMivoApps }];
}

function orderedMivoApps(appCounts: SessionPage['appCounts']) {
  return Object.entries(appCounts)
    .filter(([id, { count }]) => id && count > 0)
    .map(([id, app]) => ({ ...app, id, title: app.title || id }))
    .sort((a, b) => b.lastTime.localeCompare(a.lastTime) || a.title.localeCompare(b.title) || a.id.localeCompare(b.id));
}

function mivoAppFolderVisual(chip: Partial<FolderVisual> | null): FolderVisual {
  const plain = { icon: 'layout' };
  const { logoUrl, svgIcon, svgTint } = chip ?? {};
  if (logoUrl || svgIcon) return { ...plain, logoUrl, svgIcon, svgTint };
  const icon = chip?.icon?.trim();
  // The parcel is what an app without a picture of its own gets.
  if (!icon || icon === '📦' || /^svg:/i.test(icon)) return plain;
  return /^[a-z]/i.test(icon) ? { icon } : { ...plain, emoji: icon };
}
