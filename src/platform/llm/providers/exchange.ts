import { errorMessage, isAbortError } from '../../../common/errors.ts';
import type { ApiType } from '../../../common/config.ts';
import { asRecord, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import {
  llmConnectionLost,
  llmEmptyAnswer,
  llmHttpError,
  llmNetworkError,
  llmStreamError,
  type LLMError,
} from '../errors/llm-error.ts';
import { failureBody, LLM_APP_HEADERS } from '../http.ts';
import { responseHeadersToObject, type HeaderMap, type TracedResponse } from '../tracer.ts';
import type { AdapterRequest } from './adapter.ts';
import { readLines, type ReadLinesOptions } from './read-lines.ts';
import { jsonBytes } from './request-bytes.ts';
import { retryAfterMs } from './retry-after.ts';

/** How much is kept of what is no event: a whole answer may come that way. */
const STRAY_CHARS = 16 * 1024 * 1024;

export interface Exchange {
  /** Posts the request, or throws an `LLMError`. `onFailure` first hears of it in the provider's own words. */
  send(headers: HeaderMap, body: JsonObject, onFailure?: (outcome: { error: string }) => void): Promise<Response>;
  /**
   * The payloads of the answer's events, in batches as `readLines` gives them. A body that is plain JSON counts as one
   * event, and an error line as an error event. One that holds neither is an `LLMError`, as is a connection that breaks.
   */
  events(response: Response, options?: ReadLinesOptions): AsyncGenerator<string[]>;
  /** Tells the tracer how the call ended. The first report counts. */
  report(this: void, outcome: TracedResponse): void;
  /** The error, already reported, for an error event inside the stream. */
  streamFailure(event: JsonObject): LLMError;
  /** The error, already reported, for an answer in which nothing was said. */
  emptyAnswer(body: string): LLMError;
}

/** The part of a streamed model call that is the same in every protocol. */
export function createExchange(request: AdapterRequest, api: ApiType, url: string): Exchange {
  const { providerName: provider, model, signal, trace, t } = request;
  const call = { provider, api, model, url, t };
  const started = Date.now();
  let response: Response | undefined;
  let reported = false;

  function report(outcome: TracedResponse): void {
    if (reported) return;
    reported = true;
    const answered = response && { status: response.status, headers: responseHeadersToObject(response.headers) };
    trace.response({ provider, model, ms: Date.now() - started, ...outcome, ...answered });
  }

  async function* lines(answer: Response, options?: ReadLinesOptions): AsyncGenerator<string[]> {
    try {
      yield* readLines(answer, options);
    } catch (cause) {
      throw isAbortError(cause) || signal?.aborted ? cause : llmConnectionLost({ ...call, cause });
    }
  }

  function emptyAnswer(body: string): LLMError {
    report({ error: body.slice(0, 2000) });
    return llmEmptyAnswer({ ...call, body });
  }

  return {
    report,
    emptyAnswer,
    async send(ownHeaders, body, onFailure) {
      const headers = { ...LLM_APP_HEADERS, 'Content-Type': 'application/json', ...ownHeaders };
      trace.request({ provider, model, url, headers, body });
      try {
        response = await fetch(url, { method: 'POST', headers, body: jsonBytes(body), signal });
      } catch (cause) {
        if (isAbortError(cause) || signal?.aborted) throw cause;
        onFailure?.({ error: `网络错误: ${errorMessage(cause)}` });
        throw llmNetworkError({ ...call, cause });
      }
      if (response.ok) return response;
      const text = await failureBody(response);
      onFailure?.({ error: text.slice(0, 2000) });
      const { status, headers: answered } = response;
      throw llmHttpError({ ...call, status, body: text, retryAfterMs: retryAfterMs(answered) });
    },
    async *events(answer, options) {
      const stray: string[] = [];
      let strayChars = 0;
      let seen = false;
      let isError = false;
      for await (const batch of lines(answer, options)) {
        const payloads: string[] = [];
        for (const line of batch) {
          if (line.startsWith('data:')) {
            const payload = line.slice('data:'.length).trim();
            if (payload) payloads.push(isError ? asErrorEvent(payload) : payload);
          } else if (line.startsWith('event:')) {
            isError = ERROR_EVENT.test(line);
          } else if (line.startsWith('error:')) {
            payloads.push(asErrorEvent(line.slice('error:'.length).trim()));
          } else if (line === '') {
            isError = false;
          } else if (!seen && !FIELD.test(line) && strayChars < STRAY_CHARS) {
            stray.push(line);
            strayChars += line.length;
          }
        }
        seen ||= payloads.length > 0;
        if (payloads.length > 0) yield payloads;
      }
      if (seen) return;
      const body = stray.join('\n').trim();
      const payloads = (isRecord(parseJson(body)) ? [body] : stray).filter((text) => isRecord(parseJson(text)));
      if (payloads.length === 0) throw emptyAnswer(readable(body));
      yield payloads;
    },
    streamFailure(event) {
      const body = JSON.stringify(event);
      report({ error: body.slice(0, 2000) });
      return llmStreamError({ ...call, body });
    },
  };
}

const ERROR_EVENT = /^event:\s*error\s*$/;

/** The other fields of an event stream, and its comments. */
const FIELD = /^(?::|id:|retry:)/;

/** In the one shape that every protocol knows. */
function asErrorEvent(payload: string): string {
  const event = parseJson(payload);
  const { error } = asRecord(event);
  return error ? payload : JSON.stringify({ type: 'error', error: event ?? { message: payload } });
}

/** The words on a page, such as a proxy sends in place of an answer. */
function readable(body: string): string {
  if (!body.startsWith('<')) return body;
  const visible = body.slice(0, 20_000).replace(/<(script|style)\b[^]*?<\/\1>|<[^>]*>/gi, ' ');
  return visible.replace(/\s+/g, ' ').trim();
}
