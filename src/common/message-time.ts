import { localDayKey, twoDigits } from './time.ts';

/** Local `YYYY-MM-DD HH:MM:SS`, or '' when the value is no time. */
export function localTimeText(value: string | number | null | undefined): string {
  const date = new Date(value || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  return `${localDayKey(date)} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')}`;
}

/** A time stamp for a row of text; what does not parse is shown as it is, cut to the same width. */
export function formatMessageTime(value: string | number | null | undefined): string {
  return localTimeText(value) || String(value || '-').slice(0, 19);
}
