import { assistantMessage, type ToolCall, userMessage } from '../../common/message/record.ts';
import type { ModelMessage } from './providers/adapter.ts';

/** The conversation for a server that knows no tools: what earlier calls did is told in words. */
export function tellToolsInWords(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.map((message) => {
    if (message.role === 'tool') return userMessage(`[Result of ${message.name || 'the tool'}]\n${message.content}`);
    if (message.role !== 'assistant' || !message.toolCalls) return message;
    return assistantMessage([message.content, ...message.toolCalls.map(inWords)].filter(Boolean).join('\n'));
  });
}

function inWords({ name, arguments: args }: ToolCall): string {
  return `[Called ${name} with ${JSON.stringify(args ?? {})}]`;
}
