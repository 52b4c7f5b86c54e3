/*
 * Keeps a short history of log events in memory, bounded by both age and number. `record` drops
 * events that aren't admitted and copies only finite numbers and a known phase from the detail, so
 * free text never gets in. Recording and taking a snapshot both trim the list first or last, which
 * keeps the limits true even after a quiet spell.
 */
import { isOneOf } from '../../../common/json.ts';
import { EVENTS, type LogEvent } from '../../../platform/foundation/log/events.ts';

export const UPDATE_PHASES = [
  'idle',
  'checking',
  'available',
  'downloading',
  'latest',
  'ready',
  'installing',
  'error',
] as const;
export type UpdatePhase = (typeof UPDATE_PHASES)[number];

/** What happened and when, in numbers alone: nothing of what the user wrote, or where. */
export interface DiagnosticEvent extends Partial<Record<(typeof NUMBERS)[number], number>> {
  time: number;
  event: LogEvent;
  phase?: UpdatePhase;
}

export interface DiagnosticSnapshot {
  since: number;
  until: number;
  events: DiagnosticEvent[];
}

export interface DiagnosticBuffer {
  record(event: LogEvent, detail?: object): void;
  snapshot(): DiagnosticSnapshot;
  clear(): void;
}

const NUMBERS = ['status', 'ms', 'attempt', 'exitCode'] as const;
const MAX_ENTRIES = 200;
const MAX_AGE_MS = 15 * 60_000;

/**
 * `process` and `error` are event groups here, and `process` hides Node's global throughout this
 * module.
 */
const { agent, llm, fetch, tool, knowledge, desktop, process, error } = EVENTS;
/**
 * The three spread groups admit whatever is added to them later; an event of another group has to
 * be listed by name.
 */
const ADMITTED: ReadonlySet<LogEvent> = new Set([
  ...Object.values(desktop),
  ...Object.values(process),
  ...Object.values(error),
  agent.turnStart,
  agent.turnEnd,
  agent.turnAborted,
  llm.error,
  llm.retry,
  llm.response,
  fetch.error,
  fetch.response,
  tool.error,
  tool.denied,
  tool.jobExit,
  knowledge.serviceError,
  knowledge.dbError,
]);

/** Remembers the latest of the log's events for a feedback report. */
export function createDiagnosticBuffer({ now = Date.now } = {}): DiagnosticBuffer {
  const started = now();
  let entries: DiagnosticEvent[] = [];

  // Relies on entries being in order of time. With 250 entries of which the first 10 are too old,
  // the slice starts at max(10, 50) and keeps the last 200.
  function trim(): void {
    const oldest = now() - MAX_AGE_MS;
    const fresh = entries.findIndex(({ time }) => time >= oldest);
    entries = fresh < 0 ? [] : entries.slice(Math.max(fresh, entries.length - MAX_ENTRIES));
  }

  return {
    record(event, detail = {}) {
      if (!ADMITTED.has(event)) return;
      const given: Partial<Record<string, unknown>> = { ...detail };
      const entry: DiagnosticEvent = { time: now(), event };
      for (const name of NUMBERS) {
        const value = given[name];
        // Leaves out `NaN`, infinities and numbers given as strings.
        if (typeof value === 'number' && Number.isFinite(value)) entry[name] = value;
      }
      if (isOneOf(UPDATE_PHASES, given.phase)) entry.phase = given.phase;
      entries.push(entry);
      trim();
    },
    snapshot() {
      trim();
      const until = now();
      // Twenty minutes after the start `since` lies at minute five; after ten minutes it is the
      // start itself. The entries are copied, so changing a snapshot leaves the buffer as it is.
      return { since: Math.max(started, until - MAX_AGE_MS), until, events: entries.map((entry) => ({ ...entry })) };
    },
    clear() {
      entries = [];
    },
  };
}
