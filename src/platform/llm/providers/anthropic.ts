// The Messages protocol.

import type { ContentPart, ToolMessage } from '../../../common/message/record.ts';
import type { LLMUsage } from '../../../common/llm-usage.ts';
import { asList, asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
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
import { functionParameters } from './tool-schema.ts';
import { fromProviderUsage } from './usage.ts';
import { MarkupReader } from './written-markup.ts';

/** The protocol's least. It has to stay below the limit on the answer. */
const THINKING_BUDGET = 2048;

/**
 * `message_stop` is not listed because it ends the loop before this set is consulted.
 */
const KNOWN_EVENTS = new Set<unknown>([
  'message',
  'message_start',
  'message_delta',
  'content_block_start',
  'content_block_delta',
  'content_block_stop',
  'ping',
]);

/**
 * Sends one request and turns its events into chunks. `StreamedBlocks` takes the events apart, and
 * the text then runs through `MarkupReader`. Text and thinking go out as they come, while tool
 * calls wait for the end of the stream, since their arguments arrive in fragments.
 */
export async function* streamAnthropic(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const base = anthropicBase(request);
  // The same tag selects the stored thinking for this request and marks what this answer stores,
  // so a later turn can recognise its own.
  const source = sourceTag('anthropic', request, base);
  const exchange = createExchange(request, 'anthropic', `${base}/v1/messages`);
  const headers = { ...anthropicHeaders(request), ...sessionHeader(request) };
  const response = await exchange.send(headers, requestBody(request, source), exchange.report);

  const blocks = new StreamedBlocks();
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
        const event = asRecord(parseJson(data));
        if (event.error) throw exchange.streamFailure(event);
        if (event.type === 'message_stop') break answer;
        // Keeps the first payload of an unknown type, to explain the failure should the answer
        // turn out empty.
        if (!KNOWN_EVENTS.has(event.type)) unread ||= data;

        // A later event without a reason leaves the one already found in place. A streamed answer
        // has it in the delta, a whole message on the message itself.
        finishReason = asText(asRecord(event.delta).stop_reason) || asText(event.stop_reason) || finishReason;
        const counts = event.usage ?? asRecord(event.message).usage;
        if (isRecord(counts)) {
          // The start carries the input counts; a delta may leave them out, or null.
          const known = Object.entries(counts).filter(([, count]) => count !== null);
          // Counts are merged, not added: a start with 50 input tokens and a delta with 20 output
          // tokens and a null input leave 50 and 20. A yielded usage therefore replaces the one
          // before it.
          rawUsage = { ...rawUsage, ...Object.fromEntries(known) };
          usage = fromProviderUsage(rawUsage);
          yield { type: 'usage', usage };
        }
        for (const { thinking, text } of blocks.take(event)) {
          if (thinking) yield { type: 'thinking', delta: thinking };
          if (text) for (const piece of markup.read(text)) yield piece;
          // Judged by the raw text, whatever `markup` makes of it. Thinking alone does not count
          // as an answer.
          spoke ||= text !== '';
          if (request.trace.enabled) {
            said.thinking += thinking;
            said.text += text;
          }
        }
      }
    }
  } finally {
    // Runs after `message_stop`, on a failure and also when the consumer stops reading early.
    await discardBody(response);
  }

  // The reader is drained before its `calls` are used below.
  for (const piece of markup.end()) yield piece;
  // Calls sent as proper blocks win; those found in the text count only when there are no such
  // blocks.
  const toolCalls = finishToolCalls(blocks.calls.size > 0 ? blocks.calls.values() : markup.calls, request.messages);
  // An empty answer is an error only when something explains it, an unknown payload or a
  // withholding finish reason. Without either it ends normally.
  if (!spoke && toolCalls.length === 0 && (unread || isWithheld(finishReason))) {
    throw exchange.emptyAnswer(unread || finishReason);
  }
  for (const call of toolCalls) yield { type: 'tool_call', call };
  // Thinking is stored only beside calls, which matches `toMessage`: it replays stored thinking
  // only for messages that have them.
  if (toolCalls.length > 0 && blocks.thoughts.size > 0) {
    yield { type: 'provider_state', state: { source, output: [...blocks.thoughts.values()] } };
  }
  exchange.report({ ...said, toolCalls, usage, finishReason });
  yield { type: 'done', finishReason: finishReason || 'stop' };
}

/** Puts the blocks of an answer together: its calls, and its thinking with the signatures that must go back with it. */
class StreamedBlocks {
  /**
   * Both maps are keyed by the block's index, which ties a delta to its start. They keep insertion
   * order, so calls and thoughts come out in the order in which they began.
   */
  readonly calls = new Map<unknown, PartialToolCall>();
  readonly thoughts = new Map<unknown, JsonObject>();

