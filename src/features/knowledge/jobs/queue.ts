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

export const INDEX_BATCH_MAX = 50;

const jobKey = (kb: string, id: string, phase: IndexPhase) =>
  [kb, isOneOf(KB_PHASES, phase) ? '*' : id, phase].join('\0');
const union = (first: string[], second?: readonly string[]) => (second ? [...new Set([...first, ...second])] : first);

export type IndexQueue = ReturnType<typeof createIndexQueue>;

/** Does the derived work of all bases in the background, one job at a time. Requests for the same work merge. */
export function createIndexQueue({ processJob, processIndexBatch, onStatus, logger }: QueueSetup = {}) {
  /** In the order of their turn. */
  const jobs = new Map<string, IndexJob>();
  /** Newest first. */
  const failures: IndexJobView[] = [];
  const waiters = new Set<() => void>();
  const notices = createStatusNotices(() => jobs.values(), failures, onStatus);
  let consuming = false;

  function newJob(key: string, kb: string, id: string, phase: IndexPhase): IndexJob {
    const job: IndexJob = {
      key,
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
    jobs.set(key, job);
    return job;
  }

  function enqueue({ kb, id = '*', title, phase = 'index', extract, ids, full }: JobRequest): IndexJob {
    const key = jobKey(kb, id, phase);
    const job = jobs.get(key) ?? newJob(key, kb, id, phase);
    job.title = title || job.title;
    job.extract = extract ?? job.extract;
    job.full ||= full === true;
    if (job.state === 'running') {
      job.again = true;
      job.nextIds = union(job.nextIds, ids);
    } else {
      job.ids = union(job.ids, ids);
      logger?.info(EVENTS.knowledge.indexQueue, { kb, id, phase });
      if (!consuming) void consume();
    }
    notices.sendSoon();
    return job;
  }

  async function consume(): Promise<void> {
    consuming = true;
    do {
      // Work that never waits for the outside would otherwise keep the event loop to itself.
      await nextTurn();
      const [next] = jobs.values();
      if (next) await run(groupOf(next));
      for (const wake of waiters) wake();
    } while (jobs.size > 0);
    consuming = false;
  }

  function groupOf(first: IndexJob): [IndexJob, ...IndexJob[]] {
    if (first.phase !== 'index' || !processIndexBatch) return [first];
    const alike = jobs.values().filter((job) => job !== first && job.kb === first.kb && job.phase === 'index');
    return [first, ...alike.take(INDEX_BATCH_MAX - 1)];
  }

  async function run(group: [IndexJob, ...IndexJob[]]): Promise<void> {
    const [first] = group;
    for (const job of group) job.state = 'running';
    notices.sendSoon();
    try {
      await (first.phase === 'index' && processIndexBatch ? processIndexBatch(group) : processJob?.(first));
      group.forEach(finish);
    } catch (error) {
      for (const job of group) fail(job, errorMessage(error));
    }
    notices.sendSoon();
  }

  function finish(job: IndexJob): void {
    const { key, kb, id, phase } = job;
    jobs.delete(key);
    if (!job.again) return logger?.info(EVENTS.knowledge.indexDone, { kb, id, phase });
    Object.assign(job, { state: 'pending', ids: job.nextIds, nextIds: [], again: false, cancelled: false });
    job.done = job.total = undefined;
    jobs.set(key, job);
  }

  function fail(job: IndexJob, error: string): void {
    const { key, kb, id, phase } = job;
    jobs.delete(key);
    failures.unshift({ ...jobView(job), state: 'failed', error });
    failures.splice(FAILED_KEEP);
    logger?.warn(EVENTS.knowledge.indexError, { kb, id, phase, error });
  }

  const jobsOf = (kb: string) => jobs.values().filter((job) => !kb || job.kb === kb);

  function dropPending(doomed: Iterable<IndexJob | undefined>): void {
    for (const job of doomed) if (job?.state === 'pending') jobs.delete(job.key);
    notices.sendSoon();
  }

  const idle = (kb = '', phases?: readonly IndexPhase[]) =>
    jobsOf(kb).every((job) => phases && !phases.includes(job.phase));
  const snapshot = (kb = '') => queueStatus(jobsOf(kb), kb ? failures.filter((job) => job.kb === kb) : failures);

  return {
    enqueue,
    /** Whether the base, or without one the whole queue, has no job (of these phases). */
    idle,
    snapshot,

    /** The job whose turn comes next. */
    upNext: () => jobs.values().find(({ state }) => state === 'pending'),

    /** Drops the pending jobs of one entry, or of all the base's entries. */
    cancel(kb: string, id?: string): void {
      if (id) dropPending([jobs.get(jobKey(kb, id, 'index')), jobs.get(jobKey(kb, id, 'extract'))]);
      else dropPending(jobsOf(kb).filter(({ phase }) => !isOneOf(KB_PHASES, phase)));
    },

    /** Drops every pending job of the base, or without one of all bases. */
    cancelKb: (kb = '') => dropPending(jobsOf(kb)),

    /** Drops the base's job of that phase, or asks it to stop. Tells whether there was one. */
    cancelPhase(kb: string, phase: (typeof KB_PHASES)[number]): boolean {
      const job = jobs.get(jobKey(kb, '*', phase));
      if (!job) return false;
      Object.assign(job, { cancelled: true, again: false, nextIds: [] });
      dropPending([job]);
      return true;
    },

    /** Waits until `idle`, or for `timeoutMs` if that is given. Never fails. */
    async flush(
      kb = '',
      { phases, timeoutMs }: { phases?: readonly IndexPhase[]; timeoutMs?: number } = {},
    ): Promise<IndexQueueStatus> {
      if (idle(kb, phases)) return snapshot(kb);
      const { promise, resolve } = Promise.withResolvers<void>();
      const wake = () => idle(kb, phases) && resolve();
      const timer = timeoutMs ? setTimeout(resolve, timeoutMs) : undefined;
      waiters.add(wake);
      await promise;
      waiters.delete(wake);
      clearTimeout(timer);
      return snapshot(kb);
    },
  };
}
