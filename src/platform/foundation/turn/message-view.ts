import type { AnswerDetails, ToolCallView, ToolResultView } from '../../../common/history/rows.ts';
import { asRecord, asText, isFilledText } from '../../../common/json.ts';
import type { AssistantMessage, Message, ToolCall, ToolMessage } from '../../../common/message/record.ts';
import { clip, preview } from '../../../common/shorten.ts';
import type { Translate } from '../i18n/i18n.ts';
import { traitsOf } from '../tool-traits.ts';

// What channels show of messages. Live events and history rows both come from here, so they look alike.
// A record read from an old session file may lack its meta.

/** What a call does, in plain language; empty without a translation function. */
export function toolCallTitle({ name, arguments: args }: ToolCall, t?: Translate): string {
  return t ? traitsOf(name).title?.(asRecord(args), t) || standardTitle(name, t) : '';
}

/** For a call of which only the tool's name is known. */
export function standardTitle(name: string, t: Translate): string {
  return name.startsWith('mcp__') ? t('tools.describeMcpCall', { name }) : t('tools.describeGeneric', { name });
}

/** What a call works on, on one line. Paths are shown whole. */
function toolCallPreview({ arguments: args }: ToolCall): string {
  const { path, action } = asRecord(args);
  return preview(asText(path) || asText(action) || JSON.stringify(args ?? {}), Infinity);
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
    ...traitsOf(call.name).view?.(args),
  };
}

/** A result as people see it. What it says of their own approval, and of what a refusal means, is for the model. */
export function resultText({ content, meta }: ToolMessage): string {
  if (meta?.approval === 'notApproved') return '';
  return meta?.approval ? content.slice(content.indexOf('\n\n') + 2) : content;
}

export function toolResultView(call: Pick<ToolCall, 'id' | 'name'>, message: ToolMessage): ToolResultView {
  const { meta } = message;
  return {
    callId: call.id,
    name: call.name,
    // Only the placeholder for a call that was cut off, say by a crash, has an empty name.
    ok: !meta?.isError && message.name !== '',
    preview: clip(resultText(message)),
    ...(meta?.file && { file: meta.file }),
    ...(meta?.plan && { plan: meta.plan }),
  };
}

export function answerDetails({ meta }: AssistantMessage): AnswerDetails {
  return {
    ...(meta?.thinking && { thinking: meta.thinking }),
    ...(meta?.usage && { usage: meta.usage }),
    ...(meta?.model && { model: meta.model }),
    ...(meta?.cut && { cut: meta.cut }),
  };
}

export function timestampOf({ meta }: Message): string {
  return meta?.timestamp ?? '';
}
