// The Messages protocol.

import type { ContentPart, ToolMessage } from '../../../common/message/record.ts';
import type { LLMUsage } from '../../../common/llm-usage.ts';
import { asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { discardBody } from '../../net/response-body.ts';
import type { LLMChunk } from '../types.ts';
import { sessionHeader, toolImages, type AdapterRequest, type ModelMessage } from './adapter.ts';
import { anthropicBase, anthropicHeaders } from './anthropic-endpoint.ts';
import { createExchange } from './exchange.ts';
import { eventData } from './read-lines.ts';
import { finishToolCalls, type PartialToolCall } from './tool-calls.ts';
import { fromProviderUsage } from './usage.ts';

const MAX_TOKENS = 4096;
/** Has to stay below `MAX_TOKENS`. */
const THINKING_BUDGET = 2048;

export async function* streamAnthropic(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const exchange = createExchange(request, 'anthropic', `${anthropicBase(request)}/v1/messages`);
  const headers = { ...anthropicHeaders(request), ...sessionHeader(request) };
  const response = await exchange.send(headers, requestBody(request), exchange.report);

  const partials = new Map<unknown, PartialToolCall>();
  const said = { text: '', thinking: '' };
  let rawUsage: JsonObject = {};
  let usage: LLMUsage | null = null;
  let finishReason = '';
  try {
    answer: for await (const lines of exchange.lines(response)) {
      for (const line of lines) {
        const data = eventData(line);
        if (!data) continue;
        const event = asRecord(parseJson(data));
        const delta = asRecord(event.delta);
        switch (event.type) {
          case 'content_block_start': {
            const { type, id, name } = asRecord(event.content_block);
            if (type === 'tool_use') partials.set(event.index, { id: asText(id), name: asText(name), args: '' });
            break;
          }
          case 'content_block_delta': {
            const partial = delta.type === 'input_json_delta' && partials.get(event.index);
            if (partial) partial.args += asText(delta.partial_json);
            const type = delta.type === 'thinking_delta' ? 'thinking' : 'text';
            const piece = asText(delta[type]);
            if (piece) yield { type, delta: piece };
            if (request.trace.enabled) said[type] += piece;
            break;
          }
          case 'message_start':
          case 'message_delta': {
            finishReason = asText(delta.stop_reason) || finishReason;
            const counts = event.usage ?? asRecord(event.message).usage;
            if (!isRecord(counts)) break;
            // The start carries the input counts; a delta may leave them out, or null.
            const known = Object.entries(counts).filter(([, count]) => count !== null);
            rawUsage = { ...rawUsage, ...Object.fromEntries(known) };
            usage = fromProviderUsage(rawUsage);
            yield { type: 'usage', usage };
            break;
          }
          case 'message_stop':
            break answer;
          case 'error':
            throw exchange.streamFailure(event);
        }
      }
    }
  } finally {
    await discardBody(response);
  }

  const toolCalls = finishToolCalls(partials.values());
  for (const call of toolCalls) yield { type: 'tool_call', call };
  exchange.report({ ...said, toolCalls, usage, finishReason });
  yield { type: 'done', finishReason: finishReason || 'stop' };
}

function requestBody({ model, messages: conversation, tools = [], thinking }: AdapterRequest): JsonObject {
  const { system, messages } = toAnthropic(conversation);
  const declared = tools.map(({ name, description, parameters }) => ({ name, description, input_schema: parameters }));
  return {
    model,
    max_tokens: MAX_TOKENS,
    stream: true,
    messages,
    ...(system && { system }),
    ...(declared.length > 0 && { tools: declared }),
    ...(thinking && { thinking: { type: 'enabled', budget_tokens: THINKING_BUDGET } }),
  };
}

/** In this protocol the system prompt stands apart from the messages. */
export function toAnthropic(conversation: readonly ModelMessage[]): { system: string; messages: JsonObject[] } {
  let system = '';
  const messages: JsonObject[] = [];
  for (const message of conversation) {
    if (message.role === 'system') system += (system && '\n\n') + asText(message.content);
    else messages.push(toMessage(message));
  }
  return { system, messages };
}

function toMessage(message: ModelMessage): JsonObject {
  const { role, content } = message;
  if (role === 'tool') return { role: 'user', content: [toToolResult(message)] };
  if (role === 'assistant' && message.toolCalls?.length) {
    const uses = message.toolCalls.map(({ id, name, arguments: args }) => ({
      type: 'tool_use',
      id,
      name,
      input: asRecord(args),
    }));
    return { role, content: [...textBlocks(content), ...uses] };
  }
  return { role, content: Array.isArray(content) ? content.map(toBlock) : (content ?? '') };
}

function toToolResult(message: ToolMessage): JsonObject {
  const images = toolImages(message).map(toBlock);
  const content = images.length > 0 ? [...textBlocks(message.content), ...images] : (message.content ?? '');
  return { type: 'tool_result', tool_use_id: message.toolCallId, content };
}

/** An empty text block is refused. */
function textBlocks(text: string): JsonObject[] {
  return text ? [{ type: 'text', text }] : [];
}

function toBlock(part: ContentPart): JsonObject {
  if (part.type !== 'image') return { type: 'text', text: part.text ?? '' };
  return { type: 'image', source: { type: 'base64', media_type: part.mimeType, data: part.data } };
}
