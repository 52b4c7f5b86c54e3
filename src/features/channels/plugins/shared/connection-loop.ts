import { errorMessage } from '../../../../common/errors.ts';
import { asRecord } from '../../../../common/json.ts';
import { connectWebSocket, type WsConnection } from '../../../../platform/net/websocket.ts';

const MAX_BACKOFF_MS = 60_000;
/** A connection that ends sooner is not worth having, and must not be made again without a pause. */
const SHORTEST_CONNECTION_MS = 10_000;

/** Waits without keeping the process alive, and no longer than until the signal fires. */
export function pause(ms: number, signal: AbortSignal): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const end = () => resolve();
  const timer = setTimeout(end, signal.aborted ? 0 : ms).unref();
  signal.addEventListener('abort', end);
  return promise.finally(() => {
    clearTimeout(timer);
    signal.removeEventListener('abort', end);
  });
}

interface LoopOptions {
  /** Ends the loop. */
  signal: AbortSignal;
  /** The wait after a first failure is twice this; it doubles with each further one, up to a minute. */
  baseMs: number;
  onFailure: (error: unknown) => void;
}

/** Repeats the attempt until the signal fires, or until one fails with `fatal` set: that failure is the result. */
export async function keepTrying(
  attempt: () => Promise<void>,
  { signal, baseMs, onFailure }: LoopOptions,
): Promise<unknown> {
  let failures = 0;
  while (!signal.aborted) {
    try {
      await attempt();
      failures = 0;
    } catch (error) {
      if (signal.aborted) break;
      if (asRecord(error).fatal === true) return error;
      failures++;
      onFailure(error);
      await pause(Math.min(baseMs * 2 ** Math.min(failures, 10), MAX_BACKOFF_MS), signal);
    }
  }
  return undefined;
}

interface SocketOptions {
  signal: AbortSignal;
  /** How long nothing may arrive before the connection counts as dead. */
  silenceMs: number;
  onOpen: (socket: WsConnection) => void;
  onMessage: (message: Buffer) => void;
}

/** Completes when an open connection has ended. Fails when it never opened, or ended at once. */
export async function holdSocket(url: string, { signal, silenceMs, onOpen, onMessage }: SocketOptions): Promise<void> {
  const socket = await connectWebSocket(url, { signal, silenceMs, timeoutMs: 15_000, maxPayload: 64 * 2 ** 20 }).catch(
    (error: unknown) => {
      throw new Error(`ws connect failed: ${errorMessage(error)}`, { cause: error });
    },
  );
  const openedAt = performance.now();
  const ended = Promise.withResolvers<string>();
  socket.onclose = (code, reason) => ended.resolve(reason || String(code));
  socket.onbinary = onMessage;
  socket.onmessage = (text) => onMessage(Buffer.from(text));
  onOpen(socket);
  const reason = await ended.promise;
  if (performance.now() - openedAt < SHORTEST_CONNECTION_MS) throw new Error(`ws closed soon after opening: ${reason}`);
}
