// What the index queue shows of itself. However long it is, a status lists only a few jobs.
import type { IndexJobView, IndexQueueNotice, IndexQueueStatus } from '../../../common/knowledge/base.ts';

export const FAILED_KEEP = 50;
const SNAPSHOT_ITEMS = 20;
const EMIT_THROTTLE_MS = 30;

export interface JobState extends Omit<IndexJobView, 'error' | 'state'> {
  state: 'pending' | 'running';
}

export function jobView({ kb, id, title, phase, state, queuedAt, done, total }: JobState): IndexJobView {
  return { kb, id, title, phase, state, error: '', queuedAt, ...(total !== undefined && { done, total }) };
}

/** Counts jobs, and keeps those that a status lists. An import has it meet tens of thousands for every notice. */
class Tally {
  readonly #running: JobState[] = [];
  readonly #firstPending: JobState[] = [];
  #pending = 0;

  add(job: JobState): void {
    if (job.state === 'running') this.#running.push(job);
    else if (this.#pending++ < SNAPSHOT_ITEMS) this.#firstPending.push(job);
  }

  status(failures: readonly IndexJobView[]): IndexQueueStatus {
    const items = [...[...this.#running, ...this.#firstPending].map(jobView), ...failures.slice(0, SNAPSHOT_ITEMS)];
    return { pending: this.#pending, running: this.#running.length, failed: failures.length, items };
  }
}

export function queueStatus(jobs: Iterable<JobState>, failures: readonly IndexJobView[]): IndexQueueStatus {
  const tally = new Tally();
  for (const job of jobs) tally.add(job);
  return tally.status(failures);
}

function statusNotice(jobs: Iterable<JobState>, failures: readonly IndexJobView[]): IndexQueueNotice {
  const all = new Tally();
  const bases = new Map(failures.map(({ kb }) => [kb, new Tally()]));
  for (const job of jobs) {
    let base = bases.get(job.kb);
    if (!base) bases.set(job.kb, (base = new Tally()));
    base.add(job);
    all.add(job);
  }
  const byKb = [...bases].map(([kb, base]) => [kb, base.status(failures.filter((job) => job.kb === kb))]);
  return { ...all.status(failures), byKb: Object.fromEntries(byKb) };
}

export function createStatusNotices(
  jobs: () => Iterable<JobState>,
  failures: readonly IndexJobView[],
  onStatus?: (notice: IndexQueueNotice) => void,
) {
  let sentAt = -Infinity;
  let timer: NodeJS.Timeout | undefined;

  function sendNow(): void {
    clearTimeout(timer);
    timer = undefined;
    sentAt = performance.now();
    try {
      onStatus?.(statusNotice(jobs(), failures));
    } catch {
      // The work goes on whether or not it can be shown.
    }
  }

  /** A burst of changes gives a notice at once, and then one for each interval. */
  function sendSoon(): void {
    if (performance.now() - sentAt >= EMIT_THROTTLE_MS) sendNow();
    else timer ??= setTimeout(sendNow, EMIT_THROTTLE_MS).unref();
  }

  return { sendNow, sendSoon };
}
