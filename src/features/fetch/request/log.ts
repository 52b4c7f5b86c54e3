/*
 * Writes the fetch events to the context's logger, which may be absent, in which case nothing is
 * written. Each event passes through one helper that adds the call, session and channel ids.
 * Requests and responses are logged at info level and refusals at warn level, while the header
 * detail depends on configuration.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { redactHeaders } from '../../../platform/llm/tracer.ts';

type LogContext = Pick<ToolContext, 'logger' | 'getConfig' | 'toolCallId' | 'sessionId' | 'channel'>;

export interface RequestLine {
  url: string;
  method: string;
  kind?: 'fetch' | 'fetch_links';
}

/** Never the body. */
export interface ResponseLine extends RequestLine {
  status?: number;
  ms: number;
  contentLen?: number;
  isError: boolean;
  error?: string;
  mime?: string;
  fromCache?: true;
  attempt?: number;
}

/**
 * Ids that are absent or empty are left out instead of appearing as blank fields. `detail` is
 * spread last, so its fields win over an id of the same name.
 */
function linked({ toolCallId, sessionId, channel }: LogContext, detail: object): object {
  return { ...(toolCallId && { toolCallId }), ...(sessionId && { sessionId }), ...(channel && { channel }), ...detail };
}

/**
 * A request without a `kind` is logged as 'fetch'. Response lines get no such default and carry a
 * kind only if the caller passed one.
 */
export function logFetchRequest(ctx: LogContext, { kind = 'fetch', ...request }: RequestLine): void {
  ctx.logger?.info(EVENTS.fetch.request, linked(ctx, { ...request, kind }));
}

/** Written only while the fetch trace is switched on. */
export function logFetchRequestDetail(
  ctx: LogContext,
  { url, method, kind = 'fetch', headers, bodyLen }: RequestLine & { headers: Record<string, string>; bodyLen: number },
): void {
  const logging = ctx.getConfig?.().logging;
  if (!logging?.fetchTrace) return;
  // Masking is on unless the setting is exactly false, so leaving it out of the configuration
  // keeps the headers masked.
  const masked = redactHeaders(headers, logging.fetchTraceRedact !== false);
  ctx.logger?.info(EVENTS.fetch.requestDetail, linked(ctx, { url, method, kind, headers: masked, bodyLen }));
}

export function logFetchResponse(ctx: LogContext, detail: ResponseLine): void {
  ctx.logger?.info(EVENTS.fetch.response, linked(ctx, detail));
}

/** For a request that was refused, as opposed to one that failed. */
export function logFetchError(ctx: LogContext, detail: Partial<RequestLine> & { error: string; count?: number }): void {
  ctx.logger?.warn(EVENTS.fetch.error, linked(ctx, detail));
}
