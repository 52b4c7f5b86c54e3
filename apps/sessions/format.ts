import { isSameDay } from '../../web/app-kit/times.ts';

const LONGEST_PATH = 36;

/** The end of a long path, which tells more than its beginning. */
export const shortPath = (path: string): string =>
  path.length > LONGEST_PATH ? `…${path.slice(1 - LONGEST_PATH)}` : path;

/** The clock for today, and the day with it for any other. */
export function fmtTime(iso: string | undefined, locale: string, now = new Date()): string {
  if (!iso) return '';
  const time = new Date(iso);
  const clock = { hour: '2-digit', minute: '2-digit' } as const;
  return isSameDay(time, now)
    ? time.toLocaleTimeString(locale, clock)
    : time.toLocaleString(locale, { month: 'numeric', day: 'numeric', ...clock });
}
