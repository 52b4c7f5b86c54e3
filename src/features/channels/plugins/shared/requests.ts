import { asRecord, parseJson } from '../../../../common/json.ts';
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

async function orRetryable<T>(what: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    const failure = new Error(`${what}: ${expandFetchErrorMessage(error) || 'network error'}`, { cause: error });
    throw Object.assign(failure, { retryable: true, retryAfterMs: RETRY_AFTER_MS });
  }
}

const startFetch = ({ ms, signal }: Limits, url: string, init: RequestInit) =>
  fetch(url, { ...init, signal: mergeAbortSignals([signal, timeoutSignal(ms)]) });

/** `fetch` has no time limit in this program. One that gets no answer fails as worth repeating, named by `what`. */
export function fetchWithin(limits: Limits, what: string, url: string, init: RequestInit = {}): Promise<Response> {
  return orRetryable(what, () => startFetch(limits, url, init));
}

/** As `fetchWithin`, for an answer in JSON. One that is no object gives an empty record. */
export function askWithin(limits: Limits, what: string, url: string, init: RequestInit = {}) {
  return orRetryable(what, async () => {
    const response = await startFetch(limits, url, init);
    const text = await response.text();
    return { response, text, answer: asRecord(parseJson(text)) };
  });
}

/** Whether a request failed because its time was over. */
export const isTimeout = (error: unknown): boolean => asRecord(asRecord(error).cause).name === 'TimeoutError';
