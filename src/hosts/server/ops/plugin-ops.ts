import { asText } from '../../../common/json.ts';
import type { PluginSummary } from '../../../common/plugin.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';

/** What the settings need of the channel-plugin host. */
export interface PluginSetupHost {
  /** Starts the wizard or rejoins it; it then runs in the background. */
  startSetup(name: string): unknown;
  cancelSetup(name: string): unknown;
  list(): readonly PluginSummary[];
}

/** The credential wizards of the channel plugins. The shell follows one by asking for the list again. */
export function pluginOps({ bus }: Pick<Core, 'bus'>, host: PluginSetupHost): OpHandlers {
  return {
    async [WS_OPS.pluginSetup](conn, msg) {
      const name = asText(msg.name).trim();
      await (msg.action === 'cancel' ? host.cancelSetup(name) : host.startSetup(name));
      bus.reply(conn, msg, { e: 'plugins', items: host.list() });
    },
  };
}
