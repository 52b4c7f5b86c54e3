/*
 * Joins the market's request service, catalogue, publisher and installer into one object built
 * around a single service, so that they share the same settings, login and translator. The key
 * helpers are bound here to the current config and account, so callers pass neither. `status`
 * links the local side to the market: it reads the app's own id and version, looks that id up in
 * the catalogue and hands the local version and the answer to `computeStatus`.
 */
import type { Config } from '../../common/config.ts';
import type { JsonObject } from '../../common/json.ts';
import type { MarketStatus } from '../../common/market.ts';
import type { I18n, Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { createInstaller } from './install/installer.ts';
import {
  type AccountCredential,
  defaultPublishProvider,
  listProviderChoices,
  listPublishProviders,
} from './publish-keys.ts';
import { readLocalApp } from './publish/listing.ts';
import { createPublisher } from './publish/publisher.ts';
import { computeStatus } from '../../common/market-status.ts';
import { createMarketService } from './service/api.ts';
import { createCatalogue } from './service/catalogue.ts';

/** The getters are called at each use, so that a change of settings, login or language holds for the next request. */
export interface MarketClientOptions {
  getConfig: () => Config;
  getAccountCredential?: () => AccountCredential;
  getI18n: () => I18n;
  paths: Paths;
  logger?: Logger;
}

export type MarketClient = ReturnType<typeof createMarketClient>;

/** Finds, installs and publishes apps. Every failure has a message that is ready to show. */
export function createMarketClient(options: MarketClientOptions) {
  // Without an account getter the login counts as null, and only keys from the config can make a
  // provider eligible.
  const { getConfig, getAccountCredential = () => null, getI18n, paths, logger } = options;
  const t: Translate = (key, ...vars) => getI18n().t(key, ...vars);
  const service = createMarketService({ getConfig, getAccountCredential, t, logger });
  const catalogue = createCatalogue(service);

  const configured = () => service.enabled() && service.baseURL() !== '';
  const publishProviders = () => listPublishProviders(getConfig(), getAccountCredential());
  const hasKey = () => publishProviders().length > 0;

  function localIdentity(idOrDir: string): { id: string; version: string } {
    try {
      const { frontmatter, dirName } = readLocalApp(paths.apps, idOrDir, t);
      // A folder `notes` whose frontmatter is named `my-notes` is looked up as `my-notes`; without
      // a name the folder's own is used.
      return { id: frontmatter.name || dirName, version: frontmatter.version ?? '' };
    } catch {
      // The market may know an app that is not here.
      return { id: idOrDir, version: '' };
    }
  }

  async function status(
    idOrDir: string,
    publishProvider?: string,
  ): Promise<MarketStatus & { id: string; marketApp: JsonObject | null }> {
    const { id, version } = localIdentity(idOrDir);
    // Null covers three cases: the market was not asked, the lookup failed, or it gave nothing. A
    // failed lookup therefore still yields a status instead of rejecting.
    const marketApp = configured() && hasKey() ? await catalogue.get(id, publishProvider).catch(() => null) : null;
    return { id, ...computeStatus(version, marketApp), marketApp };
  }

  return {
    configured,
    enabled: service.enabled,
    hasKey,
    listPublishProviders: publishProviders,
    listProviderChoices: () => listProviderChoices(getConfig(), getAccountCredential()),
    defaultPublishProvider: () => defaultPublishProvider(getConfig(), getAccountCredential()),
    ...catalogue,
    ...createPublisher(service, catalogue, paths),
    ...createInstaller(service, paths.mivos, logger),
    status,
  };
}
