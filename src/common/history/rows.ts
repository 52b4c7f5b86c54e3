import type { KnowledgeCitation } from '../citation.ts';
import type { ClarifyAnswers, ClarifyRequest, ConfirmResolution, InteractionStatus } from '../interaction.ts';
import type { CallUsage } from '../llm-usage.ts';
import type { DeliveredFile, Message } from '../message/record.ts';
import type { PlanUpdate } from '../plan.ts';

/** A tool call as channels show it. */
export interface ToolCallView {
  id: string;
  name: string;
  /** What the call works on, on one line. */
  preview: string;
  /** The whole `path` argument, so that no client has to parse it out of the preview. */
  path?: string;
  /** What the call does, in plain language. */
  title?: string;
  /** Only for the `llm` tool. */
  prompt?: string;
  attachments?: string[];
}

/** What channels show of an answer besides its text. */
export interface AnswerDetails {
  thinking?: string;
  usage?: CallUsage;
  model?: string;
  /** The model's output limit cut the answer off; asked to go on, it will. */
  cut?: true;
}

/** A tool result as channels show it. */
export interface ToolResultView {
  callId: string;
  name: string;
  ok: boolean;
  preview: string;
  file?: DeliveredFile;
  plan?: PlanUpdate;
}

interface RowOf<Role> {
  role: Role;
  id: string;
  /** ISO 8601, or empty when the record has no time. */
  time: string;
}

export interface UserRow extends RowOf<'user'> {
  content: string;
  channel: string;
  source?: string;
}

interface Interruptible {
  /** The turn was stopped here, by the user or by the end of the program. */
  interrupted?: true;
}

interface AssistantRow extends RowOf<'assistant'>, AnswerDetails, Interruptible {
  content: string;
  toolCalls: ToolCallView[];
}

interface ToolRow extends RowOf<'tool'>, ToolResultView, Interruptible {}

export interface NoticeRow extends RowOf<'notice'> {
  type: string;
  text: string;
}

interface CitationsRow extends RowOf<'citations'> {
  items: KnowledgeCitation[];
}

export interface ConfirmRow extends RowOf<'confirm'> {
  text: string;
  status: InteractionStatus;
  resolution?: ConfirmResolution;
}

export interface ClarifyRow extends RowOf<'clarify'> {
  request: Partial<ClarifyRequest>;
  status: InteractionStatus;
  resolution?: ClarifyAnswers;
}

/** One row of a conversation as clients receive it. */
export type HistoryRow = UserRow | AssistantRow | ToolRow | NoticeRow | CitationsRow | ConfirmRow | ClarifyRow;

export interface HistoryPage {
  history: HistoryRow[];
  hasOlder: boolean;
  /** Always equal to `hasOlder`. */
  hasMore: boolean;
  /** The position of the page's first row in the whole history, when there are older rows. */
  beforeCursor: number | null;
}

/** The rows of one page of the chat window. */
export const HISTORY_PAGE = 200;

const ROLES_WITH_ROW = new Set(['user', 'assistant', 'tool', 'notice']);

/** Whether the message gives a row in the history view. */
export function historyViewCountsRow(message: Message): boolean {
  if (message.role === 'citations') return Array.isArray(message.items) && message.items.length > 0;
  return ROLES_WITH_ROW.has(message.role);
}
