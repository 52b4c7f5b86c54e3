/*
 * Speaks to one URL for both operations: each is a JSON POST whose `op` says what is wanted.
 * Headers and timeout are settled once, when the connector is created, and the answers go through
 * the shared checks before they are returned.
 */
import { asNumber, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { resolveEnv } from '../../../platform/foundation/config/environment.ts';
import type { Connector } from '../contracts.ts';
import { textValues } from '../extractors/run-command.ts';
import type { SourceContext } from '../extractors/source-context.ts';
import { readFetched, readListing } from './listing.ts';

const DEFAULT_TIMEOUT_MS = 30_000;

function requestHeaders(spec: JsonObject): Record<string, string> {
  // `Headers` ignores case, so a declared `Content-Type` counts as present and is not set twice.
  // An `apiKey` replaces a declared `Authorization`.
  const headers = new Headers(textValues(spec.headers));
  if (!headers.has('content-type')) headers.set('content-type', 'application/json');
  if (spec.apiKey) headers.set('authorization', `Bearer ${resolveEnv(asText(spec.apiKey))}`);
  return Object.fromEntries(headers);
}

/** A service that answers `list` and `fetch` as JSON. Its owner declared it, so it may well be on the local network. */
export function createHttpConnector(spec: JsonObject, { fetchImpl, t }: SourceContext): Connector {
  const url = asText(spec.url);
  if (!/^https?:\/\//.test(url)) throw new Error('connector.http: url must be http(s)');
  const headers = requestHeaders(spec);
  const timeoutMs = asNumber(spec.timeoutMs) || DEFAULT_TIMEOUT_MS;

  async function post(body: JsonObject): Promise<JsonObject> {
    // The signal is made anew for each request, as its clock starts at once.
    const request = { method: 'POST', headers, body: JSON.stringify(body), signal: AbortSignal.timeout(timeoutMs) };
    const response = await (fetchImpl?.(url, { ...request, redirect: 'manual' }) ?? fetch(url, request));
    if (response.ok) return asRecord(JSON.parse(await response.text()));
    // The body of a failed answer is not read, so it is cancelled to release the connection.
    await response.body?.cancel();
    throw new Error(`connector.http: HTTP ${response.status}`);
  }

  return {
    kind: 'connector',
    type: 'http',
    list: async ({ cursor }) => readListing(await post({ op: 'list', cursor: cursor ?? null }), t),
    async fetch(id) {
      // Never `path`: a remote service must not choose files of this machine.
      const { content, url: address, meta } = await post({ op: 'fetch', id });
      const item = readFetched({ content, url: address, meta });
      // An answer with nothing but a `path` ends here too, since that field was not passed on.
      if (!item) throw new Error(t('knowledge.itemNotUnderstood'));
      return item;
    },
  };
}
