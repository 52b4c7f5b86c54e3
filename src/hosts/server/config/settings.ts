import { clamp } from '../../../common/clamp.ts';
import type { Config } from '../../../common/config.ts';
import { loadConfig } from '../../../platform/foundation/config/store.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { createI18n, type I18n, type Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { createWorkspace } from '../../../platform/foundation/paths.ts';
import { createSecurity } from '../../../platform/security/policy.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';
import type { WebServerOptions } from '../options.ts';
import { configHotReloadPlan, type ReloadPlan } from './reload-plan.ts';

const CONFIRM_TIMEOUT_S = { fallback: 60, min: 1, max: 3600 };

/** The server's live configuration. Read its members at each use: a reload replaces them. */
export interface Settings {
  readonly config: Config;
  i18n: I18n;
  /** Always speaks the current language, so it may be kept. */
  readonly t: Translate;
  /** In desktop mode, while no account is bound. */
  readonly signedOut: boolean;
  /** The default workspace. */
  readonly workspaceRoot: string;
  /** How long a question to the user waits for its answer. */
  readonly approvalTimeoutMs: number;
  /** A fresh policy for the default workspace, outside any session. */
  createSecurity(): SecurityPolicy;
  /** Swaps the configuration at once. It is cheap: the slow follow-ups come after a merge window. */
  reloadServerConfig(): void;
  /** Reloads when the file has changed since it was last read. */
  maybeReloadServerConfig(): void;
  /** `listener` runs within every reload, after the swap. */
  onReload(listener: (plan: ReloadPlan) => void): void;
}

export function createSettings({ config: initial, paths, logger, desktopProfile }: WebServerOptions): Settings {
  const overlaid = (loaded: Config) => desktopProfile?.overlay(loaded) ?? loaded;
  const fileTime = () => probe(paths.config)?.mtimeMs ?? 0;
  const listeners: ((plan: ReloadPlan) => void)[] = [];
  let config = overlaid(initial);
  let configMtime = fileTime();

  function reloadServerConfig(): void {
    const previous = config;
    // Taken first, so that a write during the load is seen by the next poll.
    const mtime = fileTime();
    config = overlaid(loadConfig(paths.config).config);
    configMtime = mtime;
    const dir = settings.workspaceRoot;
    // A path that cannot be created must not hold back the rest of the configuration.
    if (config.security.workspaceRoot !== previous.security.workspaceRoot && !createWorkspace(dir))
      logger.warn(EVENTS.config.load, { error: `no workspace at ${dir}` });
    logger.setLevel(config.logging.level);
    settings.i18n = createI18n(config);
    const plan = configHotReloadPlan(previous, config);
    for (const listener of listeners) listener(plan);
  }

  const settings: Settings = {
    get config() {
      return config;
    },
    i18n: createI18n(config),
    t: (key, ...vars) => settings.i18n.t(key, ...vars),
    get signedOut() {
      return desktopProfile !== undefined && !desktopProfile.authenticated(config);
    },
    get workspaceRoot() {
      return config.security.workspaceRoot || process.cwd();
    },
    get approvalTimeoutMs() {
      const { fallback, min, max } = CONFIRM_TIMEOUT_S;
      return clamp(config.security.confirmTimeoutSec || fallback, min, max) * 1000;
    },
    createSecurity: () => createSecurity({ ...config, i18n: settings.i18n, ostrelHome: paths.root }),
    reloadServerConfig,
    maybeReloadServerConfig() {
      if (fileTime() !== configMtime) reloadServerConfig();
    },
    onReload: (listener) => void listeners.push(listener),
  };
  return settings;
}
