import type { KnowledgeCitation } from '../citation.ts';
import { genId } from '../ids.ts';
import { asRecord } from '../json.ts';
import type { CallUsage } from '../llm-usage.ts';
import type { PlanUpdate } from '../plan.ts';
import { nowIso } from '../time.ts';

interface TextPart {
  type: 'text';
  text: string;
}

export interface ImagePart {
  type: 'image';
  mimeType: string;
  /** Base64. */
  data: string;
}

export type ContentPart = TextPart | ImagePart;
export type MessageContent = string | ContentPart[];

export interface ToolCall {
  id: string;
  name: string;
  /** Parsed from the model's JSON: as a rule a record, but unchecked. */
  arguments?: unknown;
  /** The answer ended in the middle of this call. */
  cut?: true;
}

/** The text of a call's arguments when it was no JSON object, and so could not be read; otherwise undefined. */
export function unreadableArguments({ arguments: args }: ToolCall): string | undefined {
  const { __raw: raw } = asRecord(args);
  return typeof raw === 'string' ? raw : undefined;
}

/** A file that the agent handed to the user. */
export interface DeliveredFile {
  path: string;
  name: string;
  size: number;
}

export interface MessageMeta {
  timestamp: string;
  /** A partial answer kept after an interruption, the last result before one, or the question that follows one. */
  interrupted?: boolean;

  /** User: what the model reads in place of `content`. */
  prompt?: string;
  /** User: where an injected or unattended message came from. */
  source?: string;
  /** User: the skill chosen for this turn. */
  agentSkill?: string;

  thinking?: string;
  usage?: CallUsage;
  model?: string;
  /** The model's output limit cut the answer off. */
  cut?: true;

  isError?: boolean;
  /** Tool: pictures for the model's vision input. */
  media?: ImagePart[];
  file?: DeliveredFile;
  plan?: PlanUpdate;
  /** Tool: set when the call went through an approval prompt. */
  approval?: 'approved' | 'notApproved';
  /** Tool: the content reads like an attempt to instruct the model, which is told so. */
  untrusted?: true;
  /** Tool: the structured result, kept only for calls made by apps. */
  data?: unknown;

  noticeType?: string;
  /** Notice: the injection-guard rules that blocked the turn. */
  rules?: string[];
}

interface MessageOf<Role, Content = string> {
  id: string;
  role: Role;
  content: Content;
  meta: MessageMeta;
  /** The channel that produced the message, when it is not the session's own. */
  channel?: string;
}

export type SystemMessage<Content = string> = MessageOf<'system', Content>;
export type UserMessage<Content = string> = MessageOf<'user', Content>;
export type NoticeMessage = MessageOf<'notice'>;

export interface AssistantMessage extends MessageOf<'assistant'> {
  /** Never empty: an answer without calls has no such field. */
  toolCalls?: ToolCall[];
  /** A provider's opaque continuation state, replayed on the next request. */
  providerState?: unknown;
}

export interface ToolMessage extends MessageOf<'tool'> {
  toolCallId: string;
  name: string;
}

export interface CitationsMessage extends MessageOf<'citations'> {
  /** Kept out of `content`, so that token estimates stay small. */
  items: KnowledgeCitation[];
}

/** One entry of a conversation, exactly as session files store it. */
export type Message<Content = string> =
  | SystemMessage<Content>
  | UserMessage<Content>
  | AssistantMessage
  | ToolMessage
  | NoticeMessage
  | CitationsMessage;

/** A message of a model request, whose builder may give content parts in place of a text. */
export type RequestMessage = Message<MessageContent>;

export type Role = Message['role'];

/** Fields to lay over a new record; `meta` is merged instead. */
export interface MessageExtra {
  id?: string;
  channel?: string;
  meta?: Partial<MessageMeta>;
}

type OptionalText = string | null | undefined;

/** Whether the record is only shown to people, and never sent to a model. */
export function isUiOnly(message: { role: Role }): message is NoticeMessage | CitationsMessage {
  return message.role === 'notice' || message.role === 'citations';
}

function createMessage<R extends Role, Content>(
  role: R,
  content: Content,
  { meta, ...fields }: MessageExtra,
): MessageOf<R, Content> {
  return { id: genId('msg'), role, content, meta: { timestamp: nowIso(), ...meta }, ...fields };
}

export function systemMessage(content: OptionalText, extra: MessageExtra = {}): SystemMessage {
  return createMessage('system', content ?? '', extra);
}

export function userMessage(content: OptionalText, extra?: MessageExtra): UserMessage;
export function userMessage(content: MessageContent, extra?: MessageExtra): UserMessage<MessageContent>;
export function userMessage(content: MessageContent | OptionalText, extra: MessageExtra = {}) {
  return createMessage('user', content ?? '', extra);
}

export function assistantMessage(
  content: OptionalText,
  toolCalls: ToolCall[] = [],
  extra: MessageExtra & Pick<AssistantMessage, 'providerState'> = {},
): AssistantMessage {
  return { ...createMessage('assistant', content ?? '', extra), ...(toolCalls.length > 0 && { toolCalls }) };
}

export interface ToolMessageFields {
  toolCallId: string;
  name: string;
  content?: OptionalText;
  isError?: boolean;
  meta?: Partial<MessageMeta>;
  media?: ImagePart[];
}

export function toolMessage({ toolCallId, name, content, isError, meta, media }: ToolMessageFields): ToolMessage {
  const message = createMessage('tool', content ?? '', { meta });
  if (isError) message.meta.isError = true;
  if (media?.length) message.meta.media = media;
  return { ...message, toolCallId, name };
}

export function noticeMessage(
  content: OptionalText,
  { type = 'error', meta, ...fields }: MessageExtra & { type?: string } = {},
): NoticeMessage {
  return createMessage('notice', content ?? '', { meta: { noticeType: type, ...meta }, ...fields });
}

export function citationsMessage(
  items: KnowledgeCitation[] | null | undefined,
  extra: MessageExtra = {},
): CitationsMessage {
  return { ...createMessage('citations', '', extra), items: items ?? [] };
}
