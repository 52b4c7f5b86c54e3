/*
 * Sends one question, with optional pictures and a system text, to a chat model and returns the
 * answer as a tool result. Attachments are read first, so an unusable file ends the action before
 * the model is called. Text and thinking chunks are passed on while the answer arrives, and the
 * result is then built from the gathered answer and a note on token use.
 */
import { ok, type ToolResult, withData } from '../../../agent/tools/result.ts';
import { type ImagePart, systemMessage, userMessage } from '../../../common/message/record.ts';
import type { LLMChunk } from '../../../platform/llm/types.ts';
import { readImageAttachments } from './attachments.ts';
import { type ActionArgs, type ActionContext, attempt } from './call.ts';

export async function llmAsk(
  { model, prompt = '', system, effort, attachments }: ActionArgs,
  ctx: ActionContext,
): Promise<ToolResult> {
  const { llm, signal, emitDelta, t } = ctx;
  const images = (await readImageAttachments(attachments, ctx)).map(({ mimeType, data }): ImagePart => ({
    type: 'image',
    mimeType,
    data,
  }));
  // Without pictures the content stays a plain string; with them it becomes a list of parts, the
  // pictures ahead of the text.
  const question = userMessage(images.length > 0 ? [...images, { type: 'text', text: prompt }] : prompt);
  const messages = system ? [systemMessage(system), question] : [question];

  function onChunk(chunk: LLMChunk): void {
    if (chunk.type === 'text' || chunk.type === 'thinking') emitDelta?.(chunk.delta, { kind: chunk.type });
  }
  const answer = await attempt(ctx, () => llm.gather({ model, messages, exclusive: true, signal, effort }, onChunk));

  // Missing counts become null in the data and '-' in the note, while a count of 0 still shows as
  // 0.
  const { promptTokens = null, completionTokens = null } = answer.usage ?? {};
  const note = t('builtin.llmUsageNote', { model, prompt: promptTokens ?? '-', completion: completionTokens ?? '-' });
  const data = { text: answer.text, model, usage: { promptTokens, completionTokens } };
  return withData(ok(`${answer.text || t('builtin.llmEmptyAnswer')}\n\n${note}`), ctx, data);
}
