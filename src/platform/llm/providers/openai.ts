// The chat completions protocol, which most providers speak.

import type { ContentPart, ToolCall } from '../../../common/message/record.ts';
import type { LLMUsage } from '../../../common/llm-usage.ts';
import { KESSAM_PRESET } from '../../foundation/gateway-preset.ts';
import { discardBody } from '../../net/response-body.ts';
import { isKessamHost } from '../gateway/addresses.ts';
import { providerBase } from '../http.ts';
import { asList, asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { dataUrl } from '../media/mime.ts';
import type { LLMChunk } from '../types.ts';
import type { Adjustment } from '../lessons.ts';
import {
  effortToSend,
  mapWithToolImages,
  mergeUserMessages,
  sessionHeader,
  sourceTag,
  storedState,
  type AdapterRequest,
  type ModelMessage,
} from './adapter.ts';
import { createExchange } from './exchange.ts';
import { isWithheld } from './finish-reason.ts';
import type { ReadLinesOptions } from './read-lines.ts';
import { finishToolCalls, StreamedToolCalls } from './tool-calls.ts';
import { functionParameters } from './tool-schema.ts';
import { fromProviderUsage } from './usage.ts';
import { MarkupReader } from './written-markup.ts';

/** How long a finished answer waits for its usage: some gateways send neither that nor "[DONE]", and never hang up. */
const USAGE_GRACE_MS = 300;

/** The names under which servers stream a model's reasoning, and want it back. */
const REASONING_MEMBERS = ['reasoning_content', 'reasoning'] as const;

/**
 * Text and thinking are passed on as they arrive, but tool calls and the state wait until the
 * stream has ended, since their pieces may be spread over many events. Reading ends at "[DONE]",
 * at a finish reason once usage is known, when the grace period runs out, or when the server
 * closes.
 */
export async function* streamOpenAI(request: AdapterRequest): AsyncGenerator<LLMChunk, void> {
  const base = providerBase(request);
  const source = sourceTag('openai', request, base);
  const exchange = createExchange(request, 'openai', `${base}/chat/completions`);
  const headers = { Authorization: `Bearer ${request.apiKey ?? ''}`, ...sessionHeader(request) };
  // Stands outside the `try` below, so a refused or failed request is reported through the
  // callback given here.
  const response = await exchange.send(headers, requestBody(request, source), exchange.report);

  const calls = new StreamedToolCalls();
  const markup = new MarkupReader(request.tools);
  const said = { text: '', thinking: '' };
  /** What some servers want back in place of the plain reasoning: it may be sealed, or signed. */
  const details: JsonObject[] = [];
  // Remembers the name this server last used, so that the reasoning goes back under the same one.
  let reasoningMember: (typeof REASONING_MEMBERS)[number] = 'reasoning_content';
  // Kept apart from `said.text`, which is filled only while tracing and so cannot tell whether
  // anything was said.
  let spoke = false;
  let unread = '';
  // Must stay the same object throughout: the loop is already reading with it when the grace
  // signal is set on it.
  const reading: ReadLinesOptions = {};
  let usage: LLMUsage | null = null;
  let finishReason = '';
  let grace: NodeJS.Timeout | undefined;
  try {
    answer: for await (const payloads of exchange.events(response, reading)) {
      for (const data of payloads) {
        if (data === '[DONE]') break answer;
        // A payload that is no JSON becomes an empty record. It changes nothing but `unread`, so
        // one bad line does not end the answer.
        const event = asRecord(parseJson(data));
        const choice = asRecord(asList(event.choices)[0]);
        if (event.error || choice.error) throw exchange.streamFailure(event.error ? event : choice);
        // Keeps the first payload that has neither choices nor usage. It serves as the error text
        // if the answer turns out to be empty.
        if (!event.choices && !event.usage) unread ||= data;

        if (isRecord(event.usage)) {
          // Usage may come more than once, and the latest counts: 1 prompt token in an early event
          // gives way to 100 in the last.
          usage = fromProviderUsage(event.usage);
          yield { type: 'usage', usage };
        }
        // `message` is what an unstreamed answer carries, which reaches this loop as a single
        // event.
        const delta = asRecord(choice.delta ?? choice.message);
        reasoningMember = REASONING_MEMBERS.find((member) => asText(delta[member])) ?? reasoningMember;
        const thinking = asText(delta[reasoningMember]);
        const text = textOf(delta.content) || asText(delta.refusal);
        if (thinking) yield { type: 'thinking', delta: thinking };
        if (text) for (const piece of markup.read(text)) yield piece;
        said.thinking += thinking;
        for (const piece of asList(delta.reasoning_details)) addDetail(details, asRecord(piece));
        // Looks at the raw text, so an answer made up wholly of markup still counts as spoken.
        spoke ||= text !== '';
        if (request.trace.enabled) said.text += text;
        for (const piece of asList(delta.tool_calls)) calls.add(asRecord(piece));

        finishReason = asText(choice.finish_reason) || finishReason;
        // Comes after both members have been read, so an event that holds the finish reason and
        // the usage together ends the loop at once, even if the server keeps the connection open.
        if (finishReason && usage) break answer;
        // Started once, at the first finish reason; later events do not extend the wait.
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

  // Must come before `markup.calls` is read, as text held back until now may still complete a
  // call.
  for (const piece of markup.end()) yield piece;
  const toolCalls = finishToolCalls(calls.partials.length > 0 ? calls.partials : markup.calls, request.messages);
  // Thinking alone does not count as an answer. Even so, silence is an error only with an unread
  // payload or a reason such as "content_filter"; a stream of nothing but "[DONE]" passes as an
  // empty answer.
  if (!spoke && toolCalls.length === 0 && (unread || isWithheld(finishReason))) {
    throw exchange.emptyAnswer(unread || finishReason);
  }
  for (const call of toolCalls) yield { type: 'tool_call', call };
  // Null holds the place of a call without an extra, because `toMessage` matches extras to calls
  // by position.
  const extras = calls.partials.map(({ extra }) => extra ?? null);
  // Reasoning is kept only for answers that call tools, the only ones to which `toMessage` adds it
  // again.
  if (toolCalls.length > 0 && (said.thinking || details.length > 0 || extras.some(Boolean))) {
    const reasoning = {
      ...(said.thinking && { [reasoningMember]: said.thinking }),
      ...(details.length > 0 && { reasoning_details: details }),
    };
    const output = [{ ...reasoning, extras }];
    yield { type: 'provider_state', state: { source, output } };
  }
  exchange.report({ ...said, toolCalls, usage, finishReason });
  yield { type: 'done', finishReason: finishReason || 'stop' };
}

/** The pieces of one text arrive one by one, and go back as the whole. */
function addDetail(details: JsonObject[], piece: JsonObject): void {
  const last = details.at(-1);
  const continues = last && last.type === piece.type && last.index === piece.index;
  // Sealed pieces have neither member, so they are added whole and never joined, even when type
  // and index match.
  const member = (['text', 'summary'] as const).find((name) => typeof piece[name] === 'string');
  // When joined, later members win and the text grows: "Where", " next?" and an empty piece with a
  // signature become one entry with the text "Where next?" and that signature.
  if (!continues || !member) details.push(piece);
  else Object.assign(last, piece, { [member]: asText(last[member]) + asText(piece[member]) });
}

/** Some servers send the text as a list of parts. */
function textOf(content: unknown): string {
  return (
    asText(content) ||
    asList(content)
      .map((part) => asText(asRecord(part).text))
      .join('')
  );
}

function requestBody(request: AdapterRequest, source: string): JsonObject {
  const { adjustments } = request;
  const tools = request.tools?.map((tool) => ({
    type: 'function',
    function: { name: tool.name, description: tool.description, parameters: functionParameters(tool) },
  }));
  // `tool_choice` goes out only together with tools. The adjustments drop single members, such as
  // `stream_options`, from the request.
  return {
    model: request.model,
    messages: toOpenAIMessages(request.messages, source, adjustments),
    stream: true,
    ...(!adjustments.has('noStreamOptions') && { stream_options: { include_usage: true } }),
    ...(tools?.length && { tools, ...(!adjustments.has('noToolChoice') && { tool_choice: 'auto' }) }),
    ...reasoningMembers(request),
  };
}

function reasoningMembers(request: AdapterRequest): JsonObject {
  const { providerName, baseURL } = request;
  const effort = effortToSend(request);
  if (request.effort && effort && (providerName === KESSAM_PRESET.key || isKessamHost(baseURL)))
    return { reasoning: { effort } };
  return { reasoning_effort: effort };
}

export function toOpenAIMessages(
  messages: readonly ModelMessage[],
  source = '',
  adjustments: ReadonlySet<Adjustment> = new Set(),
): JsonObject[] {
  const items = mapWithToolImages(
    messages,
    (message) => [toMessage(message, source, adjustments)],
    (images) => ({
      role: 'user',
      content: [{ type: 'text', text: '[images returned by the tool call(s) above]' }, ...images.map(toPart)],
    }),
  );
  const merged = mergeUserMessages(items, (text) => ({ type: 'text', text }));
  // Runs on the merged list, because a round is judged by its direct neighbours.
  return adjustments.has('closedRounds') ? merged.flatMap(closeRound) : merged;
}

function closeRound(message: JsonObject, index: number, messages: JsonObject[]): JsonObject[] {
  // `messages` is the list before any insertion, so `index - 1` is the true predecessor. A tool
  // result followed by a user message gets an assistant "OK." between them.
  const interrupts = message.role === 'user' && messages[index - 1]?.role === 'tool';
  return interrupts ? [{ role: 'assistant', content: 'OK.' }, message] : [message];
}

function toMessage(message: ModelMessage, source: string, adjustments: ReadonlySet<Adjustment>): JsonObject {
  const { role, content } = message;
  if (role === 'tool') return { role, tool_call_id: message.toolCallId, content: content ?? '' };
  if (role === 'assistant' && message.toolCalls?.length) {
    // `extras` is taken out here so that it is not sent as a member of the message. Without usable
    // state both parts are empty.
    const { extras, ...reasoning } = (!adjustments.has('noReasoning') && storedState(message, source)?.[0]) || {};
    const calls = message.toolCalls.map((call, index) => toFunctionCall(call, asList(extras)[index]));
    const blank = adjustments.has('blankReasoning') && { reasoning_content: '' };
    // Stored reasoning is spread after `blank` and so replaces the empty `reasoning_content`; the
    // blank one remains only where nothing was stored under that name.
    return { role, content: content || null, ...blank, ...reasoning, tool_calls: calls };
  }
  return { role, content: Array.isArray(content) ? content.map(toPart) : (content ?? '') };
}

/** `extra` is what the server attached to the call. */
function toFunctionCall({ id, name, arguments: args }: ToolCall, extra: unknown): JsonObject {
  const called = { name, arguments: JSON.stringify(args ?? {}) };
  return { id, type: 'function', function: called, ...(isRecord(extra) && { extra_content: extra }) };
}

function toPart(part: ContentPart): JsonObject {
  if (part.type === 'image') return { type: 'image_url', image_url: { url: dataUrl(part.mimeType, part.data) } };
  return { type: 'text', text: part.text ?? '' };
}
