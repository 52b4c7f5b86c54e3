import type { AnswerDetails, ToolCallView, ToolResultView } from '../../../common/history/rows.ts';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { AssistantMessage, Message, ToolCall, ToolMessage } from '../../../common/message/record.ts';
import { clip, preview } from '../../../common/shorten.ts';
import type { Translate } from '../i18n/i18n.ts';
import { execSubject, toolCallTitle } from './tool-call-title.ts';

// What channels show of messages. Live events and history rows both come from here, so they look alike.
// A record read from an old session file may lack its meta.

const LLM_ATTACHMENTS_MAX = 4;

function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/** What a call works on, on one line. Paths and commands are shown whole. */
export function toolCallPreview(call: ToolCall): string {
  const args = asRecord(call.arguments);
  if (call.name === 'llm') return isFilledText(args.prompt) ? preview(args.prompt, 120) : asText(args.action) || 'ask';
  if (call.name === 'exec') return preview(execSubject(args), Infinity);
  return preview(asText(args.path) || asText(args.action) || JSON.stringify(call.arguments ?? {}), Infinity);
}

function llmRequestView({ prompt, attachments }: JsonObject): Pick<ToolCallView, 'prompt' | 'attachments'> {
  const attached = Array.isArray(attachments) ? attachments.filter(isFilledText).slice(0, LLM_ATTACHMENTS_MAX) : [];
  return {
    ...(typeof prompt === 'string' && prompt && { prompt: clip(prompt, 2000) }),
    ...(attached.length > 0 && { attachments: attached }),
  };
}

export function toolCallView(call: ToolCall, t?: Translate): ToolCallView {
  const args = asRecord(call.arguments);
  const title = toolCallTitle(call, t);
  return {
    id: call.id,
    name: call.name,
    preview: toolCallPreview(call),
    ...(isFilledText(args.path) && { path: args.path }),
    ...(title && { title }),
    ...(call.name === 'llm' && llmRequestView(args)),
  };
}

export function toolResultView(call: Pick<ToolCall, 'id' | 'name'>, { content, meta }: ToolMessage): ToolResultView {
  return {
    callId: call.id,
    name: call.name,
    ok: !meta?.isError,
    preview: clip(content),
    ...(meta?.file && { file: meta.file }),
    ...(meta?.plan && { plan: meta.plan }),
  };
}

export function answerDetails({ meta }: AssistantMessage): AnswerDetails {
  return {
    ...(meta?.thinking && { thinking: meta.thinking }),
    ...(meta?.usage && { usage: meta.usage }),
    ...(meta?.model && { model: meta.model }),
  };
}

export function timestampOf({ meta }: Message): string {
  return meta?.timestamp ?? '';
}
