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

export function queueStatus(jobs: Iterable<JobState>, failures: readonly IndexJobView[]): IndexQueueStatus {
  const { running = [], pending = [] } = Object.groupBy(jobs, ({ state }) => state);
  const live = [...running, ...pending.slice(0, SNAPSHOT_ITEMS)].map(jobView);
  const items = [...live, ...failures.slice(0, SNAPSHOT_ITEMS)];
  return { pending: pending.length, running: running.length, failed: failures.length, items };
}

function statusNotice(jobs: JobState[], failures: readonly IndexJobView[]): IndexQueueNotice {
  const [live, failed] = [Map.groupBy(jobs, ({ kb }) => kb), Map.groupBy(failures, ({ kb }) => kb)];
  const bases = [...new Set([...live.keys(), ...failed.keys()])];
  const byKb = Object.fromEntries(bases.map((kb) => [kb, queueStatus(live.get(kb) ?? [], failed.get(kb) ?? [])]));
  return { ...queueStatus(jobs, failures), byKb };
}

export function createStatusNotices(
  jobs: () => JobState[],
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
