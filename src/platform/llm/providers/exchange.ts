import { errorMessage, isAbortError } from '../../../common/errors.ts';
import {
  llmConnectionLost,
  llmHttpError,
  llmNetworkError,
  llmStreamError,
  type LLMError,
} from '../errors/llm-error.ts';
import { failureBody, LLM_APP_HEADERS } from '../http.ts';
import type { JsonObject } from '../../../common/json.ts';
import { responseHeadersToObject, type HeaderMap, type TracedResponse } from '../tracer.ts';
import type { ApiType } from '../../../common/config.ts';
import type { AdapterRequest } from './adapter.ts';
import { readLines, type ReadLinesOptions } from './read-lines.ts';

export interface Exchange {
  /** Posts the request, or throws an `LLMError`. `onFailure` first hears of it in the provider's own words. */
  send(headers: HeaderMap, body: JsonObject, onFailure?: (outcome: { error: string }) => void): Promise<Response>;
  /** The answer's lines, as `readLines` gives them. A connection that breaks is an `LLMError`. */
  lines(response: Response, options?: ReadLinesOptions): AsyncGenerator<string[]>;
  /** Tells the tracer how the call ended. */
  report(this: void, outcome: TracedResponse): void;
  /** The error, already reported, for an error event inside the stream. */
  streamFailure(event: JsonObject): LLMError;
}

/** The part of a streamed model call that is the same in every protocol. */
export function createExchange(request: AdapterRequest, api: ApiType, url: string): Exchange {
  const { providerName: provider, model, signal, trace, t } = request;
  const call = { provider, api, model, url, t };
  const started = Date.now();
  let response: Response | undefined;

  function report(outcome: TracedResponse): void {
    const answered = response && { status: response.status, headers: responseHeadersToObject(response.headers) };
    trace.response({ provider, model, ms: Date.now() - started, ...outcome, ...answered });
  }

  return {
    report,
    async send(ownHeaders, body, onFailure) {
      const headers = { ...LLM_APP_HEADERS, 'Content-Type': 'application/json', ...ownHeaders };
      trace.request({ provider, model, url, headers, body });
      try {
        response = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body), signal });
      } catch (cause) {
        if (isAbortError(cause) || signal?.aborted) throw cause;
        onFailure?.({ error: `网络错误: ${errorMessage(cause)}` });
        throw llmNetworkError({ ...call, cause });
      }
      if (response.ok) return response;
      const text = await failureBody(response);
      onFailure?.({ error: text.slice(0, 2000) });
      throw llmHttpError({ ...call, status: response.status, body: text });
    },
    async *lines(answer, options) {
      try {
        yield* readLines(answer, options);
      } catch (cause) {
        throw isAbortError(cause) || signal?.aborted ? cause : llmConnectionLost({ ...call, cause });
      }
    },
    streamFailure(event) {
      const body = JSON.stringify(event);
      report({ error: body.slice(0, 2000) });
      return llmStreamError({ ...call, body });
    },
  };
}
