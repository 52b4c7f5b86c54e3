import type { PluginHost } from '../../../features/channels/plugin-host.ts';

/** The ways out to the messaging platforms. */
export type ImChannels = Pick<
  PluginHost,
  'push' | 'pushNotice' | 'pushPeer' | 'pushTo' | 'pushContact' | 'listContacts'
>;

/** One chat on a messaging platform. */
export interface ImChat {
  plugin: string;
  peer: string;
}

/** Read at each use, because the plugin host is itself built on the server's turns. */
export type GetChannels = () => ImChannels;
