import type { ChildProcess } from 'node:child_process';
import { Socket } from 'node:net';
import { genId } from '../../common/ids.ts';
import { timerDelay } from '../../common/time.ts';
import { killTree } from '../../platform/foundation/kill-tree.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { outputSince, type ExecBuffer, type OutputSlice } from './exec-buffer.ts';

/** How long a process has between SIGTERM and SIGKILL. */
export const KILL_GRACE_MS = 1000;

/** A started command, as it is handed to the manager. */
export interface JobSpec {
  command: string;
  cwd: string;
  child: ChildProcess;
  /** The child leads a process group, and kills go to the group. */
  detached: boolean;
  /** The run goes on filling it; the manager only reads. */
  buf: ExecBuffer;
  sessionId?: string;
  channel?: string;
  /** Send a "done" event when the job ends by itself. */
  notifyOnDone?: boolean;
  /** Send a "watchdog" event whenever the output has gone unread for this long. */
  watchdogMs?: number;
}

export interface ExecJob extends Required<JobSpec> {
  id: string;
  status: 'running' | 'exited' | 'killed';
  /** Null while running or after a signal; -1 after a process error. */
  code: number | null;
  signal: NodeJS.Signals | null;
  killRequested: boolean;
  startAt: number;
  /** 0 while running. */
  endAt: number;
  /** How much of the output has been handed out. */
  reportedLen: number;
  lastReportAt: number;
  waiters: Set<() => void>;
  logger?: Logger;
  watchdogTimer?: NodeJS.Timeout;
}

export interface JobEvent {
  type: 'done' | 'watchdog';
  job: ExecJob;
}

export interface JobManager {
  readonly maxRunning: number;
  /** Takes over a process's life. Null when `maxRunning` jobs are running: the process is then still the caller's. */
  track(spec: JobSpec, logger?: Logger): ExecJob | null;
  get(id: string): ExecJob | null;
  /** Running and recently finished jobs, oldest first. */
  list(): ExecJob[];
  /** Asks the job's processes to end, and ends them by force a second later. */
  kill(id: string): ExecJob | null;
  wait(job: ExecJob, timeoutMs: number, signal?: AbortSignal): Promise<'done' | 'timeout' | 'aborted'>;
  /** The output since the last read. Reading postpones the watchdog. */
  readNew(job: ExecJob): OutputSlice;
  subscribe(listener: (event: JobEvent) => void): () => void;
}

const isRunning = (job: ExecJob) => job.status === 'running';

/** Also lets go of the pipes: a daemon that left the group would hold them, and so the run, open for ever. */
export function endByForce({ child, detached }: Pick<JobSpec, 'child' | 'detached'>): void {
  killTree(child, detached, 'SIGKILL');
  child.stdout?.destroy();
  child.stderr?.destroy();
}

const liveManagers = new Set<Map<string, ExecJob>>();

function killAtExit(jobs: Map<string, ExecJob>): void {
  if (liveManagers.size === 0) {
    process.once('exit', () => {
      for (const table of liveManagers) {
        for (const job of table.values().filter(isRunning)) killTree(job.child, job.detached, 'SIGKILL');
      }
    });
  }
  liveManagers.add(jobs);
}

/** Output still flows, but the child no longer keeps this process alive. */
function release(child: ChildProcess): void {
  child.unref();
  for (const pipe of child.stdio ?? []) if (pipe instanceof Socket) pipe.unref();
}

