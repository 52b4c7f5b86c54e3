/*
 * Builds the services that the rest of the server starts from and hands them over as one object.
 * Settings and endpoint each take what they need from the same options, so neither is built from
 * the other.
 */
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { type Bus, createBus } from './bus/bus.ts';
import { createSettings, type Settings } from './config/settings.ts';
import { createEndpoint, type Endpoint } from './endpoint.ts';
import { createLifetime, type Lifetime } from './lifetime.ts';
import type { WebServerOptions } from './options.ts';

/** What every other service of the server is built on. A factory takes it apart to name what it uses. */
export interface Core extends Pick<
  WebServerOptions,
  'desktopProfile' | 'desktopSupport' | 'desktopConfirm' | 'performRestart'
> {
  paths: Paths;
  logger: Logger;
  lifetime: Lifetime;
  /**
   * Pass this object on whole: its configuration members are getters, and a spread copy would
   * freeze them at the values of that moment.
   */
  settings: Settings;
  endpoint: Endpoint;
  bus: Bus;
}

export function createCore(options: WebServerOptions): Core {
  const { paths, logger, desktopProfile, desktopSupport, desktopConfirm, performRestart } = options;
  return {
    paths,
    logger,
    desktopProfile,
    desktopSupport,
    desktopConfirm,
    performRestart,
    lifetime: createLifetime(logger),
    settings: createSettings(options),
    endpoint: createEndpoint(options),
    bus: createBus(),
  };
}
