import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';
import { DAY_MS } from '../../../src/common/time.ts';

const DAY_BUCKETS = ['today', 'yesterday', 'earlier'] as const;

export type DayBucket = (typeof DAY_BUCKETS)[number];

export function sessionDayBucket(time: string | undefined, now = new Date()): DayBucket {
  const midnight = (date: Date) => new Date(date).setHours(0, 0, 0, 0);
  // Rounded, since a day on which the clocks change has 23 or 25 hours.
  const daysAgo = Math.round((midnight(now) - midnight(new Date(time || 0))) / DAY_MS);
  return daysAgo <= 0 ? 'today' : daysAgo === 1 ? 'yesterday' : 'earlier';
}

/** One group for each day that has rows, which keep their order. */
export function groupSessionsByDay<Row extends { lastTime?: string }>(
  rows: readonly Row[],
  labels: Partial<Record<DayBucket, string>> = {},
  now = new Date(),
) {
  const byDay = Object.groupBy(rows, (row) => sessionDayBucket(row.lastTime, now));
  return DAY_BUCKETS.flatMap((key) => (byDay[key] ? { key, label: labels[key] ?? key, items: byDay[key] } : []));
}

export function sessionTitle(row: Partial<SessionListRow>): string {
  return (row.displayTitle || row.title || row.lastUserMessage || '').trim();
}
