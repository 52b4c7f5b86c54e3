/** The current time in UTC, such as `2026-12-21T18:30:12.345Z`. */
export function nowIso(): string {
  return new Date().toISOString();
}

export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
