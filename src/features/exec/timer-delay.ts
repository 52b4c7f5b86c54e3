const LONGEST_DELAY_MS = 2 ** 31 - 1;

/** A delay that a timer can hold: a longer one would fire at once, the opposite of what a huge time-out means. */
export function timerDelay(ms: number): number {
  return Math.min(Math.max(ms, 1), LONGEST_DELAY_MS);
}
