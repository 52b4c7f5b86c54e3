import { mergeAbortSignals, timeoutSignal } from '../../../../platform/foundation/abort-signals.ts';
import { expandFetchErrorMessage } from '../../../../platform/net/fetch-error.ts';
import type { SendFailure } from '../../contract.ts';

export const RETRY_AFTER_MS = 60_000;
/** For one file, in either direction. */
export const TRANSFER_MS = 300_000;

export function sendFailure(message: string, marks: SendFailure = {}): Error & SendFailure {
  return Object.assign(new Error(message), marks);
}

interface Limits {
  ms: number;
  signal?: AbortSignal;
}

/** `fetch` has no time limit in this program. One that gets no answer fails as worth repeating, named by `what`. */
export async function fetchWithin(
  { ms, signal }: Limits,
  what: string,
  url: string,
  init: RequestInit = {},
): Promise<Response> {
  try {
    return await fetch(url, { ...init, signal: mergeAbortSignals([signal, timeoutSignal(ms)]) });
  } catch (error) {
    throw sendFailure(`${what}: ${expandFetchErrorMessage(error) || 'network error'}`, {
      retryable: true,
      retryAfterMs: RETRY_AFTER_MS,
    });
  }
}
