// A conversation as views draw it: one list of items, changed in place.

import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { ToolCallView } from '../../../src/common/history/rows.ts';
import type { ClarifyRequest } from '../../../src/common/interaction.ts';
import type { CallUsage, LLMUsage } from '../../../src/common/llm-usage.ts';
import type { DeliveredFile } from '../../../src/common/message/record.ts';
import type { PlanView } from '../../../src/common/plan.ts';
import type { ContextFigures } from '../../../src/common/protocol/payloads/turn.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';

export interface UserItem {
  kind: 'user';
  /** Empty until the server has stored the message. */
  id: string;
  /** May hold reference markers. */
  content: string;
  time: string;
  channel: string;
  /** Set on messages that the system wrote in the user's place. */
  source?: string;
}

export interface AssistantItem {
  kind: 'assistant';
  /** Empty while the reply streams. */
  id: string;
  content: string;
  thinking: string;
  thinkingOpen: boolean;
  time: string;
  streaming?: boolean;
  /** The model's output limit has cut it off. */
  cut?: true;
  usage?: CallUsage;
  model?: string;
}

interface ToolAttachment {
  path: string;
  name: string;
  imgErr: boolean;
}

export interface ToolItem {
  kind: 'tool';
  callId: string;
  name: string;
  title: string;
  preview: string;
  path: string;
  prompt: string;
  attachments: ToolAttachment[];
  /** Null until the result arrives. */
  ok: boolean | null;
  /** The result's preview. */
  detail: string;
  /** The output so far; only calls seen live have it. */
  stream?: string;
}

export interface SubagentItem {
  kind: 'subagent';
  subId: string;
  name: string;
  dir: string;
  phase: string;
  preview: string;
}

export interface PlanItem {
  kind: 'plan';
  view: PlanView;
  open: boolean;
  /** Set for a moment by a host that has scrolled to the card. */
  flash?: boolean;
}

interface PlanStepItem {
  kind: 'plan_step';
  step: number;
  passed: boolean;
}

export interface FileItem {
  kind: 'file';
  file: DeliveredFile;
  tool?: string;
  /** The picture failed to load, so the file shows as a card. */
  imgErr?: boolean;
}

export interface NoticeItem {
  kind: 'notice';
  /** "info" or "error". */
  type: string;
  text: string;
  time: string;
  /** The agent has not finished, and will go on when asked to. */
  unfinished?: boolean;
  detailOpen?: boolean;
}

export interface CitationsItem {
  kind: 'citations';
  items: KnowledgeCitation[];
  open: boolean;
  /** Gathered here while the answer came in. The server's own list, at the end of the turn, takes it in. */
  synthetic?: true;
}

export interface ConfirmItem {
  kind: 'confirm';
  id: string;
  text: string;
  /** The directory that may be opened to writes for the rest of the session. */
  sessionDir?: string;
  time?: string;
  /** Empty while the card waits for an answer. */
  resolved: string;
}

/** What has been entered for one question; choices are option ids. */
export interface AnswerDraft {
  choice: string;
  choices: string[];
  other: string;
  note: string;
  value: string;
}

export interface ReviewLine {
  prompt: string;
  answer: string;
  note: string;
}

export interface ClarifyItem {
  kind: 'clarify';
  id: string;
  request: Partial<ClarifyRequest>;
  /** By question id. */
  draft: Record<string, AnswerDraft>;
  review: ReviewLine[];
  time?: string;
  /** Empty while the card waits for an answer. */
  resolved: string;
}

export type ChatItem =
  | UserItem
  | AssistantItem
  | ToolItem
  | SubagentItem
  | PlanItem
  | PlanStepItem
  | FileItem
  | NoticeItem
  | CitationsItem
  | ConfirmItem
  | ClarifyItem;

export interface ChatState extends ContextFigures {
  busy: boolean;
  /** A reply is being written. */
  streaming: boolean;
  plan: Pick<PlanView, 'passed' | 'total' | 'done'> | null;
  usage: LLMUsage | null;
  model: string;
}

export function initialChatState(): ChatState {
  const figures = { contextPct: 0, contextTokens: 0, contextWindow: 0 };
  return { busy: false, streaming: false, plan: null, usage: null, ...figures, model: '' };
}

/** Copies those of the three context figures that the frame carries. */
export function takeContextFigures(state: ContextFigures, frame: Partial<Record<keyof ContextFigures, unknown>>): void {
  for (const figure of ['contextPct', 'contextTokens', 'contextWindow'] as const) {
    const value = frame[figure];
    if (typeof value === 'number') state[figure] = value;
  }
}

/** What the user asked last. What the system wrote in their place is no question. */
export function lastQuestion(items: readonly ChatItem[]): UserItem | undefined {
  return items.findLast((item): item is UserItem => item.kind === 'user' && !item.source);
}

/** A question that is shown although the server has not stored it yet. */
export function unconfirmedQuestion(items: readonly ChatItem[]): UserItem | undefined {
  return items.findLast((item): item is UserItem => item.kind === 'user' && !item.source && !item.id);
}

/** Whether the conversation ends in half an answer, or in none, so that the agent had better be asked to go on. */
export function endsUnfinished(items: readonly ChatItem[]): boolean {
  const last = items.findLast(({ kind }) => kind !== 'citations' && kind !== 'plan_step');
  switch (last?.kind) {
    case 'notice':
      return last.type === 'error' || !!last.unfinished;
    case 'assistant':
      return last.cut === true;
    case 'user':
      return !!last.id && !last.source;
    // The program ended in the middle of the turn.
    case 'tool':
    case 'confirm':
    case 'clarify':
      return true;
    default:
      return false;
  }
}

export function lastToolItem(items: readonly ChatItem[], callId: string): ToolItem | null {
  return items.findLast((item): item is ToolItem => item.kind === 'tool' && item.callId === callId) ?? null;
}

/** These tools show as the plan card, never as steps. */
export function isPlanTool(name: string): boolean {
  return name === 'plan' || name === 'reflect';
}

export function normalizeToolAttachments(list?: readonly (string | ToolAttachment)[] | null): ToolAttachment[] {
  return (list ?? []).map((entry) =>
    typeof entry === 'string' ? { path: entry, name: fileNameOf(entry), imgErr: false } : entry,
  );
}

export function makeToolItem(call: ToolCallView, extra?: Partial<ToolItem>): ToolItem {
  const { id: callId, name, title = '', preview, path = '', prompt = '' } = call;
  const attachments = normalizeToolAttachments(call.attachments);
  return { kind: 'tool', callId, name, title, preview, path, prompt, attachments, ok: null, detail: '', ...extra };
}