  /** What the event adds to the text and the thinking. A server that does not stream sends a message with all blocks. */
  take({ type, index, content, content_block: block, delta }: JsonObject): { thinking: string; text: string }[] {
    if (type === 'message') return asList(content).map((each, position) => this.#begin(position, asRecord(each)));
    if (type === 'content_block_start') return [this.#begin(index, asRecord(block))];
    return type === 'content_block_delta' ? [this.#extend(index, asRecord(delta))] : [];
  }

  #begin(index: unknown, block: JsonObject) {
    const { type, id, name, input } = block;
    if (type === 'tool_use') {
      // A streamed call starts with an empty `input` and gets its JSON in fragments, so its text
      // has to begin empty: starting from `{}` would give `{}{"a":1}`. A filled `input` is already
      // complete and is written out at once.
      const isWhole = Object.keys(asRecord(input)).length > 0;
      this.calls.set(index, { id: asText(id), name: asText(name), args: isWhole ? JSON.stringify(input) : '' });
    } else if (type === 'thinking' || type === 'redacted_thinking') {
      // Copied, because `#extend` writes to it. The other members of the block stay with it for
      // the way back.
      this.thoughts.set(index, { ...block });
    }
    return { thinking: asText(block.thinking), text: asText(block.text) };
  }

  /**
   * Adds a delta to the block begun under its index. Without such a block the fragment of a call
   * or signature is dropped, but text and thinking are still returned for display.
   */
  #extend(index: unknown, { partial_json: json, thinking, signature, text }: JsonObject) {
    const call = this.calls.get(index);
    if (call) call.args += asText(json);
    const thought = this.thoughts.get(index);
    if (thought && thinking) thought.thinking = asText(thought.thinking) + asText(thinking);
    if (thought && signature) thought.signature = asText(thought.signature) + asText(signature);
    return { thinking: asText(thinking), text: asText(text) };
  }
}

function requestBody(request: AdapterRequest, source: string): JsonObject {
  const { model, messages: conversation, tools = [], maxOutput, adjustments } = request;
  // Under `noReasoning` the real tag is withheld, so stored thinking stays out of the messages.
  const { system, messages } = toAnthropic(conversation, adjustments.has('noReasoning') ? '' : source);
  const declared = tools.map((tool) => ({
    name: tool.name,
    description: tool.description,
    input_schema: functionParameters(tool, request.t),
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
  // The budget must lie strictly below the limit: a `maxOutput` of 2048 turns thinking off, 2049
  // allows it.
  if (!thinking || adjustments.has('noEffort') || maxOutput <= THINKING_BUDGET) return false;
  // Set only when the conversation ends in a tool result; it is then the assistant message whose
  // calls are being answered. After a user message, thinking may start afresh.
  const asked = messages.at(-1)?.role === 'tool' && messages.findLast((message) => message.role === 'assistant');
  // While calls are being answered, thinking needs the stored blocks of that same message, and
  // they must be allowed to go back.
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
    // System messages are gathered from anywhere in the conversation, in order and with a blank
    // line between them.
    if (message.role === 'system') system += (system && '\n\n') + asText(message.content);
    else messages.push(toMessage(message, source));
  }
  // Tool results are user messages here, so the results of parallel calls, and a user message
  // right after them, end up in one message.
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
    // The order matters: the thinking came before the calls and has to stand ahead of them again.
    return { role, content: [...(storedState(message, source) ?? []), ...textBlocks(content), ...uses] };
  }
  // Blank parts are dropped from a list, whereas a plain string goes out as it is.
  return { role, content: Array.isArray(content) ? content.filter(saysSomething).map(toBlock) : (content ?? '') };
}

/** Other providers' ids may hold characters that this protocol refuses. */
function toUseId(id: string): string {
  // Applied to the call and to its result alike, so that the two still match: `call:1.2` becomes
  // `call_1_2` on both sides.
  return id.replace(/[^\w-]/g, '_');
}

function toToolResult(message: ToolMessage): JsonObject {
  const images = toolImages(message).map(toBlock);
  // Images turn the content into a list of blocks, from which blank text is left out; without
  // images the text stays a plain string.
  const content = images.length > 0 ? [...textBlocks(message.content), ...images] : (message.content ?? '');
  return { type: 'tool_result', tool_use_id: toUseId(message.toolCallId), content };
}

/** A blank text block is refused. */
function textBlocks(text: string): JsonObject[] {
  return text.trim() ? [{ type: 'text', text }] : [];
}

function saysSomething(part: ContentPart): boolean {
  return part.type === 'image' || Boolean(part.text?.trim());
}

function toBlock(part: ContentPart): JsonObject {
  if (part.type !== 'image') return { type: 'text', text: part.text ?? '' };
  return { type: 'image', source: { type: 'base64', media_type: part.mimeType, data: part.data } };
}
