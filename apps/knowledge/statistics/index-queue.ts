import type { IndexQueueNotice, IndexQueueStatus } from '../../../src/common/knowledge/base.ts';

type Counts = Partial<Pick<IndexQueueStatus, 'pending' | 'running'>> | null | undefined;

/** The jobs that wait or run. */
export const indexQueueCount = (queue: Counts): number => (queue?.pending ?? 0) + (queue?.running ?? 0);

export const indexQueueActive = (queue: Counts): boolean => indexQueueCount(queue) > 0;

/** What a window shows of the queue: the jobs of its base, or of all. */
export function indexQueueForView(
  { pending = 0, running = 0, failed = 0, items = [], byKb }: Partial<IndexQueueNotice>,
  { kbId = '', all = false }: { kbId?: string; all?: boolean },
): IndexQueueStatus {
  if (all || !kbId) return { pending, running, failed, items };
  // The list holds only the first jobs of all bases, so a busy base can be missing from it.
  if (byKb) return byKb[kbId] ?? { pending: 0, running: 0, failed: 0, items: [] };
  const own = items.filter(({ kb }) => kb === kbId);
  const count = (state: string) => own.filter((item) => item.state === state).length;
  return { pending: count('pending'), running: count('running'), failed: count('failed'), items: own };
}
