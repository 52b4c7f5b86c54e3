/** Timers overflow beyond this, and then fire at once. */
const LONGEST_DELAY_MS = 2 ** 31 - 1;

/** Fires after `ms`. Its timer does not keep the process alive. */
export function timeoutSignal(ms: number): AbortSignal {
  return AbortSignal.timeout(Math.min(Math.max(0, Math.ceil(ms)), LONGEST_DELAY_MS));
}

/** Fires as soon as any of the given signals does, and leaves no listener on one that lives longer. */
export function mergeAbortSignals(signals: readonly (AbortSignal | undefined)[]): AbortSignal {
  return AbortSignal.any(signals.filter((signal) => signal !== undefined));
}
