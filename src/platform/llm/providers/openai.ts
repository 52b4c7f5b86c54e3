// The chat completions protocol, which most providers speak.

import type { ContentPart, ToolCall } from '../../../common/message/record.ts';
import type { LLMUsage } from '../../../common/llm-usage.ts';
import { KESSAM_PRESET } from '../../foundation/gateway-preset.ts';
import { discardBody } from '../../net/response-body.ts';
import { isKessamHost } from '../gateway/addresses.ts';
import { providerBase } from '../http.ts';
import { asList, asNumber, asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { dataUrl } from '../media/mime.ts';
import type { LLMChunk } from '../types.ts';
import { effortToSend, mapWithToolImages, sessionHeader, type AdapterRequest, type ModelMessage } from './adapter.ts';
import { createExchange } from './exchange.ts';
import { eventData, type ReadLinesOptions } from './read-lines.ts';
import { finishToolCalls, type PartialToolCall } from './tool-calls.ts';
import { sanitizeFunctionParameters } from './tool-schema.ts';
import { fromProviderUsage } from './usage.ts';

/** How long a finished answer waits for its usage: some gateways send neither that nor "[DONE]", and never hang up. */
const USAGE_GRACE_MS = 300;

export async function* streamOpenAI(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const exchange = createExchange(request, 'openai', `${providerBase(request)}/chat/completions`);
  const headers = { Authorization: `Bearer ${request.apiKey ?? ''}`, ...sessionHeader(request) };
  const response = await exchange.send(headers, requestBody(request), exchange.report);

  const partials = new Map<number, PartialToolCall>();
  const said = { text: '', thinking: '' };
  const reading: ReadLinesOptions = {};
  let usage: LLMUsage | null = null;
  let finishReason = '';
  let grace: NodeJS.Timeout | undefined;
  try {
    answer: for await (const lines of exchange.lines(response, reading)) {
      for (const line of lines) {
        const data = eventData(line);
        if (!data) continue;
        if (data === '[DONE]') break answer;
        const event = asRecord(parseJson(data));
        const choice = asRecord(asList(event.choices)[0]);
        if (event.error || choice.error) throw exchange.streamFailure(event.error ? event : choice);

        if (isRecord(event.usage)) {
          usage = fromProviderUsage(event.usage);
          yield { type: 'usage', usage };
        }
        const delta = asRecord(choice.delta);
        const thinking = asText(delta.reasoning_content ?? delta.reasoning);
        const text = asText(delta.content);
        if (thinking) yield { type: 'thinking', delta: thinking };
        if (text) yield { type: 'text', delta: text };
        if (request.trace.enabled) {
          said.thinking += thinking;
          said.text += text;
        }
        for (const piece of asList(delta.tool_calls)) addToolCallPiece(partials, asRecord(piece));

        finishReason = asText(choice.finish_reason) || finishReason;
        if (finishReason && usage) break answer;
        if (finishReason && !grace) {
          const patience = new AbortController();
          reading.signal = patience.signal;
          grace = setTimeout(() => patience.abort(), USAGE_GRACE_MS);
        }
      }
    }
  } finally {
    clearTimeout(grace);
    await discardBody(response);
  }

  const toolCalls = finishToolCalls(partials.values());
  for (const call of toolCalls) yield { type: 'tool_call', call };
  exchange.report({ ...said, toolCalls, usage, finishReason });
  yield { type: 'done', finishReason: finishReason || 'stop' };
}

function addToolCallPiece(partials: Map<number, PartialToolCall>, piece: JsonObject): void {
  const index = asNumber(piece.index);
  const known = partials.get(index) ?? { id: '', name: '', args: '' };
  const { name, arguments: args } = asRecord(piece.function);
  partials.set(index, {
    id: asText(piece.id) || known.id,
    name: asText(name) || known.name,
    args: known.args + asText(args),
  });
}

function requestBody(request: AdapterRequest): JsonObject {
  const tools = request.tools?.map(({ name, description, parameters }) => ({
    type: 'function',
    function: { name, description, parameters: sanitizeFunctionParameters(parameters, { name }) },
  }));
  return {
    model: request.model,
    messages: toOpenAIMessages(request.messages),
    stream: true,
    stream_options: { include_usage: true },
    ...(tools?.length && { tools, tool_choice: 'auto' }),
    ...reasoningMembers(request),
  };
}

function reasoningMembers(request: AdapterRequest): JsonObject {
  const { effort, providerName, baseURL } = request;
  if (effort && (providerName === KESSAM_PRESET.key || isKessamHost(baseURL))) return { reasoning: { effort } };
  return { reasoning_effort: effortToSend(request) };
}

export function toOpenAIMessages(messages: readonly ModelMessage[]): JsonObject[] {
  return mapWithToolImages(
    messages,
    (message) => [toMessage(message)],
    (images) => ({
      role: 'user',
      content: [{ type: 'text', text: '[images returned by the tool call(s) above]' }, ...images.map(toPart)],
    }),
  );
}

function toMessage(message: ModelMessage): JsonObject {
  const { role, content } = message;
  if (role === 'tool') return { role, tool_call_id: message.toolCallId, content: content ?? '' };
  if (role === 'assistant' && message.toolCalls?.length) {
    return { role, content: content || null, tool_calls: message.toolCalls.map(toFunctionCall) };
  }
  return { role, content: Array.isArray(content) ? content.map(toPart) : (content ?? '') };
}

function toFunctionCall({ id, name, arguments: args }: ToolCall): JsonObject {
  return { id, type: 'function', function: { name, arguments: JSON.stringify(args ?? {}) } };
}

function toPart(part: ContentPart): JsonObject {
  if (part.type === 'image') return { type: 'image_url', image_url: { url: dataUrl(part.mimeType, part.data) } };
  return { type: 'text', text: part.text ?? '' };
}
