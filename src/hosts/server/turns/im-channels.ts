import type { DeliveredFile } from '../../../common/message/record.ts';

export interface ImMessage {
  text?: string;
  files?: DeliveredFile[];
}

/** The ways out to the messaging platforms, as the channel-plugin host offers them. */
export interface ImChannels {
  /** To the peers of every plugin that takes notifications. */
  push(title: string, body: string): Promise<unknown>;
  pushPeer(plugin: string, peer: string, message: ImMessage): Promise<boolean>;
  /** To the conversation that is bound to a session; false when there is none. */
  pushTo(sid: string, message: ImMessage): Promise<boolean>;
  /** Without a peer, to all contacts of the plugin. */
  pushContact(
    plugin: string,
    message: ImMessage & { peer?: string },
  ): Promise<{ ok: boolean; sent: number; total: number; error?: string }>;
  listContacts(): { plugin: string; peer: string }[];
}

/** Read at each use, because the plugin host is itself built on the server's turns. */
export type GetChannels = () => ImChannels | undefined;
