/*
 * Offers two transports over the shared HTTP session, both with the same open, send, abort and
 * endSession. The first needs no opening and posts straight to the configured URL. The second must
 * be opened first: its open starts the event stream and waits for the endpoint event, and send
 * fails until that has come.
 */
import type { McpServerDef } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import { parseJson } from '../../../common/json.ts';
import { readEventStream } from './event-stream.ts';
import { createHttpSession } from './http-session.ts';
import type { Transport, TransportOwner } from './transport.ts';

/** Every message is posted to the server's URL and answered in the response. */
export function streamableHttpTransport(def: McpServerDef, owner: TransportOwner): Transport {
  const { url = '' } = def;
  const session = createHttpSession(def, owner);
  return {
    open() {},
    send: (message) => session.post(url, message),
    abort: session.abort,
    endSession: () => session.end(url),
  };
}

/** The older way: answers arrive on one long event stream, whose first event names where to post. */
export function legacySseTransport(def: McpServerDef, owner: TransportOwner): Transport {
  const { url = '' } = def;
  const session = createHttpSession(def, owner);
  const announced = Promise.withResolvers<void>();
  let endpoint = '';

  function dispatchSseEvent(name: string, data: string): void {
    if (name !== 'endpoint') return owner.handleMessage(parseJson(data));
    if (!data) return announced.reject(new Error('SSE endpoint event is empty'));
    // Resolved against the origin and not the path of the URL: for a stream at /a/sse both
    // messages and /messages give /messages.
    endpoint = new URL(data.replace(/^\//, ''), `${new URL(url).origin}/`).href;
    announced.resolve();
  }

  async function readSseStream(): Promise<never> {
    const { body } = await session.openStream(url);
    if (body) await readEventStream(body, dispatchSseEvent);
    // The end of the stream counts as an error, because no further answers can arrive on it.
    throw new Error('SSE stream ended');
  }

  return {
    async open() {
      const { timeoutMs } = owner;
      const timer = setTimeout(() => announced.reject(new Error(`SSE endpoint timeout (${timeoutMs}ms)`)), timeoutMs);
      readSseStream().catch((error: unknown) => {
        // No effect once the endpoint is known, as a promise settles once; then owner.fail reports
        // the loss. An abort of our own is not a failure.
        announced.reject(error);
        if (!session.signal.aborted) owner.fail(errorMessage(error));
      });
      await announced.promise.finally(() => clearTimeout(timer));
    },
    async send(message) {
      if (!endpoint) throw new Error('SSE endpoint not ready');
      await session.post(endpoint, message);
    },
    abort: session.abort,
    endSession: () => session.end(endpoint),
  };
}
