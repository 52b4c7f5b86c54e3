import type { Message } from '../../common/message/record.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { MAX_OUTPUT } from '../tools/result.ts';

/** The beginning and the end of a text that is too long, with a note on what is missing between them. */
export function clipMiddle(text: string, max: number, t: Translate): string {
  if (text.length <= max) return text;
  const half = Math.floor(max / 2);
  const note = t('builtin.outputOmitted', { count: text.length - 2 * half });
  return `${text.slice(0, half)}\n${note}\n${text.slice(-half)}`.toWellFormed();
}

/** Tools bound their own output and may add a few lines to it, which is no reason to clip it once more. */
const SLACK = 4000;

/** A tool's result as it goes into the conversation, whatever the tool thought fit. */
export function clipResult(text: string, t: Translate): string {
  return text.length > MAX_OUTPUT + SLACK ? clipMiddle(text, MAX_OUTPUT, t) : text;
}

/** The conversation with every tool result held to a share of the window, so that no single one can fill it. */
export function fitResults(messages: readonly Message[], windowTokens: number, t: Translate): readonly Message[] {
  // A quarter of the window, at the usual four characters for each token.
  const max = Math.min(MAX_OUTPUT + SLACK, windowTokens);
  if (!messages.some(({ role, content }) => role === 'tool' && content.length > max)) return messages;
  return messages.map((message) =>
    message.role === 'tool' ? { ...message, content: clipMiddle(message.content, max, t) } : message,
  );
}
