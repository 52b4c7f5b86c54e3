// Which folder a session belongs in. The user's folders hold what was filed there; the others follow from where a
// session came from: one for each messaging plugin, and one for each app, under the Mivo folder.

import type { SessionListRow } from '../../../../src/common/protocol/payloads/session.ts';

const PLUGIN_PREFIX = 'plugin:';

export interface ChannelPlugin {
  name: string;
  enabled: boolean;
  title: string;
  titleEn: string;
}

/** The channel of a plugin's sessions, which is also the id of its folder. */
export const pluginChannel = (name: string) => PLUGIN_PREFIX + name;

export const mivoAppFolderId = (appId: string) => `mivo:${appId}`;

export function sessionPluginName(channel: string): string {
  return channel.startsWith(PLUGIN_PREFIX) ? channel.slice(PLUGIN_PREFIX.length) : '';
}

export function enabledPluginNameSet(plugins: readonly ChannelPlugin[]): Set<string> {
  return new Set(plugins.filter(({ enabled, name }) => enabled && name).map(({ name }) => name));
}

/** Empty for the root list. */
export function sessionListFolderId(
  { id, channel, appId }: Pick<SessionListRow, 'id' | 'channel' | 'appId'>,
  { enabledPlugins, membership }: { enabledPlugins: ReadonlySet<string>; membership: Record<string, string> },
): string {
  const filedIn = membership[id];
  if (filedIn) return filedIn;
  if (enabledPlugins.has(sessionPluginName(channel))) return channel;
  return appId ? mivoAppFolderId(appId) : '';
}
