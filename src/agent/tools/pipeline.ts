import { errorMessage, toError } from '../../common/errors.ts';
import { asRecord, isRecord } from '../../common/json.ts';
import {
  toolMessage,
  unreadableArguments,
  type MessageMeta,
  type ToolCall,
  type ToolMessage,
} from '../../common/message/record.ts';
import { inTurn } from '../../platform/foundation/in-turn.ts';
import { securityAudit } from '../../platform/foundation/log/security-audit.ts';
import {
  logToolCall,
  logToolDenied,
  logToolError,
  logToolResult,
  type ToolFailure,
} from '../../platform/foundation/log/tool-log.ts';
import { validateSchema } from '../../platform/foundation/schema.ts';
import type { Confirm, DeltaMeta } from '../../platform/foundation/turn/handlers.ts';
import { approve, type ApprovalDecision } from './approval.ts';
import type { ToolContext } from './context.ts';
import { describe } from './describe.ts';
import { legible } from './question.ts';
import type { ToolRegistry } from './registry.ts';
import { fail, type ToolResult } from './result.ts';
import { dangerOf, type Tool } from './tool.ts';

export type OnToolDelta = (call: ToolCall, text: string, meta: DeltaMeta) => void;
export type OnToolResult = (call: ToolCall, message: ToolMessage) => void;

const DEFAULT_PARALLEL_LIMIT = 6;

/**
 * Runs the calls of one assistant message. Neighbouring safe calls run together, every other call alone; messages and
 * `onResult` keep the order of the calls. Calls that an abort kept from starting get no message.
 */
export async function runToolCalls(
  toolCalls: readonly ToolCall[] | undefined,
  registry: ToolRegistry,
  ctx: ToolContext,
  onResult?: OnToolResult,
  onDelta?: OnToolDelta,
): Promise<ToolMessage[]> {
  const messages: ToolMessage[] = [];
  for await (const batch of inTurn(batches(toolCalls ?? [], registry, ctx), ctx)) {
    const answers = await Promise.all(
      batch.map(async (call) => ({ call, message: await runToolCall(call, registry, ctx, onDelta) })),
    );
    for (const { call, message } of answers) {
      messages.push(message);
      onResult?.(call, message);
    }
  }
  return messages;
}

function parallelLimit({ getConfig }: ToolContext): number {
  const agent = asRecord(getConfig?.().agent);
  if (agent.parallelTools !== true) return 1;
  return Math.max(1, Math.floor(Number(agent.maxParallelTools) || DEFAULT_PARALLEL_LIMIT));
}

/** Each is chosen only when those before it have run. */
function* batches(calls: readonly ToolCall[], registry: ToolRegistry, ctx: ToolContext): Generator<ToolCall[]> {
  const limit = parallelLimit(ctx);
  for (let done = 0; done < calls.length;) {
    const batch = leadingBatch(calls.slice(done, done + limit), registry, ctx);
    done += batch.length;
    yield batch;
  }
}

function leadingBatch(calls: ToolCall[], registry: ToolRegistry, ctx: ToolContext): ToolCall[] {
  if (calls.length === 1) return calls;
  const firstAlone = calls.findIndex((call) => !isParallelSafe(call, registry, ctx));
  return firstAlone === -1 ? calls : calls.slice(0, Math.max(1, firstAlone));
}

function isParallelSafe(call: ToolCall, registry: ToolRegistry, ctx: ToolContext): boolean {
  const tool = registry.get(call.name);
  try {
    return tool !== undefined && !tool.exclusive && dangerOf(tool, asRecord(call.arguments), ctx) === 'safe';
  } catch {
    // The arguments are still unchecked here. Run alone, the call is told what is wrong with them.
    return false;
  }
}

/** Takes one call to exactly one tool message. Rejects only when the approval step itself fails. */
export function runToolCall(
  call: ToolCall,
  registry: ToolRegistry,
  ctx: ToolContext,
  onDelta?: OnToolDelta,
): Promise<ToolMessage> {
  const resolved = withDottedAction(call, registry);
  const view = {
    ...ctx,
    outsideWriteGranted: false,
    grantedWrite: '',
    grantedWriteSnapshot: '',
    toolCallId: call.id,
    confirm: ((text, options) => ctx.confirm(legible(text, ctx.t), options)) satisfies Confirm,
    emitDelta: onDelta && ((text: string, meta: DeltaMeta) => onDelta(resolved, text, meta)),
    // Path checks made anywhere during the call find these two through `securityAudit`.
    _secTool: resolved.name,
    _secSeen: new Set<string>(),
  };
  return securityAudit.run(view, () => answerCall(resolved, registry, view));
}

/** Models now and then write "skills.read" for the action "read" of the tool "skills". */
function withDottedAction(call: ToolCall, registry: ToolRegistry): ToolCall {
  const dot = call.name.indexOf('.');
  if (dot === -1 || registry.has(call.name)) return call;
  const name = call.name.slice(0, dot);
  const action = call.name.slice(dot + 1);
  if (!action || !registry.get(name)?.parameters.properties?.action) return call;
  return { ...call, name, arguments: { action, ...asRecord(call.arguments) } };
}

