import type { Config } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Core } from '../core.ts';
import type { ReloadPlan } from './reload-plan.ts';

const HOT_RELOAD_MS = 150;
const CONFIG_POLL_MS = 2000;

/** What is too slow to follow each single change of the configuration. */
export interface ReloadFollowers {
  reloadKnowledge: (config: Config) => void;
  /** Called at every flush; settles when the servers have connected. */
  reloadMcp: (config: Config) => Promise<unknown>;
  reloadPlugins: () => Promise<unknown>;
  refreshApps: () => unknown;
  broadcastState: () => void;
  refreshKessamAccount: () => Promise<unknown>;
}

/** Merges the reloads of a short window into one flush of their follow-up work. */
export function createHotReload({ settings, lifetime, logger }: Core, followers: ReloadFollowers) {
  const pending = new Set<string>();
  let flushing: Promise<unknown> = Promise.resolve();

  async function runHotReload(due: (flag: keyof ReloadPlan) => boolean): Promise<void> {
    if (lifetime.closeRequested) return;
    if (due('knowledge')) followers.reloadKnowledge(settings.config);
    const mcpReady = followers.reloadMcp(settings.config);
    if (due('plugins') || due('account') || settings.signedOut) {
      await followers.reloadPlugins().catch((error: unknown) => {
        logger.warn(EVENTS.plugin.error, { plugin: 'host', error: errorMessage(error) });
      });
    }
    if (lifetime.closeRequested) return;
    if (due('apps')) followers.refreshApps();
    followers.broadcastState();
    if (due('account')) lifetime.background(followers.refreshKessamAccount);
    await mcpReady;
  }

  const scheduleFlush = lifetime.debounce(HOT_RELOAD_MS, () => {
    const flags = new Set(pending);
    pending.clear();
    const flush = runHotReload((flag) => flags.has(flag));
    flushing = Promise.allSettled([flushing, flush]).then(() => {});
    return flush;
  });

  settings.onReload((plan) => {
    for (const [flag, raised] of Object.entries(plan)) if (raised) pending.add(flag);
    scheduleFlush();
  });

  return {
    /** Follows changes that others make to the file. */
    startPolling(): void {
      lifetime.every(CONFIG_POLL_MS, () => {
        try {
          if (!lifetime.closeRequested) settings.maybeReloadServerConfig();
        } catch (error) {
          logger.warn(EVENTS.config.load, { error: errorMessage(error) });
        }
      });
    },
    /** Completes when no flush is running. Never fails. */
    settled: () => flushing,
  };
}
