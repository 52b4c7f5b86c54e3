import { isUiOnly, type Message, type MessageMeta, systemMessage, userMessage } from '../../common/message/record.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { paragraphs } from './sections.ts';

/** The messages of one model call: the system prompt, the environment context, then the history. */
export function buildMessages(
  systemText: string,
  sessionMessages: readonly Message[],
  envText: string,
  t: Translate,
): Message[] {
  const environment = envText.trim();
  return [
    systemMessage(systemText),
    ...(environment ? [userMessage(environment)] : []),
    ...sessionMessages.filter((message) => !isUiOnly(message)).map((message) => withModelLead(message, t)),
  ];
}

/** A message as the model reads it. The stored one is left alone. */
export function withModelLead(message: Message, t: Translate): Message {
  if (message.role === 'tool' && message.meta?.untrusted) {
    return { ...message, content: `${t('prompt.untrustedResult')}\n\n${message.content}` };
  }
  if (message.role !== 'user') return message;
  const content = message.meta?.prompt || withLeadNotes(message.content, message.meta ?? {}, t);
  return content === message.content ? message : { ...message, content };
}

/** Puts in front of a user's text what the model should know about it: an interruption before it, a chosen skill. */
export function withLeadNotes(text: string, { interrupted, agentSkill }: Partial<MessageMeta>, t: Translate): string {
  const notes = paragraphs(
    interrupted && t('harness.interruptFollowup'),
    agentSkill && t('prompt.agentSkillNote', { name: agentSkill }),
  );
  return notes ? `${notes}\n\n${text}` : text;
}
