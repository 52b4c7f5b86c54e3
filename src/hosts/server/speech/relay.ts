/*
 * Turns the recogniser's loosely typed events into frames for the one connection that asked, and
 * logs them on the way. Two callbacks let the owner of the recognition follow its state: `onReady`
 * once `asr_ready` has been sent, `onEnded` as soon as the upstream is done. An event of an
 * unknown type is logged and goes no further.
 */
import { asList, asNumber, asRecord, asText } from '../../../common/json.ts';
import type { AsrSegment } from '../../../common/protocol/payloads/asr.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Connection } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import { asrUpstreamLogDetail } from './upstream-log.ts';
import type { UpstreamListeners } from './upstream.ts';

/** One recognition, as its client knows it. */
export interface AsrChannel {
  conn: Connection;
  asrId: string;
  reqId: string;
}

/** Passes what the recogniser says on to the client. */
export function relayAsrEvents(
  { bus, logger }: Core,
  { conn, asrId, reqId }: AsrChannel,
  { onReady, onEnded }: { onReady(): void; onEnded(): void },
): UpstreamListeners {
  return {
    onEvent(event) {
      const { type } = event;
      const segments = normalizeAsrSegments(event.segments);
      const level = type === 'final' || type === 'error' ? 'info' : 'debug';
      logger[level](EVENTS.asr.upstream, asrUpstreamLogDetail(asrId, event));

      if (type === 'ready') {
        bus.send(conn, { e: 'asr_ready', reqId, asrId });
        onReady();
      } else if (type === 'partial' || type === 'final') {
        bus.send(conn, { e: `asr_${type}`, asrId, text: asText(event.text), ...(segments.length > 0 && { segments }) });
      } else if (type === 'error') {
        // The error may come as plain text or as a record with a `message`.
        const error = asText(event.error) || asText(asRecord(event.error).message);
        logger.warn(EVENTS.asr.error, { asrId, reqId, error });
        bus.send(conn, { e: 'asr_error', reqId, asrId, error });
      }
    },

    onEnd(reason) {
      // Comes before `asr_done`, so a client that starts anew on that frame finds its place free.
      onEnded();
      logger.info(EVENTS.asr.end, { asrId, reqId, reason });
      bus.send(conn, { e: 'asr_done', reqId, asrId, reason });
    },
  };
}

/**
 * Missing or mistyped fields get defaults: `{ start: '1.5', text: 'x', definite: 1 }` becomes
 * speaker '', start 1.5, end 0 and text 'x', without `definite`, as 1 is no boolean.
 */
function normalizeAsrSegments(segments: unknown): AsrSegment[] {
  return asList(segments)
    .map(asRecord)
    .map(({ speaker, start, end, text, definite }) => ({
      speaker: asText(speaker),
      start: asNumber(start),
      end: asNumber(end),
      text: asText(text),
      ...(typeof definite === 'boolean' && { definite }),
    }));
}
