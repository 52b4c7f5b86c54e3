/*
 * Restarts the web server from a separate process, with files in the run directory as the only
 * channel to it. A live server gets a restart request and some seconds to take it; one that does
 * not react is sent SIGTERM and replaced by a cold start. When no server is alive, the cold start
 * comes at once. Success is judged by the manifest, which has to name a new and living instance.
 */
import { spawn } from 'node:child_process';
import type { Config } from '../../../common/config.ts';
import { tolerating } from '../../../common/errors.ts';
import { asNumber, isStringList } from '../../../common/json.ts';
import { sleep } from '../../../common/time.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { I18n } from '../../../platform/foundation/i18n/i18n.ts';
import { LAUNCHER_FILE } from '../../../platform/foundation/install-tree.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { pidAlive } from '../../../platform/foundation/process/liveness.ts';
import {
  clearRestartRequest,
  readRestartRequest,
  readWebManifest,
  restartErrorLogFile,
  writeRestartRequest,
} from '../../../platform/foundation/restart/run-files.ts';
import { print } from '../output.ts';
import { processLooksLikeOstrel } from '../../../platform/foundation/process/process-identity.ts';

/** `ostrel restart`: asks the running server to restart, and starts one when none runs or answers. */
export async function runRestart(_config: Config, paths: Paths, argv: string[], { t }: I18n): Promise<void> {
  // Read before anything is requested, because the later comparison needs the old pid and start
  // time. Without a usable manifest the pid is 0.
  const old = readWebManifest(paths);
  const pid = typeof old?.pid === 'number' ? old.pid : 0;
  const log = restartErrorLogFile(paths);

  /** The desktop host rebuilds its server within one process, so a later start counts as well as another pid. */
  function newInstance(): number | undefined {
    const now = readWebManifest(paths);
    const isNew = now && (now.pid !== pid || now.startedAt > asNumber(old?.startedAt));
    return isNew && pidAlive(now.pid) ? now.pid : undefined;
  }

  // A check follows each pause of half a second, so 30 checks wait about 15 seconds and 40 about
  // 20. Running out of checks prints `otherwise` but does not set a failing exit code.
  async function reportNewInstance(checks: number, otherwise: string): Promise<void> {
    const started = await poll(newInstance, checks);
    print(started ? c.green(t('index.restart.done', { pid: started })) : otherwise);
  }

  function coldStart(): Promise<void> {
    // Removes any earlier request, so that none is lying there when the new server starts.
    clearRestartRequest(paths);
    // The new server gets the arguments of the old one if those were recorded for `web`, else
    // plain `web`.
    const words = isStringList(old?.argv) && old.argv[0] === 'web' ? old.argv : ['web'];
    print(t('index.restart.coldStart', { command: ['ostrel', ...words].join(' ') }));
    // Detached, without shared streams and unreferenced, the server outlives this command and does
    // not hold it open. Its output is discarded, which is why the slow start message names a log.
    spawn(process.execPath, [LAUNCHER_FILE, ...words], { detached: true, stdio: 'ignore', windowsHide: true }).unref();
    return reportNewInstance(30, c.yellow(t('index.restart.slowStart', { log })));
  }

  // Sets the exit code instead of exiting, so that printed text can still drain.
  function giveUp(message: string): void {
    print(c.red(message));
    process.exitCode = 1;
  }

  if (!pidAlive(pid)) {
    print(t('index.restart.notRunning'));
    return coldStart();
  }

  const force = argv.includes('--force') || argv.includes('force');
  // A request that was never written would look as if it had been taken.
  if (!writeRestartRequest(paths, { force, reason: 'cli', source: 'cli' }))
    return giveUp(t('index.restart.requestFailed', { dir: paths.run }));
  print(t('index.restart.requested', { pid }));
  // A vanished request or a dead process counts as taken. The old server has about 8 seconds for
  // it.
  const taken = await poll(() => !readRestartRequest(paths) || !pidAlive(pid), 8, 1000);
  if (taken) return reportNewInstance(40, t('index.restart.accepted', { log }));

  // The request is withdrawn before the signal, as it was not taken in time.
  clearRestartRequest(paths);
  // The system may have given the recorded pid to another program since, and that one must not be
  // signalled.
  if (!processLooksLikeOstrel(pid)) return giveUp(t('index.restart.pidMismatch', { pid }));
  print(c.yellow(t('index.restart.unresponsive', { pid })));
  // The process may end just before the signal, or belong to another user. Either way the next
  // check decides by whether it is still alive.
  tolerating(['ESRCH', 'EPERM'], () => process.kill(pid, 'SIGTERM'));
  // Starting waits until the old process is gone, for about 10 seconds at most.
  if (!(await poll(() => !pidAlive(pid), 20))) return giveUp(t('index.restart.stillAlive', { pid }));
  return coldStart();
}

/** The first truthy result of `look`, which is asked after each pause. */
async function poll<T>(look: () => T, checks: number, pauseMs = 500): Promise<T | undefined> {
  // The pause comes first, so even a condition that already holds costs one `pauseMs`.
  for (let check = 0; check < checks; check++) {
    await sleep(pauseMs);
    const found = look();
    if (found) return found;
  }
  return undefined;
}
