/*
 * Connects the shell's requests to the market client. Each handler reads its fields as text, calls
 * the client and folds a failure into its own reply, so that the page gets an answer under the
 * name it asked for. Submits and installs run through operations that can be cancelled by id, and
 * after a success the app registry is refreshed.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText } from '../../../common/json.ts';
import {
  type ListingOverride,
  MARKET_INSTALL_CANCELLED,
  MARKET_UPLOAD_CANCELLED,
  type Screenshot,
} from '../../../common/market.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { localizeProblems, problemsOf } from '../../../features/app-package/problem-text.ts';
import { createAppConsent } from '../../../features/app-package/consent.ts';
import type { MarketClient } from '../../../features/market/client.ts';
import { createMarketOperations } from '../apps/market-operations.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';

const LISTING_FIELDS = ['id', 'nameZh', 'nameEn', 'version', 'category', 'changelog'] as const;

/**
 * Shaped as a rejection handler: the message becomes an `error` field that can be spread into a
 * reply.
 */
const failed = (error: unknown) => ({ error: errorMessage(error) });

/** A field that is sent empty is not the same as one that is left out: it overrides the front matter. */
function readOverride(sent: unknown): ListingOverride {
  const fields = asRecord(sent);
  // Both `undefined` and `null` count as left out. `{ id: 'x', version: null, changelog: '' }`
  // gives `{ id: 'x', changelog: '' }`.
  const given = LISTING_FIELDS.filter((name) => fields[name] !== undefined && fields[name] !== null);
  return Object.fromEntries(given.map((name) => [name, asText(fields[name])]));
}

/**
 * Rebuilds each entry from three text fields, so that anything else in it is dropped.
 */
function readScreenshots(sent: unknown): Screenshot[] {
  return asList(sent)
    .map(asRecord)
    .map(({ name, mime, dataBase64 }) => ({ name: asText(name), mime: asText(mime), dataBase64: asText(dataBase64) }));
}

/** The shell's way to the market. */
export function marketOps(core: Core, market: MarketClient, apps: AppRegistry): OpHandlers {
  const { bus, settings, paths } = core;
  const { t } = settings;
  // Submits and installs have separate operations, each with its own texts and cancel code; the
  // two cancel handlers at the end must address the matching one.
  const submits = createMarketOperations(core, {
    busy: () => t('web.marketUploadBusy'),
    cancelled: () => t('web.marketUploadCancelled'),
    cancelCode: MARKET_UPLOAD_CANCELLED,
  });
  const installs = createMarketOperations(core, {
    busy: (id) => t('web.marketInstallBusy', { id }),
    cancelled: () => t('web.marketInstallCancelled'),
    cancelCode: MARKET_INSTALL_CANCELLED,
  });

  // `e` follows the market's fields, so that an answer cannot pass itself off as another event.
  return {
    [WS_OPS.marketConfig]: (conn, msg) =>
      bus.reply(conn, msg, {
        e: 'market_config',
        enabled: market.enabled(),
        configured: market.configured(),
        hasKey: market.hasKey(),
        publishProviders: market.listPublishProviders(),
        providerChoices: market.listProviderChoices(),
        defaultProvider: market.defaultPublishProvider(),
      }),

    async [WS_OPS.marketSearch](conn, msg) {
      // A page that is missing or 0 is sent as empty text.
      const query = { q: asText(msg.q), category: asText(msg.category), page: msg.page ? asText(msg.page) : '' };
      bus.reply(conn, msg, { ...(await market.search(query).catch(failed)), e: 'market_search' });
    },

    async [WS_OPS.marketGet](conn, msg) {
      // The app is wrapped in `app`, so an app that is not found can be answered as `app: null`,
      // without an error.
      const answer = await market.get(asText(msg.id)).then((app) => ({ app }), failed);
      bus.reply(conn, msg, { ...answer, e: 'market_get' });
    },

    async [WS_OPS.marketMine](conn, msg) {
      bus.reply(conn, msg, { ...(await market.mine(asText(msg.publishProvider)).catch(failed)), e: 'market_mine' });
    },

    async [WS_OPS.marketVerifyKey](conn, msg) {
      // `invalid: false` marks a check that could not be carried out, as opposed to a key that the
      // market turned down.
      const verdict = await market
        .verifyKey(asText(msg.publishProvider))
        .catch((error: unknown) => ({ ok: false, invalid: false, ...failed(error) }));
      bus.reply(conn, msg, { ...verdict, e: 'market_verify_key' });
    },

    async [WS_OPS.marketStatus](conn, msg) {
      const status = await market.status(asText(msg.id), asText(msg.publishProvider)).catch(failed);
      bus.reply(conn, msg, { ...status, e: 'market_status' });
    },

    async [WS_OPS.marketPreflight](conn, msg) {
      // The client reports problems in a neutral form; they are put into the user's language here,
      // while the rest of the answer passes unchanged.
      const answer = await market
        .preflight(asText(msg.id), readOverride(msg.override), asText(msg.publishProvider))
        .then(
          ({ check: { ok, problems }, ...rest }) => ({
            ...rest,
            check: { ok, problems: localizeProblems(problems, t) },
          }),
          failed,
        );
      bus.reply(conn, msg, { ...answer, e: 'market_preflight' });
    },

    async [WS_OPS.marketSubmit](conn, msg) {
      const listing = {
        override: readOverride(msg.override),
        screenshots: readScreenshots(msg.screenshots),
        publishProvider: asText(msg.publishProvider),
      };
      // Both outcomes are turned into values, so the reply below is sent after a failure or a
      // cancel as well. Problems attached to the error are translated for the page.
      const outcome = await submits
        .run(conn, msg, (controls) => market.submit(asText(msg.id), { ...listing, ...controls }))
        .then(
          (app) => ({ ok: true as const, app }),
          (error: unknown) => ({
            ok: false as const,
            ...failed(error),
            problems: localizeProblems(problemsOf(error), t),
          }),
        );
      // The reply goes out before the refresh, so that the shell learns the outcome first.
      bus.reply(conn, msg, { ...outcome, e: 'market_submit' });
      // Publishing rewrites the app's manifest.
      if (outcome.ok) apps.refreshApps();
    },

    async [WS_OPS.marketInstall](conn, msg) {
      // Without a version, the newest one is asked for.
      const version = asText(msg.version) || 'latest';
      const outcome = await installs
        .run(conn, msg, (controls) => market.install(asText(msg.id), version, undefined, controls))
        .then(
          (installed) => ({ ok: true as const, ...installed }),
          (error: unknown) => ({ ok: false as const, ...failed(error) }),
        );
      bus.reply(conn, msg, { ...outcome, e: 'market_install' });
      // Consent and refresh are for an app that is really in place; a failed or cancelled install
      // ends here.
      if (!outcome.ok) return;
      // Installing from the shell counts as the user's consent to the app. It is recorded for the
      // installed folder before the registry is refreshed.
      createAppConsent(paths).give(outcome.dir);
      apps.refreshApps();
    },

    [WS_OPS.marketSubmitCancel]: (conn, msg) =>
      bus.reply(conn, msg, { e: 'market_submit_cancel', ...submits.cancel(msg) }),
    [WS_OPS.marketInstallCancel]: (conn, msg) =>
      bus.reply(conn, msg, { e: 'market_install_cancel', ...installs.cancel(msg) }),
  };
}
