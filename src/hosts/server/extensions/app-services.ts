/*
 * Runs the back-end scripts of apps for connected clients and decides which of them may start. The
 * service host asks back through callbacks that read the settings at each call, so a reload
 * reaches it without a new host. Whether an app may start is left to `mayStart`, which weighs the
 * approval mode, an earlier consent and, failing both, the user's answer. Closed connections and
 * changed services are passed on to the same host, which also feeds the process list.
 */
import { createServiceHost, type ServiceHost } from '../../../features/app-services/service-host.ts';
import { createAppConsent } from '../../../features/app-package/consent.ts';
import { isBundledSkillDir } from '../../../features/app-package/discovery.ts';
import type { AppPermissions } from '../apps/permissions.ts';
import type { AppTools } from '../apps/app-tools.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { Connection } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import type { ProcessSource } from '../system/processes.ts';
import { createServiceInvoke } from './service-invoke.ts';

interface ConsentSources extends Pick<AppPermissions, 'requestAppPerm'> {
  /** Whether a session still goes on. */
  isOpen: (session: string) => boolean;
}

/** The apps' back-end scripts, reached over the clients' connections. */
export function createServerServices(
  core: Core,
  { apps, appTools, ...consent }: { apps: AppRegistry; appTools: AppTools } & ConsentSources,
): ServiceHost<Connection> {
  const { paths, logger, settings, bus } = core;
  const host = createServiceHost<Connection>({
    paths,
    logger,
    // The terminal's service runs any command, which an app that is being verified must not.
    getApps: ({ isVerifier }) => apps.getApps().filter(({ dir }) => !isVerifier || !isBundledSkillDir(dir)),
    send: (conn, event) => bus.send(conn, event),
    notify: (...notice) => bus.notifyAll(...notice),
    getI18n: () => settings.i18n,
    getWorkspace: () => settings.workspaceRoot,
    getSandbox() {
      const { denyRead, denyWrite } = settings.createSecurity().sandboxRoots();
      return { denyReads: denyRead, denyWrites: denyWrite, logsDir: paths.logs };
    },
    runInvoke: createServiceInvoke(core, appTools),
    mayStart: (conn, app) => mayStart(core, consent, conn, app),
  });
  bus.onDisconnect((conn) => host.onConnClose(conn));
  // Its next channel then starts the new code.
  apps.onServiceChanged((name) => host.stop(name));
  return host;
}

/** A service works on unseen, so it starts only as the user has let the app run. */
async function mayStart(
  { paths, settings }: Core,
  { isOpen, requestAppPerm }: ConsentSources,
  conn: Connection,
  { name, dir }: { name: string; dir: string },
): Promise<boolean> {
  const consent = createAppConsent(paths);
  const mode = settings.createSecurity().approvalMode();
  // Here everything that needs no question is settled. A mode other than `ask` gives false for
  // `deny` and true otherwise; under `ask`, a consent that covers the folder gives true as well,
  // since the mode is not `deny`.
  if (mode !== 'ask' || consent.covers(dir, isOpen)) return mode !== 'deny';
  const text = settings.t('services.startConfirm', { dir });
  if ((await requestAppPerm(conn, { kind: 'confirm', name: 'service', app: name, text })) === 'deny') return false;
  // Any answer but `deny` gets this far, `once` included, so reopening an unchanged app does not
  // ask again.
  consent.give(dir);
  return true;
}

export function serviceProcesses(host: ServiceHost<Connection>): ProcessSource {
  return (t) =>
    host.list().map(({ name, pid, channels, stopping }) => ({
      id: `app:${name}`,
      kind: 'app',
      title: t('web.proc.app', { name }),
      role: t('web.proc.appRole'),
      pid,
      status: stopping ? 'stopping' : 'running',
      canStop: !stopping,
      stop: () => host.stop(name),
      meta: { channels },
    }));
}
