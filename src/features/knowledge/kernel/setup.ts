import type { Config } from '../../../common/config.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import type { DbBridge } from '../index/bridge.ts';
import type { KnowledgeDeps } from '../kernel-api.ts';

/** What is fixed for the life of a kernel. */
export interface KernelSetup {
  /** The folder that holds the bases. */
  root: string;
  enabled: boolean;
  paths: Partial<Paths>;
  config: Config;
  logger: Logger;
  t: Translate;
  deps: KnowledgeDeps;
  db: DbBridge;
}
