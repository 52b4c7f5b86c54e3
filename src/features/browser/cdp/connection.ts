import { asRecord, asText, isRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import { connectWebSocket } from '../../../platform/net/websocket.ts';
import type { CdpLine } from './line.ts';
import {
  type Cancellable,
  checkAborted,
  type Command,
  CommandTimeout,
  type EventName,
  type EventOf,
  type Params,
  type Result,
} from './protocol.ts';

/** Enough for a full-page screenshot, a PDF or a whole accessibility tree. */
const MAX_PAYLOAD = 64 * 1024 * 1024;
const HANDSHAKE_TIMEOUT_MS = 15_000;
const COMMAND_TIMEOUT_MS = 30_000;

export interface SendOptions extends Cancellable {
  /** The tab or frame that the command is for; the browser itself when absent. */
  sessionId?: string;
  timeoutMs?: number;
}

type Listener = (params: never) => void;

/** The signal cancels the connecting only: a browser outlives the turn that started it. */
export async function connectCdp(
  url: string,
  { signal, maxPayload = MAX_PAYLOAD }: Cancellable & { maxPayload?: number } = {},
): Promise<CdpConnection> {
  checkAborted(signal);
  const socket = await connectWebSocket(url, { timeoutMs: HANDSHAKE_TIMEOUT_MS, maxPayload });
  if (signal?.aborted) socket.close(1000, 'aborted');
  checkAborted(signal);
  // Whoever waits for the browser holds a timer, so an idle connection need not keep the program alive.
  socket.socket.unref();
  return new CdpConnection(socket);
}

/** The one DevTools connection to a browser. Its tabs and frames share it, told apart by their session ids. */
export class CdpConnection {
  readonly #line: CdpLine;
  readonly #pending = new Map<number, PromiseWithResolvers<unknown>>();
  readonly #listeners = new Map<string, Set<Listener>>();
  readonly #closeListeners = new Set<() => void>();
  #nextId = 1;
  #closed = false;

  constructor(line: CdpLine) {
    this.#line = line;
    line.onmessage = (text) => this.#receive(asRecord(parseJson(text)));
    line.onclose = () => this.#markClosed('CDP connection closed');
  }

  get closed(): boolean {
    return this.#closed;
  }

  async send<C extends Command>(method: C, params?: Params<C>, options: SendOptions = {}): Promise<Result<C>> {
    const { sessionId, timeoutMs = COMMAND_TIMEOUT_MS, signal } = options;
    if (this.#closed) throw new Error('CDP connection closed');
    checkAborted(signal);

    const id = this.#nextId++;
    const answer = Promise.withResolvers<unknown>();
    const abort = () => answer.reject(new Error('aborted'));
    const timer = setTimeout(() => answer.reject(new CommandTimeout(`CDP timeout: ${method}`)), timeoutMs);
    signal?.addEventListener('abort', abort);
    this.#pending.set(id, answer);
    try {
      const written = this.#line.send(JSON.stringify({ id, method, params: params ?? {}, sessionId }));
      if (!written) answer.reject(new Error(`CDP send failed: ${method}`));
      return (await answer.promise) as Result<C>;
    } finally {
      this.#pending.delete(id);
      clearTimeout(timer);
      signal?.removeEventListener('abort', abort);
    }
  }

  /** Gives the function that removes the listener again. */
  on<E extends EventName>(event: E, listener: (params: EventOf<E>) => void): () => void {
    this.#listeners.set(event, (this.#listeners.get(event) ?? new Set()).add(listener));
    return () => this.off(event, listener);
  }

  off(event: EventName, listener: Listener): void {
    this.#listeners.get(event)?.delete(listener);
  }

  /** The listener runs once, whichever side ends the connection. */
  onClose(listener: () => void): () => void {
    this.#closeListeners.add(listener);
    return () => void this.#closeListeners.delete(listener);
  }

  close(): void {
    if (this.#closed) return;
    this.#markClosed('CDP closed');
    this.#line.close();
  }

  #receive({ id, result, error, method, params, sessionId }: JsonObject): void {
    const answer = typeof id === 'number' ? this.#pending.get(id) : undefined;
    if (answer) return isRecord(error) ? answer.reject(protocolError(error)) : answer.resolve(result);
    const listeners = this.#listeners.get(asText(method));
    if (!listeners) return;
    const event = asRecord(params);
    if (sessionId) event.sessionId ??= sessionId;
    for (const listener of listeners) isolate(() => listener(event as never));
  }

  #markClosed(reason: string): void {
    if (this.#closed) return;
    this.#closed = true;
    for (const answer of this.#pending.values()) answer.reject(new Error(reason));
    this.#closeListeners.forEach(isolate);
  }
}

function protocolError(error: JsonObject): Error {
  const { message, code, data } = error;
  return Object.assign(new Error(asText(message) || JSON.stringify(error)), { code, data });
}

function isolate(listener: () => void): void {
  try {
    listener();
  } catch {
    // One listener's fault must cost neither the other listeners nor the connection.
  }
}
