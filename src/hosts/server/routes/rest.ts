/*
 * Sorts requests below `/api/` by their first path segment and hands them to the code for files,
 * app data, security events, state or apps; what matches nothing ends as a 404. Files and app data
 * are passed on with any method, while state and apps answer GET alone.
 */
import { unescape } from 'node:querystring';
import { readSecurityEvents } from '../../../platform/foundation/log/security-reader.ts';
import type { Account } from '../account/account.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { Core } from '../core.ts';
import { methodNotAllowed, notFound, sendJson, type Exchange } from '../http/answers.ts';
import type { GlobalState } from '../state.ts';
import { handleAppData } from './app-data.ts';
import type { AppPackageRoutes } from './app-packages.ts';

export interface RestServices {
  state: GlobalState;
  account: Account;
  apps: AppRegistry;
  packages: AppPackageRoutes;
  handleFiles: (exchange: Exchange) => Promise<void>;
}

/** Everything under `/api/` that needs the access token. */
export function createRestRoutes(core: Core, { state, account, apps, packages, handleFiles }: RestServices) {
  function securityEvents({ req, url: { searchParams } }: Exchange) {
    if (req.method !== 'GET') throw methodNotAllowed();
    const [session, result, limit] = ['session', 'result', 'limit'].map((key) => searchParams.get(key) ?? undefined);
    return { events: readSecurityEvents({ logsDir: core.paths.logs, session, result, limit }) };
  }

  async function freshState() {
    // The state is worth having with the account as it was.
    await account.refreshKessamAccount().catch(() => {});
    const list = apps.refreshApps();
    // `apps` comes after the spread, so the list refreshed just now wins over one that
    // `stateEvent` may carry.
    return { ...state.stateEvent(), apps: list };
  }

  return async function handleApi(exchange: Exchange): Promise<void> {
    const { req, res, url } = exchange;
    // `/api/apps/notes/logo` gives `apps`, `notes` and `logo`; missing segments become empty
    // strings, and a fourth is ignored here.
    const [resource, first = '', second = ''] = url.pathname.split('/').slice(2);
    if (resource === 'files') return handleFiles(exchange);
    // Decoding comes after the split, so `a%2Fb` stays one segment and arrives as `a/b`. This
    // `unescape` does not throw on a malformed escape, as `decodeURIComponent` would.
    if (resource === 'appdata') return handleAppData(core, exchange, unescape(first), unescape(second));
    if (resource === 'security' && first === 'events') return sendJson(res, 200, securityEvents(exchange));

    if (req.method === 'GET' && resource === 'state') return sendJson(res, 200, await freshState());
    if (req.method === 'GET' && resource === 'apps') {
      if (!first && !second) return sendJson(res, 200, { apps: apps.refreshApps() });
      if (second === 'code') return packages.serveCode(exchange, unescape(first));
      if (second === 'logo') return packages.serveLogo(exchange, unescape(first));
    }
    throw notFound();
  };
}
