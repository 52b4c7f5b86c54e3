export function isSameDay(a: Date, b: Date): boolean {
  return a.toDateString() === b.toDateString();
}

/** The time to the second when it is today's, and otherwise the date with hour and minute. */
export function fmtTime(iso: string | undefined, locale: string, now = new Date()): string {
  if (!iso) return '—';
  const time = new Date(iso);
  const clock = { hour: '2-digit', minute: '2-digit' } as const;
  return isSameDay(time, now)
    ? time.toLocaleTimeString(locale, { ...clock, second: '2-digit' })
    : time.toLocaleString(locale, { year: 'numeric', month: 'numeric', day: 'numeric', ...clock });
}
