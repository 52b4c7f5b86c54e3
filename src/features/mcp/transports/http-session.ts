/*
 * Posts messages to an MCP server over HTTP and hands the answers to the owner. Each request is
 * built with the current headers, and a session id that a response brings is remembered and sent
 * with the following ones. One abort controller spans the session's streams and posts; the final
 * DELETE runs outside it, so that it can still go out after an abort.
 */
import type { McpServerDef } from '../../../common/config.ts';
import { asRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import { expandFetchErrorMessage } from '../../../platform/net/fetch-error.ts';
import { readMessage, readText } from '../../../platform/net/response-body.ts';
import { readEventStream } from './event-stream.ts';
import type { TransportOwner } from './transport.ts';

const SESSION_HEADER = 'mcp-session-id';
const DELETE_TIMEOUT_MS = 2000;

/** An address without the name and password in it, which `fetch` refuses, and the header that carries them instead. */
function apart(address = ''): { address: string; authorization: string } {
  const url = URL.parse(address);
  if (!url?.username && !url?.password) return { address, authorization: '' };
  // A URL holds its credentials percent-encoded, so u with p%40q has to become u:p@q before the
  // encoding to base64.
  const credentials = [url.username, url.password].map(decodeURIComponent).join(':');
  url.username = '';
  url.password = '';
  return { address: url.href, authorization: `Basic ${Buffer.from(credentials).toString('base64')}` };
}

/** What the two HTTP transports share: the headers, the session id, and the posting of one message. */
export function createHttpSession(def: McpServerDef, owner: TransportOwner) {
  const connection = new AbortController();
  const signal: AbortSignal = connection.signal;
  const { authorization } = apart(def.url);
  let sessionId = '';

  function headers(own: Record<string, string>): Headers {
    const all = new Headers({ ...own, 'mcp-protocol-version': owner.protocolVersion() });
    if (authorization) all.set('authorization', authorization);
    // The order decides who wins: configured headers replace the credentials from the address and
    // the protocol version, and the session id goes last.
    for (const [name, value] of Object.entries(def.headers ?? {})) all.set(name, value);
    if (sessionId) all.set(SESSION_HEADER, sessionId);
    return all;
  }

  async function exchange(url: string, init: RequestInit): Promise<Response> {
    const response = await fetch(apart(url).address, init).catch((error: unknown) => {
      throw new Error(expandFetchErrorMessage(error), { cause: error });
    });
    // Read before the status is checked; a response without the header keeps the id known so far.
    sessionId = response.headers.get(SESSION_HEADER) || sessionId;
    if (response.ok) return response;
    const body = await readMessage(response).catch(() => '');
    throw new Error(`HTTP ${response.status}${body && `: ${body.slice(0, 200)}`}`);
  }

  function handlePostBody(text: string, requestId: unknown): void {
    const answer = asRecord(parseJson(text));
    // A notification has no id, so any JSON-RPC message is let through; for a request the ids must
    // match.
    if (answer.jsonrpc === '2.0' && (requestId === undefined || answer.id === requestId)) owner.handleMessage(answer);
  }

  return {
    signal,
    abort: () => connection.abort(),

    openStream: (url: string) =>
      exchange(url, { headers: headers({ accept: 'text/event-stream' }), signal: connection.signal }),

    async post(url: string, message: JsonObject): Promise<void> {
      // The timeout also covers reading the body, so an answer that is streamed has to end within
      // timeoutMs.
      const response = await exchange(url, {
        method: 'POST',
        headers: headers({ 'content-type': 'application/json', accept: 'application/json, text/event-stream' }),
        body: JSON.stringify(message),
        signal: AbortSignal.any([connection.signal, AbortSignal.timeout(owner.timeoutMs)]),
      });
      if (!response.body) return;
      // 202 means accepted without an answer; cancelling the unread body frees the connection.
      if (response.status === 202) return response.body.cancel();
      if (!response.headers.get('content-type')?.includes('text/event-stream')) {
        return handlePostBody(await readText(response), message.id);
      }
      await readEventStream(response.body, (_name, data) => owner.handleMessage(parseJson(data)));
    },

    end(url: string): void {
      if (!sessionId || !url) return;
      // The headers are built before the id is cleared, since they carry it. With the id gone, a
      // second call sends nothing.
      const init = { method: 'DELETE', headers: headers({}), signal: AbortSignal.timeout(DELETE_TIMEOUT_MS) };
      sessionId = '';
      // A courtesy: servers expire the sessions that nobody ends.
      fetch(apart(url).address, init)
        .then(({ body }) => body?.cancel())
        .catch(() => {});
    },
  };
}
