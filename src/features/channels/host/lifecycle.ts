/*
 * Starts and stops channel plugins so that the running set follows the plugins found and their
 * settings. `start`, `reload`, `stop` and the retry timer put their work on one serial queue, so
 * steps that change `active` do not interleave. A step claims the connection lease, loads and
 * checks the module, then lets the plugin's own `start` go on in the background. Names whose lease
 * another process holds stay in `waiting` for the timer to try again.
 */
import { errorMessage } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { ChannelPlugin, ConnectionState, PluginContext } from '../contract.ts';
import { type Catalogue, checkPlugin, credentialsOf, isConfigured } from './catalogue.ts';
import type { Leases, PluginConnectionLease } from './leases.ts';
import { createSerialQueues } from './serial-queues.ts';
import type { HostServices } from './services.ts';

export interface PluginStatus {
  name: string;
  running: boolean;
  /** Another process holds its connection. */
  waiting?: true;
  error: string;
}

interface Active {
  instance: ChannelPlugin;
  lease: PluginConnectionLease;
  /** Those that it was started with. */
  credentials: string;
  /** Settles, and never fails, when the plugin's own `start` has. */
  started?: Promise<void>;
  /** Set when that succeeded. */
  isConnected?: true;
  /** Set when that failed. */
  error?: string;
}

interface LifecycleDeps {
  catalogue: Catalogue;
  leases: Leases;
  canRun: () => boolean;
  retryMs: number;
  contextFor: (instance: ChannelPlugin, state: ConnectionState) => PluginContext;
  onStarted: (name: string) => void;
  /** Called every `retryMs` for each plugin that is connected. */
  onTick: (name: string) => void;
}

