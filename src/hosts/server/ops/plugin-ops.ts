import { asTrimmed } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { PluginHost } from '../../../features/channels/plugin-host.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';

/** The channel plugins and their credential wizards. The shell follows one by asking for the list again. */
export function pluginOps(
  { bus }: Pick<Core, 'bus'>,
  host: Pick<PluginHost, 'list' | 'startSetup' | 'cancelSetup'>,
): OpHandlers {
  return {
    [WS_OPS.pluginsList]: (conn, msg) => bus.reply(conn, msg, { e: 'plugins', items: host.list() }),

    async [WS_OPS.pluginSetup](conn, msg) {
      const name = asTrimmed(msg.name);
      await (msg.action === 'cancel' ? host.cancelSetup(name) : host.startSetup(name));
      bus.reply(conn, msg, { e: 'plugins', items: host.list() });
    },
  };
}
