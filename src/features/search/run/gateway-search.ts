/*
 * Sends the main query to the gateway's search endpoint and returns the answer as one row, like
 * those of the other engines. Image searches and a missing credential are turned down before
 * anything is sent. After that, an error status, unreadable JSON, an empty list and a thrown error
 * each become the row's error text. The caller's signal and the timeout are merged, and cover the
 * request as well as the reading of the answer.
 */
import { clamp } from '../../../common/clamp.ts';
import { errorMessage, isAbortError } from '../../../common/errors.ts';
import { asList, asRecord, parseJson } from '../../../common/json.ts';
import { mergeAbortSignals, timeoutSignal } from '../../../platform/foundation/abort-signals.ts';
import { kessamAccountCredential } from '../../../platform/llm/gateway/credential.ts';
import { LLM_APP_HEADERS } from '../../../platform/llm/http.ts';
import type { LLMConfig } from '../../../platform/llm/types.ts';
import { discardBody } from '../../../platform/net/response-body.ts';
import { appendSiteOperators } from '../engines/result-pages.ts';
import { clipCodePoints } from '../hits/fragments.ts';
import type { RawSerpHit } from '../hits/sanitizing.ts';
import type { SearchTransport } from '../pages/fetch-serp.ts';
import type { Search, WebSearchRow } from './plan.ts';

const QUERY_LIMIT = 128;

/** Operators that do not fit are dropped whole, so that the text never ends in the middle of one. */
function queryFor(search: Search): string {
  // If clipping changes the text, it was too long. A query of 120 characters with 20 of operators
  // makes 140, so the query goes alone; a query of 200 is itself cut to 128.
  const full = appendSiteOperators(search.query, 'deepseek', search);
  return clipCodePoints(full, QUERY_LIMIT) === full ? full : clipCodePoints(search.query, QUERY_LIMIT);
}

/**
 * Values that are not strings become empty. A blank snippet is replaced by the summary, and
 * entries without an address are dropped, while those without a title stay.
 */
function hitsOf(answer: unknown): RawSerpHit[] {
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
  return asList(asRecord(answer).results)
    .map(asRecord)
    .map(({ title, url, snippet, summary }) => ({
      title: text(title),
      url: text(url),
      snippet: text(snippet) || text(summary),
    }))
    .filter(({ url }) => url);
}

/** The main query through the gateway's search, on the user's account. Every failure is in the row. */
export async function searchDeepseek(
  search: Search,
  { count, config }: { count: number; config: LLMConfig },
  { signal: caller, timeoutMs, fetchImpl = fetch }: SearchTransport,
): Promise<WebSearchRow> {
  function row(error: string, more: Partial<WebSearchRow> = {}): WebSearchRow {
    const nothing = { url: '', hits: [], status: 0, ms: 0 };
    // `more` comes last so that it overrides the empty defaults. `ok` follows from `error`, so an
    // empty text means success.
    return { engine: 'deepseek', query: search.query, path: 'api', ok: !error, error, ...nothing, ...more };
  }
  if (search.type === 'images') return row('images_unsupported');
  const credential = kessamAccountCredential(config);
  if (!credential) return row('no_credential');

  const started = Date.now();
  const { apiKey, baseURL } = credential;
  // Trailing slashes are removed first: a base ending in `/v1//` gives `/v1/tools/search`.
  const url = `${baseURL.replace(/\/+$/, '')}/tools/search`;
  const signal = mergeAbortSignals([caller, timeoutSignal(timeoutMs)]);
  try {
    const response = await fetchImpl(url, {
      method: 'POST',
      headers: { ...LLM_APP_HEADERS, 'Content-Type': 'application/json', Authorization: `Bearer ${apiKey}` },
      body: JSON.stringify({ query: queryFor(search), count: clamp(count, 1, 50), need_content: false }),
      signal,
    });
    // Measured when the response arrives, before its body is read.
    const answered = { url, status: response.status, ms: Date.now() - started };
    if (response.status !== 200) {
      await discardBody(response);
      return row(`http_${response.status}`, answered);
    }
    const answer = parseJson(await response.text());
    if (answer === undefined) return row('bad_json', answered);
    const hits = hitsOf(answer);
    return row(hits.length > 0 ? '' : 'empty', { ...answered, hits });
  } catch (error) {
    // The key is masked before the cut to 200 characters, since cutting first could leave a part
    // of it that no longer matches. `fail` replaces an empty message, which `row` would take for
    // success.
    const message = errorMessage(error).replaceAll(apiKey, '***').trim().slice(0, 200) || 'fail';
    // An abort by the caller reads as `timeout` as well, and the status stays 0 even if the
    // failure came while reading the body.
    return row(signal.aborted || isAbortError(error) ? 'timeout' : message, { url, ms: Date.now() - started });
  }
}
