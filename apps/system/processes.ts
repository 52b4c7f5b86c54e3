/*
 * Turns a snapshot into the rows of a process table, narrows them by kind and search text, and
 * counts what runs. A `processes` array in the snapshot is used alone; without it, jobs, services
 * and subagents are put together. A row carries its stop and restart as data that fits the
 * parameters of `act` in snapshot.ts, so nothing here sends a request. No state is kept, but
 * elapsed times depend on the moment of the call.
 */
import type { SystemActionName } from '../../src/common/protocol/payloads/system.ts';
import { fmtElapsed, shortSid } from './format.ts';
import type { Snapshot } from './snapshot.ts';
import type { Text } from './texts/texts.ts';

/**
 * 'all' lifts the restriction in `filterRows`. A row's kind is a plain string, so a kind that
 * isn't listed here shows up under 'all' only.
 */
export const PROC_KINDS = [
  'all',
  'job',
  'app',
  'runtime',
  'mcp',
  'driver',
  'browser',
  'live',
  'subagent',
  'asr',
] as const;
export type ProcKind = (typeof PROC_KINDS)[number];

interface Action {
  action: SystemActionName;
  question: string;
  /**
   * Services go by `name` and subagents by `id` with `parentSid`; the others need `id` alone.
   */
  target: { id?: string; name?: string; parentSid?: string };
}

export interface ProcessRow {
  /**
   * The prefixes keep equal ids of different lists apart: job 7 gives "job:7", and subagent 7 of
   * session s1 gives "sub:s1:7".
   */
  key: string;
  kind: string;
  name: string;
  sub: string;
  pid: number | null;
  status: string;
  elapsed: string;
  stop?: Action;
  restart?: Action;
}

/**
 * What is stopping has not ended yet, so it still counts.
 */
const isAlive = (status: string) => status === 'running' || status === 'stopping';

/** All that runs in the background, or what can be put together where the server keeps no list of it. */
export function processRows(info: Snapshot, t: Text): ProcessRow[] {
  // The lists get empty defaults, but `processes` gets none, since its absence picks the other
  // path. An empty array still counts as the server's list and gives no rows.
  const { processes, jobs = [], services = [], subagents = [] } = info as Partial<Snapshot>;
  if (Array.isArray(processes)) {
    return processes.map(({ id, kind, title, role, pid, status, startAt, endAt, canStop, canRestart }) => {
      const name = title || id;
      return {
        key: id,
        kind: kind || 'runtime',
        name,
        sub: role || id,
        pid: pid ?? null,
        status,
        elapsed: fmtElapsed(startAt, endAt),
        ...(canStop && {
          stop: { action: 'stop_process', question: t('stopConfirmProcess', { title: name }), target: { id } },
        }),
        ...(canRestart && {
          restart: { action: 'restart_process', question: t('restartConfirmProcess', { title: name }), target: { id } },
        }),
      };
    });
  }
  // A subagent without a usable start gets 0, which `fmtElapsed` takes as now, so it shows "0s".
  // With 90,000 ms between start and end it shows "1m 30s".
  return [
    ...jobs.map(({ id, command, pid, status, startAt, endAt, sessionId }): ProcessRow => ({
      key: `job:${id}`,
      kind: 'job',
      name: command || id,
      sub: sessionId ? `${id} · ${shortSid(sessionId)}` : id,
      pid,
      status,
      elapsed: fmtElapsed(startAt, endAt),
      ...(status === 'running' && {
        stop: { action: 'kill_job', question: t('stopConfirmJob', { id }), target: { id } },
      }),
    })),
    ...services.map(({ name, pid, channels, stopping }): ProcessRow => ({
      key: `svc:${name}`,
      kind: 'app',
      name,
      sub: channels ? `${channels} ch` : '',
      pid,
      status: stopping ? 'stopping' : 'running',
      elapsed: '—',
      ...(!stopping && {
        stop: { action: 'stop_service', question: t('stopConfirmService', { name }), target: { name } },
      }),
    })),
    ...subagents.map(({ id, name, status, parentSid, startedAt, endedAt }): ProcessRow => ({
      key: `sub:${parentSid}:${id}`,
      kind: 'subagent',
      name: name || id,
      sub: `${shortSid(parentSid)} · ${id}`,
      pid: null,
      status,
      elapsed: fmtElapsed(Number(startedAt) || 0, Number(endedAt) || 0),
      ...(status === 'running' && {
        stop: {
          action: 'kill_subagent',
          question: t('stopConfirmSubagent', { name: name || id }),
          target: { parentSid, id },
        },
      }),
    })),
  ];
}

export function filterRows(rows: readonly ProcessRow[], kind: ProcKind, search: string): ProcessRow[] {
  const wanted = search.trim().toLowerCase();
  return rows.filter((row) => {
    if (kind !== 'all' && row.kind !== kind) return false;
    // The fields are searched as one text, such as "web web 4120 running app", so "412" finds the
    // row and so does "4120 running". A null pid joins as nothing, and an empty search matches
    // every row.
    return [row.name, row.sub, row.pid, row.status, row.kind].join(' ').toLowerCase().includes(wanted);
  });
}

/**
 * Without the server's list, services count whole, because their rows are either running or
 * stopping. One running job among three, plus two services, gives 3.
 */
export function runningCount({ processes, jobs = [], services = [], subagents = [] }: Partial<Snapshot>): number {
  if (Array.isArray(processes)) return processes.filter(({ status }) => isAlive(status)).length;
  const running = (list: readonly { status: string }[]) => list.filter(({ status }) => status === 'running').length;
  return running(jobs) + services.length + running(subagents);
}
