import { join } from 'node:path';
import type { Config } from '../../common/config.ts';
import { errorMessage, hasErrorCode } from '../../common/errors.ts';
import type { Language } from '../../common/language.ts';
import type { PermDecision } from '../../common/protocol/payloads/invoke.ts';
import { loadConfig, migrateConfigSecrets } from '../../platform/foundation/config/store.ts';
import { initializeDefaultHome } from '../../platform/foundation/home/move.ts';
import { createI18n, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS, type LogEvent } from '../../platform/foundation/log/events.ts';
import { Logger, type LoggerOptions, type LogLevel } from '../../platform/foundation/log/logger.ts';
import { logEveryEnd } from '../../platform/foundation/log/process-end.ts';
import { purgeOldLogs } from '../../platform/foundation/log/purge.ts';
import { oneAtATime } from '../../platform/foundation/one-at-a-time.ts';
import { ensurePaths, type Paths } from '../../platform/foundation/paths.ts';
import { applyRuntimeEnv } from '../../platform/foundation/process/runtime-env.ts';
import { writeRestartDone } from '../../platform/foundation/restart/run-files.ts';
import { explained } from '../cli/output.ts';
import { startingConfig } from '../cli/run.ts';
import { createBackEnd, StartupError } from './back-end.ts';
import type { PathPatch } from './launch/environment.ts';
import type { Instance } from './launch/instance.ts';
import { desktopUiLanguage, preferredLanguages } from './launch/language.ts';
import { createDiagnosticBuffer, type DiagnosticBuffer } from './support/diagnostics.ts';
import { createHostSupport } from './support/host-support.ts';
import { type AppWindow, openAppWindow } from './window/app-window.ts';
import { type PermissionPayload, showPermissionDialog } from './window/permission-dialog.ts';

/** How long the sessions may take to be saved before the process ends regardless. */
const SHUTDOWN_TIMEOUT_MS = 8000;
/** Before the user's language is known to count. */
const OPENING = '正在打开窗口… / Opening window…';

interface Launch {
  /** The desktop host's own. */
  paths: Paths;
  instance: Instance;
  pathPatch: PathPatch;
}

