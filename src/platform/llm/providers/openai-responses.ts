// The Responses protocol, without state on the server: each answer's output items, encrypted reasoning included,
// go to the caller and are replayed with the next request.

import { errorMessage } from '../../../common/errors.ts';
import type { AssistantMessage, ContentPart, ToolCall } from '../../../common/message/record.ts';
import { normalizeApiBaseURL } from '../../foundation/gateway-preset.ts';
import type { Translate } from '../../foundation/i18n/i18n.ts';
import { discardBody } from '../../net/response-body.ts';
import { LLMError } from '../errors/llm-error.ts';
import { providerBase } from '../http.ts';
import { asList, asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { dataUrl } from '../media/mime.ts';
import type { LLMChunk } from '../types.ts';
import { effortToSend, mapWithToolImages, type AdapterRequest, type ModelMessage } from './adapter.ts';
import { createExchange } from './exchange.ts';
import { eventData } from './read-lines.ts';
import { sanitizeFunctionParameters } from './tool-schema.ts';
import { fromProviderUsage } from './usage.ts';

const API = 'openai-responses';

const DELTA_EVENTS = new Map<unknown, 'text' | 'thinking'>([
  ['response.output_text.delta', 'text'],
  ['response.refusal.delta', 'text'],
  ['response.reasoning_summary_text.delta', 'thinking'],
]);
const FAILURE_EVENTS = new Set<unknown>(['error', 'response.failed', 'response.incomplete']);

const invalidStream = (t: Translate) => new Error(t('llm.responsesInvalidStream'));

/** Only an answer that the provider reports as completed yields tool calls and a state to keep. */
export async function* streamOpenAIResponses(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const { providerName, model, t } = request;
  const base = providerBase({ baseURL: normalizeApiBaseURL(request.baseURL) });
  const source = JSON.stringify([API, providerName, base, model]);
  const body = requestBody(request, source);
  const exchange = createExchange(request, API, `${base}/responses`);

  let response: Response | undefined;
  try {
    response = await exchange.send({ Authorization: `Bearer ${request.apiKey ?? ''}` }, body);
    const said = { text: '', thinking: '' };
    let completed: unknown;
    answer: for await (const lines of exchange.lines(response)) {
      for (const line of lines) {
        const data = eventData(line);
        if (!data || data === '[DONE]') continue;
        const event = parseEvent(data, t);
        if (event.type === 'response.completed') {
          completed = event.response;
          break answer;
        }
        const type = DELTA_EVENTS.get(event.type);
        if (!type) continue;
        const delta = asText(event.delta);
        said[type] += delta;
        yield { type, delta };
      }
    }

    const { text, toolCalls, output, usage } = readCompleted(asRecord(completed), t);
    // The completed output is the authority; some gateways send no deltas at all.
    if (!text.startsWith(said.text)) throw invalidStream(t);
    if (text !== said.text) yield { type: 'text', delta: text.slice(said.text.length) };
    if (usage) yield { type: 'usage', usage };
    for (const call of toolCalls) yield { type: 'tool_call', call };
    yield { type: 'provider_state', state: { source, content: text, toolCalls, output } };
    const finishReason = toolCalls.length > 0 ? 'tool_calls' : 'stop';
    exchange.report({ text, thinking: said.thinking, toolCalls, usage, finishReason });
    yield { type: 'done', finishReason };
  } catch (error) {
    if (error instanceof LLMError && (error.status === 404 || error.status === 405)) {
      error.message += `\n${t('llm.responsesUnavailable')}`;
    }
    exchange.report({ error: errorMessage(error), headers: {} });
    throw error;
  } finally {
    if (response) await discardBody(response);
  }
}

/** Throws for a line that is no JSON and for an event that says the answer has failed. */
function parseEvent(data: string, t: Translate): JsonObject {
  const parsed = parseJson(data);
  if (parsed === undefined) throw invalidStream(t);
  const event = asRecord(parsed);
  if (!FAILURE_EVENTS.has(event.type)) return event;
  const { error, incomplete_details: details } = asRecord(event.response);
  const reasons = [asRecord(error).message, asRecord(event.error).message, event.message, asRecord(details).reason];
  throw new Error(t('llm.responsesFailed', { reason: asText(reasons.find(asText) ?? event.type) }));
}

function readCompleted(response: JsonObject, t: Translate) {
  if (response.status !== 'completed' || !Array.isArray(response.output)) throw invalidStream(t);
  const output = response.output.filter(isRecord);
  const toolCalls = output.filter(({ type }) => type === 'function_call').map((item) => readToolCall(item, t));
  const text = output
    .flatMap(({ type, content }) => (type === 'message' ? asList(content).map(asRecord) : []))
    .map((part) => asText(part.text) || asText(part.refusal))
    .join('');
  return { text, toolCalls, output, usage: response.usage ? fromProviderUsage(response.usage) : null };
}

function readToolCall(item: JsonObject, t: Translate): ToolCall {
  const call = { id: asText(item.call_id), name: asText(item.name), arguments: parseJson(asText(item.arguments)) };
  if (!call.id || !call.name || !isRecord(call.arguments)) throw invalidStream(t);
  return call;
}

function requestBody(request: AdapterRequest, source: string): JsonObject {
  const effort = effortToSend(request);
  const tools = request.tools?.map(({ name, description, parameters }) => ({
    type: 'function',
    name,
    description,
    parameters: sanitizeFunctionParameters(parameters, { name, t: request.t }),
    strict: false,
  }));
  return {
    model: request.model,
    input: toResponsesInput(request.messages, source),
    stream: true,
    store: false,
    include: ['reasoning.encrypted_content'],
    ...(effort && { reasoning: { effort } }),
    ...(tools?.length && { tools }),
  };
}

export function toResponsesInput(messages: readonly ModelMessage[], source: string): unknown[] {
  return mapWithToolImages(
    messages,
    (message) => toItems(message, source),
    (images) => ({ role: 'user', content: images.map(toPart) }),
  );
}

function toItems(message: ModelMessage, source: string): readonly unknown[] {
  const { role, content } = message;
  if (role === 'tool') return [{ type: 'function_call_output', call_id: message.toolCallId, output: content ?? '' }];
  if (role === 'assistant') return storedOutput(message, source) ?? rebuiltOutput(message);
  return [{ role, content: Array.isArray(content) ? content.map(toPart) : (content ?? '') }];
}

/** The provider's own items, as long as the message is unedited and goes back to the model that wrote it. */
function storedOutput({ providerState, content, toolCalls = [] }: AssistantMessage, source: string): unknown[] | null {
  const state = asRecord(providerState);
  const unchanged = state.content === content && JSON.stringify(state.toolCalls) === JSON.stringify(toolCalls);
  return state.source === source && unchanged && Array.isArray(state.output) ? state.output : null;
}

function rebuiltOutput({ role, content, toolCalls = [] }: AssistantMessage): JsonObject[] {
  const calls = toolCalls.map(({ id, name, arguments: args }) => ({
    type: 'function_call',
    call_id: id,
    name,
    arguments: JSON.stringify(args ?? {}),
  }));
  return content ? [{ role, content }, ...calls] : calls;
}

function toPart(part: ContentPart): JsonObject {
  if (part.type === 'image') return { type: 'input_image', image_url: dataUrl(part.mimeType, part.data) };
  return { type: 'input_text', text: part.text ?? '' };
}
