import { setTimeout as wait } from 'node:timers/promises';

/** Why the signal was aborted, as an error. Callers recognise their own cancel by it, so it is never wrapped. */
function abortReason(signal: AbortSignal): Error {
  const reason: unknown = signal.reason;
  return reason instanceof Error ? reason : Object.assign(new Error('operation aborted'), { name: 'AbortError' });
}

export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw abortReason(signal);
}

export async function pause(ms: number, signal: AbortSignal | undefined): Promise<void> {
  // The wait fails only by the abort, which is then thrown in its own form.
  await wait(ms, undefined, { signal }).catch(() => {});
  throwIfAborted(signal);
}

export interface Deadline {
  /** Aborts with the caller's signal, or when the time is up. */
  signal: AbortSignal;
  /** Starts the time anew. */
  touch(): void;
  disarm(): void;
}

export function armDeadline(signal: AbortSignal | undefined, ms: number, message: string): Deadline {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(new Error(message)), ms).unref();
  return {
    signal: signal ? AbortSignal.any([signal, late.signal]) : late.signal,
    touch: () => void timer.refresh(),
    disarm: () => clearTimeout(timer),
  };
}
