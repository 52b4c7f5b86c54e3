import { timerDelay } from '../../common/time.ts';

/** Fires after `ms`. Its timer does not keep the process alive. */
export function timeoutSignal(ms: number): AbortSignal {
  return AbortSignal.timeout(timerDelay(Math.ceil(ms)));
}

/** Fires as soon as any of the given signals does, and leaves no listener on one that lives longer. */
export function mergeAbortSignals(signals: readonly (AbortSignal | undefined)[]): AbortSignal {
  return AbortSignal.any(signals.filter((signal) => signal !== undefined));
}
