// The Messages protocol.

import type { ContentPart, ToolMessage } from '../../../common/message/record.ts';
import type { LLMUsage } from '../../../common/llm-usage.ts';
import { asList, asRecord, asText, isOneOf, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { discardBody } from '../../net/response-body.ts';
import type { LLMChunk } from '../types.ts';
import {
  mergeUserMessages,
  sessionHeader,
  sourceTag,
  storedState,
  toolImages,
  type AdapterRequest,
  type ModelMessage,
} from './adapter.ts';
import { anthropicBase, anthropicHeaders } from './anthropic-endpoint.ts';
import { createExchange } from './exchange.ts';
import { isWithheld } from './finish-reason.ts';
import { finishToolCalls, type PartialToolCall } from './tool-calls.ts';
import { sanitizeFunctionParameters } from './tool-schema.ts';
import { fromProviderUsage } from './usage.ts';
import { MarkupReader } from './written-markup.ts';

/** The protocol's least. It has to stay below the limit on the answer. */
const THINKING_BUDGET = 2048;

const THOUGHTS = ['thinking', 'redacted_thinking'] as const;

export async function* streamAnthropic(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const base = anthropicBase(request);
  const source = sourceTag('anthropic', request, base);
  const exchange = createExchange(request, 'anthropic', `${base}/v1/messages`);
  const headers = { ...anthropicHeaders(request), ...sessionHeader(request) };
  const response = await exchange.send(headers, requestBody(request, source), exchange.report);

  const partials = new Map<unknown, PartialToolCall>();
  /** Blocks of thinking, with the signatures without which they may not come back. */
  const thoughts = new Map<unknown, JsonObject>();
  const markup = new MarkupReader(request.tools);
  const said = { text: '', thinking: '' };
  let spoke = false;
  let unread = '';
  let rawUsage: JsonObject = {};
  let usage: LLMUsage | null = null;
  let finishReason = '';
  try {
    answer: for await (const payloads of exchange.events(response)) {
      for (const data of payloads) {
        const received = asRecord(parseJson(data));
        if (received.error) throw exchange.streamFailure(received);
        for (const event of received.type === 'message' ? eventsOf(received) : [received]) {
          const delta = asRecord(event.delta);
          const block = asRecord(event.content_block);
          switch (event.type) {
            case 'content_block_start':
              if (block.type === 'tool_use') {
                const input = asRecord(block.input);
                const args = Object.keys(input).length > 0 ? JSON.stringify(input) : '';
                partials.set(event.index, { id: asText(block.id), name: asText(block.name), args });
              }
              if (isOneOf(THOUGHTS, block.type)) thoughts.set(event.index, { ...block });
              break;
            case 'content_block_delta': {
              const partial = delta.type === 'input_json_delta' && partials.get(event.index);
              if (partial) partial.args += asText(delta.partial_json);
              const thought = thoughts.get(event.index);
              for (const member of ['thinking', 'signature']) {
                if (thought && delta[member]) thought[member] = asText(thought[member]) + asText(delta[member]);
              }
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
            case 'content_block_stop':
            case 'ping':
              break;
            default:
              unread ||= data;
          }
          const thinking = asText(delta.thinking) || asText(block.thinking);
          const text = asText(delta.text) || asText(block.text);
          if (thinking) yield { type: 'thinking', delta: thinking };
          if (text) for (const piece of markup.read(text)) yield piece;
          spoke ||= text !== '';
          if (request.trace.enabled) {
            said.thinking += thinking;
            said.text += text;
          }
        }
      }
    }
  } finally {
    await discardBody(response);
  }

  for (const piece of markup.end()) yield piece;
  const toolCalls = finishToolCalls(partials.size > 0 ? partials.values() : markup.calls, request.messages);
  if (!spoke && toolCalls.length === 0 && (unread || isWithheld(finishReason))) {
    throw exchange.emptyAnswer(unread || finishReason);
  }
  for (const call of toolCalls) yield { type: 'tool_call', call };
  if (toolCalls.length > 0 && thoughts.size > 0) {
    yield { type: 'provider_state', state: { source, output: [...thoughts.values()] } };
  }
  exchange.report({ ...said, toolCalls, usage, finishReason });
  yield { type: 'done', finishReason: finishReason || 'stop' };
}

/** A whole message as the events that would have streamed it. */
function eventsOf({ content, stop_reason, usage }: JsonObject): JsonObject[] {
  const blocks = asList(content).map((block, index) => ({ type: 'content_block_start', index, content_block: block }));
  return [...blocks, { type: 'message_delta', delta: { stop_reason }, usage }];
}

function requestBody(request: AdapterRequest, source: string): JsonObject {
  const { model, messages: conversation, tools = [], maxOutput, adjustments } = request;
  const { system, messages } = toAnthropic(conversation, adjustments.has('noReasoning') ? '' : source);
  const declared = tools.map(({ name, description, parameters }) => ({
    name,
    description,
    input_schema: sanitizeFunctionParameters(parameters, { name, t: request.t }),
  }));
  return {
    model,
    max_tokens: maxOutput,
    stream: true,
    messages,
    ...(system && { system }),
    ...(declared.length > 0 && { tools: declared }),
    ...(mayThink(request, source) && { thinking: { type: 'enabled', budget_tokens: THINKING_BUDGET } }),
  };
}

/** Thinking can only go on after tool results when it came before the calls, so a switch of models has to wait. */
function mayThink({ thinking, adjustments, maxOutput, messages }: AdapterRequest, source: string): boolean {
  if (!thinking || adjustments.has('noEffort') || maxOutput <= THINKING_BUDGET) return false;
  const asked = messages.at(-1)?.role === 'tool' && messages.findLast((message) => message.role === 'assistant');
  return !asked || (!adjustments.has('noReasoning') && Boolean(storedState(asked, source)?.length));
}

/** In this protocol the system prompt stands apart from the messages. */
export function toAnthropic(
  conversation: readonly ModelMessage[],
  source = '',
): { system: string; messages: JsonObject[] } {
  let system = '';
  const messages: JsonObject[] = [];
  for (const message of conversation) {
    if (message.role === 'system') system += (system && '\n\n') + asText(message.content);
    else messages.push(toMessage(message, source));
  }
  return { system, messages: mergeUserMessages(messages, (text) => ({ type: 'text', text })) };
}

function toMessage(message: ModelMessage, source: string): JsonObject {
  const { role, content } = message;
  if (role === 'tool') return { role: 'user', content: [toToolResult(message)] };
  if (role === 'assistant' && message.toolCalls?.length) {
    const uses = message.toolCalls.map(({ id, name, arguments: args }) => ({
      type: 'tool_use',
      id: toUseId(id),
      name,
      input: asRecord(args),
    }));
    return { role, content: [...(storedState(message, source) ?? []), ...textBlocks(content), ...uses] };
  }
  return { role, content: Array.isArray(content) ? content.map(toBlock) : (content ?? '') };
}

/** Other providers' ids may hold characters that this protocol refuses. */
function toUseId(id: string): string {
  return id.replace(/[^\w-]/g, '_');
}

function toToolResult(message: ToolMessage): JsonObject {
  const images = toolImages(message).map(toBlock);
  const content = images.length > 0 ? [...textBlocks(message.content), ...images] : (message.content ?? '');
  return { type: 'tool_result', tool_use_id: toUseId(message.toolCallId), content };
}

/** An empty text block is refused. */
function textBlocks(text: string): JsonObject[] {
  return text ? [{ type: 'text', text }] : [];
}

function toBlock(part: ContentPart): JsonObject {
  if (part.type !== 'image') return { type: 'text', text: part.text ?? '' };
  return { type: 'image', source: { type: 'base64', media_type: part.mimeType, data: part.data } };
}
