import { codedError } from '../../../src/common/errors.ts';
import type { Progress } from '../../../src/common/protocol/answers.ts';
import type { EventFrame, OpFrame } from '../../../src/common/protocol/frames.ts';
import { createRequest, WS_DISCONNECTED, WS_TIMEOUT } from '../../../src/common/protocol/request.ts';
import { t } from '../i18n/translate.ts';

const REQUEST_IDLE_MS = 15_000;

/** The connection is missing or was lost. It is a passing state that the menu bar shows, and no app's fault. */
export class DisconnectedError extends Error {
  readonly code = WS_DISCONNECTED;
}

interface PendingRequest {
  resolve(reply: EventFrame): void;
  reject(error: Error): void;
  /** Starts the idle time-out afresh. */
  touch(): void;
}

export const pendingRequests = new Map<string, PendingRequest>();
export const pendingStreams = new Map<string, (frame: Progress) => void>();

/** Chats that wait for their `chat_done`. Unlike requests they outlive a lost connection. */
export const pendingChats = new Map<string, { sid: string; resolve(done: EventFrame<'chat_done'>): void }>();

let ws: WebSocket | undefined;
let reqSeq = 0;

export function currentSocket(): WebSocket | undefined {
  return ws;
}

export function setSocket(socket: WebSocket): void {
  ws = socket;
}

/** "r" marks a request and "c" a chat. They share one counter. */
export function nextRequestId(kind: 'r' | 'c'): string {
  return `${kind}${++reqSeq}`;
}

/** Sends a frame that expects no answer. False means that the socket is not open and nothing was sent. */
export function wsSend(frame: OpFrame): boolean {
  if (ws?.readyState !== WebSocket.OPEN) return false;
  ws.send(JSON.stringify(frame));
  return true;
}

/**
 * Sends a frame and resolves with its answer, which may be an `error` frame: look at `e`, or use `request`.
 * Rejects when the connection goes, or after `timeoutMs` with neither an answer nor progress.
 */
export async function wsRequest(
  frame: OpFrame,
  timeoutMs = REQUEST_IDLE_MS,
  onStream?: (frame: Progress) => void,
): Promise<EventFrame> {
  const reqId = nextRequestId('r');
  if (!wsSend({ ...frame, reqId })) throw new DisconnectedError(t('notConnected'));

  return new Promise((resolve, reject) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const forget = () => {
      clearTimeout(timer);
      pendingRequests.delete(reqId);
      pendingStreams.delete(reqId);
    };
    const pending: PendingRequest = {
      resolve(reply) {
        forget();
        resolve(reply);
      },
      reject(error) {
        forget();
        reject(error);
      },
      touch() {
        clearTimeout(timer);
        timer = setTimeout(() => pending.reject(codedError(WS_TIMEOUT, t('requestIdleTimeout'))), timeoutMs);
      },
    };
    pendingRequests.set(reqId, pending);
    if (onStream) pendingStreams.set(reqId, onStream);
    pending.touch();
  });
}

export const request = createRequest(wsRequest);
