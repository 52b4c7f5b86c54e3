/*
 * Builds the host out of its parts and joins them: the lifecycle starts and stops plugins, inbound
 * handles their messages with the help of pairing and approvals, outbound sends, and the wizard
 * sets plugins up. A plugin sees the host only through the context that `contextFor` makes, and
 * its messages pass a check there before they reach `handle`. The parts share one set of services,
 * whose functions ask for the configuration and the language at each call, so a change needs no
 * rebuild.
 */
import { join } from 'node:path';
import type { Config } from '../../common/config.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import type { PluginListItem } from '../../common/plugin.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import { BUNDLED_PLUGINS_DIR } from '../../platform/foundation/install-tree.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { isInside } from '../../platform/security/canonical-path.ts';
import type { ChannelPlugin, ConnectionState, Notify, PluginContext } from './contract.ts';
import { discoverPlugins } from './discovery.ts';
import { locateFile } from './file-records.ts';
import { createApprovals } from './host/approvals.ts';
import { createCatalogue, isConfigured } from './host/catalogue.ts';
import { createHostState } from './host/host-state.ts';
import { createInbound, type RunTurn, textReply } from './host/inbound.ts';
import { createLeases } from './host/leases.ts';
import { createLifecycle } from './host/lifecycle.ts';
import { createOutbound } from './host/outbound.ts';
import { createPairing } from './host/pairing.ts';
import { type ApplyPluginConfig, createSetupWizard } from './host/setup-wizard.ts';
import type { HostServices } from './host/services.ts';

export interface PluginHostOptions extends Pick<HostServices, 'paths' | 'logger'> {
  getConfig: () => Config;
  getI18n: () => I18n;
  runTurn: RunTurn;
  notify?: Notify;
  /** Without it there is no set-up wizard. */
  applyPluginConfig?: ApplyPluginConfig;
  /** Plugins run, and messages are handled, only while this holds. */
  canRun?: () => boolean;
  /** How often a connection that another process holds is asked for again. */
  retryMs?: number;
  /**
   * Holds the shipped plugins; a plugin whose file lies inside it is listed as official.
   */
  bundledDir?: string;
}

export type PluginHost = ReturnType<typeof createPluginHost>;