/** Keeps the running plugins in line with the configuration, one step at a time. */
export function createLifecycle(
  { logger, t, configOf, notifierOf }: HostServices,
  { catalogue, leases, canRun, retryMs, contextFor, onStarted, onTick }: LifecycleDeps,
) {
  const active = new Map<string, Active>();
  const waiting = new Set<string>();
  const failures = new Map<string, string>();
  const chain = createSerialQueues();
  // One key for all plugins: a step must not await another `onChain` call, which would be queued
  // behind it.
  const onChain = (step: () => Promise<void>) => chain.run('', step);
  let retryTimer: NodeJS.Timeout | undefined;
  let stopped = true;

  const mayRun = () => !stopped && canRun();
  const isWanted = (name: string) => mayRun() && configOf(name).enabled === true;

  function logFailure(plugin: string, error: unknown): string {
    const message = errorMessage(error);
    logger?.error(EVENTS.plugin.error, { plugin, error: message });
    return message;
  }

  function claim(name: string): PluginConnectionLease | undefined {
    const claimed = leases.claim(name);
    if (claimed.lease) return claimed.lease;
    // A poisoned name goes to `failures` and not to `waiting`, so the timer does not keep trying
    // it.
    if (claimed.poisoned !== undefined) failures.set(name, claimed.poisoned);
    else if (!waiting.has(name)) {
      // Added once, so repeated retries do not log the standby again.
      waiting.add(name);
      logger?.info(EVENTS.plugin.standby, { plugin: name });
    }
    return undefined;
  }

  // The stop queued on failure is not awaited: `stopPlugin` waits for `started`, the promise of
  // this very call, and the two would block each other.
  async function connect(name: string, entry: Active): Promise<void> {
    try {
      await entry.instance.start(contextFor(entry.instance, entry.lease.state));
      entry.isConnected = true;
      logger?.info(EVENTS.plugin.start, { plugin: name });
      onStarted(name);
    } catch (error) {
      const message = (entry.error = logFailure(name, error));
      const title = catalogue.titleOf(name);
      notifierOf(name)(title, t('plugins.startFailed', { name: title, message }), 'error');
      // A half-made connection is closed before another process may take over.
      void onChain(() => stopPlugin(name, entry));
    }
  }

  async function startPlugin(name: string, file: string): Promise<void> {
    if (!mayRun() || active.has(name)) return;
    let lease: PluginConnectionLease | undefined;
    try {
      lease = claim(name);
      // Without a lease only the metadata is read, and just once, so a retry does not import the
      // module each time.
      if (!lease) return catalogue.knows(name) ? undefined : await catalogue.readMeta(name, file);
      const instance = await catalogue.load(name, file);
      checkPlugin(instance, name);
      const [meta, config] = [catalogue.metaOf(name), configOf(name)];
      // `stop` may have been called while the module loaded. Returning before the entry exists
      // makes the `finally` release the lease.
      if (!isConfigured(meta, config) || !mayRun()) return;
      const entry: Active = { instance, lease, credentials: credentialsOf(meta, config) };
      // From here the entry owns the lease; the `finally` leaves it alone once the name is in
      // `active`.
      active.set(name, entry);
      // Not awaited, so a plugin that is slow to connect does not hold up the others.
      entry.started = connect(name, entry);
    } catch (error) {
      const message = logFailure(name, error);
      failures.set(name, message);
      notifierOf(name)(name, t('plugins.invalidPlugin', { name, message }), 'error');
    } finally {
      // Not before the plugin has been loaded, as notices wait for it until then.
      if (lease) waiting.delete(name);
      if (!active.has(name)) lease?.release();
    }
  }

  async function stopPlugin(name: string, entry: Active): Promise<void> {
    // Compares the entry, not just the name: a stop queued by a failed start may run after a
    // reload has put a new entry there.
    if (active.get(name) !== entry) return;
    active.delete(name);
    try {
      // A start still under way settles first, so `stop` is not called in the middle of it.
      await entry.started;
      await entry.instance.stop();
      entry.lease.release();
    } catch (error) {
      const message = logFailure(name, error);
      // The lease is kept, not released, so the lock stays with this process and later claims get
      // this message.
      entry.lease.poison(message);
      failures.set(name, message);
    }
    logger?.info(EVENTS.plugin.stop, { plugin: name });
  }

  async function reconcile(): Promise<void> {
    if (stopped) return;
    // Rebuilt by each pass: plugins that fail again below are entered again.
    failures.clear();
    const found = catalogue.discover();
    const stays = (name: string) => found.has(name) && isWanted(name);
    for (const name of waiting) if (!stays(name)) waiting.delete(name);
    const isCurrent = (name: string, { error, credentials }: Active) =>
      // One whose start has failed makes way now, or its queued stop would undo this reload.
      stays(name) && error === undefined && credentials === credentialsOf(catalogue.metaOf(name), configOf(name));
    // Stops come before starts, so a plugin can restart within one pass. If its token changes from
    // "a" to "b", `["a"]` no longer equals `["b"]`; it is stopped here and started by the next
    // loop.
    for (const [name, entry] of active) if (!isCurrent(name, entry)) await stopPlugin(name, entry);
    for (const [name, file] of found) await (stays(name) ? startPlugin(name, file) : catalogue.readMeta(name, file));
  }

  async function retryLeases(): Promise<void> {
    const found = catalogue.discover();
    // A name that gets its lease is removed by `startPlugin` during this loop, which a Set allows;
    // one still held elsewhere stays for the next tick.
    for (const name of waiting) {
      const file = found.get(name);
      if (file && isWanted(name)) await startPlugin(name, file);
      else waiting.delete(name);
    }
  }

  return {
    mayRun,
    isStopped: () => stopped,
    running: () => [...active.values()].flatMap(({ instance, error }) => (error === undefined ? [instance] : [])),
    waiting: () => [...waiting],
    reload: () => onChain(reconcile),

    start(): Promise<void> {
      stopped = false;
      // `??=` keeps a single timer when `start` is called twice, and `unref` lets the process exit
      // despite it.
      retryTimer ??= setInterval(() => {
        if (waiting.size > 0) onChain(retryLeases).catch((error: unknown) => logFailure('host', error));
        for (const [name, { isConnected }] of active) if (isConnected) onTick(name);
      }, retryMs).unref();
      return onChain(reconcile);
    },

    stop(): Promise<void> {
      // Set outside the queue, so a step already under way sees it at its next `mayRun` check and
      // queued reloads return early.
      stopped = true;
      clearInterval(retryTimer);
      retryTimer = undefined;
      waiting.clear();
      return onChain(async () => {
        // Last started, first stopped.
        for (const [name, entry] of [...active].reverse()) await stopPlugin(name, entry);
      });
    },

    status: (): PluginStatus[] => [
      ...[...active].map(([name, { error }]) => ({ name, running: error === undefined, error: error ?? '' })),
      ...[...waiting].map((name) => ({
        name,
        running: false,
        waiting: true as const,
        error: t('plugins.connectionInUse'),
      })),
      ...[...failures].map(([name, error]) => ({ name, running: false, error })),
    ],
  };
}
