import type { KnowledgeCitation } from '../../citation.ts';
import type { AnswerDetails, ToolCallView, ToolResultView, UserRow } from '../../history/rows.ts';
import type { ClarifyAnswers, ClarifyRequest } from '../../interaction.ts';
import type { CallUsage, LLMUsage } from '../../llm-usage.ts';
import type { SessionLock } from '../../session-summary.ts';
import type { NoPayload } from '../payload.ts';
import type { ServerState } from './state.ts';

export interface TurnOps {
  chat: {
    sid: string;
    /** Chosen by the client. The question is stored under it, and a second delivery of the same one does nothing. */
    messageId?: string;
    /** The text as the chat shows it. */
    content: string;
    /** The text for the model, when it differs. */
    prompt?: string;
    /** The app that asks. */
    app?: { id: string; title?: string };
    agentSkill?: string;
  };
  interrupt: { sid: string };
  confirm: { sid: string; id: string; allow: boolean; scope?: 'once' | 'session' };
  clarify_answer: { sid: string; id: string; answers?: ClarifyAnswers | null };
}

export interface TurnEndPayload {
  aborted: boolean;
  maxIterations: boolean;
  /** Empty when the turn did not fail. */
  error: string;
  /** The final answer. */
  text: string;
  citations?: KnowledgeCitation[];
}

/** The kind of answer that a session's turn is waiting for, if any. */
export type Awaiting = 'confirm' | 'clarify' | '';

/** How full a session's context window is. */
export interface ContextFigures {
  contextPct: number;
  contextTokens: number;
  contextWindow: number;
}

export interface SessionState extends ContextFigures {
  sid: string;
  busy: boolean;
  model: string;
  usage: LLMUsage;
  title: string;
  displayTitle: string;
  awaiting: Awaiting;
  /** The last turn was stopped, so whatever the user had lined up behind it waits for them. */
  stopped?: boolean;
}

export interface SubagentEvent {
  subId: string;
  name: string;
  dir: string;
  phase: 'started' | 'tool' | 'done' | 'error' | 'killed' | 'aborted';
  preview: string;
}

/** What the turn-event bridge emits. The channel adds `sid`. */
export interface BridgeEvents {
  delta: { text: string };
  thinking_delta: { text: string };
  assistant: { message: { id: string; content: string; time: string; toolCallCount: number } & AnswerDetails };
  tool_calls: { calls: ToolCallView[] };
  tool_delta: { callId: string; name: string; text: string; kind: string };
  tool_result: ToolResultView;
  /** `usage` holds the session's totals; the web server adds the context figures. */
  usage: { usage: LLMUsage; lastUsage?: CallUsage } & Partial<ContextFigures>;
  confirm: { id: string; text: string; sessionDir?: string };
  clarify: { id: string; request: ClarifyRequest };
  /** Also the answer to any op that fails. */
  error: { message: string; time?: string };
  /** Tells the user something in mid-turn. "info" is kept in the history; "wait" holds only until the next event. */
  notice: { type: 'info' | 'wait'; text: string; time: string };
}

export interface TurnEvents extends BridgeEvents {
  /** `locked` comes with the refusal to open a session that another process holds. */
  error: BridgeEvents['error'] & {
    locked?: true;
    lock?: Pick<SessionLock, 'pid' | 'hostname' | 'workspaceRoot' | 'startedAt'> | null;
  };
  state: ServerState;
  session_state: SessionState;
  user: { message: Omit<UserRow, 'role'> };
  turn_start: NoPayload;
  turn_end: TurnEndPayload;
  chat_done: TurnEndPayload;
  session_title: { title: string; displayTitle: string };
  subagent: SubagentEvent;
}
