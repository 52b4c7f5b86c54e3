import { asRecord, asText, parseJson } from '../../../common/json.ts';

export interface ApiErrorBody {
  message: string;
  code: string;
  requestId: string;
  /** The whole body, trimmed. */
  raw: string;
}

/** Reads a provider's error body, whichever of the usual shapes it has. Without a message, its start stands in. */
export function extractApiError(body: string | null | undefined): ApiErrorBody {
  const raw = body?.trim() ?? '';
  const parsed = parseJson(raw);
  const top = asRecord(parsed);
  const error = top.error ?? parsed;
  const fields = asRecord(error);
  const message = typeof error === 'string' ? error : asText(fields.message) || asText(fields.msg);
  return {
    message: message || asText(top.message) || raw.slice(0, 300),
    code: asText(fields.code) || asText(fields.type),
    requestId: asText([asRecord(fields.metadata).id, fields.request_id, top.id, top.request_id].find(asText)),
    raw,
  };
}
