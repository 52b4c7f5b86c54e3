// The Responses protocol, without state on the server: each answer's output items, encrypted reasoning included,
// go to the caller and are replayed with the next request.

import { errorMessage } from '../../../common/errors.ts';
import { type AssistantMessage, type ContentPart, unreadableArguments } from '../../../common/message/record.ts';
import { normalizeApiBaseURL } from '../../foundation/gateway-preset.ts';
import type { Translate } from '../../foundation/i18n/i18n.ts';
import { discardBody } from '../../net/response-body.ts';
import { LLMError } from '../errors/llm-error.ts';
import { providerBase } from '../http.ts';
import { asList, asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { dataUrl } from '../media/mime.ts';
import type { LLMChunk } from '../types.ts';
import {
  effortToSend,
  mapWithToolImages,
  mergeUserMessages,
  sourceTag,
  storedState,
  type AdapterRequest,
  type ModelMessage,
} from './adapter.ts';
import { createExchange, type Exchange } from './exchange.ts';
import { isCut } from './finish-reason.ts';
import { finishToolCalls, type PartialToolCall } from './tool-calls.ts';
import { functionParameters } from './tool-schema.ts';
import { fromProviderUsage } from './usage.ts';
import { MarkupReader } from './written-markup.ts';

/**
 * Passed both to `sourceTag` and to `createExchange`, so stored state and traced calls carry the
 * same protocol name.
 */
const API = 'openai-responses';

/**
 * Refusals count as text here because `readFinal` also joins them into the final text. The two
 * must agree: what was streamed has to be a prefix of the final text, or the answer is rejected.
 */
const DELTA_EVENTS = new Map<unknown, 'text' | 'thinking'>([
  ['response.output_text.delta', 'text'],
  ['response.refusal.delta', 'text'],
  ['response.reasoning_summary_text.delta', 'thinking'],
]);
const FINAL_EVENTS = new Set<unknown>(['response.completed', 'response.incomplete']);

const invalidStream = (t: Translate) => new Error(t('llm.responsesInvalidStream'));

/** Only an answer that the provider reports as completed yields tool calls and a state to keep. */
export async function* streamOpenAIResponses(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const { t } = request;
  const base = providerBase({ baseURL: normalizeApiBaseURL(request.baseURL) });
  const source = sourceTag(API, request, base);
  const body = requestBody(request, source);
  const exchange = createExchange(request, API, `${base}/responses`);

  let response: Response | undefined;
  try {
    // Inside the `try`, so that the catch below reports a failed request. That is why no
    // `onFailure` is passed.
    response = await exchange.send({ Authorization: `Bearer ${request.apiKey ?? ''}` }, body);
    const markup = new MarkupReader(request.tools);
    const said = { text: '', thinking: '' };
    let final: unknown;
    answer: for await (const payloads of exchange.events(response)) {
      for (const data of payloads) {
        // Skipped, not taken as the end: the final event may still follow, and without it the
        // answer is invalid.
        if (data === '[DONE]') continue;
        const event = parseEvent(data, exchange, t);
        const type = DELTA_EVENTS.get(event.type);
        if (!type) {
          // A bare response object is accepted as the final event too. That covers a plain JSON
          // body, which the exchange hands over as one event.
          if (!FINAL_EVENTS.has(event.type) && event.object !== 'response') continue;
          final = event.response ?? event;
          break answer;
        }
        const delta = asText(event.delta);
        // Text is recorded before markup is taken out of it, since the comparison with the final
        // output needs the raw characters.
        said[type] += delta;
        if (type === 'thinking') yield { type, delta };
        else for (const piece of markup.read(delta)) yield piece;
      }
    }

    // If the stream ended without a final event, `final` is undefined, no status is found and
    // `readFinal` throws. Nothing below this line then runs, so a broken answer yields no calls
    // and no state.
    const { text, output, usage, finishReason, ...answer } = readFinal(asRecord(final), request.messages, t);
    // The final output is the authority; some gateways send no deltas at all.
    if (!text.startsWith(said.text)) throw invalidStream(t);
    // Only the rest is new to the caller: after a delta of "你" and a final text of "你好🙂", this
    // reads "好🙂". `markup.end()` has to run before `markup.calls` is used on the next line.
    for (const piece of [...markup.read(text.slice(said.text.length)), ...markup.end()]) yield piece;
    // Calls written as markup in the text count only when the output holds no real function calls.
    const toolCalls = answer.toolCalls.length > 0 ? answer.toolCalls : finishToolCalls(markup.calls, request.messages);
    if (usage) yield { type: 'usage', usage };
    for (const call of toolCalls) yield { type: 'tool_call', call };
    if (answer.canReturn) yield { type: 'provider_state', state: { source, content: text, toolCalls, output } };
    exchange.report({ text, thinking: said.thinking, toolCalls, usage, finishReason });
    yield { type: 'done', finishReason };
  } catch (error) {
    // The hint is added to the same error object, so its class, status and other members stay as
    // they were.
    if (error instanceof LLMError && (error.status === 404 || error.status === 405)) {
      error.message += `\n${t('llm.responsesUnavailable')}`;
    }
    // Does nothing if `streamFailure` has already reported. The empty headers stand only when no
    // response arrived; otherwise the exchange puts the real ones in their place.
    exchange.report({ error: errorMessage(error), headers: {} });
    throw error;
  } finally {
    // Also runs when the final event broke the loop or the consumer stopped early, while the
    // server may still hold the connection open.
    if (response) await discardBody(response);
  }
}

/** Throws for a line that is no JSON and for an event that says the answer has failed. */
function parseEvent(data: string, exchange: Exchange, t: Translate): JsonObject {
  const parsed = parseJson(data);
  if (parsed === undefined) throw invalidStream(t);
  const event = asRecord(parsed);
  // A response object with `error: null` passes, as only a truthy member counts as a failure.
  if (event.type !== 'response.failed' && event.type !== 'error' && !event.error) return event;
  throw exchange.streamFailure({ error: event.error ?? asRecord(event.response).error ?? event });
}

/** Reads the final response: complete, or cut off at the limit on its length. */
function readFinal(response: JsonObject, conversation: readonly ModelMessage[], t: Translate) {
  const { output: items, usage, incomplete_details: details } = response;
  const reason = asText(asRecord(details).reason);
  // A missing status is taken as incomplete when a reason is given. With only `{ reason: 'cap' }`
  // the status becomes "incomplete", and as "cap" is no length limit, the next check throws with
  // that reason. With neither, the status is empty and the answer is invalid.
  const status = asText(response.status) || (reason && 'incomplete');
  if (status === 'incomplete' && !isCut(reason))
    throw new Error(t('llm.responsesFailed', { reason: reason || status }));
  if ((status !== 'completed' && status !== 'incomplete') || !Array.isArray(items)) throw invalidStream(t);
  const output = items.filter(isRecord);
  const called = output.filter(({ type }) => type === 'function_call');
  // Checked before the calls are finished, because a call without a name cannot be matched to a
  // tool.
  if (called.some(({ name }) => !asText(name))) throw invalidStream(t);

  const toolCalls = finishToolCalls(called.map(toPartialCall), conversation);
  const text = output
    .flatMap(({ type, content }) => (type === 'message' ? asList(content).map(asRecord) : []))
    .map((part) => asText(part.text) || asText(part.refusal))
    .join('');
  // What is broken, or has another id here, could not be sent back as it came.
  const canReturn =
    status === 'completed' &&
    toolCalls.every((call, index) => call.id === called[index]?.call_id && unreadableArguments(call) === undefined);
  const finishReason = status === 'incomplete' ? reason : toolCalls.length > 0 ? 'tool_calls' : 'stop';
  return { text, toolCalls, output, canReturn, finishReason, usage: usage ? fromProviderUsage(usage) : null };
}

function toPartialCall({ call_id: callId, id, name, arguments: args }: JsonObject): PartialToolCall {
  // Arguments may arrive as an object in place of JSON text; both end up as text.
  const text = isRecord(args) ? JSON.stringify(args) : asText(args);
  // A call that has only `id` can still be run, but `readFinal` compares against `call_id`, so
  // such an answer gives no state to keep.
  return { id: asText(callId) || asText(id), name: asText(name), args: text };
}

function requestBody(request: AdapterRequest, source: string): JsonObject {
  const { adjustments } = request;
  const effort = effortToSend(request);
  const tools = request.tools?.map((tool) => ({
    type: 'function',
    name: tool.name,
    description: tool.description,
    parameters: functionParameters(tool, request.t),
    strict: false,
  }));
  // With `store: false` the reasoning has to travel with the conversation, which is why its
  // encrypted form is requested. Under `noReasoning` neither that request nor the source tag is
  // given. An empty tool list is left out altogether.
  return {
    model: request.model,
    input: toResponsesInput(request.messages, adjustments.has('noReasoning') ? '' : source),
    stream: true,
    store: false,
    ...(!adjustments.has('noReasoning') && { include: ['reasoning.encrypted_content'] }),
    ...(effort && { reasoning: { effort } }),
    ...(tools?.length && { tools }),
  };
}

export function toResponsesInput(messages: readonly ModelMessage[], source: string): unknown[] {
  const items = mapWithToolImages(
    messages,
    (message) => toItems(message, source),
    (images) => ({ role: 'user', content: images.map(toPart) }),
  );
  // Merging comes last, so that the user message made for tool images can join the user message
  // that follows it.
  return mergeUserMessages(items, (text) => ({ type: 'input_text', text }));
}

/**
 * Returns a list because one assistant message may become several items: reasoning, text and each
 * call.
 */
function toItems(message: ModelMessage, source: string): readonly JsonObject[] {
  const { role, content } = message;
  if (role === 'tool') return [{ type: 'function_call_output', call_id: message.toolCallId, output: content ?? '' }];
  if (role === 'assistant') return storedOutput(message, source) ?? rebuiltOutput(message);
  return [{ role, content: Array.isArray(content) ? content.map(toPart) : (content ?? '') }];
}

/** The provider's own items, as long as the message is unedited and goes back to the model that wrote it. */
function storedOutput(message: AssistantMessage, source: string): JsonObject[] | null {
  // A message without stored state never counts as unchanged: its `toolCalls` serialize to
  // undefined, while the message side gives at least "[]".
  const { content, toolCalls } = asRecord(message.providerState);
  // Blank text beside tool calls is not kept with the message.
  const unchanged =
    asText(content).trim() === message.content.trim() &&
    JSON.stringify(toolCalls) === JSON.stringify(message.toolCalls ?? []);
  return unchanged ? storedState(message, source) : null;
}

function rebuiltOutput({ role, content, toolCalls = [] }: AssistantMessage): JsonObject[] {
  const calls = toolCalls.map(({ id, name, arguments: args }) => ({
    type: 'function_call',
    call_id: id,
    name,
    arguments: JSON.stringify(args ?? {}),
  }));
  // Text goes before the calls, and reasoning is lost on this path. A message with neither text
  // nor calls adds no item.
  return content ? [{ role, content }, ...calls] : calls;
}

function toPart(part: ContentPart): JsonObject {
  if (part.type === 'image') return { type: 'input_image', image_url: dataUrl(part.mimeType, part.data) };
  return { type: 'input_text', text: part.text ?? '' };
}
