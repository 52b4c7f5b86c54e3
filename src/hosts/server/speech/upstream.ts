import { asRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import type { AsrEndReason } from '../../../common/protocol/payloads/asr.ts';
import { connectWebSocket } from '../../../platform/net/websocket.ts';
import type { AsrTarget } from './target.ts';

export const ASR_SAMPLE_RATE = 16_000;
const ASR_MAX_CHUNK_BYTES = 512 * 1024;
const MAX_CHUNK_CHARS = Math.ceil(ASR_MAX_CHUNK_BYTES / 3) * 4 + 4;
/** The gateway's own limit. A session is never split, because a new one would number the speakers afresh. */
const ASR_MAX_SESSION_MS = 12 * 60 * 60 * 1000;
const IDLE_MS = 60_000;

type UpstreamEvent = JsonObject & { type: string };

export interface UpstreamListeners {
  onEvent(event: UpstreamEvent): void;
  /** Called once, however the session ends. */
  onEnd(reason: AsrEndReason): void;
}

export interface AsrSession {
  /** False when the chunk is invalid, or there is nobody to take it. */
  sendAudio(base64: unknown): boolean;
  /** Ends the input; the last results and then "done" follow. */
  stop(): void;
  close(): void;
}

interface AsrSessionOptions extends UpstreamListeners {
  target: AsrTarget;
  idleTimeoutMs?: number;
  maxDurationMs?: number;
}

function validAsrChunk(data: unknown): data is string {
  return typeof data === 'string' && data.length <= MAX_CHUNK_CHARS && /^[A-Za-z0-9+/]+={0,2}$/.test(data);
}

/** Opens a streaming session with the recogniser. Rejects when it cannot be reached. */
export async function startAsrSession(options: AsrSessionOptions): Promise<AsrSession> {
  const { target, onEvent, onEnd, idleTimeoutMs = IDLE_MS, maxDurationMs = ASR_MAX_SESSION_MS } = options;
  const socket = await connectWebSocket(target.url, { headers: target.headers });
  const idle = setTimeout(() => end('timeout'), idleTimeoutMs).unref();
  const limit = setTimeout(() => end('timeout'), maxDurationMs).unref();
  let closed = false;

  function end(reason: AsrEndReason): void {
    if (closed) return;
    closed = true;
    clearTimeout(idle);
    clearTimeout(limit);
    socket.close();
    onEnd(reason);
  }

  function send(message: UpstreamEvent): boolean {
    if (closed) return false;
    idle.refresh();
    return socket.send(JSON.stringify(message));
  }

  socket.onclose = () => end('closed');
  socket.onmessage = (text) => {
    idle.refresh();
    const event = asRecord(parseJson(text));
    const { type } = event;
    if (typeof type !== 'string') return;
    try {
      onEvent({ ...event, type });
    } catch {
      // One event that could not be relayed is no reason to lose the rest of what is said.
    }
    if (type === 'done' || type === 'error') end(type);
  };

  send({
    type: 'start',
    model: target.model || undefined,
    format: 'pcm',
    sample_rate: ASR_SAMPLE_RATE,
    channels: 1,
    language: target.language || undefined,
    enable_speaker_info: target.enableSpeakerInfo || undefined,
  });

  return {
    sendAudio: (data) => validAsrChunk(data) && send({ type: 'audio', data }),
    stop: () => void send({ type: 'stop' }),
    close: () => end('cancelled'),
  };
}
