/*
 * Starts child agents, follows each one's single turn to its end and keeps a record of the
 * outcome. `fork` checks the limits, registers a record and starts the turn; when the turn
 * returns, `settle` fixes the status, tells the listeners and prunes old records. The `records`
 * map is the shared state, and callers of `list`, `get` and `awaitChildren` receive snapshots of
 * it. Each child's harness has a supervisor of its own, so the pools form a tree that `killDeep`,
 * `runningSession` and `dispose` walk down.
 */
import { errorMessage, toError } from '../../common/errors.ts';
import type { SubagentEvent } from '../../common/protocol/payloads/turn.ts';
import { preview } from '../../common/shorten.ts';
import type { SubagentSnapshot } from '../../common/subagent.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { waitAtMost } from '../../platform/foundation/waiting.ts';
import type { Session } from '../sessions/session.ts';
import type { TurnResult } from '../turn/contract.ts';
import {
  type AwaitedChildren,
  type KillResult,
  SubagentLimitError,
  type SubagentLimits,
  type SubagentSpec,
} from './records.ts';

/**
 * Running children are never dropped to meet this number, so the map can exceed it.
 */
const MAX_RECORDS = 40;
const PREVIEW_CHARS = 160;

/**
 * Keyed by the final status: an abort that nobody requested through `kill` is logged as an error.
 */
const END_EVENTS = {
  done: EVENTS.subagent.end,
  killed: EVENTS.subagent.kill,
  error: EVENTS.subagent.error,
  aborted: EVENTS.subagent.error,
};

export interface ChildHandle {
  sessionId: string;
  harness: { readonly session: Session; readonly supervisor: Supervisor };
  /** Runs the child's one turn. */
  start(signal: AbortSignal): Promise<TurnResult>;
}

export interface SubagentRecord extends Omit<SubagentSnapshot, 'ms'> {
  harness: ChildHandle['harness'];
  abort: AbortController;
  killRequested: boolean;
  /** Someone has waited for it, so its end needs to wake nobody. */
  awaited: boolean;
  /** Completes once the record is settled, and never fails. */
  promise: Promise<void>;
}

export interface SupervisorOptions {
  createChild(spec: SubagentSpec & { depth: number }): ChildHandle;
  getLimits(): SubagentLimits;
  /** The depth of the parent; 0 is the top. */
  depth?: number;
  logger?: Logger;
  emitEvent?(event: SubagentEvent): void;
  onSettled?(child: SubagentSnapshot, meta: { awaited: boolean }): void;
}

/** The pool of one harness's sub-agents. */
export interface Supervisor {
  /** Starts a child, which has begun its turn by the time this returns. */
  fork(spec: SubagentSpec): SubagentRecord;
  /** Waits for the named children, or for all; a `timeoutMs` of 0 waits without limit. */
  awaitChildren(ids?: string | readonly string[], timeoutMs?: number): Promise<AwaitedChildren>;
  await: Supervisor['awaitChildren'];
  /** Forks every spec that can be forked, and waits for those. */
  run(
    specs: readonly SubagentSpec[],
    timeoutMs?: number,
  ): Promise<Omit<AwaitedChildren, 'notFound'> & { errors: { name: string; code: string; error: string }[] }>;
  /** Asks a child to stop; it settles as "killed" when its turn returns. */
  kill(id: string): KillResult;
  /** As `kill`, at any depth. */
  killDeep(id: string): KillResult;
  /** Whether that session belongs to a running child, at any depth. */
  runningSession(id: string): boolean;
  /** Newest first. */
  list(): SubagentSnapshot[];
  get(id: string): SubagentSnapshot | null;
  /** Kills every running child, at any depth. The supervisor stays usable. */
  dispose(): void;
  getLimits(): SubagentLimits;
  readonly size: number;
}

