import { isUiOnly, type RequestMessage, type ToolMessage, toolMessage } from './record.ts';

const NO_RESULT = '[no result: the tool call did not complete]';

/**
 * Pairs tool calls with their results the way providers demand. Interruptions, compaction and restored
 * sessions leave broken rounds behind: a result that answers no open call is dropped, and a call without
 * a result gets a placeholder. The given list and its records are not changed.
 */
export function sanitizeToolSequence<M extends RequestMessage>(
  messages: readonly M[] | null | undefined,
): (M | ToolMessage)[] {
  const sequence: (M | ToolMessage)[] = [];
  const openCalls = new Set<string>();

  function closeRound(): void {
    for (const toolCallId of openCalls) sequence.push(toolMessage({ toolCallId, name: '', content: NO_RESULT }));
    openCalls.clear();
  }

  for (const message of messages ?? []) {
    if (message.role === 'tool') {
      if (openCalls.delete(message.toolCallId)) sequence.push(message);
      continue;
    }
    if (!isUiOnly(message)) closeRound();
    sequence.push(message);
    if (message.role === 'assistant') for (const call of message.toolCalls ?? []) openCalls.add(call.id);
  }
  closeRound();
  return sequence;
}
