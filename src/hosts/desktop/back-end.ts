import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import type { Config } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { asNumber, asRecord } from '../../common/json.ts';
import type { Language } from '../../common/language.ts';
import { setBrowserDataRoot } from '../../features/browser/data-root.ts';
import { securityStartupIssues } from '../../platform/foundation/config/checks/security.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { readJsonSafe, writeJson } from '../../platform/foundation/json-file.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { ensurePaths, type Paths } from '../../platform/foundation/paths.ts';
import { pidAlive } from '../../platform/foundation/process/liveness.ts';
import { processLooksLikeOstrel } from '../../platform/foundation/process/process-identity.ts';
import { clearWebManifest, readWebManifest, writeWebManifest } from '../../platform/foundation/restart/run-files.ts';
import { createDesktopProfile } from '../../platform/llm/gateway/desktop-profile.ts';
import type { ServerAddress } from '../server/endpoint.ts';
import type { WebServerOptions } from '../server/options.ts';
import { createWebServer } from '../server/server.ts';
import { print } from '../cli/output.ts';
import { type Lobby, openLobby } from './lobby.ts';

type WebServer = ReturnType<typeof createWebServer>;

interface Running {
  server: WebServer;
  addr: ServerAddress;
}

/** Why there is no server, in the user's words. */
export class StartupError extends Error {}

interface BackEndOptions extends Pick<WebServerOptions, 'desktopSupport' | 'desktopConfirm' | 'performRestart'> {
  /** The desktop host's own. */
  paths: Paths;
  logger: Logger;
}

interface StartOptions {
  config: Config;
  t: Translate;
  /** Follows the system's, for whatever has no language configured. */
  autoLanguage: Language;
}

const HOST = '127.0.0.1';

/** The web server of the desktop host, one after the other, and the files by which others find it. */
export function createBackEnd({ paths, logger, ...callbacks }: BackEndOptions) {
  const endpointFile = join(paths.web, 'desktop.json');
  const portsFile = join(paths.root, 'desktop', 'ports.json');
  let lobby: Lobby | undefined;
  let current: Running | undefined;
  let failedServerCleanup: Promise<unknown> | undefined;

  /** Has the loader page stand where the signed-in account's server is going to be. */
  async function receive(config: Config): Promise<string> {
    const { id } = createDesktopProfile(paths, config);
    await lobby?.close();
    lobby = await openLobby(HOST, await usualPort(id));
    rememberPort(id, lobby.port);
    return lobby.url;
  }

  /** Starts a server for the account that is signed in. Nobody hears of it before it is published. */
  async function start({ config, t, autoLanguage }: StartOptions): Promise<Running> {
    const other = readWebManifest(paths)?.pid ?? 0;
    // After a crash, the pid may have passed to any other program.
    if (other !== process.pid && pidAlive(other) && processLooksLikeOstrel(other)) {
      throw new StartupError(t('desktopClient.instanceRunning'));
    }
    const issues = securityStartupIssues(config, t);
    if (issues.length > 0)
      throw new StartupError([t('desktopClient.settingsInvalid', { file: paths.config }), ...issues].join('\n'));

    const desktopProfile = createDesktopProfile(paths, config, { autoLanguage });
    ensurePaths(desktopProfile.paths);
    setBrowserDataRoot(desktopProfile.paths.root);
    await lobby?.close();
    lobby = undefined;
    const port = await usualPort(desktopProfile.id);
    let server: WebServer | undefined;
    try {
      const options = { config, logger, host: HOST, port, paths: desktopProfile.paths, desktopProfile };
      server = createWebServer({ ...options, ...callbacks });
      const addr = await server.listen();
      rememberPort(desktopProfile.id, addr.port);
      return { server, addr };
    } catch (error) {
      logger.warn(EVENTS.desktop.listenFailed, { port, error: errorMessage(error) });
      // Not awaited, because the user is waiting to hear of it.
      failedServerCleanup = server?.close().catch(() => {});
      throw new StartupError(t('desktopClient.startFailed'), { cause: error });
    }
  }

  /** The port that this account had last, as the browser keeps drafts and settings by address; else any. */
  async function usualPort(profile: string): Promise<number> {
    const port = asNumber(asRecord(readJsonSafe(portsFile))[profile]);
    return port > 0 && (await isFree(port)) ? port : 0;
  }

  function rememberPort(profile: string, port: number): void {
    writeJson(portsFile, { ...asRecord(readJsonSafe(portsFile)), [profile]: port });
  }

  function publish(running: Running): void {
    const { url, port } = running.addr;
    current = running;
    writeJson(endpointFile, { url, port });
    writeWebManifest(paths, { pid: process.pid, cwd: process.cwd(), kind: 'desktop', startedAt: Date.now() });
    logger.info(EVENTS.desktop.listen, { url, port });
    print(`[ostrel-desktop] web server listening at ${url}`);
  }

  /** Takes back what tells others where the server is. */
  function withdraw(): void {
    try {
      rmSync(endpointFile, { force: true });
    } catch {
      // Whoever reads it finds nobody there.
    }
  }

  return {
    receive,
    start,
    publish,
    withdraw,
    get current() {
      return current;
    },
    /** Withdraws for good, so that another host may take over the data root. */
    leave(): void {
      if (current) withdraw();
      if (readWebManifest(paths)?.pid === process.pid) clearWebManifest(paths);
    },
    /** Closes the server, which saves the sessions. From the call on there is none. */
    async stop(reason: 'shutdown' | 'restart'): Promise<void> {
      const stopped = current;
      current = undefined;
      await stopped?.server.close({ reason });
      await failedServerCleanup;
    },
  };
}

async function isFree(port: number): Promise<boolean> {
  const probe = createServer();
  try {
    await once(probe.listen(port, HOST), 'listening');
    await once(probe.close(), 'close');
    return true;
  } catch {
    return false;
  }
}
