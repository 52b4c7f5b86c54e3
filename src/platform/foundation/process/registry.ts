/*
 * Keeps the records of long-lived processes in one map per registry and passes stop and restart
 * requests to the callbacks stored with them. A report is merged over the earlier record, or over
 * defaults for a new id, and the result replaces the old object in the map. Callers get views
 * without the callbacks. Control requests answer with a result object instead of throwing when a
 * callback fails.
 */
import { errorMessage } from '../../../common/errors.ts';
import { PROCESS_KINDS, type ProcessView } from '../../../common/process-view.ts';
import { EVENTS } from '../log/events.ts';
import type { Logger } from '../log/logger.ts';

type Control = (() => unknown) | null;

interface ProcessRecord extends ProcessView {
  stop?: Control;
  restart?: Control;
}

/** What a creator says about its process. A field that is left out keeps its earlier value. */
export type ProcessPatch = { [Field in keyof Omit<ProcessRecord, 'id'>]?: ProcessRecord[Field] | null };

export type ProcessRegistration = ProcessPatch & { id: string };

/**
 * `notFound` and `notSupported` mean that no callback was run; `error` means that one ran and
 * failed.
 */
export type ControlResult =
  | { ok: true; id: string }
  | { ok: false; notFound: true }
  | { ok: false; notSupported: true }
  | { ok: false; id: string; error: string };

export type ProcessRegistry = ReturnType<typeof createProcessRegistry>;

/**
 * The base that a first registration is merged over. `canStop` starts as true, yet `stop` still
 * refuses until there is a callback as well.
 */
function newRecord(id: string): ProcessRecord {
  return {
    id,
    kind: 'runtime',
    title: id,
    role: '',
    pid: null,
    status: 'running',
    startAt: Date.now(),
    endAt: 0,
    canStop: true,
    canRestart: false,
    meta: {},
  };
}

/**
 * Builds a new record and leaves `prev` as it was. The defaults in the destructuring apply to
 * undefined only, so null gets through: it clears the pid, `endAt` and `meta`, turns a flag off
 * and drops a callback. For kind, title, role, status and `startAt`, null keeps the earlier value,
 * as does a kind that is not in the list.
 */
function merge(prev: ProcessRecord, patch: ProcessPatch): ProcessRecord {
  const { pid = prev.pid, endAt = prev.endAt, meta = prev.meta } = patch;
  const { canStop = prev.canStop, canRestart = prev.canRestart, stop = prev.stop, restart = prev.restart } = patch;
  return {
    id: prev.id,
    kind: PROCESS_KINDS.find((kind) => kind === patch.kind) ?? prev.kind,
    title: patch.title ?? (prev.title || prev.id),
    role: patch.role ?? prev.role,
    pid: pid || null,
    status: patch.status || prev.status,
    startAt: patch.startAt || prev.startAt,
    endAt: endAt ?? 0,
    canStop: Boolean(canStop),
    canRestart: Boolean(canRestart),
    meta: meta ?? {},
    stop,
    restart,
  };
}

/**
 * The copy is shallow: `meta` is the same object as in the record.
 */
function publicView({ stop, restart, ...view }: ProcessRecord): ProcessView {
  return view;
}

async function runControl(id: string, control: () => unknown): Promise<ControlResult> {
  try {
    // Awaiting inside the `try` catches a callback that throws at once as well as one whose
    // promise rejects. What it returns is ignored.
    await control();
    return { ok: true, id };
  } catch (error) {
    return { ok: false, id, error: errorMessage(error) };
  }
}

/**
 * The table of a host's long-lived processes. Whoever started a thing stops it: the registry only hands requests
 * back to the creator's callbacks, and never signals a process by its id.
 */
export function createProcessRegistry({ logger }: { logger?: Logger } = {}) {
  // A map keeps the place of a key that is set again, so `list` stays in the order of first
  // registration.
  const records = new Map<string, ProcessRecord>();

  function store(record: ProcessRecord): ProcessView {
    records.set(record.id, record);
    return publicView(record);
  }

  /** Adds a record, or merges into the one with the same id. */
  function register(registration: ProcessRegistration): ProcessView {
    const id = registration.id.trim();
    if (!id) throw new Error('process id required');
    // Looked up before storing, since it decides afterwards whether this counts as a spawn.
    const prev = records.get(id);
    const view = store(merge(prev ?? newRecord(id), registration));
    if (!prev) logger?.info(EVENTS.process.spawn, { id, kind: view.kind, pid: view.pid });
    return view;
  }

  // Unlike `register`, this never creates a record, so a late report cannot bring back a process
  // that was unregistered.
  function update(id: string, patch: ProcessPatch): ProcessView | null {
    const prev = records.get(id);
    return prev ? store(merge(prev, patch)) : null;
  }

  function unregister(id: string): boolean {
    const record = records.get(id);
    if (record) logger?.info(EVENTS.process.exit, { id, kind: record.kind, pid: record.pid });
    return records.delete(id);
  }

  function list(): ProcessView[] {
    return Array.from(records.values(), publicView);
  }

  function get(id: string): ProcessView | null {
    const record = records.get(id);
    return record ? publicView(record) : null;
  }

  /** After a successful stop the status stays "stopping" until the creator reports again. */
  async function stop(id: string): Promise<ControlResult> {
    const record = records.get(id);
    if (!record) return { ok: false, notFound: true };
    if (!record.canStop || !record.stop) return { ok: false, notSupported: true };
    update(id, { status: 'stopping' });
    const result = await runControl(id, record.stop);
    // Merges into whatever record is there now, not the one read at the start. Reports made during
    // the wait are kept, and an id removed meanwhile stays removed.
    if (!result.ok) update(id, { status: 'error' });
    return result;
  }

  // Leaves the status alone; the creator reports what becomes of the process.
  async function restart(id: string): Promise<ControlResult> {
    const record = records.get(id);
    if (!record) return { ok: false, notFound: true };
    if (!record.canRestart || !record.restart) return { ok: false, notSupported: true };
    return runControl(id, record.restart);
  }

  return { register, update, unregister, list, get, stop, restart };
}
