// Ways to stop waiting for work that cannot itself be stopped. The work goes on, and its outcome is dropped.
import { timerDelay } from '../../common/time.ts';

/** Waits for the work, but no longer than `ms` where that is positive. */
export async function waitAtMost(work: Promise<unknown>, ms: number): Promise<void> {
  const spent = Promise.withResolvers<void>();
  const timer = ms > 0 ? setTimeout(spent.resolve, timerDelay(ms)) : undefined;
  await Promise.race([work, spent.promise]).finally(() => clearTimeout(timer));
}

/** The outcome of the work, or a failure with the signal's reason as soon as that fires. */
export function unlessAborted<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  const aborted = Promise.withResolvers<never>();
  const giveUp = () => aborted.reject(signal?.reason);
  if (signal?.aborted) giveUp();
  signal?.addEventListener('abort', giveUp);
  return Promise.race([work, aborted.promise]).finally(() => signal?.removeEventListener('abort', giveUp));
}
