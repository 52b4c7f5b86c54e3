import type { KnowledgeCitation } from '../../common/citation.ts';
import type { LLMUsage } from '../../common/llm-usage.ts';
import type { AssistantMessage, Message, ToolCall } from '../../common/message/record.ts';
import type { TurnError } from '../../platform/foundation/turn/handlers.ts';
import type { ToolAudit } from '../tools/audit.ts';

/** Has `assistant`, `aborted`, `maxIterations` or `error`; `blocked` comes with `error`. */
export interface TurnResult {
  assistant?: AssistantMessage;
  aborted?: true;
  maxIterations?: true;
  error?: TurnError;
  blocked?: true;
  citations?: KnowledgeCitation[];
}

export interface TurnLifecycle {
  onTurnStart?(turn: { sessionId: string; model: string }): unknown;
  onTurnEnd?(turn: Omit<TurnResult, 'citations'> & { sessionId: string; iterations?: number }): unknown;
}

interface LlmCallVerdict {
  blocked?: boolean;
  reason?: string;
  rules?: string[];
  /** Replaces the messages of this call. */
  messages?: Message[];
}

/** An embedding host's hooks around every tool call and model call. A model-call hook that fails is ignored. */
export interface TurnAudit extends ToolAudit {
  beforeLlmCall?(call: { messages: Message[]; model: string }): LlmCallVerdict | void | Promise<LlmCallVerdict | void>;
  afterLlmCall?(call: { text: string; usage: LLMUsage; toolCalls: ToolCall[]; model: string }): unknown;
}
