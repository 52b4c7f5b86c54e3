/** The current time in UTC, such as `2026-12-21T18:30:12.345Z`. */
export function nowIso(): string {
  return new Date().toISOString();
}

export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

export const DAY_MS = 86_400_000;

/** The time so many days before `now`, in the form of `nowIso`; never earlier than 1970. */
export function daysBefore(days: number, now = Date.now()): string {
  return new Date(Math.max(0, now - days * DAY_MS)).toISOString();
}