export function createSupervisor(options: SupervisorOptions): Supervisor {
  const { getLimits, logger, emitEvent, depth = 0 } = options;
  const records = new Map<string, SubagentRecord>();
  const all = () => [...records.values()];

  function fork(spec: SubagentSpec): SubagentRecord {
    const { maxDepth, maxParallel } = getLimits();
    // With a `maxDepth` of 2, parents at depth 0 and 1 may fork, and one at depth 2 may not, since
    // 3 > 2.
    if (depth + 1 > maxDepth) throw new SubagentLimitError('max_depth');
    // Ended records stay in the map but take no slot. A killed child holds its slot until its turn
    // has returned.
    if (all().filter(isRunning).length >= maxParallel) throw new SubagentLimitError('max_parallel');

    // If this throws, nothing has been registered or announced yet.
    const child = options.createChild({ ...spec, depth: depth + 1 });
    const record = newRecord(child, spec);
    const { id, name, dir } = record;
    // Registered before the event goes out, so a listener can already look the child up.
    records.set(id, record);
    logger?.info(EVENTS.subagent.fork, { id, sessionId: id, name, dir: dir || undefined, depth: depth + 1 });
    emitEvent?.({ subId: id, name, dir, phase: 'started', preview: preview(spec.task, PREVIEW_CHARS) });
    // `turnOf` turns a failed turn into a result, so the `catch` is there for errors thrown while
    // settling, for instance by a listener. It keeps `promise` from rejecting, which
    // `awaitChildren` relies on.
    record.promise = turnOf(child, record.abort.signal)
      .then((result) => settle(record, result))
      .catch((error: unknown) => logger?.warn(EVENTS.subagent.error, { id, error: errorMessage(error) }));
    return record;
  }

  function settle(record: SubagentRecord, turn: TurnResult): void {
    const { id, name, dir, harness, killRequested, awaited } = record;
    // The turn's own outcome decides. If a kill arrives too late and the turn still completes,
    // `aborted` is not set and the child counts as "done" despite `killRequested`.
    const status = turn.aborted ? (killRequested ? 'killed' : 'aborted') : turn.error ? 'error' : 'done';
    const error = turn.error ? errorMessage(turn.error) : '';
    const result = status === 'done' ? reportOf(harness.session) : '';
    // This comes before the listeners are told: the child no longer counts as running, so a
    // listener may fork into the freed slot, and the snapshot below gets its final duration.
    Object.assign(record, { status, error, result, endedAt: Date.now() });
    releaseLock(harness.session);

    const ended = snapshot(record);
    const detail = { id, sessionId: id, name, dir: dir || undefined, error: error || undefined, status, ms: ended.ms };
    logger?.info(END_EVENTS[status], detail);
    emitEvent?.({ subId: id, name, dir, phase: status, preview: error || preview(result, PREVIEW_CHARS) });
    // Runs before `promise` completes, so the owner hears of the end before those waiting for the
    // child resume.
    options.onSettled?.(ended, { awaited });
    prune();
  }

  function prune(): void {
    const oldestFirst = all()
      .filter((record) => !isRunning(record))
      .sort((a, b) => a.endedAt - b.endedAt);
    // With 43 records of which 2 are running, the 3 that ended first are deleted. When there are
    // 40 or fewer, the slice is empty.
    for (const { id } of oldestFirst.slice(0, Math.max(0, records.size - MAX_RECORDS))) records.delete(id);
  }

  async function awaitChildren(ids?: string | readonly string[], timeoutMs = 0): Promise<AwaitedChildren> {
    // Brings the three forms together: undefined becomes an empty list, a single id a list of one.
    const named = [ids ?? []].flat();
    // Unknown ids are skipped silently as long as at least one is known. An empty list means all
    // children.
    const targets = named.length > 0 ? named.flatMap((id) => records.get(id) ?? []) : all();
    if (targets.length === 0) return { children: [], timedOut: false, notFound: ids !== undefined };

    // Set before the wait, so that a child ending during it is already reported as awaited. The
    // mark stays after a timeout.
    for (const target of targets) target.awaited = true;
    await waitAtMost(Promise.all(targets.map(({ promise }) => promise)), timeoutMs);
    return { children: targets.map(snapshot), timedOut: targets.some(isRunning), notFound: false };
  }

  function kill(id: string): KillResult {
    const record = records.get(id);
    if (!record) return { ok: false, notFound: true };
    if (!isRunning(record)) return { ok: false, status: record.status };
    // Set before the abort, because `settle` reads it to tell "killed" from "aborted". The status
    // stays "running" until then, so a second kill in between also returns `ok`.
    record.killRequested = true;
    record.abort.abort();
    return { ok: true };
  }

  return {
    fork,
    awaitChildren,
    await: awaitChildren,
    async run(specs, timeoutMs) {
      const ids: string[] = [];
      const errors = [];
      for (const spec of specs) {
        // One refused spec doesn't stop the rest. With room for two and three specs, two are
        // forked and the third is returned under `errors` as `max_parallel`. The loop never
        // awaits, so no slot is freed by a child settling on the way.
        try {
          ids.push(fork(spec).id);
        } catch (error) {
          const code = error instanceof SubagentLimitError ? error.code : '';
          errors.push({ name: spec.name ?? '', code, error: errorMessage(error) });
        }
      }
      // Needed because `awaitChildren` would take an empty list to mean all children.
      if (ids.length === 0) return { children: [], errors, timedOut: false };
      const { children, timedOut } = await awaitChildren(ids, timeoutMs);
      return { children, errors, timedOut };
    },
    kill,
    killDeep(id) {
      let result = kill(id);
      // Descends just while the id is unknown. A child found to have ended already gives its
      // status and stops the search.
      for (const { harness } of records.values()) if (result.notFound) result = harness.supervisor.killDeep(id);
      return result;
    },
    runningSession: (id) =>
      all().some((record) => (record.id === id ? isRunning(record) : record.harness.supervisor.runningSession(id))),
    list: () =>
      all()
        .map(snapshot)
        .sort((a, b) => b.startedAt - a.startedAt),
    get(id) {
      const record = records.get(id);
      return record ? snapshot(record) : null;
    },
    dispose() {
      for (const { id, harness } of records.values()) {
        // Does nothing for a child that has already ended.
        kill(id);
        // A child that has ended passes no abort on, but may have left children of its own running.
        harness.supervisor.dispose();
      }
    },
    getLimits,
    // A getter, so it stays current; it counts ended children that haven't been pruned yet.
    get size() {
      return records.size;
    },
  };
}

