/*
 * Takes restart requests for a web host, holds them until the system is idle, and calls
 * `performRestart` after a grace period. The lock is won in `request` and kept through waiting and
 * grace, so rival processes are turned away meanwhile. A request goes from `queued` to
 * `executing`, or straight there when it is forced or the system is idle. `checkTrigger` feeds the
 * request file into the same path, looking once per call.
 */
import { errorMessage } from '../../../common/errors.ts';
import type { Translate } from '../i18n/i18n.ts';
import { EVENTS } from '../log/events.ts';
import type { Logger } from '../log/logger.ts';
import { proxyEnvIssues, type RuntimeWarning } from '../process/runtime-env.ts';
import { acquireRestartLock, type LockResult } from './restart-lock.ts';
import {
  clearRestartRequest,
  readRestartRequest,
  releaseRestartLock,
  type RestartRequest,
  type RunPaths,
} from './run-files.ts';

/** The host's way to restart. One that hands over to a successor never returns; a rebuild in the process does. */
export type PerformRestart = (restart: { force: boolean; reason: string }) => unknown;

export interface RestarterOptions {
  paths: RunPaths;
  performRestart: PerformRestart;
  logger?: Logger;
  isIdle?: () => boolean;
  notify?: (title: string, body: string, type: 'info' | 'error') => void;
  getT?: () => Translate;
  queuePollMs?: number;
  maxQueueMs?: number;
  /** The pause before the restart, in which tool results and notices still reach the clients. */
  graceMs?: number;
}

/**
 * `pending` also answers requests made after `dispose`; `locked` means that another holder kept
 * the lock.
 */
export type RestartAnswer =
  | { ok: true; status: 'restarting' | 'queued'; warnings: RuntimeWarning[] }
  | { ok: false; status: 'pending' | 'locked' }
  | { ok: false; status: 'error'; error: string };

export interface RestartStatus {
  pending: boolean;
  executing: boolean;
  /**
   * Zero unless a request is queued, so it falls back to zero once the grace period starts.
   */
  queuedMs: number;
  idle: boolean;
}

export interface WebRestarter {
  /** Answers at once; the restart follows, when the system is idle unless it is forced. */
  request(request?: Partial<RestartRequest>): RestartAnswer;
  /** Takes up the request file that the command line drops. */
  checkTrigger(): void;
  status(): RestartStatus;
  /** Drops a queued restart. One that is being carried out keeps its lock, for the successor to release. */
  dispose(): void;
  readonly pending: boolean;
  readonly executing: boolean;
}

const untranslated: Translate = (key, ..._vars) => key;

function takeLock(paths: RunPaths): LockResult {
  const lock = acquireRestartLock(paths);
  if (lock.ok || lock.reason !== 'owned') return lock;
  // A leftover of an earlier restart of this very process.
  releaseRestartLock(paths);
  // A rival may win the lock between the release and this second try, so a failure here is
  // reported as held.
  return acquireRestartLock(paths).ok ? { ok: true } : { ok: false, reason: 'held' };
}

function accepted(status: 'restarting' | 'queued'): RestartAnswer {
  return { ok: true, status, warnings: proxyEnvIssues() };
}