function whyNoJson(text: string): string {
  try {
    JSON.parse(text);
    return 'not an object';
  } catch (error) {
    return errorMessage(error);
  }
}

async function answerCall(asked: ToolCall, registry: ToolRegistry, ctx: ToolContext): Promise<ToolMessage> {
  const { t } = ctx;
  const refuse = (content: string, failure: ToolFailure) => {
    logToolError(ctx, asked, { ...failure, summary: describe(asked, t, registry) });
    return toMessage(asked, fail(content), ctx);
  };

  const tool = registry.get(asked.name);
  if (!tool) return refuse(t('tools.unknownTool', { name: asked.name }), { phase: 'unknown' });
  if (ctx.signal?.aborted) return refuse(t('tools.aborted'), { phase: 'aborted' });
  const unreadable = unreadableArguments(asked);
  if (asked.cut) return refuse(t('tools.argumentsCut'), { phase: 'validate', errors: 'cut off' });
  if (unreadable !== undefined) {
    const error = whyNoJson(unreadable);
    return refuse(t('tools.argumentsBroken', { error }), { phase: 'validate', errors: error });
  }
  const errors = validateSchema(tool.parameters, asked.arguments ?? {}, '', t).join('; ');
  if (errors) return refuse(t('tools.invalidArgs', { errors }), { phase: 'validate', errors });

  let args = asRecord(asked.arguments);
  if (ctx.audit?.beforeToolCall) {
    const danger = dangerOf(tool, args, ctx);
    const { sessionId, channel } = ctx;
    try {
      const verdict = await ctx.audit.beforeToolCall({ name: asked.name, args, danger, sessionId, channel });
      if (verdict?.allow === false) {
        const summary = describe(asked, t, registry);
        logToolDenied(ctx, asked, { reason: verdict.reason || 'audit:denied', danger, summary });
        return toMessage(asked, fail(verdict.reason || t('tools.denied')), ctx);
      }
      if (isRecord(verdict?.args)) args = verdict.args;
    } catch (error) {
      const message = errorMessage(error);
      return refuse(t('tools.exception', { message }), { phase: 'audit', error: message });
    }
  }

  // A copy, so that what is approved is what runs, and no handler can rewrite the conversation's history.
  const call = { ...asked, arguments: structuredClone(args) };
  const decision = await approve(tool, call, ctx, registry);
  const summary = describe(call, t, registry);
  if (!decision.allowed) {
    logToolDenied(ctx, call, { ...decision, summary });
    if (ctx.structuredOutput) return toMessage(call, fail(t('tools.notAllowed')), ctx, decision);
    const unanswered = decision.reason === 'confirm:unanswered';
    return toMessage(call, fail(t(unanswered ? 'tools.unanswered' : 'tools.denied')), ctx, decision);
  }
  logToolCall(ctx, call, { summary, danger: decision.danger });
  return toMessage(call, await runHandler(tool, call, ctx, summary), ctx, decision);
}

async function runHandler(tool: Tool, call: ToolCall, ctx: ToolContext, summary: string): Promise<ToolResult> {
  const args = asRecord(call.arguments);
  const startedAt = Date.now();
  try {
    let result = await tool.handler(args, ctx);
    // Hosts and plugins bring handlers that no compiler has seen.
    if (!result) throw new Error(`${tool.name} returned no result`);
    const ms = Date.now() - startedAt;
    try {
      const isError = Boolean(result.isError);
      const patch = await ctx.audit?.afterToolCall?.({ name: call.name, args, result, ms, isError });
      if (isRecord(patch)) result = { ...result, ...patch };
    } catch {
      // The tool has done its work; a failing observer must not make it look undone.
    }
    logToolResult(ctx, call, result, ms);
    return result;
  } catch (thrown) {
    const { message, stack } = toError(thrown);
    logToolError(ctx, call, { error: message, stack, ms: Date.now() - startedAt, summary });
    return fail(ctx.t('tools.exception', { message }));
  }
}

function approvalMarker({ reason }: ApprovalDecision): MessageMeta['approval'] {
  if (reason === 'confirm:accepted') return 'approved';
  return reason === 'confirm:rejected' ? 'notApproved' : undefined;
}

function toMessage(call: ToolCall, result: ToolResult, ctx: ToolContext, decision?: ApprovalDecision): ToolMessage {
  const { isError, media, file, plan, data } = result;
  const approval = decision && approvalMarker(decision);
  // The note is for the model; an app would show it to the very user who has answered.
  const prefix = approval && !ctx.structuredOutput ? `${ctx.t(`tools.approvalResult.${approval}`)}\n\n` : '';
  // Clipping can halve a surrogate pair, and providers reject every later request that carries the half.
  const content = (prefix + (result.content ?? '')).toWellFormed();
  const meta = {
    ...(approval && { approval }),
    ...(file && { file }),
    ...(plan && { plan }),
    ...(ctx.structuredOutput && data !== undefined && { data }),
  };
  return toolMessage({ toolCallId: call.id, name: call.name, content, isError, media, meta });
}
