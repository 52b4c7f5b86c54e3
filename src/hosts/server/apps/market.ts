import type { ServerState } from '../../../common/protocol/payloads/state.ts';
import { createMarketClient, type MarketClient } from '../../../features/market/client.ts';
import { kessamAccountCredential } from '../../../platform/llm/gateway/credential.ts';
import type { Core } from '../core.ts';

/** The server's one market client. Only a login that the desktop host has verified counts as an account. */
export function createServerMarket({ settings, paths, logger, desktopProfile }: Core): MarketClient {
  return createMarketClient({
    getConfig: () => settings.config,
    getI18n: () => settings.i18n,
    getAccountCredential: () =>
      desktopProfile && !settings.signedOut ? kessamAccountCredential(settings.config) : null,
    paths,
    logger,
  });
}

export function marketState(market: MarketClient): ServerState['market'] {
  return { enabled: market.enabled(), configured: market.configured(), hasKey: market.hasKey() };
}
