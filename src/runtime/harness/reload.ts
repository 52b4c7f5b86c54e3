/*
 * Re-reads the configuration file and moves the harness over to it if it passes the checks. The
 * path runs from loading through the overlay, the startup issues and the model check to
 * `rebuildRuntime`, and ends with the choice of the conversation's model; a refusal returns before
 * anything is replaced. `setDefaultModel` and `setLanguage` write to the file first and then take
 * the same path, forced. The state kept here is `configMtime`, the file time that belongs to the
 * configuration in use.
 */
import type { Config } from '../../common/config.ts';
import { isSupportedLanguageSetting } from '../../common/language.ts';
import { loadConfig, saveUiLanguage, setConfigValue } from '../../platform/foundation/config/store.ts';
import { startupIssues } from '../../platform/foundation/config/validation.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { emitSecurityAlert } from '../../platform/security/alerts.ts';
import { checkModelIntegrity } from '../../platform/security/model-pin.ts';
import type { AgentHarness, ReloadResult } from './contract.ts';
import type { Conversation } from './conversation.ts';
import type { HarnessOptions } from './options.ts';
import type { Services } from './services.ts';

type Refusal = Extract<ReloadResult, { error: string }>;

/** Refuses a configuration whose pinned model has been pointed elsewhere. Sub-agents rely on their parent's check. */
export function verifyModel(config: Config, { paths, logger, subagentDepth }: HarnessOptions): Refusal | null {
  if (subagentDepth) return null;
  const { ok, state, from, to } = checkModelIntegrity(config, paths.config);
  // An alert does not imply a refusal: with `ok` true and the state `changed`, the alert goes out
  // with `refused: false` and the function returns null.
  if (!ok || state === 'changed' || state === 'tampered') {
    const detail = { from: JSON.stringify(from), to: JSON.stringify(to), refused: !ok };
    emitSecurityAlert({ config, logger, getPaths: () => paths }, { code: `model-${state}`, detail });
  }
  return ok ? null : refusal(config, [createI18n(config).t('config.errors.modelEndpointChanged')]);
}

function refusal(config: Config, issues: string[]): Refusal | null {
  // Null for an empty list lets the `??` in `reloadConfig` go on to the model check.
  if (issues.length === 0) return null;
  const error = createI18n(config).t('config.errors.invalidConfig', { issues: issues.join('; ') });
  return { reloaded: false, error, issues };
}

interface Reloadable {
  services(): Services;
  conversation: Conversation;
  rebuildRuntime(config: Config): void;
}

/** Follows the configuration file, and writes the two settings that a conversation can change. */
export function createReloader(
  options: HarnessOptions,
  { services, conversation, rebuildRuntime }: Reloadable,
): Pick<AgentHarness, 'reloadConfig' | 'setDefaultModel' | 'setLanguage'> {
  const { paths, logger, hooks, configOverlay } = options;
  // When the probe gives nothing the time counts as 0, so a file that appears or vanishes is a
  // change too.
  const fileTime = () => probe(paths.config)?.mtimeMs ?? 0;
  let configMtime = fileTime();

  function reloadConfig({ force = false } = {}): ReloadResult {
    // Taken before the file is read, so a write that lands during the load still differs from the
    // stored time at the next call.
    const mtime = fileTime();
    if (!force && mtime === configMtime) return { reloaded: false, reason: 'unchanged' };

    const loaded = loadConfig(paths.config).config;
    const config = configOverlay?.(loaded) ?? loaded;
    // A refusal leaves `configMtime` alone, so the next turn tries again.
    const refused = refusal(config, startupIssues(config, createI18n(config).t)) ?? verifyModel(config, options);
    if (refused) return refused;

    // Has to be read before `rebuildRuntime`, after which `services()` gives the new
    // configuration.
    const previousDefault = services().config.llm.defaultModel;
    rebuildRuntime(config);
    configMtime = mtime;
    followDefault(previousDefault, config.llm.defaultModel);

    const { model } = conversation;
    logger.info(EVENTS.config.change, { model, configPath: paths.config, hotReload: true });
    return { reloaded: true, model, config, i18n: services().i18n };
  }

  /** A model that was chosen on purpose stays for as long as it can be used. */
  function followDefault(previous: string, next: string): void {
    const { model } = conversation;
    // With the old default A and the new default C, a conversation on A moves to C, while one on B
    // stays on B if `checkModel` accepts it. An empty model never stays.
    const stays = model !== '' && model !== previous && isUsable(model);
    if (!stays && next && next !== model) conversation.useModel(next);
  }

  function isUsable(model: string): boolean {
    try {
      conversation.checkModel(model);
      return true;
    } catch {
      return false;
    }
  }

  function reloadOrThrow(): void {
    // Forced, so that the reload does not depend on the write having moved the file time.
    const { error } = reloadConfig({ force: true });
    if (error) throw new Error(error);
  }

  return {
    reloadConfig,

    setDefaultModel(model) {
      const defaultModel = model.trim();
      // Checked before the write, so that a model which is refused does not get into the file.
      conversation.checkModel(defaultModel);
      setConfigValue(paths.config, 'llm.defaultModel', defaultModel);
      reloadOrThrow();
      // The reload alone would leave a conversation on a model that was chosen on purpose, so the
      // new default is applied here explicitly.
      conversation.useModel(defaultModel);
      hooks?.reloadServerConfig?.();
      return { model: conversation.model, defaultModel };
    },

    setLanguage(language) {
      if (!isSupportedLanguageSetting(language)) {
        throw new Error(services().i18n.t('cli.language.invalid', { language }));
      }
      saveUiLanguage(paths.config, language);
      reloadOrThrow();
      return services().i18n;
    },
  };
}
