import { clamp } from './clamp.ts';

/** The current time in UTC, such as `2026-12-21T18:30:12.345Z`. */
export function nowIso(): string {
  return new Date().toISOString();
}

export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

const LONGEST_DELAY_MS = 2 ** 31 - 1;

/** A delay that a timer can hold: a longer one would fire at once, the opposite of what a huge time-out means. */
export function timerDelay(ms: number): number {
  return clamp(ms, 1, LONGEST_DELAY_MS);
}

export const DAY_MS = 86_400_000;

/** The time so many days before `now`, in the form of `nowIso`; never earlier than 1970. */
export function daysBefore(days: number, now = Date.now()): string {
  return new Date(Math.max(0, now - days * DAY_MS)).toISOString();
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

/** `YYYY-MM-DD` of the local calendar. */
export function localDayKey(date = new Date()): string {
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join('-');
}
