import type { Activity, ActivityTotals } from '../../../src/common/knowledge/records.ts';
import type { KbStats, RetrieverStats } from '../../../src/common/knowledge/statistics.ts';

type Counts = Readonly<Record<string, unknown>>;

const two = (value: number) => String(value).padStart(2, '0');
const numberAt = (map: Counts, key: string) => Number(map[key]) || 0;

/** One value for each month up to the present one. No earlier month that has one is left out. */
export function padMonths(map: Counts = {}, n = 12, now = new Date()): { month: string; value: number }[] {
  const keyOf = (date: Date) => `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}`;
  const first = keyOf(new Date(now.getFullYear(), now.getMonth() - n + 1, 1));
  const known = Object.keys(map).filter((key) => /^\d{4}-\d{2}$/.test(key));
  const start = [first, ...known].toSorted()[0] ?? first;
  const points: { month: string; value: number }[] = [];
  const month = new Date(Number(start.slice(0, 4)), Number(start.slice(5)) - 1, 1);
  while (month <= now) {
    points.push({ month: keyOf(month), value: numberAt(map, keyOf(month)) });
    month.setMonth(month.getMonth() + 1);
  }
  return points;
}

/** One value for each of the last days, today included. */
export function padDays(map: Counts = {}, n = 30, now = new Date()): { day: string; value: number }[] {
  return Array.from({ length: n }, (_, at) => {
    const date = new Date(now.getFullYear(), now.getMonth(), now.getDate() - n + 1 + at);
    const day = `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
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
