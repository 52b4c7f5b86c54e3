import type { Activity, ActivityTotals } from '../../../src/common/knowledge/records.ts';
import type { KbStats, RetrieverStats } from '../../../src/common/knowledge/statistics.ts';

type Counts = Readonly<Record<string, unknown>>;

const DAY_MS = 86_400_000;

const numberAt = (map: Counts, key: string) => Number(map[key]) || 0;

/** One value for each month up to the present one. No earlier month that has one is left out. Months and days begin with those of UTC, by which the server counts. */
export function padMonths(map: Counts = {}, n = 12, now = new Date()): { month: string; value: number }[] {
  const monthOf = (year: number, month: number) => new Date(Date.UTC(year, month, 1));
  const keyOf = (date: Date) => date.toISOString().slice(0, 7);
  const first = keyOf(monthOf(now.getUTCFullYear(), now.getUTCMonth() - n + 1));
  const known = Object.keys(map).filter((key) => /^\d{4}-\d{2}$/.test(key));
  const [year = 0, month = 1] = ([first, ...known].toSorted()[0] ?? first).split('-').map(Number);
  const points: { month: string; value: number }[] = [];
  for (let date = monthOf(year, month - 1); date <= now;) {
    points.push({ month: keyOf(date), value: numberAt(map, keyOf(date)) });
    date = monthOf(date.getUTCFullYear(), date.getUTCMonth() + 1);
  }
  return points;
}

/** One value for each of the last days, today included. */
export function padDays(map: Counts = {}, n = 30, now = new Date()): { day: string; value: number }[] {
  return Array.from({ length: n }, (_, at) => {
    const day = new Date(now.getTime() - (n - 1 - at) * DAY_MS).toISOString().slice(0, 10);
    return { day, value: numberAt(map, day) };
  });
}

/** The totals that are shown. */
export const ACTIVITY_KEYS = ['views', 'visitors', 'edits'] as const satisfies readonly (keyof ActivityTotals)[];

type ActivityAnswer = { totals?: Partial<ActivityTotals>; byDay?: Record<string, Partial<ActivityTotals>> } & Partial<
  Pick<Activity, 'top'>
>;

export function activityView({ totals, byDay, top }: ActivityAnswer = {}, days = 30, now = new Date()) {
  const rows = ACTIVITY_KEYS.map((key) => ({ key, value: totals?.[key] ?? 0 }));
  const views = Object.fromEntries(Object.entries(byDay ?? {}).map(([day, counts]) => [day, counts.views ?? 0]));
  return { rows, trend: padDays(views, days, now), top: top ?? [], any: rows.some(({ value }) => value > 0) };
}

/** How much of a base searches can find. Its retrievers index the same entries, so the best of them counts. */
export function indexCoverage(stats?: { store?: Partial<KbStats['store']>; index?: readonly RetrieverStats[] } | null) {
  const { store, index = [] } = stats ?? {};
  const sum = (key: 'chunks' | 'pending' | 'staleSegments') =>
    index.reduce((total, retriever) => total + (retriever[key] ?? 0), 0);
  const total = store?.entries ?? 0;
  const indexed = Math.min(total, Math.max(0, ...index.map(({ entries = 0 }) => entries)));
  return {
    total,
    indexed,
    chunks: sum('chunks'),
    pending: sum('pending'),
    stale: sum('staleSegments'),
    model: index.find(({ model }) => model)?.model ?? '',
    ratio: total > 0 ? indexed / total : 0,
  };
}