/** Serves the shell from this process and shows it in a window, until the user closes that. */
export async function runDesktop({ paths, instance, pathPatch }: Launch): Promise<void> {
  initializeDefaultHome();
  ensurePaths(paths);
  migrateConfigSecrets(paths.config);
  const starting = startingConfig(paths.config);
  let { config } = starting;
  const diagnostics = createDiagnosticBuffer();
  const logger = new HostLogger(diagnostics, { dir: paths.logs, level: config.logging.level });
  purgeOldLogs(paths.logs, config.logging.retentionDays);
  applyRuntimeEnv(config);
  logEveryEnd(logger);

  const { pid, platform, versions } = process;
  const hostDir = join(paths.root, 'desktop');
  const runtime: Partial<Record<string, string>> = { node: versions.node };
  /** A rebuild, a recovery and the shutdown each want the server for themselves. */
  const inTurn = oneAtATime();
  let window: AppWindow | undefined;
  let shuttingDown = false;
  let permissionPending = false;

  const support = createHostSupport({
    hostDir,
    runtime,
    diagnostics,
    logger,
    getConfig: () => config,
    normalizeImage(bytes) {
      if (!window) throw new Error('invalid image');
      return window.encodeJpeg(bytes, 0.85);
    },
    async prepareInstall() {
      backEnd.leave();
      await inTurn(() => backEnd.stop('shutdown'));
    },
    async recoverInstall() {
      try {
        await inTurn(() => serve());
      } finally {
        // Without a window, nobody could see or end the program.
        if (!window) shutdown('window-close');
      }
    },
    quit: () => void quit(),
  });
  const backEnd = createBackEnd({
    paths,
    logger,
    desktopSupport: support,
    desktopConfirm: confirmDesktopPermission,
    performRestart: rebuild,
  });

  /** The system's language, or the one that is configured in its place. */
  const resolveDesktopLanguage = (configured?: string): Language =>
    desktopUiLanguage(preferredLanguages(window?.languages ?? []), configured);
  const speak = (): Translate => createI18n(resolveDesktopLanguage(config.ui.language)).t;

  async function openWindow(): Promise<AppWindow> {
    try {
      const url = await backEnd.receive(config);
      const opened = await openAppWindow({ browser: config.browser, userDataDir: join(hostDir, 'browser'), url });
      logger.info(EVENTS.desktop.windowOpen, { url });
      opened.onClose(() => {
        window = undefined;
        shutdown('window-close');
      });
      runtime.browser = opened.product;
      return opened;
    } catch (error) {
      throw explained(windowProblem(error, speak(), paths.config), error);
    }
  }

  /** Starts a server and shows it, after what has to come before. When that fails, the window says why. */
  async function serve(prepare?: () => Promise<void>): Promise<void> {
    if (shuttingDown) return;
    // It may have been closed while an update was being installed.
    window ??= await openWindow();
    try {
      await prepare?.();
      const running = await backEnd.start({ config, t: speak(), autoLanguage: resolveDesktopLanguage() });
      // The user has not waited for it.
      if (shuttingDown) return await running.server.close();
      backEnd.publish(running);
      await openMainWindow(running.addr.url, running.addr.token);
    } catch (error) {
      if (shuttingDown) return;
      if (!(error instanceof StartupError)) logger.error(EVENTS.desktop.listenFailed, { error: errorMessage(error) });
      const t = speak();
      const startupError = error instanceof StartupError ? error.message : t('desktopClient.startFailed');
      logger.error(EVENTS.desktop.listenFailed, { error: startupError });
      await showStartupError(t, startupError).catch(() => {});
      throw new StartupError(startupError, { cause: error });
    }
  }

  /** The window may still show a shell that has lost its server. */
  async function showStartupError(t: Translate, startupError: string): Promise<void> {
    await window?.load(await backEnd.receive(config));
    await window?.say(t('desktopClient.startFailed'), startupError);
  }

  async function openMainWindow(url: string, token: string): Promise<void> {
    if (!window) return;
    await window.say(OPENING);
    const address = new URL(url);
    await window.setCredential(address.host, token);
    address.searchParams.set('desktop-language', resolveDesktopLanguage());
    try {
      await window.load(address.href);
      focusMain();
    } catch (error) {
      logger.warn(EVENTS.desktop.listenFailed, { url, error: errorMessage(error) });
    }
  }

  function focusMain(): void {
    // It may be closing.
    window?.focus().catch(() => {});
  }

  /** Restarts the server within this process: for the `ostrel` tool, and whenever another account signs in. */
  function rebuild({ reason = '' }: { reason?: string }): Promise<void> {
    async function replaceServer(): Promise<void> {
      backEnd.withdraw();
      await window?.setCredential('', '');
      await backEnd.stop('restart');
      config = readConfig();
      applyRuntimeEnv(config);
      writeRestartDone(paths, { reason, kind: 'desktop' });
    }
    return inTurn(() => serve(replaceServer));
  }

  /** By now the file may be damaged, and the user has to be told which one to repair. */
  function readConfig(): Config {
    try {
      return loadConfig(paths.config).config;
    } catch (error) {
      throw new StartupError(`${paths.config}: ${errorMessage(error)}`, { cause: error });
    }
  }

  async function confirmDesktopPermission(payload: PermissionPayload): Promise<PermDecision> {
    if (permissionPending || !window) return 'deny';
    permissionPending = true;
    try {
      // The user may have chosen another language since the start.
      const { ui } = loadConfig(paths.config).config;
      const { t } = createI18n(resolveDesktopLanguage(ui.language));
      return await showPermissionDialog({ parent: window, payload, t });
    } finally {
      permissionPending = false;
    }
  }

  function shutdown(reason: string): void {
    // An installer that is being started ends this process itself, or brings the server back.
    if (shuttingDown || support.status().update.phase === 'installing') return;
    shuttingDown = true;
    instance.retire();
    logger.info(EVENTS.desktop.shutdown, { reason });
    setTimeout(() => {
      logger.warn(EVENTS.desktop.shutdownTimeout, { reason, ms: SHUTDOWN_TIMEOUT_MS });
      process.exit(0);
    }, SHUTDOWN_TIMEOUT_MS);
    backEnd.leave();
    inTurn(() => backEnd.stop('shutdown')).then(quit, quit);
  }

  async function quit(): Promise<never> {
    support.dispose();
    // The next instance wants the browser's profile.
    await window?.close();
    instance.release();
    process.exit(0);
  }

  logger.info(EVENTS.desktop.start, { pid, node: versions.node, v8: versions.v8, platform });
  if (pathPatch.added.length > 0) {
    logger.info(EVENTS.desktop.pathPatched, { source: pathPatch.source, added: pathPatch.added });
  }
  if (starting.recovery) console.error(speak()('config.runningOnBackup', { file: paths.config }));
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shutdown(signal));

  window = await openWindow();
  instance.onSecondLaunch((args) => {
    logger.info(EVENTS.desktop.secondInstance, { args: args.join(',').slice(0, 300) });
    focusMain();
  });
  // A failure stands in the window, which stays open until the user closes it.
  await inTurn(() => serve()).catch(() => {});
}

/** A logger whose every line also passes through the diagnostics, whatever its level. */
class HostLogger extends Logger {
  readonly #diagnostics: DiagnosticBuffer;

  constructor(diagnostics: DiagnosticBuffer, options: LoggerOptions) {
    super(options);
    this.#diagnostics = diagnostics;
  }

  override log(level: LogLevel, event: LogEvent, detail?: object): void {
    this.#diagnostics.record(event, detail);
    super.log(level, event, detail);
  }
}

/** What to tell whoever started the program, as there is no window to say it in. */
function windowProblem(error: unknown, t: Translate, file: string): string {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) return t('desktopClient.noDisplay');
  return hasErrorCode(error, 'NO_BROWSER')
    ? t('desktopClient.noBrowser', { file })
    : t('desktopClient.windowFailed', { error: errorMessage(error), file });
}
