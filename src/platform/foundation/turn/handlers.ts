import type { ApprovalAnswer, ClarifyAnswers, ClarifyRequest } from '../../../common/interaction.ts';
import type { CallUsage, LLMUsage } from '../../../common/llm-usage.ts';
import type { AssistantMessage, ToolCall, ToolMessage } from '../../../common/message/record.ts';
import type { BridgeEvents } from '../../../common/protocol/payloads/turn.ts';

export interface ConfirmOptions {
  /** A directory that the user may open to writes for the rest of the session. */
  sessionDir?: string;
}

/** How a running turn reports to its channel, and asks the user. */
export interface TurnHandlers {
  onText: (delta: string) => void;
  onThinking: (delta: string) => void;
  onAssistant: (message: AssistantMessage) => void;
  onToolCalls: (calls: ToolCall[]) => void;
  onToolDelta: (call: ToolCall, delta: string, meta?: { kind?: string }) => void;
  onToolResult: (call: ToolCall, message: ToolMessage) => void;
  /** The session's totals, and the latest model call. */
  onUsage: (usage: LLMUsage, lastUsage?: CallUsage | null) => void;
  onError: (error: unknown) => void;
  confirm: (text: string, options?: ConfirmOptions) => Promise<ApprovalAnswer>;
  clarify: (request: ClarifyRequest) => Promise<ClarifyAnswers>;
}

/** One call of a handler, in a form that can travel. */
export type TurnEvent = { [Name in keyof BridgeEvents]: { e: Name } & BridgeEvents[Name] }[keyof BridgeEvents];
