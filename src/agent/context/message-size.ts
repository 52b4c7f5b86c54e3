import type { Message } from '../../common/message/record.ts';

/** As much of a message as counts towards the context: its content and its tool calls. */
export function countedText(message: Message): string {
  const calls = message.role === 'assistant' && message.toolCalls?.length ? JSON.stringify(message.toolCalls) : '';
  return (message.content ?? '') + calls;
}
