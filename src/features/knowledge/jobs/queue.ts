import { setImmediate as nextTurn } from 'node:timers/promises';
import { errorMessage } from '../../../common/errors.ts';
import { isOneOf } from '../../../common/json.ts';
import {
  type IndexJobView,
  type IndexPhase,
  type IndexQueueNotice,
  type IndexQueueStatus,
  KB_PHASES,
} from '../../../common/knowledge/base.ts';
import { nowIso } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { modalityOf } from '../extractors/file-types.ts';
import type { ExtractSpec } from '../kernel-api.ts';
import { createStatusNotices, FAILED_KEEP, type JobState, jobView, queueStatus } from './queue-status.ts';

export interface JobRequest {
  kb: string;
  /** Without it, the job concerns the whole base. */
  id?: string;
  title?: string;
  phase?: IndexPhase;
  extract?: ExtractSpec;
  /** The entries that a base's job works through. */
  ids?: readonly string[];
  full?: boolean;
}

export interface IndexJob extends JobState {
  key: string;
  lane: Lane;
  extract?: ExtractSpec;
  ids: string[];
  full: boolean;
  /** Requested again while running, with `nextIds` for that run. */
  again: boolean;
  nextIds: string[];
  /** A job that works in batches stops at the next. */
  cancelled: boolean;
  report: (done: number, total: number) => void;
}

interface QueueSetup {
  processJob?: (job: IndexJob) => Promise<unknown>;
  /** Takes the "index" jobs, several of one base at a time. */
  processIndexBatch?: (jobs: [IndexJob, ...IndexJob[]]) => Promise<unknown>;
  onStatus?: (notice: IndexQueueNotice) => void;
  logger?: Logger;
}

/**
 * What jobs mostly wait for: the index threads, the disk, or programs and models that take their time. Jobs of different
 * lanes run side by side, so that a saved note is soon found whatever else is being imported.
 */
const LANES = ['indexes', 'texts', 'conversions'] as const;
export type Lane = (typeof LANES)[number];

interface Scope {
  phases?: readonly IndexPhase[];
  lanes?: readonly Lane[];
}

const INDEX_BATCH_MAX = 50;
const TEXT_BATCH_MAX = 8;

function laneOf({ phase, extract }: JobRequest): Lane {
  if (phase === 'reextract') return 'conversions';
  if (phase !== 'extract') return 'indexes';
  return isOneOf(['text', 'code'], modalityOf(extract?.path ?? '')) ? 'texts' : 'conversions';
}

const jobKey = (kb: string, id: string, phase: IndexPhase) =>
  [kb, isOneOf(KB_PHASES, phase) ? '*' : id, phase].join('\0');
const union = (first: string[], second?: readonly string[]) => (second ? [...new Set([...first, ...second])] : first);

export type IndexQueue = ReturnType<typeof createIndexQueue>;

