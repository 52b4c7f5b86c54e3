import type { Config, PluginConfig } from '../../../common/config.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import type { Notify } from '../contract.ts';

/** What the host's pieces know of the program around them. Every function reads the state of that moment. */
export interface HostServices {
  paths: Pick<Paths, 'root' | 'config' | 'plugins'>;
  logger?: Logger;
  t: Translate;
  getConfig: () => Config;
  configOf: (plugin: string) => PluginConfig;
  /** Notifies the desktop in a plugin's name. */
  notifierOf: (plugin: string) => Notify;
}
