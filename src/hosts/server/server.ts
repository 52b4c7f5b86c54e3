import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { errorMessage } from '../../common/errors.ts';
import { STOP_BUDGET_MS } from '../../features/automation/hook-engine.ts';
import { sharedBrowserSessions } from '../../features/browser/sessions.ts';
import { closeSearchBrowser } from '../../features/search/search-browser.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { assemble } from './assembly.ts';
import type { Connection } from './bus/bus.ts';
import { createDispatcher } from './bus/dispatch.ts';
import { createUpgradeHandler } from './bus/upgrade.ts';
import { damagedConfigNotices } from './config/view.ts';
import { createCore } from './core.ts';
import type { ServerAddress } from './endpoint.ts';
import { opTable } from './ops/table.ts';
import type { WebServerOptions } from './options.ts';
import { createRequestHandler } from './routes/handler.ts';
import { startMaintenance } from './system/maintenance.ts';
import { concludeRestart } from './system/restart.ts';

/** How long responses in flight may hold up a shutdown. */
const CLOSE_GRACE_MS = 1000;

/**
 * The web transport of the back end. Its clocks run from here on, so call `listen` at once, and `close` even when
 * that fails. A closed server is not used again; another can be built in the same process.
 */
export function createWebServer(options: WebServerOptions) {
  const core = createCore(options);
  const { bus, endpoint, lifetime, settings } = core;
  const services = assemble(core);
  const { gate, apps, account, state, hooks, hotReload, mcp, pluginHost, serviceHost } = services;
  const { slots, listing } = services.sessions;

  function logFailure(error: unknown): void {
    core.logger.error(EVENTS.error.generic, { name: 'web', error: errorMessage(error) });
  }

  async function greet(conn: Connection): Promise<void> {
    // The shell is greeted whatever became of the account.
    await account.refreshKessamAccount().catch(() => {});
    bus.send(conn, state.stateEvent());
    if (settings.signedOut || conn.isVerifier) return;
    bus.send(conn, listing.sessionsEvent());
    const notices = [...damagedConfigNotices(core), ...pluginHost.pairingNotices()];
    for (const notice of notices) bus.send(conn, { e: 'notify', ...notice });
  }

  const handleOp = createDispatcher(core, opTable(core, services));
  const http = createServer(createRequestHandler(core, { ...services, slots }));
  http.on('upgrade', createUpgradeHandler(core, { gate, handleOp, greet }));

  async function listen(): Promise<ServerAddress> {
    await once(http.listen(endpoint.port, endpoint.bindHost), 'listening');
    // Running out of descriptors, say, costs one connection and must not cost the process.
    http.on('error', logFailure);
    const bound = http.address();
    if (typeof bound === 'object' && bound) endpoint.port = bound.port;

    hotReload.startPolling();
    if (!settings.signedOut) void mcp.reload(settings.config);
    services.watchers.start();
    apps.watchApps();
    // While the desktop is signed out this runs no plugin, but lets them follow a later sign-in.
    await pluginHost.start();
    lifetime.background(account.refreshKessamAccount);
    startMaintenance(core);
    const restarted = concludeRestart(core);
    lifetime.after(0, () => hooks.emit('os.start', { pid: process.pid, version: endpoint.version, restarted }));
    return endpoint.address();
  }

  /** A part that fails to stop must not leave the sessions unsaved or the port taken. */
  async function release(stop: () => unknown): Promise<void> {
    try {
      await stop();
    } catch (error) {
      logFailure(error);
    }
  }

  /** A second call returns at once, without waiting for the first. */
  async function close({ reason = 'shutdown' }: { reason?: 'shutdown' | 'restart' } = {}): Promise<void> {
    if (lifetime.closeRequested) return;
    lifetime.requestClose();
    await hotReload.settled();
    await hooks.emit('os.stop', { reason, pid: process.pid }, { awaitAll: true, budgetMs: STOP_BUDGET_MS });
    lifetime.end();
    await release(() => pluginHost.stop());
    await release(() => serviceHost.shutdown());

    // While their senders can still hear of it.
    for (const slot of slots.table.values()) slots.rejectPendingChats(slot);
    for (const conn of bus.conns) conn.close(1001, 'server shutdown');
    await slots.closeAll();
    await release(() => services.bases.close());
    await release(() => mcp.close());
    await release(() => services.verifier.close());
    await release(() => sharedBrowserSessions.closeBrowser());
    await release(closeSearchBrowser);
    await closeHttp(http);
  }

  return {
    listen,
    close,
    address: () => endpoint.address(),
    singleUseUrl: endpoint.singleUseUrl,
    slots: slots.table,
    handleOp,
    getApps: () => apps.getApps(),
    openSlot: slots.openSlot,
    closeSlot: slots.closeSlot,
    resolveMountPath: services.mounts.resolveMountPath,
    pluginHost,
    messaging: services.messaging,
    requestAppVerify: services.verifier.requestAppVerify,
    get token() {
      return endpoint.accessToken;
    },
  };
}

async function closeHttp(http: Server): Promise<void> {
  const cut = setTimeout(() => http.closeAllConnections(), CLOSE_GRACE_MS);
  // The only failure is that it never listened.
  await new Promise((closed) => http.close(closed));
  clearTimeout(cut);
}
