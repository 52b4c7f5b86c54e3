import type { KnowledgeCitation } from '../../../common/citation.ts';
import type { ApprovalAnswer, ClarifyAnswers, ClarifyRequest } from '../../../common/interaction.ts';
import type { CallUsage, LLMUsage } from '../../../common/llm-usage.ts';
import type { AssistantMessage, ToolCall, ToolMessage } from '../../../common/message/record.ts';
import type { BridgeEvents } from '../../../common/protocol/payloads/turn.ts';

export interface ConfirmOptions {
  /** A directory that the user may open to writes for the rest of the session, by answering "session". */
  sessionDir?: string;
  /** A person must answer: no channel may do it in their place. */
  requireUserConfirmation?: boolean;
  /** On a sub-agent's question: fires when it is stopped, and no longer waits for the answer. */
  signal?: AbortSignal;
}

export type Confirm = (question: string, options?: ConfirmOptions) => ApprovalAnswer | Promise<ApprovalAnswer>;

export interface DeltaMeta {
  kind: 'text' | 'thinking';
}

/** Why a turn failed. `scene` is "guard" for a block, "credits" for a paywall, else the model layer's. */
export type TurnError = Error & { scene?: string };

/** How a turn reaches whoever drives it. Every member is called on this object, so it may keep state. */
export interface TurnHandlers {
  onText?(delta: string): void;
  onThinking?(delta: string): void;
  /** The session's totals, and the latest model call. */
  onUsage?(totals: LLMUsage, lastCall: CallUsage | null): void;
  /** The message's content is the final word: it replaces the deltas that were shown. */
  onAssistant?(message: AssistantMessage): void;
  onToolCalls?(calls: ToolCall[]): void;
  onToolDelta?(call: ToolCall, delta: string, meta?: DeltaMeta): void;
  onToolResult?(call: ToolCall, result: ToolMessage): void;
  onError?(error: TurnError): void;
  /** Something the user should know while the turn goes on. A "wait" is over with whatever comes next. */
  onNotice?(text: string, type: 'info' | 'wait'): void;
  onCitations?(citations: KnowledgeCitation[]): void;
  /** Without it, every approval is refused. */
  confirm?: Confirm;
  clarify?: (request: ClarifyRequest) => Promise<ClarifyAnswers>;
}

/** The handlers that a bridge relays: all but the citations, which travel with the end of the turn. */
export type RelayHandlers = Required<Omit<TurnHandlers, 'onCitations'>>;

/** One call of a handler, in a form that can travel. */
export type TurnEvent = { [Name in keyof BridgeEvents]: { e: Name } & BridgeEvents[Name] }[keyof BridgeEvents];
