/*
 * Gathers the long-lived work of separate components, such as jobs, live streams, the desktop
 * driver and sub-agents, into one registry through which it can be stopped or restarted. Each
 * source translates its component's own list into registrations that carry closures for stopping.
 * The registry is brought up to date when somebody calls `syncRegisteredProcesses`; nothing here
 * does so on a timer.
 */
import type { ProcessView } from '../../../common/process-view.ts';
import { sharedDesktopSessions } from '../../../features/computer/platform.ts';
import { sharedJobs } from '../../../features/exec/jobs.ts';
import { sharedLiveStreams } from '../../../features/media/live-streams.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import {
  createProcessRegistry,
  type ProcessRegistration,
  type ProcessRegistry,
} from '../../../platform/foundation/process/registry.ts';
import type { Slots } from '../sessions/slots.ts';

/** Lists the long-lived processes of one component as they are now, each with its own way of being stopped. */
export type ProcessSource = (t: Translate) => ProcessRegistration[];

export interface Processes extends Pick<ProcessRegistry, 'stop' | 'restart'> {
  /** Asks every source again, and forgets what none of them lists any more. */
  syncRegisteredProcesses(): ProcessView[];
}

export function createProcesses(logger: Logger, t: Translate, sources: readonly ProcessSource[]): Processes {
  const registry = createProcessRegistry({ logger });
  return {
    stop: registry.stop,
    restart: registry.restart,
    syncRegisteredProcesses() {
      // Registering comes first and the sweep after it, so the sweep knows the ids from all the
      // sources. An entry that is still listed is registered again at each sync.
      const current = new Set(sources.flatMap((source) => source(t)).map((entry) => registry.register(entry).id));
      for (const { id } of registry.list()) if (!current.has(id)) registry.unregister(id);
      return registry.list();
    },
  };
}

/**
 * A finished job stays in the list as `exited` for as long as `sharedJobs` lists it, but cannot be
 * stopped. A job with an empty command is titled by its id. The `job:` prefix keeps the ids apart
 * from those of other sources.
 */
export const jobProcesses: ProcessSource = (t) =>
  sharedJobs.list().map(({ id, command, child, status, startAt, endAt, sessionId }) => ({
    id: `job:${id}`,
    kind: 'job',
    title: t('web.proc.job', { command: (command || id).slice(0, 80) }),
    role: t('web.proc.jobRole'),
    pid: child.pid,
    status: status === 'running' ? 'running' : 'exited',
    startAt,
    endAt,
    canStop: status === 'running',
    stop: () => sharedJobs.kill(id),
    meta: { sessionId, command: command.slice(0, 120) },
  }));

export const liveProcesses: ProcessSource = (t) =>
  sharedLiveStreams.list().map(({ id, name, pid, startAt, sessionId, command }) => ({
    id: `live:${id}`,
    kind: 'live',
    title: t('web.proc.live', { name: name || id }),
    role: t('web.proc.liveRole'),
    pid: pid ?? undefined,
    status: 'running',
    startAt,
    canStop: true,
    stop: () => sharedLiveStreams.stop(id),
    meta: { sessionId, command: command.slice(0, 80) },
  }));

export const desktopProcesses: ProcessSource = (t) => {
  const { status, closeDriver, ensureDriver } = sharedDesktopSessions;
  const { driver, pid, uptimeMs, targetApp } = status();
  // With no entry returned, the sync forgets a driver that was registered before.
  if (driver !== 'running') return [];
  // The driver reports how long it has run, not when it started: an uptime of 4000 at time 10000
  // gives a `startAt` of 6000.
  return [
    {
      id: 'desktop',
      kind: 'driver',
      title: t('web.proc.desktop'),
      role: t('web.proc.desktopRole'),
      pid,
      status: 'running',
      startAt: Date.now() - uptimeMs,
      canStop: true,
      canRestart: true,
      stop: closeDriver,
      // The driver is started once closing has succeeded; if closing fails, it is not started.
      restart: () => closeDriver().then(() => ensureDriver()),
      meta: { targetApp: targetApp ?? '' },
    },
  ];
};

/**
 * The parent's session is part of the id, so equal child ids under two sessions stay two entries.
 * Stopping one goes to the supervisor of its own session.
 */
export function subagentProcesses(slots: Slots): ProcessSource {
  return (t) =>
    [...slots.table.values()].flatMap(({ sid: parentSid, harness: { supervisor } }) =>
      supervisor.list().map(({ id, name, status, startedAt, endedAt, sessionId }) => ({
        id: `subagent:${parentSid}:${id}`,
        kind: 'subagent',
        title: t('web.proc.subagent', { name: name || id }),
        role: t('web.proc.subagentRole'),
        status: status === 'running' ? 'running' : 'exited',
        startAt: startedAt,
        endAt: endedAt,
        canStop: status === 'running',
        stop: () => supervisor.kill(id),
        meta: { parentSid, sessionId },
      })),
    );
}
