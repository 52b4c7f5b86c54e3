import type { JsonObject } from '../../../../common/json.ts';
import type { ChannelPlugin, ImMessage, PluginContext } from '../../contract.ts';

/** A plugin between its start and its stop. */
export interface Channel {
  info(): JsonObject;
  stop(): unknown;
  push(peer: string, message: ImMessage): Promise<void>;
}

type About = Omit<ChannelPlugin, 'info' | 'start' | 'stop' | 'push'>;

/**
 * The small object that a `plugin.js` consists of. That file is loaded anew again and again and never freed, so all the
 * rest comes with `load`, once somebody starts the plugin.
 */
export function channelPlugin(about: About, load: () => Promise<(ctx: PluginContext) => Channel>): ChannelPlugin {
  let channel: Channel | undefined;
  return {
    ...about,
    info: () => channel?.info() ?? null,
    async start(ctx) {
      const open = await load();
      channel = open(ctx);
    },
    stop: () => channel?.stop(),
    async push(peer, message) {
      await channel?.push(peer, message);
    },
  };
}
