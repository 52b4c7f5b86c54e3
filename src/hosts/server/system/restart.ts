import type { HookEngine } from '../../../features/automation/hook-engine.ts';
import { sharedJobs } from '../../../features/exec/jobs.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { createWebRestarter, type WebRestarter } from '../../../platform/foundation/restart/restarter.ts';
import {
  clearRestartRequest,
  consumeRestartDone,
  readSuccessorManifest,
  releaseRestartLock,
} from '../../../platform/foundation/restart/run-files.ts';
import type { Tasks } from '../automation/tasks.ts';
import type { Core } from '../core.ts';
import { hasRunningChild, isOccupied } from '../sessions/slot.ts';
import type { Slots } from '../sessions/slots.ts';

const POLL_MS = 2000;
/** A successor's marker is written a few seconds after it has started. */
const MARKER_WAIT_MS = 20_000;
const MARKER_FRESH_MS = 10 * 60_000;

interface Workers {
  slots: Slots;
  tasks: Tasks;
  hooks: HookEngine;
}

/** Whether a restart would break off no work. */
function serverIsIdle({ slots, tasks, hooks }: Workers): boolean {
  return (
    tasks.runningId === null &&
    !hooks.busy &&
    !slots.table.values().some((slot) => isOccupied(slot) || hasRunningChild(slot)) &&
    !sharedJobs.list().some(({ status }) => status === 'running')
  );
}

/** Takes restart requests, also those that the command line leaves as a file. Nothing when the host cannot restart. */
export function startRestarter(
  { paths, logger, settings, bus, lifetime, performRestart }: Core,
  workers: Workers,
): WebRestarter | undefined {
  if (!performRestart) return undefined;
  const restarter = createWebRestarter({
    paths,
    logger,
    performRestart,
    isIdle: () => serverIsIdle(workers),
    notify: (title, body, type) => bus.notifyAll(title, body, type, { category: 'system' }),
    getT: () => settings.t,
  });
  lifetime.every(POLL_MS, () => restarter.checkTrigger());
  lifetime.onClose(() => restarter.dispose());
  return restarter;
}

/** Clears away what the previous process left of a restart, and tells whether this start is the end of one. */
export function concludeRestart({ paths, logger, lifetime }: Core): boolean {
  function takeMarker(): boolean {
    const marker = consumeRestartDone(paths);
    if (marker && Date.now() - (marker.ts ?? 0) <= MARKER_FRESH_MS) {
      logger.info(EVENTS.process.restartDone, {
        reason: marker.reason,
        attempts: marker.attempts ?? 1,
        pid: process.pid,
      });
    }
    return marker !== null;
  }

  clearRestartRequest(paths);
  releaseRestartLock(paths);
  lifetime.after(MARKER_WAIT_MS, lifetime.every(POLL_MS, takeMarker));
  return takeMarker() || readSuccessorManifest(paths) !== null;
}