/** Connects the agent to messaging platforms through the channel plugins. It begins stopped. */
export function createPluginHost(options: PluginHostOptions) {
  const { runTurn, canRun = () => true, retryMs = 2000, bundledDir = BUNDLED_PLUGINS_DIR } = options;
  const services = servicesFor(options);
  const { paths, logger, t, getConfig, configOf, notifierOf } = services;

  // Both are passed as functions, so the catalogue can ask again when plugins are added or the
  // language changes.
  const catalogue = createCatalogue(
    () => discoverPlugins(paths, bundledDir),
    () => options.getI18n().language,
  );
  const leases = createLeases(services);
  const state = createHostState(services);
  // The three callbacks use `takeUnanswered` and `outbound`, which are assigned further down. They
  // must therefore not be called before this function has finished, which holds as long as
  // creating the lifecycle starts nothing.
  const lifecycle = createLifecycle(services, { catalogue, leases, canRun, retryMs, contextFor, onStarted, onTick });
  const approvals = createApprovals(services, lifecycle.isStopped);
  const pairing = createPairing(services, { state, titleOf: catalogue.titleOf });
  const { isStopped } = lifecycle;
  const { handle, takeUnanswered } = createInbound(services, { state, approvals, pairing, runTurn, isStopped });
  const outbound = createOutbound(services, { state, running: lifecycle.running, waiting: lifecycle.waiting });
  const wizard = createSetupWizard(services, { catalogue, leases, save: options.applyPluginConfig });

  function onStarted(plugin: string): void {
    // Not awaited, so a slow platform does not hold up the caller while these are sent and
    // retried.
    for (const peer of takeUnanswered(plugin)) void outbound.sendWithRetries(plugin, peer, t('plugins.turnLost'));
  }

  function onTick(plugin: string): void {
    void outbound.sendLeftNotices(plugin);
  }

  function contextFor(instance: ChannelPlugin, connectionState: ConnectionState): PluginContext {
    const plugin = instance.name;
    return {
      // A getter, because a setting such as `allowFrom` can change without a new connection; a
      // stored copy would keep the old values.
      get config() {
        return configOf(plugin);
      },
      logger,
      t,
      paths: { dataDir: join(paths.plugins, plugin), ostrelRoot: paths.root },
      state: connectionState,
      resolveFile: (path) => locateFile(path, paths.root, getConfig().security.workspaceRoot),
      notify: notifierOf(plugin),
      async handle(message, hooks) {
        // While the host may run, only the instance now in service gets a turn. One that was
        // replaced but still delivers messages gets an empty reply, so the same chat is not served
        // by two.
        if (lifecycle.mayRun())
          return lifecycle.running().includes(instance) ? handle(instance, message, hooks) : textReply('');
        // No platform delivers it again, so the next process has to say that it was lost.
        if (state.contactsOf(plugin).includes(message.peer)) state.noteUnanswered(plugin, message.peer, true);
        return textReply('');
      },
      isPaired: (peer) => state.contactsOf(plugin).includes(peer),
      // Takes whatever the plugin passes as the peer; a value that comes to no text is ignored and
      // pairs nobody.
      pair(given) {
        const peer = asText(given).trim();
        if (!peer) return;
        state.pair(plugin, peer, 'plugin');
        logger?.info(EVENTS.plugin.pair, { plugin, peer, via: 'plugin' });
      },
    };
  }

  function listItem([name, file]: [string, string]): PluginListItem {
    const meta = catalogue.metaOf(name);
    // Searches this host's running instances, so a plugin that another process runs is listed here
    // as not running.
    const instance = lifecycle.running().find((plugin) => plugin.name === name);
    return {
      name,
      ...meta,
      official: isInside(file, bundledDir),
      enabled: configOf(name).enabled === true,
      running: instance !== undefined,
      error: lifecycle.status().find((status) => status.name === name)?.error ?? '',
      configured: isConfigured(meta, configOf(name)),
      paired: state.pairedPeers(name).length,
      info: infoOf(instance),
      setup: wizard.operations.setupStatus(name),
    };
  }

  return {
    /** Does not wait for any plugin's network. */
    start: () => lifecycle.start(),
    async stop(): Promise<void> {
      // Only begun here and awaited last. Waiting at this point would keep `denyAll` from running,
      // and a plugin whose `stop` waits for a turn with an open question would hold everything up.
      const stopping = lifecycle.stop();
      wizard.cancelAll();
      // First, because a plugin's `stop` may be waiting for the very turn that waits for an answer.
      approvals.denyAll();
      // Retries are cancelled even if a plugin fails to stop, and that failure still reaches the
      // caller.
      await stopping.finally(outbound.cancelRetries);
    },
    reload: lifecycle.reload,
    status: lifecycle.status,
    list: () => [...catalogue.discover()].map(listItem),
    discover: catalogue.discover,
    pairingNotices: pairing.notices,
    handle,
    ...outbound.sends,
    ...wizard.operations,
  };
}

function servicesFor({ paths, logger, getConfig, getI18n, notify }: PluginHostOptions): HostServices {
  return {
    paths,
    logger,
    getConfig,
    t: (key, ...vars) => getI18n().t(key, ...vars),
    // A plugin without a section gets an empty one, so callers can read settings such as `enabled`
    // without a check.
    configOf: (plugin) => getConfig().plugins[plugin] ?? {},
    // The caller's `meta` is spread last and so wins: an `info` notice has normal priority, but
    // the pairing code passes `priority: 'high'` and keeps it. Without `notify` the call does
    // nothing.
    notifierOf:
      (source) =>
      (title, body, type = 'info', meta) =>
        notify?.(title, body, type, {
          category: 'plugin',
          source,
          priority: type === 'error' ? 'high' : 'normal',
          ...meta,
        }),
  };
}

function infoOf(instance: ChannelPlugin | undefined): JsonObject | null {
  try {
    return instance?.info?.() ?? null;
  } catch {
    // One plugin's faulty status must not cost the whole list.
    return null;
  }
}