export function createJobManager({ maxRunning = 8, keepFinished = 20 } = {}): JobManager {
  const jobs = new Map<string, ExecJob>();
  const listeners = new Set<(event: JobEvent) => void>();

  function emit(event: JobEvent): void {
    for (const listener of listeners) {
      // A listener's failure is its own: it must reach neither the job nor the other listeners.
      void Promise.resolve(event)
        .then(listener)
        .catch(() => {});
    }
  }

  function armWatchdog(job: ExecJob): void {
    clearTimeout(job.watchdogTimer);
    job.lastReportAt = Date.now();
    if (!isRunning(job) || job.watchdogMs === 0) return;
    job.watchdogTimer = setTimeout(() => {
      emit({ type: 'watchdog', job });
      armWatchdog(job);
    }, timerDelay(job.watchdogMs)).unref();
  }

  function trim(): void {
    const finished = [...jobs.values()].filter((job) => !isRunning(job)).sort((a, b) => a.endAt - b.endAt);
    for (const job of finished.slice(0, Math.max(0, finished.length - keepFinished))) jobs.delete(job.id);
  }

  function finalize(job: ExecJob, code: number | null, signal: NodeJS.Signals | null): void {
    if (!isRunning(job)) return;
    job.status = job.killRequested || signal ? 'killed' : 'exited';
    job.code = code;
    job.signal = signal;
    job.endAt = Date.now();
    clearTimeout(job.watchdogTimer);
    const { id, status, startAt, endAt, buf } = job;
    job.logger?.info(EVENTS.tool.jobExit, { id, code, signal, status, ms: endAt - startAt, outputBytes: buf.totalLen });
    for (const wake of job.waiters) wake();
    trim();
    if (job.notifyOnDone && !job.killRequested) emit({ type: 'done', job });
  }

  return {
    maxRunning,
    get: (id) => jobs.get(id) ?? null,
    list: () => [...jobs.values()],

    track({ sessionId = '', channel = '', notifyOnDone = false, watchdogMs, ...run }, logger) {
      if ([...jobs.values()].filter(isRunning).length >= maxRunning) return null;
      const { command, cwd, child, detached, buf } = run;
      killAtExit(jobs);
      release(child);
      const now = Date.now();
      const job: ExecJob = {
        ...run,
        id: genId('job'),
        sessionId,
        channel,
        notifyOnDone,
        watchdogMs: Math.max(0, watchdogMs || 0),
        status: 'running',
        code: null,
        signal: null,
        killRequested: false,
        startAt: now,
        endAt: 0,
        reportedLen: buf.totalLen,
        lastReportAt: now,
        waiters: new Set(),
        logger,
      };
      jobs.set(job.id, job);
      logger?.info(EVENTS.tool.jobStart, { id: job.id, pid: child.pid, command: command.slice(0, 200), cwd, detached });
      child.once('close', (code, signal) => finalize(job, code, signal));
      child.on('error', () => finalize(job, -1, null));
      armWatchdog(job);
      return job;
    },

    kill(id) {
      const job = jobs.get(id) ?? null;
      if (!job || !isRunning(job)) return job;
      job.killRequested = true;
      job.logger?.info(EVENTS.tool.jobKill, { id });
      killTree(job.child, job.detached, 'SIGTERM');
      setTimeout(() => {
        if (isRunning(job)) endByForce(job);
      }, KILL_GRACE_MS).unref();
      return job;
    },

    wait: waitFor,

    readNew(job) {
      const from = job.reportedLen;
      job.reportedLen = job.buf.totalLen;
      armWatchdog(job);
      return outputSince(job.buf, from);
    },

    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

async function waitFor(job: ExecJob, timeoutMs: number, signal?: AbortSignal): ReturnType<JobManager['wait']> {
  if (!isRunning(job)) return 'done';
  if (signal?.aborted) return 'aborted';
  const { promise, resolve } = Promise.withResolvers<'done' | 'timeout' | 'aborted'>();
  const onDone = () => resolve('done');
  const onAbort = () => resolve('aborted');
  const timer = setTimeout(() => resolve('timeout'), timerDelay(timeoutMs));
  job.waiters.add(onDone);
  signal?.addEventListener('abort', onAbort);
  return promise.finally(() => {
    clearTimeout(timer);
    job.waiters.delete(onDone);
    signal?.removeEventListener('abort', onAbort);
  });
}

/** The jobs of this process: what `exec` uses by default, and what hosts watch. */
export const sharedJobs = createJobManager();
