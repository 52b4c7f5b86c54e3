/*
 * Walks a conversation once, comparing each message with the last one that was not UI-only, and
 * collects a translated line for every broken rule.
 */
import { isUiOnly, type RequestMessage } from '../../../common/message/record.ts';
import { tEnglish, type Translate } from '../i18n/i18n.ts';

/** Where a conversation breaks the order of roles that providers demand; empty when it does not. */
export function validateAlternation(messages: readonly RequestMessage[], t: Translate = tEnglish): string[] {
  const violations: string[] = [];
  let previous: RequestMessage | undefined;
  for (const [index, message] of messages.entries()) {
    // Skipped before `previous` is set, so a notice between a call and its result breaks nothing.
    if (isUiOnly(message)) continue;
    const { role } = message;
    const repeated = role === previous?.role;
    // Only the directly preceding message counts: one tool result satisfies an assistant message,
    // however many calls it made.
    const awaitsResult = previous?.role === 'assistant' && Boolean(previous.toolCalls?.length);
    if (role === 'system' && index > 0) violations.push(t('message.alternation.systemNotAtStart', { index }));
    if (role === 'assistant' && repeated) violations.push(t('message.alternation.consecutiveAssistant', { index }));
    if (role === 'user' && repeated) violations.push(t('message.alternation.consecutiveUser', { index }));
    // One message can break two rules: an assistant message right after another with calls adds
    // both lines.
    if (role !== 'tool' && awaitsResult) violations.push(t('message.alternation.toolResultExpected', { index }));
    previous = message;
  }
  return violations;
}
