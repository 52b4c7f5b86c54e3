import { EVENTS } from '../foundation/log/events.ts';
import { asRecord, isRecord, type JsonObject } from '../../common/json.ts';
import type { LLMAnswer, LLMConfig, LLMLogger } from './types.ts';

export type HeaderMap = Readonly<Record<string, string>>;

interface TracedRequest {
  provider: string;
  model: string;
  url: string;
  headers: HeaderMap;
  body: JsonObject;
}

export interface TracedResponse extends Partial<LLMAnswer> {
  provider?: string;
  model?: string;
  status?: number;
  ms?: number;
  error?: string;
  headers?: HeaderMap;
}

export interface Tracer {
  /** Bodies and whole answers are logged too, so adapters have to collect them. */
  enabled: boolean;
  request(request: TracedRequest): void;
  response(response: TracedResponse): void;
}

const CREDENTIAL_HEADERS = new Set(['authorization', 'x-api-key', 'api-key', 'cookie', 'set-cookie']);

/** Logs the headers of every model call and, with `logging.llmTrace`, what was said. */
export function createTracer({ logging }: Pick<LLMConfig, 'logging'>, logger: Pick<LLMLogger, 'info'>): Tracer {
  const enabled = Boolean(logging?.llmTrace);
  const masking = logging?.llmTraceRedact !== false;
  return {
    enabled,
    request({ provider, model, url, headers, body }) {
      logger.info(EVENTS.llm.requestDetail, {
        provider,
        model,
        url,
        headers: redactHeaders(headers, masking),
        ...(enabled && { body: compactBody(body) }),
      });
    },
    response({ provider, model, status, ms, headers, error, finishReason, text, thinking, toolCalls, usage }) {
      logger.info(EVENTS.llm.responseDetail, {
        provider,
        model,
        status,
        ms,
        ...(headers && { headers: redactHeaders(headers, masking) }),
        ...(error && { error }),
        ...(enabled && { finishReason, text, ...(thinking && { thinking }), toolCalls, usage }),
      });
    },
  };
}

/** A copy in which credentials keep only their ends, enough to tell two keys apart. */
export function redactHeaders(headers: HeaderMap, masking = true): Record<string, string> {
  const mask = (value: string) => (value.length <= 12 ? '***' : `${value.slice(0, 8)}…${value.slice(-4)}`);
  return Object.fromEntries(
    Object.entries(headers).map(([name, value]) => [
      name,
      masking && CREDENTIAL_HEADERS.has(name.toLowerCase()) ? mask(value) : value,
    ]),
  );
}

export function responseHeadersToObject(headers: Headers | null | undefined): Record<string, string> {
  return Object.fromEntries(headers ?? []);
}

const isDataUrl = (value: unknown): value is string => typeof value === 'string' && value.startsWith('data:');
const imageLabel = (data: string) => `[image ${Math.round(data.length / 1024)}KB]`;

/** A request body without its images and encrypted reasoning, which would swamp the log. */
function compactBody(body: JsonObject): unknown {
  if (Array.isArray(body.input)) return JSON.parse(JSON.stringify(body, compactResponsesMember));
  return Array.isArray(body.messages) ? { ...body, messages: body.messages.map(compactContent) } : body;
}

function compactResponsesMember(name: string, value: unknown): unknown {
  if (name === 'encrypted_content') return '[redacted]';
  return name === 'image_url' && isDataUrl(value) ? '[image]' : value;
}

function compactContent(holder: unknown): unknown {
  if (!isRecord(holder) || !Array.isArray(holder.content)) return holder;
  return { ...holder, content: holder.content.map(compactPart) };
}

function compactPart(part: unknown): unknown {
  if (!isRecord(part)) return part;
  const link = asRecord(part.image_url);
  const source = asRecord(part.source);
  if (part.type === 'image_url' && isDataUrl(link.url)) {
    return { ...part, image_url: { ...link, url: imageLabel(link.url) } };
  }
  if (part.type === 'image' && typeof source.data === 'string') {
    return { ...part, source: { ...source, data: imageLabel(source.data) } };
  }
  return part.type === 'tool_result' ? compactContent(part) : part;
}
