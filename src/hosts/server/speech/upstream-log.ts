import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { preview } from '../../../common/shorten.ts';

/** What the log keeps of an event from the speech recogniser: never the whole text, and never audio. */
export function asrUpstreamLogDetail(asrId: string, event: JsonObject) {
  const type = asText(event.type);
  const segments = asList(event.segments);
  const speakers = new Set(segments.map((segment) => asText(asRecord(segment).speaker)).filter(Boolean));
  return {
    asrId,
    type,
    textPreview: preview(asText(event.text), 80),
    hasSegments: segments.length > 0,
    segmentCount: segments.length,
    ...(segments.length > 0 && { speakers: [...speakers] }),
    ...(type === 'error' && { error: asText(event.error) || JSON.stringify(event.error ?? '') }),
  };
}
