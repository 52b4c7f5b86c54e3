import type { SecurityRow } from '../../../src/common/security-row.ts';
import { isRecord } from '../../../src/common/json.ts';
import { withBrowserToken } from '../../../web/app-kit/browser-token.ts';
import { fetchServer } from '../../../web/widgets/failed-response.ts';

export const RESULTS = ['allow', 'deny', 'ask', 'approved', 'rejected', 'sandbox_denied'] as const;
const MOST = 200;

/** Milliseconds; seconds are taken as such. 0 for what can't be read. */
export function recordTime(ts: unknown): number {
  if (typeof ts === 'number') return Number.isFinite(ts) ? (ts > 0 && ts < 1e12 ? ts * 1000 : ts) : 0;
  return Date.parse(String(ts ?? '')) || 0;
}

const two = (value: number) => String(value).padStart(2, '0');

/** The time, with the day in front if that isn't today. */
export function shownTime(ts: unknown, now = new Date()): string {
  const time = recordTime(ts);
  if (time === 0) return String(ts ?? '');
  const date = new Date(time);
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':');
  return date.toDateString() === now.toDateString()
    ? clock
    : `${two(date.getMonth() + 1)}-${two(date.getDate())} ${clock}`;
}

export async function loadRecords(result: string): Promise<SecurityRow[]> {
  const query = new URLSearchParams({ limit: String(MOST), ...(result && { result }) });
  const response = await fetchServer(withBrowserToken(`/api/security/events?${query}`));
  // An older server has no such list.
  if (response.status === 404) return [];
  if (!response.ok) throw new Error(response.statusText || String(response.status));
  const answer: unknown = await response.json().catch(() => null);
  const events = isRecord(answer) && Array.isArray(answer.events) ? (answer.events as SecurityRow[]) : [];
  return events.toSorted((a, b) => recordTime(b.ts) - recordTime(a.ts)).slice(0, MOST);
}
