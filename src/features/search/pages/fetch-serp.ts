/*
 * Downloads one search result page and reports success and failure alike as a plain record. The
 * caller's signal and a timeout become one signal, which covers both the request and the reading
 * of the body. Once a response arrives, its final address is checked against the engine's hosts,
 * and then the body is read up to a byte limit.
 */
import { errorMessage, isAbortError } from '../../../common/errors.ts';
import { mergeAbortSignals, timeoutSignal } from '../../../platform/foundation/abort-signals.ts';
import { BROWSER_UA, PAGE_HEADERS } from '../../../platform/net/browser-identity.ts';
import { discardBody } from '../../../platform/net/response-body.ts';
import type { PageEngine } from '../engines/engine-choice.ts';
import { hostInFamily, hostOf, maxBytesFor, refererFor } from '../engines/result-pages.ts';
import type { SearchKind } from '../search-kinds.ts';

/** How the requests of one search are sent. */
export interface SearchTransport {
  signal?: AbortSignal;
  /** For each request. */
  timeoutMs: number;
  fetchImpl?: typeof fetch;
}

export interface SerpFetchResult {
  ok: boolean;
  /** 0 when no response arrived. */
  status: number;
  html: string;
  finalUrl: string;
  ms: number;
  error: string;
}

/** The beginning of the body. The rest is never downloaded, and a signal between two chunks ends the page there. */
async function readCapped({ body }: Response, cap: number, signal: AbortSignal): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    if (size >= cap || signal.aborted) break;
  }
  // With a cap of 10 and chunks of 6 and 7 bytes, `size` is 13 and 10 bytes are kept. The smaller
  // number matters for short pages too, because `Buffer.concat` pads with zero bytes up to the
  // length it is given.
  return Buffer.concat(chunks, Math.min(size, cap)).toString();
}

/** One result page, without retry or cache. Never throws. */
export async function fetchSerp(
  { url, engine, type }: { url: string; engine: PageEngine; type: SearchKind['type'] },
  { signal: caller, timeoutMs, fetchImpl = fetch }: SearchTransport,
): Promise<SerpFetchResult> {
  const started = Date.now();
  const referer = refererFor(engine);
  const headers = { 'User-Agent': BROWSER_UA, ...PAGE_HEADERS, ...(referer && { Referer: referer }) };
  const signal = mergeAbortSignals([caller, timeoutSignal(timeoutMs)]);
  // `result` reads these when it is called, so a failure before the response reports status 0 and
  // the requested address, while one during the body keeps the real status.
  let [status, finalUrl] = [0, url];
  const result = (error: string, html = '') => ({
    ok: !error,
    status,
    html,
    finalUrl,
    ms: Date.now() - started,
    error,
  });
  try {
    const response = await fetchImpl(url, { headers, signal });
    [status, finalUrl] = [response.status, response.url || url];
    const host = hostOf(finalUrl);
    if (host && !hostInFamily(engine, host)) {
      await discardBody(response);
      return result('redirect_offsite');
    }
    // An error status still brings its body along, with `ok` false.
    return result(status >= 400 ? `http_${status}` : '', await readCapped(response, maxBytesFor(engine, type), signal));
  } catch (error) {
    // An abort by the caller is reported as `timeout` too.
    return result(signal.aborted || isAbortError(error) ? 'timeout' : errorMessage(error));
  }
}
