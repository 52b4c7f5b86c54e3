/*
 * Fetches JSON from a browser's debugging port on the loopback address. The two exported lookups
 * build a URL and pass it through one reader, which checks the status and parses the body that the
 * HTTP helper has collected. Failures surface as plain errors, and a cancelled request always
 * reads "aborted".
 */
import { get } from 'node:http';
import { text } from 'node:stream/consumers';
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { Cancellable } from './protocol.ts';

interface HttpOptions extends Cancellable {
  /** How long the browser may stay silent. */
  timeoutMs?: number;
}

/** Reads one of the JSON documents that a browser serves on its debugging port. */
export async function httpJson(url: string, options: HttpOptions = {}): Promise<unknown> {
  const { status, body } = await httpGet(url, options);
  // Redirects are not followed, so a 302 passes this check and its body goes to the parser.
  if (status >= 400) throw new Error(`CDP HTTP ${status}: ${body.slice(0, 200)}`);
  try {
    return JSON.parse(body);
  } catch (error) {
    throw new Error(`CDP JSON parse failed: ${errorMessage(error)}`, { cause: error });
  }
}

function httpGet(url: string, { timeoutMs = 5000, signal }: HttpOptions): Promise<{ status: number; body: string }> {
  return new Promise((resolve, reject) => {
    // Node's own abort error is replaced, so that callers meet the same message as from
    // checkAborted.
    const fail = (error: unknown) => reject(signal?.aborted ? new Error('aborted') : error);
    // An agent of its own keeps the request away from any proxy that the process uses.
    const request = get(url, { agent: false, timeout: timeoutMs, signal }, (response) => {
      text(response).then((body) => resolve({ status: response.statusCode ?? 0, body }), fail);
    });
    request.on('error', fail);
    // Node only reports the idle socket here and leaves the request open. Rejecting before
    // destroying makes the time-out the error that counts, since a promise settles once.
    request.on('timeout', () => {
      fail(new Error('CDP HTTP timeout'));
      request.destroy();
    });
  });
}

export async function getBrowserWsUrl(port: number, { signal }: Cancellable = {}): Promise<string> {
  const version = asRecord(await httpJson(`http://127.0.0.1:${port}/json/version`, { signal }));
  const url = asText(version.webSocketDebuggerUrl);
  if (!url) throw new Error('no webSocketDebuggerUrl from /json/version');
  return url;
}

export async function listTargets(port: number, { signal }: Cancellable = {}): Promise<JsonObject[]> {
  return asList(await httpJson(`http://127.0.0.1:${port}/json/list`, { signal })).map(asRecord);
}