/** The one path through which a web host restarts, whoever asks. */
export function createWebRestarter({
  paths,
  performRestart,
  logger,
  isIdle = () => true,
  notify,
  getT = () => untranslated,
  queuePollMs = 1000,
  maxQueueMs = 300_000,
  graceMs = 800,
}: RestarterOptions): WebRestarter {
  // Whenever this is set, the lock is held; whoever empties it must either release the lock or go
  // on to `execute`.
  let queued: { since: number; reason: string; poll: NodeJS.Timeout } | null = null;
  let executing = false;
  let disposed = false;

  function dequeue(): void {
    // Clearing an undefined timer does nothing, so this may be called with an empty queue, as
    // `execute` does for a restart that never waited.
    clearInterval(queued?.poll);
    queued = null;
  }

  async function perform(force: boolean, reason: string): Promise<void> {
    try {
      // Awaiting inside the `try` catches a synchronous throw as well as a rejected promise.
      await performRestart({ force, reason });
    } catch (thrown) {
      const error = errorMessage(thrown);
      logger?.error(EVENTS.process.restart, { error, reason });
      notify?.(getT()('web.restartFailedTitle'), error, 'error');
    } finally {
      // Reached after a rebuild in the process or a failure, and makes the next request possible.
      // A hand-over that ends the process never gets here, so its lock stays for the successor.
      executing = false;
      releaseRestartLock(paths);
    }
  }

  function execute(force: boolean, reason: string): RestartAnswer {
    // Set before the grace period rather than after it, so that a second request, even a forced
    // one, cannot schedule another restart. The caller must already hold the lock.
    executing = true;
    dequeue();
    logger?.info(EVENTS.process.restart, { force, reason });
    const t = getT();
    notify?.(t('web.restartingTitle'), t('web.restartingBody'), 'info');
    // Unreferenced, so the pending restart alone does not keep the process alive.
    setTimeout(() => void perform(force, reason), graceMs).unref();
    return accepted('restarting');
  }

  function stopWaiting(waitedMs: number, reason: string): void {
    logger?.warn(EVENTS.process.restartQueued, { cancelled: true, waitedMs, reason });
    dequeue();
    releaseRestartLock(paths);
    const t = getT();
    // The text wants minutes: the default of 300,000 ms gives 5.
    const minutes = Math.round(maxQueueMs / 60_000);
    notify?.(t('web.restartCancelledTitle'), t('web.restartCancelledBody', { minutes }), 'error');
  }

  function enqueue(reason: string, source: string): RestartAnswer {
    const since = Date.now();
    const poll = setInterval(() => {
      const waitedMs = Date.now() - since;
      // Idleness is tested before the age, so a system that falls idle just as the limit passes
      // still restarts.
      if (isIdle()) execute(false, reason);
      else if (waitedMs > maxQueueMs) stopWaiting(waitedMs, reason);
    }, queuePollMs).unref();
    queued = { since, reason, poll };
    logger?.info(EVENTS.process.restartQueued, { reason, source });
    const t = getT();
    notify?.(t('web.restartQueuedTitle'), t('web.restartQueuedBody'), 'info');
    return accepted('queued');
  }

  function request({ force = false, reason = '', source = 'tool' }: Partial<RestartRequest> = {}): RestartAnswer {
    // Force gets past a waiting request, but not past one that is already being carried out.
    if (disposed || executing || (queued && !force)) return { ok: false, status: 'pending' };
    // The lock has been held since queueing, so taking it again would only find this process as
    // its owner.
    if (queued) return execute(true, reason || queued.reason);

    const lock = takeLock(paths);
    if (lock.ok) return force || isIdle() ? execute(force, reason) : enqueue(reason, source);
    return lock.reason === 'error'
      ? { ok: false, status: 'error', error: lock.error }
      : { ok: false, status: 'locked' };
  }

  function checkTrigger(): void {
    const dropped = disposed || executing ? null : readRestartRequest(paths);
    if (!dropped) return;
    // Removed before the request is made, so a request that is refused is not tried again on the
    // next call. While a restart is executing, the file is not even read and stays for later.
    clearRestartRequest(paths);
    request({ force: dropped.force, reason: dropped.reason || 'cli', source: dropped.source || 'cli' });
  }

  function status(): RestartStatus {
    return { pending: queued !== null, executing, queuedMs: queued ? Date.now() - queued.since : 0, idle: isIdle() };
  }

  function dispose(): void {
    disposed = true;
    // Must come before `dequeue`, which empties `queued`. Without the condition, a restart in its
    // grace period would lose its lock too.
    if (queued) releaseRestartLock(paths);
    dequeue();
  }

  return {
    request,
    checkTrigger,
    status,
    dispose,
    // Getters, because a plain property would freeze the value from the moment of creation.
    get pending() {
      return queued !== null;
    },
    get executing() {
      return executing;
    },
  };
}
