import type { Config } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { c, setColorEnabled } from '../../platform/foundation/colors.ts';
import { loadConfig, type LoadedConfig, migrateConfigSecrets } from '../../platform/foundation/config/store.ts';
import { initializeDefaultHome } from '../../platform/foundation/home/move.ts';
import { createI18n, type I18n } from '../../platform/foundation/i18n/i18n.ts';
import { Logger, processWriterName } from '../../platform/foundation/log/logger.ts';
import { purgeOldLogs } from '../../platform/foundation/log/purge.ts';
import { createWorkspace, ensurePaths, expandHome, getPaths, type Paths } from '../../platform/foundation/paths.ts';
import { applyRuntimeEnv, describeRuntimeWarning } from '../../platform/foundation/process/runtime-env.ts';
import { explained, print } from './output.ts';

/** What every subcommand starts from. */
export interface Run {
  config: Config;
  paths: Paths;
  logger: Logger;
  i18n: I18n;
}

/** Prepares the data root, the configuration, the language and the log for one subcommand. */
export function openRun(subcommand: string): Run {
  const paths = getPaths();
  initializeDefaultHome();
  ensurePaths(paths);
  migrateConfigSecrets(paths.config);

  const { config, recovery } = startingConfig(paths.config);
  setColorEnabled(config.ui.color);
  const i18n = createI18n(config);
  if (recovery) console.error(c.yellow(i18n.t('config.runningOnBackup', { file: paths.config })));
  const dir = expandHome(config.security.workspaceRoot);
  // Without one the program still starts, as the settings are where another can be chosen.
  if (!createWorkspace(dir)) console.error(c.yellow(i18n.t('harness.workspaceNotDir', { dir })));

  const isServer = subcommand === 'web';
  const name = isServer ? undefined : processWriterName(subcommand);
  const logger = new Logger({ dir: paths.logs, level: config.logging.level, name });
  purgeOldLogs(paths.logs, config.logging.retentionDays);

  const { warnings, rejected } = applyRuntimeEnv(config);
  if (isServer) {
    for (const warning of warnings) print(c.yellow(describeRuntimeWarning(warning, i18n.t)));
    for (const key of rejected) print(c.yellow(i18n.t('runtime.envKeyRejected', { key })));
  }
  return { config, paths, logger, i18n };
}

/** Nothing runs on a file that is damaged beyond recovery, so the user has to be told which one to repair. */
export function startingConfig(file: string): LoadedConfig {
  try {
    return loadConfig(file);
  } catch (error) {
    throw explained(`${file}: ${errorMessage(error)}`, error);
  }
}
