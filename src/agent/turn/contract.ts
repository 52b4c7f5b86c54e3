import type { KnowledgeCitation } from '../../common/citation.ts';
import type { CallUsage, LLMUsage } from '../../common/llm-usage.ts';
import type { AssistantMessage, Message, ToolCall, ToolMessage } from '../../common/message/record.ts';
import type { ToolAudit } from '../tools/audit.ts';
import type { Confirm, DeltaMeta, ToolContext } from '../tools/context.ts';

/** Why a turn failed. `scene` is "guard" for a block, "credits" for a paywall, else the model layer's. */
export type TurnError = Error & { scene?: string };

/** How a turn reaches whoever drives it. Every member is called on this object, so it may keep state. */
export interface TurnHandlers {
  onText?(delta: string): void;
  onThinking?(delta: string): void;
  onUsage?(totals: LLMUsage, lastCall: CallUsage | null): void;
  /** The message's content is the final word: it replaces the deltas that were shown. */
  onAssistant?(message: AssistantMessage): void;
  onToolCalls?(calls: ToolCall[]): void;
  onToolDelta?(call: ToolCall, delta: string, meta?: DeltaMeta): void;
  onToolResult?(call: ToolCall, result: ToolMessage): void;
  onError?(error: TurnError): void;
  onCitations?(citations: KnowledgeCitation[]): void;
  /** Without it, every approval is refused. */
  confirm?: Confirm;
  clarify?: ToolContext['clarify'];
}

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

export interface LlmCallVerdict {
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
