import type { LoggingConfig } from '../../../common/config.ts';
import type { ToolCall } from '../../../common/message/record.ts';
import { asRecord, asText } from '../../../common/json.ts';
import { positiveOr } from '../../../common/numbers.ts';
import { redactSecrets } from '../config/redact.ts';
import { traitsOf } from '../tool-traits.ts';
import { EVENTS } from './events.ts';
import type { Logger } from './logger.ts';
import { redactLoggedText } from './redaction.ts';
import { recordSecurityEvent, type SecurityContext, type SecurityEvent } from './security-log.ts';
import { argsKeys, argsPreview, compactToolArgs, contentPreview, metaKeys, scrub } from './tool-arguments.ts';

/** What the tool-call log reads of a tool context. */
export interface ToolLogContext extends SecurityContext {
  logger?: Logger;
  getConfig?: () => { logging?: Partial<LoggingConfig> } | undefined;
  channel?: string;
}

interface ToolLogging {
  /** Whether every call and result gets a second, detailed line. */
  trace: boolean;
  /** Whether to redact before clipping. The logger redacts every line in any case. */
  redact: boolean;
  previewMax: number;
  detailMax: number;
  level: string;
}

interface Approval {
  summary?: string;
  danger?: string;
}

export interface ToolDenial extends Approval {
  reason?: string;
  rule?: string;
  /** The approval gate has recorded the security event itself. */
  securityLogged?: boolean;
  durationMs?: number;
}

export interface ToolFailure {
  phase?: 'unknown' | 'aborted' | 'validate' | 'audit';
  errors?: string;
  error?: string;
  stack?: string;
  ms?: number;
  summary?: string;
}

interface LoggedResult {
  content?: string;
  isError?: boolean;
  file?: object;
  meta?: object;
}

/** Read afresh for every line, so that a reload takes effect at once. */
export function toolLoggingCfg(ctx: ToolLogContext): ToolLogging {
  const logging = ctx.getConfig?.()?.logging ?? {};
  return {
    trace: Boolean(logging.toolTrace),
    redact: logging.toolTraceRedact !== false,
    previewMax: positiveOr(logging.toolPreviewMax, 500),
    detailMax: positiveOr(logging.toolDetailMax, 32_768),
    level: logging.level || 'info',
  };
}

/** The fields that every line about a call begins with. */
export function toolLogBase({ sessionId, channel }: ToolLogContext, { name, id }: ToolCall) {
  return { name, id, ...(sessionId && { sessionId }), ...(channel && { channel }) };
}

function loggedSummary(summary: string | undefined, { redact }: ToolLogging): string | undefined {
  return redact && summary ? redactLoggedText(summary) : summary;
}

function loggedArguments(call: ToolCall, { previewMax, redact }: ToolLogging): string {
  return argsPreview(call.name, call.arguments, previewMax, redact);
}

export function logToolCall(ctx: ToolLogContext, call: ToolCall, { summary, danger }: Approval = {}): void {
  const settings = toolLoggingCfg(ctx);
  const base = toolLogBase(ctx, call);
  ctx.logger?.info(EVENTS.tool.call, {
    ...base,
    summary: loggedSummary(summary, settings),
    danger,
    argsPreview: loggedArguments(call, settings),
    argsKeys: argsKeys(call.arguments),
  });
  if (!settings.trace) return;
  ctx.logger?.info(EVENTS.tool.callDetail, {
    ...base,
    arguments: compactToolArgs(call.name, call.arguments, { redact: settings.redact, contentMax: settings.detailMax }),
  });
}

export function logToolResult(ctx: ToolLogContext, call: ToolCall, result: LoggedResult, ms: number): void {
  const { trace, redact, previewMax, detailMax } = toolLoggingCfg(ctx);
  const base = { ...toolLogBase(ctx, call), isError: Boolean(result.isError), ms };
  const content = result.content ?? '';
  const meta = result.file ? { file: result.file } : result.meta;
  ctx.logger?.info(EVENTS.tool.result, {
    ...base,
    contentLen: content.length,
    contentPreview: contentPreview(content, previewMax, redact),
    metaKeys: metaKeys(meta),
  });
  if (!trace) return;
  ctx.logger?.info(EVENTS.tool.resultDetail, {
    ...base,
    content: scrub(content, detailMax, redact),
    meta: meta && redact ? redactSecrets(meta) : meta,
  });
}

const DENIED_KINDS = { command: 'command', write: 'write', edit: 'write', person: 'tool' } as const;

function deniedKind(tool: string): string {
  const { approval } = traitsOf(tool);
  return approval ? DENIED_KINDS[approval] : 'tool';
}

export function securityEventFromDenied(call: ToolCall, { reason, rule, durationMs }: ToolDenial): SecurityEvent {
  const args = asRecord(call.arguments);
  const sandboxHit = rule === 'sandboxBlocked' || rule === 'sandboxTripped';
  const refusal = reason === 'confirm:rejected' ? 'rejected' : 'deny';
  return {
    kind: sandboxHit ? 'command' : deniedKind(call.name),
    action: call.name,
    resource: asText(args.command || args.path || args.url),
    result: sandboxHit ? 'sandbox_denied' : refusal,
    rule: rule || reason || '',
    ...(durationMs !== undefined && { durationMs }),
  };
}

/** Logs a refused call, and records it in the security log unless the gate has done so. */
export function logToolDenied(ctx: ToolLogContext, call: ToolCall, denial: ToolDenial): void {
  const settings = toolLoggingCfg(ctx);
  ctx.logger?.warn(EVENTS.tool.denied, {
    ...toolLogBase(ctx, call),
    reason: denial.reason,
    danger: denial.danger,
    summary: loggedSummary(denial.summary, settings),
    rule: denial.rule || undefined,
    argsPreview: loggedArguments(call, settings),
  });
  if (!denial.securityLogged) recordSecurityEvent(ctx, securityEventFromDenied(call, denial));
}

export function logToolError(ctx: ToolLogContext, call: ToolCall, failure: ToolFailure): void {
  const settings = toolLoggingCfg(ctx);
  ctx.logger?.error(EVENTS.tool.error, {
    ...toolLogBase(ctx, call),
    argsPreview: loggedArguments(call, settings),
    ...failure,
    summary: loggedSummary(failure.summary, settings),
    stack: settings.level === 'debug' ? failure.stack : undefined,
  });
}