const isRunning = ({ status }: SubagentRecord) => status === 'running';

/**
 * The child's session id doubles as its record id, and as its name when the spec gives none or a
 * blank one. `promise` is a placeholder that `fork` replaces.
 */
function newRecord({ sessionId, harness }: ChildHandle, spec: SubagentSpec): SubagentRecord {
  return {
    id: sessionId,
    sessionId,
    name: spec.name?.trim() || sessionId,
    dir: spec.dir?.trim() ?? '',
    model: spec.model ?? '',
    status: 'running',
    startedAt: Date.now(),
    endedAt: 0,
    result: '',
    error: '',
    harness,
    abort: new AbortController(),
    killRequested: false,
    awaited: false,
    promise: Promise.resolve(),
  };
}

function snapshot(record: SubagentRecord): SubagentSnapshot {
  const { id, name, dir, model, status, sessionId, startedAt, endedAt, result, error } = record;
  // `endedAt` is 0 while the child runs, so the duration goes up to now. A child from 1000 to 4500
  // has 3500.
  const ms = (endedAt || Date.now()) - startedAt;
  return { id, name, dir, model, status, sessionId, startedAt, endedAt, ms, result, error };
}

async function turnOf(child: ChildHandle, signal: AbortSignal): Promise<TurnResult> {
  try {
    // The `await` brings a rejected turn into the `catch`. Such a result has no `aborted`, so it
    // settles as "error" even after a kill.
    return await child.start(signal);
  } catch (error) {
    return { error: toError(error) };
  }
}

/**
 * The last assistant message that isn't blank, or an empty text when there is none.
 */
function reportOf({ messages }: Session): string {
  return messages.findLast(({ role, content }) => role === 'assistant' && content.trim())?.content ?? '';
}

/**
 * Swallows a failure so that `settle` can go on to report the child's end.
 */
function releaseLock(session: Session): void {
  try {
    session.releaseLock();
  } catch {
    // A lock that stays behind goes stale when this process ends.
  }
}
