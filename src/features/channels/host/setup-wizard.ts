/*
 * Runs a plugin's own `setup` function in the background and saves the values it returns.
 * `startSetup` loads the plugin, `begin` claims its connection and records an entry, and `run`
 * moves that entry from starting through waiting to done, cancelled or error. The entry is the
 * shared state: callers poll its view, `cancelSetup` aborts its controller, and `linkReady` wakes
 * a start that waits for the link. A finished entry stays readable until the next start replaces
 * it.
 */
import { errorCode, errorMessage } from '../../../common/errors.ts';
import { asNumber, asRecord, asText, isRecord, type JsonObject } from '../../../common/json.ts';
import type { PluginSetupView } from '../../../common/plugin.ts';
import { nowIso } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { waitAtMost } from '../../../platform/foundation/waiting.ts';
import type { SetupContext } from '../contract.ts';
import type { Catalogue } from './catalogue.ts';
import type { Leases, PluginConnectionLease } from './leases.ts';
import type { HostServices } from './services.ts';

const DEFAULT_LINK_SEC = 600;

/** Merges values into a plugin's section of the configuration file, and reloads the configuration. */
export type ApplyPluginConfig = (name: string, values: JsonObject) => unknown;

interface SetupEntry {
  view: PluginSetupView;
  abort: AbortController;
  /** Settles with the link, or when the wizard ends without one. */
  linkReady: PromiseWithResolvers<void>;
}

type Setup = (setupCtx: SetupContext) => unknown;

const isUnderWay = ({ view }: SetupEntry) => view.phase === 'starting' || view.phase === 'waiting';

/** Obtains a plugin's credentials through a link that the user opens or scans, and saves them. */
export function createSetupWizard(
  { logger, t, configOf, notifierOf }: HostServices,
  { catalogue, leases, save }: { catalogue: Catalogue; leases: Leases; save: ApplyPluginConfig | undefined },
) {
  const entries = new Map<string, SetupEntry>();

  async function run(plugin: string, setup: Setup, lease: PluginConnectionLease, entry: SetupEntry): Promise<void> {
    const name = catalogue.titleOf(plugin);
    const { signal } = entry.abort;
    const notify = notifierOf(plugin);
    const logStep = (step: string) => logger?.info(EVENTS.plugin.login, { plugin, step: `setup-${step}` });
    // Replaces the view instead of changing it, so a view already handed out stays as it was. The
    // link is cleared unless the change brings one, so it shows only in the waiting phase.
    const show = (change: Partial<PluginSetupView>) => (entry.view = { ...entry.view, url: '', ...change });

    const onQr: SetupContext['onQr'] = ({ url, expiresInSec }) => {
      // A plugin may still call this after its wizard has ended; a late link must not reopen it.
      if (!isUnderWay(entry)) return;
      const seconds = asNumber(expiresInSec) > 0 ? asNumber(expiresInSec) : DEFAULT_LINK_SEC;
      show({ phase: 'waiting', url: asText(url), expiresAt: Date.now() + seconds * 1000 });
      logStep('qr');
      entry.linkReady.resolve();
      notify(name, t('plugins.setupScan', { name, url: entry.view.url }), 'info', { priority: 'high' });
    };
    // A report without a status text is logged as `setup-status`.
    const onStatus = (report: unknown) => logStep(asText(asRecord(report).status) || 'status');

    logStep('start');
    try {
      const setupCtx = { config: configOf(plugin), t, logger, state: lease.state, signal, onQr, onStatus };
      const { values, detail } = asRecord(await setup(setupCtx));
      // A plugin may return values although it was told to stop. This throws the signal's reason,
      // which the handler below recognises as a cancel, so nothing is saved.
      signal.throwIfAborted();
      // Without this check an empty result would still write `enabled: true` and report success.
      if (Object.keys(asRecord(values)).length === 0) throw new Error('setup returned no config values');
      await save?.(plugin, { ...asRecord(values), enabled: true });
      show({ phase: 'done', detail: isRecord(detail) ? detail : null });
      logStep('done');
      notify(name, t('plugins.setupDone', { name }));
    } catch (error) {
      if (errorCode(error) === 'abort' || (signal.aborted && error === signal.reason)) {
        show({ phase: 'cancelled' });
        logStep('cancelled');
      } else {
        const message = errorMessage(error);
        show({ phase: 'error', error: message });
        logger?.warn(EVENTS.plugin.error, { plugin, step: 'setup', error: message });
        notify(name, t('plugins.setupFailed', { name, message }), 'error');
      }
    } finally {
      // Resolving twice does nothing, so this matters when no link came: a waiting `startSetup`
      // then returns at once with the final view, not at its time limit.
      entry.linkReady.resolve();
      lease.release();
    }
  }

  function begin(name: string, module: JsonObject): SetupEntry {
    const { setup } = module;
    if (typeof setup !== 'function' || !save) throw new Error(t('plugins.setupUnsupported', { name }));
    const { lease } = leases.claim(name);
    if (!lease) throw new Error(t('plugins.connectionInUse'));
    const entry: SetupEntry = {
      view: { phase: 'starting', url: '', expiresAt: 0, error: '', detail: null, at: nowIso() },
      abort: new AbortController(),
      linkReady: Promise.withResolvers(),
    };
    entries.set(name, entry);
    // `call` keeps the module as `this` for its `setup`. Errors from the set-up itself end inside
    // `run`; this catches what its error handling throws, which would otherwise be an unhandled
    // rejection.
    run(name, (setupCtx) => setup.call(module, setupCtx), lease, entry).catch((error: unknown) => {
      logger?.error(EVENTS.plugin.error, { plugin: name, step: 'setup', error: errorMessage(error) });
    });
    return entry;
  }

  function underWay(name: string): PluginSetupView | undefined {
    const entry = entries.get(name);
    return entry && isUnderWay(entry) ? entry.view : undefined;
  }

  const setupStatus = (name: string) => entries.get(name)?.view ?? null;

  const operations = {
    setupStatus,

    /** Starts the wizard or rejoins it, and waits up to `waitQrMs` for its link. It then runs on in the background. */
    async startSetup(name: string, { waitQrMs = 0 } = {}): Promise<PluginSetupView> {
      const file = catalogue.discover().get(name);
      if (!file) throw new Error(t('plugins.setupUnsupported', { name }));
      // With a wizard under way nothing is awaited here, so the next check finds it too and
      // returns before the empty object could reach `begin`.
      const module = underWay(name) ? {} : await catalogue.load(name, file);
      // Asked again, because another start may have begun during the load.
      const rejoined = underWay(name);
      if (rejoined) return rejoined;

      // No await lies between the check above and the entry that `begin` records, so two starts at
      // once cannot both get here.
      const entry = begin(name, module);
      if (waitQrMs > 0) await waitAtMost(entry.linkReady.promise, waitQrMs);
      // Read after the wait, since `show` puts a new object in its place.
      return entry.view;
    },

    /** The phase follows once the plugin has given up. */
    cancelSetup(name: string): PluginSetupView | null {
      entries.get(name)?.abort.abort();
      return setupStatus(name);
    },
  };

  return { operations, cancelAll: () => entries.forEach(({ abort }) => abort.abort()) };
}
