import type { Config } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import { c } from '../../../platform/foundation/colors.ts';
import { securityStartupIssues } from '../../../platform/foundation/config/checks/security.ts';
import { webStartMode } from '../../../platform/foundation/config/validation.ts';
import type { I18n, Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { LAUNCHER_FILE } from '../../../platform/foundation/install-tree.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { logEveryEnd } from '../../../platform/foundation/log/process-end.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { takeHandedSecret } from '../../../platform/foundation/restart/handed-secret.ts';
import { clearWebManifest, runFile, writeWebManifest } from '../../../platform/foundation/restart/run-files.ts';
import { scheduleSuccessor } from '../../../platform/foundation/restart/successor.ts';
import { openExternalUrl } from '../../../platform/foundation/system-open.ts';
import { pkgVersion } from '../../../platform/foundation/version.ts';
import type { ServerAddress } from '../../server/endpoint.ts';
import { createWebServer } from '../../server/server.ts';
import { print } from '../output.ts';
import { listenOptions, parseWebArgs } from './web-args.ts';

/** A close that never ends must not keep the successor waiting. */
const RESTART_DEADLINE_MS = 10_000;

/** `ostrel web`: serves in the foreground until a signal or a restart ends the process. */
export async function runWeb(config: Config, paths: Paths, logger: Logger, argv: string[], { t }: I18n): Promise<void> {
  const mode = webStartMode(config, t);
  if (mode === 'blocked') {
    print(c.red(t('web.securityBlocked')), ...securityStartupIssues(config, t).map((issue) => `  - ${issue}`));
    process.exitCode = 1;
    return;
  }
  if (mode === 'setup') print(c.yellow(t('web.setupInBrowser')));

  const { pid } = process;
  const args = parseWebArgs(argv);
  // The token would stand in every list of processes.
  if (args.token) process.title = 'ostrel web';
  const inheritedToken = await takeHandedSecret();
  const server = createWebServer({ config, paths, logger, ...listenOptions(args), inheritedToken, performRestart });
  let leaving = false;

  async function leave(reason: 'shutdown' | 'restart'): Promise<never> {
    leaving = true;
    try {
      await server.close({ reason });
    } catch (error) {
      logger.error(EVENTS.error.generic, { name: 'web', error: errorMessage(error) });
    }
    clearWebManifest(paths);
    process.exit(0);
  }

  async function performRestart({ reason }: { reason: string }): Promise<void> {
    if (leaving) return;
    // A successor prints nowhere, so with a new token it would lock out every open page and the user with them. It
    // makes one wherever the settings have none, be it that they had one until now.
    const secret = address.token;
    // First, because it can fail, and the server then has to go on serving.
    scheduleSuccessor({ paths, argv: [LAUNCHER_FILE, 'web', ...argv], reason, secret });
    logger.info(EVENTS.process.exit, { reason: reason || 'restart', pid });
    print('', t('web.restartingLog', { file: runFile(paths, 'web') }));
    setTimeout(() => process.exit(0), RESTART_DEADLINE_MS).unref();
    await leave('restart');
  }

  function shutDown(signal: NodeJS.Signals): void {
    if (leaving) return;
    logger.warn(EVENTS.process.exit, { pid, signal });
    print('', t('web.shuttingDown', { signal }));
    void leave('shutdown');
  }

  let address: ServerAddress;
  try {
    address = await server.listen();
  } catch (error) {
    print(c.red(t('web.listenFailed', { error: errorMessage(error) })));
    process.exitCode = 1;
    await server.close();
    return;
  }

  process.on('SIGTERM', shutDown).on('SIGINT', shutDown);
  logEveryEnd(logger);
  writeWebManifest(paths, { pid, argv: ['web', ...argv], cwd: process.cwd(), kind: 'cli', startedAt: Date.now() });
  announce(t, address);
  if (args.open || config.web.open || mode === 'setup') void openExternalUrl(server.singleUseUrl());
  await new Promise(() => {});
}

function announce(t: Translate, { url, token, generatedToken }: ServerAddress): void {
  print(
    c.bold(t('web.started', { version: pkgVersion() })),
    t('web.url', { url }),
    t(generatedToken ? 'web.tokenGenerated' : 'web.tokenRequired', { token }),
    c.gray(t('web.stopHint')),
  );
}
