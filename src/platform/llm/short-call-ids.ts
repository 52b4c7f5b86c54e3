import type { ModelMessage } from './providers/adapter.ts';
import { sha256Hex } from '../foundation/digest.ts';

/** The strictest servers take nine letters and digits, and no more. */
const shortId = (id: string) => sha256Hex(id).slice(0, 9);

/** The conversation with other ids for its tool calls, the same each time. */
export function withShortCallIds(message: ModelMessage): ModelMessage {
  if (message.role === 'tool') return { ...message, toolCallId: shortId(message.toolCallId) };
  if (message.role !== 'assistant' || !message.toolCalls) return message;
  return { ...message, toolCalls: message.toolCalls.map((call) => ({ ...call, id: shortId(call.id) })) };
}