/** Does the derived work of all bases in the background, in each lane one job after another. The same requests merge. */
export function createIndexQueue({ processJob, processIndexBatch, onStatus, logger }: QueueSetup = {}) {
  /** In the order of their turn. */
  const lanes: Record<Lane, Map<string, IndexJob>> = { indexes: new Map(), texts: new Map(), conversions: new Map() };
  const busy = new Set<Lane>();
  const jobs = () => LANES.values().flatMap((lane) => lanes[lane].values());
  const jobWith = (key: string) => lanes.indexes.get(key) ?? lanes.texts.get(key) ?? lanes.conversions.get(key);
  /** Newest first. */
  const failures: IndexJobView[] = [];
  const waiters = new Set<() => void>();
  const notices = createStatusNotices(jobs, failures, onStatus);

  function newJob(key: string, kb: string, id: string, phase: IndexPhase, lane: Lane): IndexJob {
    const job: IndexJob = {
      key,
      lane,
      kb,
      id,
      title: '',
      phase,
      state: 'pending',
      queuedAt: nowIso(),
      ids: [],
      full: false,
      again: false,
      nextIds: [],
      cancelled: false,
      report(done, total) {
        Object.assign(job, { done, total });
        notices.sendNow();
      },
    };
    lanes[lane].set(key, job);
    return job;
  }

  function enqueue(request: JobRequest): IndexJob {
    const { kb, id = '*', title, phase = 'index', extract, ids, full } = request;
    const key = jobKey(kb, id, phase);
    const job = jobWith(key) ?? newJob(key, kb, id, phase, laneOf(request));
    job.title = title || job.title;
    job.extract = extract ?? job.extract;
    job.full ||= full === true;
    if (job.state === 'running') {
      job.again = true;
      job.nextIds = union(job.nextIds, ids);
    } else {
      job.ids = union(job.ids, ids);
      logger?.info(EVENTS.knowledge.indexQueue, { kb, id, phase });
      if (!busy.has(job.lane)) void consume(job.lane);
    }
    notices.sendSoon();
    return job;
  }

  async function consume(lane: Lane): Promise<void> {
    busy.add(lane);
    do {
      // Work that never waits for the outside would otherwise keep the event loop to itself.
      await nextTurn();
      const [next] = lanes[lane].values();
      if (next) await runWithAlike(next);
      for (const wake of waiters) wake();
    } while (lanes[lane].size > 0);
    busy.delete(lane);
  }

  async function runWithAlike(first: IndexJob): Promise<void> {
    const { kb, phase, lane } = first;
    const alike = lanes[lane].values().filter((job) => job !== first && job.kb === kb && job.phase === phase);
    if (phase === 'index' && processIndexBatch) {
      const batch: [IndexJob, ...IndexJob[]] = [first, ...alike.take(INDEX_BATCH_MAX - 1)];
      await run(batch, () => processIndexBatch(batch));
    } else {
      // The reading of small files is mostly waiting.
      const group = lane === 'texts' ? [first, ...alike.take(TEXT_BATCH_MAX - 1)] : [first];
      await Promise.all(group.map((job) => run([job], async () => processJob?.(job))));
    }
  }

  async function run(group: IndexJob[], work: () => Promise<unknown>): Promise<void> {
    for (const job of group) job.state = 'running';
    notices.sendSoon();
    try {
      await work();
      group.forEach(finish);
    } catch (error) {
      for (const job of group) fail(job, errorMessage(error));
    }
    notices.sendSoon();
  }

  function finish(job: IndexJob): void {
    const { key, lane, kb, id, phase } = job;
    lanes[lane].delete(key);
    if (!job.again) return logger?.info(EVENTS.knowledge.indexDone, { kb, id, phase });
    Object.assign(job, { state: 'pending', ids: job.nextIds, nextIds: [], again: false, cancelled: false });
    job.done = job.total = undefined;
    lanes[lane].set(key, job);
  }

  function fail(job: IndexJob, error: string): void {
    const { key, lane, kb, id, phase } = job;
    lanes[lane].delete(key);
    failures.unshift({ ...jobView(job), state: 'failed', error });
    failures.splice(FAILED_KEEP);
    logger?.warn(EVENTS.knowledge.indexError, { kb, id, phase, error });
  }

  const jobsOf = (kb: string) => jobs().filter((job) => !kb || job.kb === kb);

  function dropPending(doomed: Iterable<IndexJob | undefined>): void {
    for (const job of doomed) if (job?.state === 'pending') lanes[job.lane].delete(job.key);
    notices.sendSoon();
  }

  const idle = (kb = '', { phases, lanes: among }: Scope = {}) =>
    !jobsOf(kb).some((job) => (phases?.includes(job.phase) ?? true) && (among?.includes(job.lane) ?? true));
  const snapshot = (kb = '') => queueStatus(jobsOf(kb), kb ? failures.filter((job) => job.kb === kb) : failures);

  return {
    enqueue,
    /** Whether the base, or without one the whole queue, has no job (of these phases and lanes). */
    idle,
    snapshot,

    isExtracting: (kb: string, id: string) => jobWith(jobKey(kb, id, 'extract')) !== undefined,

    /** How many of the base's entries are waiting to be read or indexed. */
    countWaiting(kb: string): number {
      const waiting = jobsOf(kb).flatMap(({ phase, id, ids, done = 0 }) => {
        if (phase === 'index' || phase === 'extract') return [id];
        return phase === 'reextract' || phase === 'backfill' ? ids.slice(done) : [];
      });
      return new Set(waiting).size;
    },

    /** Drops the pending jobs of one entry, or of all the base's entries. */
    cancel(kb: string, id?: string): void {
      if (id) dropPending([jobWith(jobKey(kb, id, 'index')), jobWith(jobKey(kb, id, 'extract'))]);
      else dropPending(jobsOf(kb).filter(({ phase }) => !isOneOf(KB_PHASES, phase)));
    },

    /** Drops every pending job of the base, or without one of all bases. */
    cancelKb: (kb = '') => dropPending(jobsOf(kb)),

    /** Drops the base's job of that phase, or asks it to stop. Tells whether there was one. */
    cancelPhase(kb: string, phase: (typeof KB_PHASES)[number]): boolean {
      const job = jobWith(jobKey(kb, '*', phase));
      if (!job) return false;
      Object.assign(job, { cancelled: true, again: false, nextIds: [] });
      dropPending([job]);
      return true;
    },

    /** Waits until `idle`, or for `timeoutMs` if that is given. Never fails. */
    async flush(kb = '', { timeoutMs, ...scope }: Scope & { timeoutMs?: number } = {}): Promise<IndexQueueStatus> {
      if (idle(kb, scope)) return snapshot(kb);
      const { promise, resolve } = Promise.withResolvers<void>();
      const wake = () => idle(kb, scope) && resolve();
      const timer = timeoutMs ? setTimeout(resolve, timeoutMs) : undefined;
      waiters.add(wake);
      await promise;
      waiters.delete(wake);
      clearTimeout(timer);
      return snapshot(kb);
    },
  };
}
