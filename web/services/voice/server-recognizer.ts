/*
 * Sends chunks of speech to the server and passes on the results that come back. `asrId` ties it
 * together: while it is empty, chunks are queued and events are ignored; once `start` has set it,
 * chunks go out directly. The bus subscriptions last until `dispose`, so the same recogniser can
 * open one channel after another.
 */
import { hasErrorCode } from '../../../src/common/errors.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import type { AsrOps } from '../../../src/common/protocol/payloads/asr.ts';
import { REFUSED } from '../../../src/common/protocol/request.ts';
import { bus } from '../../core/bus.ts';
import { request, wsSend } from '../../core/socket/client.ts';
import type { Recognizer, RecognizerEvents } from './recognizer.ts';
import { overridesOf } from './transcript.ts';

export const CHANNEL_REQUEST_MS = 20_000;
/** About 15 seconds. */
const MAX_PENDING_CHUNKS = 120;

export const cancelChannel = (asrId: string) => void wsSend({ op: WS_OPS.asrStop, asrId, cancel: true });

/** Streams to the server's relay. What is said while no channel is open waits for the next one. */
export function createServerRecognizer(options: AsrOps['asr_start'], events: RecognizerEvents): Recognizer {
  const pending: string[] = [];
  let asrId = '';
  let disposed = false;

  const isOurs = (event: { asrId?: string }) => asrId !== '' && event.asrId === asrId;

  const subscriptions = [
    bus.on('ev:asr_partial', (event) => isOurs(event) && events.partial(event)),
    bus.on('ev:asr_final', (event) => isOurs(event) && events.final(event)),
    bus.on('ev:asr_done', (event) => {
      if (!isOurs(event)) return;
      asrId = '';
      events.onStopped();
    }),
    bus.on('ev:asr_error', (event) => {
      if (!isOurs(event)) return;
      // Cancels the channel before reporting, because `onStopped` may lead to another `start`,
      // which sets a new id.
      abandon();
      events.onStopped(event.error);
    }),
    bus.on('ws:close', () => {
      // No cancel is sent here, since the connection that would carry it is gone.
      asrId = '';
      events.onDisconnected();
    }),
  ];

  function abandon(): void {
    if (asrId) cancelChannel(asrId);
    asrId = '';
  }

  function sendChunk(data: string): void {
    // When the queue is full the oldest chunk goes: after 131 chunks, the last 120 remain.
    if (asrId) wsSend({ op: WS_OPS.asrAudio, asrId, data });
    else if (pending.push(data) > MAX_PENDING_CHUNKS) pending.shift();
  }

  return {
    async start() {
      const wanted = { model: options.model || undefined, ...overridesOf(options) };
      try {
        ({ asrId } = await request('asr_start', wanted, { timeoutMs: CHANNEL_REQUEST_MS }));
      } catch (error) {
        if (hasErrorCode(error, REFUSED)) return false;
        throw error;
      }
      // `dispose` can run while the request is under way, when there is no id to cancel yet. The
      // channel is then closed as soon as its id arrives.
      if (disposed) abandon();
      else pending.splice(0).forEach(sendChunk);
      return !disposed;
    },
    sendChunk,
    finish: () => void wsSend({ op: WS_OPS.asrStop, asrId }),
    dispose() {
      disposed = true;
      subscriptions.forEach((end) => end());
      abandon();
    },
  };
}
