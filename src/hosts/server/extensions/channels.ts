/*
 * Ties the channel plugins to the server's sessions and gives the agent hooks onto the same plugin
 * host. The host reads configuration and language through callbacks, so it follows reloads. It may
 * run turns only while the server is not closing and, on the desktop, an account is bound.
 */
import { createPluginHost, type PluginHost } from '../../../features/channels/plugin-host.ts';
import { objectAt, updateConfig } from '../../../platform/foundation/config/store.ts';
import type { HarnessHooks } from '../../../runtime/harness/options.ts';
import type { Core } from '../core.ts';
import type { Slots } from '../sessions/slots.ts';
import { createPluginTurns } from '../turns/plugin-turn.ts';
import type { Turns } from '../turns/turns.ts';

/** The agent has to put the link into its answer, so it waits for it. */
const SETUP_QR_WAIT_MS = 15_000;

/** The channel plugins, whose messages become turns in the server's sessions. */
export function createServerChannels(core: Core, slots: Slots, turns: Turns): PluginHost {
  const { paths, logger, settings, lifetime, bus } = core;
  // The turns are built before `host` has its value, so they get a function that returns it.
  // Calling that function before `createPluginHost` returns would throw.
  const host: PluginHost = createPluginHost({
    paths,
    logger,
    getConfig: () => settings.config,
    getI18n: () => settings.i18n,
    canRun: () => !lifetime.closeRequested && !settings.signedOut,
    notify: (...notice) => bus.notifyAll(...notice),
    runTurn: createPluginTurns(core, { slots, turns, getChannels: () => host }),
    applyPluginConfig(name, values) {
      // Merges into the plugin's entry, so keys that `values` lacks stay as they are. The write
      // must precede the reload, which reads the file again.
      updateConfig(paths.config, (content) => Object.assign(objectAt(content, 'plugins', name), values));
      settings.reloadServerConfig();
      bus.broadcastAll({ e: 'plugins', items: host.list() });
    },
  });
  return host;
}

/** Lets the agent list the plugins and run their wizards. */
export function pluginHooks({ bus }: Core, host: PluginHost): HarnessHooks {
  return {
    pluginList: () => host.list().map(({ official, error, required, paired, info, ...summary }) => summary),

    async pluginSetup(name, action) {
      if (action === 'status') return host.setupStatus(name);
      if (action === 'cancel') return host.cancelSetup(name);
      const view = await host.startSetup(name, { waitQrMs: SETUP_QR_WAIT_MS });
      bus.broadcastAll({ e: 'plugins', items: host.list() });
      return view;
    },
  };
}
