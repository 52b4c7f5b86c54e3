import type { ToolContext } from '../../../agent/tools/context.ts';
import { errorMessage, hasErrorCode, isAbortError } from '../../../common/errors.ts';
import { humanSize } from '../../../common/human-size.ts';
import { sleep } from '../../../common/time.ts';
import { mergeAbortSignals, timeoutSignal } from '../../../platform/foundation/abort-signals.ts';
import { expandFetchErrorMessage } from '../../../platform/net/fetch-error.ts';
import { type ResolvedTarget, resolveFetchTarget } from '../../../platform/net/fetch-target.ts';
import { fetchGuarded, type FetchResponse } from '../../../platform/net/guarded-fetch.ts';
import { FETCH_MAX_BYTES, FETCH_MAX_SAVE_BYTES, TOO_LARGE, TOO_LARGE_SAVE } from '../body/reading.ts';
import {
  logFetchError,
  logFetchRequest,
  logFetchRequestDetail,
  logFetchResponse,
  type RequestLine,
  type ResponseLine,
} from './log.ts';
import { fetchNetworkHintKey, mayRepeat } from './network-errors.ts';
import { buildFetchHeaders, type FetchRequestSpec } from './spec.ts';

const FETCH_RETRY_DELAY_MS = 300;

/** A request that has been answered, and whose body is still to be read. */
export interface Exchange {
  spec: FetchRequestSpec;
  href: string;
  res: FetchResponse;
  contentType: string;
  /** Milliseconds until the response's head. */
  elapsed: number;
  /** The request's one deadline, which covers its body too. */
  signal: AbortSignal;
  /** Writes the response's line in the log. */
  log(this: void, detail: Partial<ResponseLine>): void;
  /** Logs a failure to read or save the body. Answers its message where it is a limit or an abort. */
  bodyFailure(this: void, error: unknown): string | undefined;
}

export interface Failure {
  failure: string;
  hint?: string;
}

/** The guard's verdict on a request. It comes before the cache, so a host that is refused now is served from nowhere. */
export async function admit(request: RequestLine, ctx: ToolContext): Promise<ResolvedTarget | Failure> {
  const target = await resolveFetchTarget(request.url, ctx);
  if (target.ok) return target;
  logFetchError(ctx, { ...request, error: target.reason });
  return { failure: target.reason };
}

/** Sends a request and logs it. With `retry`, one that gets no HTTP answer is sent again where that is safe. */
export async function sendRequest(
  target: ResolvedTarget,
  spec: FetchRequestSpec,
  ctx: ToolContext,
  { kind, retry = false }: Pick<RequestLine, 'kind'> & { retry?: boolean },
): Promise<Exchange | Failure> {
  const { t } = ctx;
  const { href } = target;
  const { method, redirect, timeout, body } = spec;
  const request = { url: href, method, ...(kind && { kind }) };
  const headers = buildFetchHeaders(spec);
  logFetchRequest(ctx, request);
  logFetchRequestDetail(ctx, { ...request, headers, bodyLen: body?.length ?? 0 });

  const started = Date.now();
  const signal = mergeAbortSignals([ctx.signal, timeoutSignal(timeout)]);
  const aborted = (error: unknown) => signal.aborted || isAbortError(error);
  const abortMessage = () =>
    ctx.signal?.aborted ? t('builtin.commandAborted') : t('builtin.fetchTimeout', { timeout });
  const logFailure = (error: string, more: Partial<ResponseLine>) =>
    logFetchResponse(ctx, { ...request, ms: Date.now() - started, error, isError: true, ...more });

  function answered(res: FetchResponse): Exchange {
    const { status } = res;
    const elapsed = Date.now() - started;
    return {
      spec,
      href,
      res,
      elapsed,
      signal,
      contentType: res.headers.get('content-type') ?? '',
      log: (detail) => logFetchResponse(ctx, { ...request, status, ms: elapsed, isError: !res.ok, ...detail }),
      bodyFailure(error) {
        const message = aborted(error) ? abortMessage() : errorMessage(error);
        logFailure(message, { status });
        if (message === TOO_LARGE) return t('builtin.fetchTooLarge', { max: humanSize(FETCH_MAX_BYTES) });
        if (message === TOO_LARGE_SAVE) return t('builtin.fetchSaveTooLarge', { max: humanSize(FETCH_MAX_SAVE_BYTES) });
        return aborted(error) ? message : undefined;
      },
    };
  }

  for (let attempt = 1; ; attempt++) {
    try {
      signal.throwIfAborted();
      return answered(await fetchGuarded(target, { method, headers, redirect, signal, body }, ctx));
    } catch (error) {
      if (hasErrorCode(error, 'FETCH_BLOCKED')) {
        logFetchError(ctx, { ...request, error: errorMessage(error) });
        return { failure: errorMessage(error) };
      }
      const message = aborted(error) ? abortMessage() : expandFetchErrorMessage(error);
      logFailure(message, retry ? { attempt } : {});
      if (aborted(error)) return { failure: message };
      if (!retry || attempt > 1 || !mayRepeat(method, error)) {
        const hint = fetchNetworkHintKey(error);
        return { failure: t('builtin.fetchFailed', { message }), hint: hint && t(hint) };
      }
    }
    await sleep(FETCH_RETRY_DELAY_MS);
  }
}
