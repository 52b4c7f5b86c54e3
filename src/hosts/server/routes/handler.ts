/*
 * Turns one core and its services into a single Node request listener. A request passes `handle`,
 * which checks it, sets the headers and parses the address, then `route`, which takes the first
 * branch that matches. The branches here refuse by throwing, and whatever is thrown or rejected
 * ends in one place, `sendFailure`.
 */
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { createResourceGuard } from '../../../platform/security/tamper.ts';
import type { BrowserLogins } from '../account/browser-login.ts';
import type { Core } from '../core.ts';
import { BROWSER_CALLBACK_PREFIX, isRead, RAW_PREFIX, requestUrl } from '../http/access.ts';
import {
  forbidden,
  HttpError,
  methodNotAllowed,
  notFound,
  sendFailure,
  sendJson,
  unauthorized,
  type Exchange,
} from '../http/answers.ts';
import { contentPolicy } from '../http/content-policy.ts';
import type { Gate } from '../http/gate.ts';
import { serveNotice, type Notices } from '../http/notices.ts';
import { mayVerifierRequest } from '../verify/access.ts';
import { createStaticFiles } from '../http/static-files.ts';
import type { Slots } from '../sessions/slots.ts';
import { createAppPackageRoutes, PACKAGE_ROUTE } from './app-packages.ts';
import { createFileApi, type FileApiServices } from './file-api.ts';
import { createPreviewRoute } from './preview.ts';
import { createRestRoutes, type RestServices } from './rest.ts';

export interface RouteServices
  extends Pick<RestServices, 'state' | 'account' | 'apps'>, Pick<FileApiServices, 'knowledge'> {
  gate: Gate;
  slots: Slots;
  logins: BrowserLogins;
  notices: Notices;
}

/** The way of every HTTP request: the gate, the security headers, then the routes in a fixed order. */
export function createRequestHandler(core: Core, services: RouteServices): RequestListener {
  const { settings, endpoint, paths, logger } = core;
  const { gate, slots, logins, notices, apps, knowledge } = services;
  const packages = createAppPackageRoutes(core, apps);
  const handleApi = createRestRoutes(core, { ...services, packages, handleFiles: createFileApi(core, services) });
  const handleRaw = createPreviewRoute(core, knowledge);
  const { serveStatic, serveTables } = createStaticFiles({
    guard: createResourceGuard({ logger, logsDir: paths.logs, getConfig: () => settings.config }),
    tamperBlock: () => settings.config.security.tamperBlock,
  });

  function health() {
    return {
      ok: true,
      version: endpoint.version,
      uptimeMs: Date.now() - endpoint.startedAt,
      sessions: slots.table.size,
    };
  }

  // The order of the branches is a rule: health and the browser callback stand ahead of the
  // signed-out and token checks made here, so both are reached while signed out, and the static
  // files come last as the catch-all for reads.
  function route(exchange: Exchange): void | Promise<void> {
    const { req, res, url } = exchange;
    const path = url.pathname;
    const isApi = path.startsWith('/api/');
    const isPreview = path.startsWith(RAW_PREFIX);

    if (path === '/healthz') return sendJson(res, 200, health());
    if (path.startsWith(BROWSER_CALLBACK_PREFIX)) {
      return logins.handleKessamCallback(exchange, path.slice(BROWSER_CALLBACK_PREFIX.length));
    }
    // `/api/state` is let through so that a signed-out client can still ask for the state; it
    // meets the token check below like the rest of the API.
    if ((isPreview || (isApi && path !== '/api/state')) && settings.signedOut) {
      throw new HttpError(401, settings.t('web.desktopLoginRequired'));
    }
    if (PACKAGE_ROUTE.test(path)) return packages.handleAppPkg(exchange);
    if (isApi) {
      // Without the token, two things must both hold: the gate takes the request for the
      // verifier's, and `mayVerifierRequest` allows this very exchange.
      if (!gate.authorized(req, url) && !(gate.isVerifier(req, url) && mayVerifierRequest(core, exchange))) {
        throw unauthorized();
      }
      return handleApi(exchange);
    }
    if (isPreview) return handleRaw(exchange);

    if (!isRead(req)) throw methodNotAllowed();
    // The path is compared first, so `redeem` runs only for `/` itself; `/index.html?open=x` never
    // reaches it.
    const opened = path === '/' && endpoint.redeem(url.searchParams.get('open') ?? '');
    if (opened) return void res.writeHead(302, { location: opened, 'cache-control': 'no-store' }).end();
    if (path === '/ws_events.js') return serveTables(exchange);
    // `/notices/fonts` yields `fonts`; `/notices/Fonts` and `/notices/a/b` do not match and are
    // looked up as static files.
    const notice = /^\/notices\/([a-z-]+)$/.exec(path)?.[1];
    return notice ? serveNotice(exchange, notices, notice) : serveStatic(exchange);
  }

  async function handle(req: IncomingMessage, res: ServerResponse): Promise<void> {
    if (!gate.trustedRequest(req)) throw forbidden();
    const url = requestUrl(req);
    res.setHeader('X-Content-Type-Options', 'nosniff');
    res.setHeader('X-Frame-Options', 'SAMEORIGIN');
    res.setHeader('Referrer-Policy', 'no-referrer');
    // An address that does not parse still gets a policy, from an undefined path, so the 404 below
    // is thrown after all four headers are set.
    res.setHeader('Content-Security-Policy', contentPolicy(url?.pathname, req.headers));
    if (!url) throw notFound();
    await route({ req, res, url });
  }

  return (req, res) => {
    // A client that has gone away needs no answer.
    res.on('error', () => {});
    handle(req, res).catch((error: unknown) => sendFailure(res, error));
  };
}
