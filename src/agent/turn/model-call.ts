import { toError } from '../../common/errors.ts';
import { callUsage, type LLMUsage } from '../../common/llm-usage.ts';
import { asRecord } from '../../common/json.ts';
import {
  type AssistantMessage,
  assistantMessage,
  noticeMessage,
  type ToolCall,
  unreadableArguments,
} from '../../common/message/record.ts';
import type { TurnHandlers } from '../../platform/foundation/turn/handlers.ts';
import { isCut } from '../../platform/llm/providers/finish-reason.ts';
import type { LLMChunk } from '../../platform/llm/types.ts';
import type { Session } from '../sessions/session.ts';
import { StreamedText } from './streamed-text.ts';

/** What one model call has delivered. */
export interface Reply {
  model: string;
  text: StreamedText;
  thinking: StreamedText;
  calls: ToolCall[];
  usage?: LLMUsage;
  providerState?: unknown;
  finishReason: string;
  /** What cut the stream short. */
  failure?: Error;
}

interface Receiver {
  session: Session;
  handlers: TurnHandlers;
  model: string;
  redact: boolean;
}

/** Reads a model's answer to its end or its failure, telling the handlers as it arrives. */
export async function receiveReply(
  stream: () => AsyncIterable<LLMChunk>,
  { session, handlers, model, redact }: Receiver,
): Promise<Reply> {
  const isKnown = (found: string) => hasShown(session, found);
  const newText = () =>
    new StreamedText(redact, isKnown, (delta) => {
      session.halfAnswer.append(delta);
      handlers.onText?.(delta);
    });
  const reply: Reply = {
    model,
    text: newText(),
    thinking: new StreamedText(redact, isKnown, (delta) => handlers.onThinking?.(delta)),
    calls: [],
    finishReason: '',
  };
  try {
    for await (const chunk of stream()) {
      switch (chunk.type) {
        case 'thinking':
          reply.thinking.append(chunk.delta);
          break;
        case 'text':
          // The last word of the thinking must not turn up after the answer.
          reply.thinking.release();
          reply.text.append(chunk.delta);
          break;
        case 'thought':
          reply.thinking.adopt(reply.text);
          session.halfAnswer.clear();
          reply.text = newText();
          break;
        case 'tool_call':
          reply.calls.push(chunk.call);
          break;
        case 'provider_state':
          reply.providerState = chunk.state;
          break;
        case 'usage':
          // A call's usage chunks are cumulative: each is shown at once, and only the last is counted.
          reply.usage = session.lastUsage = chunk.usage;
          handlers.onUsage?.(sumUsage(session.usage, chunk.usage), callUsage(chunk.usage));
          break;
        case 'notice':
          if (chunk.kind === 'info') session.addMessage(noticeMessage(chunk.text, { type: 'info' }));
          handlers.onNotice?.(chunk.text, chunk.kind);
          break;
        case 'done':
          reply.finishReason = chunk.finishReason;
          if (isCut(chunk.finishReason)) reply.calls = markCutCall(reply.calls);
          break;
      }
    }
  } catch (error) {
    reply.failure = toError(error);
  }
  session.addUsage(reply.usage);
  return reply;
}

/** Whether the user's own words or what the tools brought hold the text. */
function hasShown({ messages, summary }: Session, found: string): boolean {
  const texts = messages.flatMap(({ role, content, meta }) =>
    role === 'user' || role === 'tool' ? [content, meta?.prompt] : [],
  );
  return [summary, ...texts].some((text) => text?.includes(found));
}

/** An answer is cut off at its end, so all but its last call are whole, and that one too if it can be read. */
function markCutCall(calls: readonly ToolCall[]): ToolCall[] {
  return calls.map((call, index) => {
    const isWhole = unreadableArguments(call) === undefined && Object.keys(asRecord(call.arguments)).length > 0;
    return isWhole || index < calls.length - 1 ? call : { ...call, cut: true };
  });
}

/** The record of a complete reply, whose visible text is `content`. */
export function replyMessage(reply: Reply, content: string): AssistantMessage {
  const { calls, providerState } = reply;
  return assistantMessage(content.trim() ? content : '', calls, {
    meta: { ...replyMeta(reply), ...(calls.length === 0 && isCut(reply.finishReason) && { cut: true }) },
    ...(providerState !== undefined && { providerState }),
  });
}

/** The record of as much text as arrived before an abort or a failure; null when there was none. */
export function partialMessage(reply: Reply): AssistantMessage | null {
  const content = reply.text.release();
  const meta = replyMeta(reply);
  return content.trim() ? assistantMessage(content, [], { meta: { ...meta, interrupted: true } }) : null;
}

function replyMeta(reply: Reply) {
  const thinking = reply.thinking.release();
  const usage = callUsage(reply.usage);
  return { ...(thinking && { thinking }), ...(usage && { usage }), ...(reply.model && { model: reply.model }) };
}

function sumUsage(a: LLMUsage, b: LLMUsage): LLMUsage {
  return {
    promptTokens: a.promptTokens + b.promptTokens,
    completionTokens: a.completionTokens + b.completionTokens,
    totalTokens: a.totalTokens + b.totalTokens,
    cachedTokens: a.cachedTokens + b.cachedTokens,
  };
}
