/*
 * Runs the client from `createLLM` against a local provider that gives scripted replies, once for
 * each of three protocols. Each test connects with its replies, asks one or more times, and then
 * checks the recorded requests, the gathered answer or the chunks that came on the way. The same
 * conversation and tool serve the request tests of the first two protocols, which shows how each
 * one lays out the same content. Several replies leave the connection open, so those tests finish
 * only if the client hangs up by itself.
 */
import { describe, expect, test } from 'vitest';
import {
  eventsReply,
  jsonReply,
  loopbackProvider,
  recordingLogger,
  type Reply,
} from '../../../../test/support/provider.ts';
import type { ApiType } from '../../../common/config.ts';
import {
  assistantMessage,
  type AssistantMessage,
  systemMessage,
  toolMessage,
  userMessage,
} from '../../../common/message/record.ts';
import { createLLM } from '../client.ts';
import type { LLMChunk, LLMRequest } from '../types.ts';

const image = { type: 'image', mimeType: 'image/png', data: 'QUJD' } as const;
/**
 * Must stay in step with `image`: the same type and data, written as a data URL.
 */
const imageUrl = 'data:image/png;base64,QUJD';
/**
 * The schema has no `type` and names its required member only inside `anyOf`. The requests are
 * expected to carry an object schema with `required` at the top.
 */
const tools = [{ name: 'look', description: 'Looks.', parameters: { anyOf: [{ required: ['at'] }] } }];
/**
 * Holds the awkward cases together: two system messages, a call without arguments, a tool result
 * without text, and images both in tool results and in the user message after them.
 */
const conversation = [
  systemMessage('Be brief.'),
  systemMessage('Be kind.'),
  assistantMessage('', [
    { id: 'a', name: 'look', arguments: { at: 1 } },
    { id: 'b', name: 'look' },
  ]),
  toolMessage({ toolCallId: 'a', name: 'look', content: 'one', media: [image] }),
  toolMessage({ toolCallId: 'b', name: 'look', content: '', media: [image] }),
  userMessage([{ type: 'text', text: 'And this?' }, image]),
];

async function connect(type: ApiType, ...replies: Reply[]) {
  const provider = await loopbackProvider(...replies);
  // The base URL ends in a slash, yet the routes expected below have no double one.
  const providers = { p: { ...provider.conf, baseURL: `${provider.url}/`, type } };
  // The default model has a slash of its own: "p" picks the provider and "org/m" is what the
  // request must name. Thinking is on, which accounts for the medium effort and the thinking
  // budget expected below.
  const config = { llm: { defaultModel: 'p/org/m', providers }, agent: { thinking: 'on' as const } };
  // Shared by all calls of `ask` on one connection, so chunks of a later answer are added after
  // those of an earlier one.
  const chunks: LLMChunk[] = [];
  const ask = (request: Partial<LLMRequest> = {}) =>
    createLLM(config, recordingLogger()).gather({ messages: [userMessage('Hi')], ...request }, (chunk) =>
      chunks.push(chunk),
    );
  return { ...provider, ask, chunks };
}

describe('chat completions', () => {
  const delta = (fields: object, finish_reason?: string) => ({ choices: [{ delta: fields, finish_reason }] });
  const piece = (index: number, fields: object, id?: string) =>
    delta({ tool_calls: [{ index, id, function: fields }] });

  test('sends the conversation with the images of tool results after their run', async () => {
    const { ask, requests } = await connect('openai', eventsReply(['[DONE]']));
    // The spaces around the session id must be gone from the header.
    await ask({ messages: conversation, tools, sessionId: ' s1 ' });
    const picture = { type: 'image_url', image_url: { url: imageUrl } };
    // `toMatchObject` ignores extra members of objects but not extra entries of arrays, so the
    // number and order of the messages and their parts are checked exactly. Both tool images must
    // come after the second result, in one user message with the question that follows.
    expect(requests[0]).toMatchObject({
      route: 'POST /chat/completions',
      headers: { 'x-title': 'Ostrel', 'x-session-id': 's1', authorization: expect.stringMatching(/^Bearer plain-/) },
      json: {
        model: 'org/m',
        stream_options: { include_usage: true },
        reasoning_effort: 'medium',
        tool_choice: 'auto',
        tools: [{ function: { name: 'look', parameters: { type: 'object', required: ['at'] } } }],
        messages: [
          { role: 'system' },
          { role: 'system' },
          { content: null, tool_calls: [{ function: { arguments: '{"at":1}' } }, { function: { arguments: '{}' } }] },
          { role: 'tool', tool_call_id: 'a', content: 'one' },
          { role: 'tool', tool_call_id: 'b', content: '' },
          {
            role: 'user',
            content: [
              { text: '[images returned by the tool call(s) above]' },
              picture,
              picture,
              { type: 'text', text: 'And this?' },
              picture,
            ],
          },
        ],
      },
    });
  });

  test('gives back the reasoning that led to a call, sealed or signed as it came', async () => {
    const detail = (fields: object) => delta({ reasoning_details: [{ type: 'reasoning.text', index: 0, ...fields }] });
    // The first three pieces share a type and an index and must be joined, with the signature from
    // the last. The sealed piece has another type and stays an entry of its own.
    const events = [
      detail({ text: 'Where' }),
      detail({ text: ' next?' }),
      detail({ text: '', signature: 's' }),
      delta({ reasoning_details: [{ type: 'reasoning.encrypted', data: 'sealed' }] }),
      piece(0, { name: 'look', arguments: '{}' }, 'x'),
      '[DONE]',
    ];
    const { ask, chunks, requests } = await connect('openai', eventsReply(events), eventsReply(['[DONE]']));
    const { toolCalls } = await ask();
    // The state is taken from the chunks and put on the message by hand, as a caller that keeps
    // the conversation would do.
    const providerState = chunks.find((chunk) => chunk.type === 'provider_state')?.state;
    const result = toolMessage({ toolCallId: 'x', name: 'look', content: 'seen' });
    await ask({ messages: [{ ...assistantMessage('', toolCalls), providerState }, result] });
    expect(requests[1]?.json).toMatchObject({
      messages: [
        {
          reasoning_details: [
            { type: 'reasoning.text', index: 0, text: 'Where next?', signature: 's' },
            { type: 'reasoning.encrypted', data: 'sealed' },
          ],
        },
        {},
      ],
    });
  });

  test('assembles an answer, gives every call its own id, and hangs up after the usage', async () => {
    // The call pieces arrive under the indexes 1, 0, 1, 2. The calls keep the order in which they
    // first appeared, so "x" leads, and its arguments are joined from `{"at"` and `:2}`. The two
    // without an id get different ones, and the arguments that cannot be parsed are kept under
    // `__raw`. The line that is no JSON is passed over.
    const events = [
      delta({ reasoning_content: '想' }),
      'not json',
      { ...delta({ content: '你好🙂' }), usage: { prompt_tokens: 1 } },
      piece(1, { name: 'look', arguments: '{"at"' }, 'x'),
      piece(0, { name: 'look' }),
      piece(1, { name: 'look', arguments: ':2}' }),
      piece(2, { name: 'look', arguments: '{oops' }),
      {
        ...delta({}, 'tool_calls'),
        usage: { prompt_tokens: 100, completion_tokens: 5, prompt_tokens_details: { cached_tokens: 80 } },
      },
    ];
    const { ask, requests } = await connect('openai', eventsReply(events, 'stay open'));
    // The second usage replaces the first, so the total is 100 + 5 = 105, with 80 of the prompt
    // tokens cached.
    expect(await ask()).toEqual({
      thinking: '想',
      text: '你好🙂',
      toolCalls: [
        { id: 'x', name: 'look', arguments: { at: 2 } },
        { id: 'call_look', name: 'look', arguments: {} },
        { id: 'call_look_2', name: 'look', arguments: { __raw: '{oops' } },
      ],
      usage: { promptTokens: 100, completionTokens: 5, totalTokens: 105, cachedTokens: 80 },
      finishReason: 'tool_calls',
    });
    // Settles once the connection has been closed, which the provider does not do here.
    await requests[0]?.closed;
  });

  test('stops waiting for a usage that never comes', async () => {
    // The finish reason comes without usage or "[DONE]", so only the grace period can end this
    // answer. It must still succeed, with a usage of null.
    const { ask, requests } = await connect('openai', eventsReply([delta({ content: 'Hi' }, 'length')], 'stay open'));
    expect(await ask()).toMatchObject({ text: 'Hi', usage: null, finishReason: 'length' });
    await requests[0]?.closed;
  });

  test('an error event fails a half-given answer', async () => {
    const events = [delta({ content: 'Half' }), { error: { code: 502, message: 'Upstream died' } }, '[DONE]'];
    const { ask, chunks, requests } = await connect('openai', eventsReply(events));
    await expect(ask()).rejects.toMatchObject({
      name: 'LLMError',
      message: expect.stringContaining('\nUpstream died\n'),
    });
    // The text before the error has already reached the caller, so the request is not repeated: a
    // second attempt could give the same words again.
    expect(chunks).toEqual([{ type: 'text', delta: 'Half' }]);
    expect(requests).toHaveLength(1);
  });
});

describe('messages', () => {
  const block = (index: number, delta: object) => ({ type: 'content_block_delta', index, delta });
  const overloaded = { type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } };

  test('sends the system text apart, and all that answers a round of calls as one message', async () => {
    const { ask, requests } = await connect('anthropic', eventsReply([{ type: 'message_stop' }]));
    await ask({ messages: conversation, tools });
    const picture = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'QUJD' } };
    // The system texts are joined by a blank line. Both tool results and the question after them
    // form one user message, each image stays inside its own result, and the result without text
    // holds only its picture.
    expect(requests[0]).toMatchObject({
      route: 'POST /v1/messages',
      headers: { 'x-api-key': expect.stringMatching(/^plain-/), 'anthropic-version': '2023-06-01' },
      json: {
        system: 'Be brief.\n\nBe kind.',
        max_tokens: 32_000,
        thinking: { type: 'enabled', budget_tokens: 2048 },
        tools: [{ input_schema: { type: 'object', required: ['at'] } }],
        messages: [
          { role: 'assistant', content: [{ type: 'tool_use', input: { at: 1 } }, { id: 'b' }] },
          {
            role: 'user',
            content: [
              { tool_use_id: 'a', content: [{ text: 'one' }, picture] },
              { tool_use_id: 'b', content: [picture] },
              { text: 'And this?' },
              picture,
            ],
          },
        ],
      },
    });
  });

  test('assembles an answer and ends at message_stop although the connection stays open', async () => {
    // The prompt tokens are the fresh and the cached ones together, 10 + 80 = 90, and 50 more for
    // the answer make 140. The later null for `input_tokens` must not wipe out the 10. Index 9 was
    // never started, so its piece must not get into the arguments of the call at index 2.
    const events = [
      { type: 'message_start', message: { usage: { input_tokens: 10, cache_read_input_tokens: 80 } } },
      block(0, { type: 'thinking_delta', thinking: '想' }),
      block(1, { type: 'text_delta', text: '你好🙂' }),
      { type: 'content_block_start', index: 2, content_block: { type: 'tool_use', id: 't', name: 'look' } },
      block(2, { type: 'input_json_delta', partial_json: '{"at":' }),
      block(9, { type: 'input_json_delta', partial_json: 'stray' }),
      block(2, { type: 'input_json_delta', partial_json: '3}' }),
      { type: 'message_delta', delta: { stop_reason: 'tool_use' }, usage: { output_tokens: 50, input_tokens: null } },
      { type: 'message_stop' },
    ];
    const { ask, requests } = await connect('anthropic', eventsReply(events, 'stay open'));
    expect(await ask()).toEqual({
      thinking: '想',
      text: '你好🙂',
      toolCalls: [{ id: 't', name: 'look', arguments: { at: 3 } }],
      usage: { promptTokens: 90, completionTokens: 50, totalTokens: 140, cachedTokens: 80 },
      finishReason: 'tool_use',
    });
    await requests[0]?.closed;
  });

  test('an error event is retried before any output and thrown after it', async () => {
    const half = block(0, { type: 'text_delta', text: 'Half' });
    // The first reply fails before any output and is retried. The second fails after "Half" and
    // must be thrown, which makes two requests in all.
    const { ask, requests } = await connect('anthropic', eventsReply([overloaded]), eventsReply([half, overloaded]));
    await expect(ask()).rejects.toMatchObject({
      code: 'overloaded_error',
      message: expect.stringContaining('Overloaded'),
    });
    expect(requests).toHaveLength(2);
  });
});

describe('responses', () => {
  const said = (text: string) => ({ type: 'message', content: [{ type: 'output_text', text }] });
  const called = (args: string) => ({ type: 'function_call', call_id: 'c', name: 'look', arguments: args });
  const delta = (text: string) => ({ type: 'response.output_text.delta', delta: text });
  // The usage sits inside the response, so the usage chunk of these tests can come only from the
  // final event.
  const completed = (...output: object[]) => ({
    type: 'response.completed',
    response: { status: 'completed', output, usage: { input_tokens: 7, output_tokens: 3 } },
  });
  // A completed answer with no output is valid, so it can serve where only the request matters.
  const nothing = eventsReply([completed()]);

  test('replays reasoning from a stored message, unless it was edited or goes to another model', async () => {
    const output = [{ type: 'reasoning', encrypted_content: 'sealed' }, said('你好🙂'), called('{"at":1}')];
    // The delta holds the first character alone, and "[DONE]" comes before the final event. The
    // rest of the text and the call must therefore be taken from that event.
    const first = eventsReply([delta('你'), '[DONE]', completed(...output)], 'stay open');
    const { ask, chunks, requests } = await connect('openai-responses', first, nothing, nothing, nothing);

    const { text, toolCalls, finishReason } = await ask();
    await requests[0]?.closed;
    expect([text, finishReason]).toEqual(['你好🙂', 'tool_calls']);
    // The two text chunks are the delta and the rest of the final text. Usage, call and state
    // follow only after the final event has been checked.
    expect(chunks.map(({ type }) => type)).toEqual(['text', 'text', 'usage', 'tool_call', 'provider_state', 'done']);

    const providerState = chunks.find((chunk) => chunk.type === 'provider_state')?.state;
    // The trip through JSON shows that the state still matches its message after being saved and
    // loaded.
    const stored: AssistantMessage = JSON.parse(
      JSON.stringify({ ...assistantMessage(text, toolCalls), providerState }),
    );
    const result = toolMessage({ toolCallId: 'c', name: 'look', content: 'seen', media: [image] });
    await ask({ messages: [stored, result] });
    await ask({ messages: [{ ...stored, content: 'Edited' }, result] });
    await ask({ messages: [stored, result], model: 'p/other' });

    const rest = [
      { type: 'function_call_output', call_id: 'c', output: 'seen' },
      { role: 'user', content: [{ type: 'input_image', image_url: imageUrl }] },
    ];
    expect(requests[1]).toMatchObject({
      route: 'POST /responses',
      json: { store: false, reasoning: { effort: 'medium' } },
    });
    // Only the unedited message sent to the same model brings back the reasoning item. In the
    // other two cases the text and the call are rebuilt from the message, with the call id and
    // arguments unchanged.
    expect(requests.slice(1).map(({ json }) => json.input)).toEqual([
      [...output, ...rest],
      [{ role: 'assistant', content: 'Edited' }, called('{"at":1}'), ...rest],
      [{ role: 'assistant', content: '你好🙂' }, called('{"at":1}'), ...rest],
    ]);
  });

  // Each case fails at another point. The broken line fails although a valid final event follows
  // it. The contradicting text fails before its call is given out. The incomplete answer has no
  // status, and its reason "cap" is no limit on length. The status 405 adds the hint about the
  // endpoint to the error.
  test.each([
    ['a stream that just ends', eventsReply([delta('a'), '[DONE]']), 'incomplete or inconsistent'],
    ['a line that is no JSON', eventsReply(['{', completed()]), 'incomplete or inconsistent'],
    [
      'a text that contradicts its deltas',
      eventsReply([delta('a'), completed(said('b'), called('{}'))]),
      'inconsistent',
    ],
    [
      'an incomplete answer',
      eventsReply([{ type: 'response.incomplete', response: { incomplete_details: { reason: 'cap' } } }]),
      ': cap',
    ],
    ['a missing endpoint', jsonReply({}, 405), 'offer the Responses API'],
  ])('%s fails without a tool call or a state', async (_, reply, message) => {
    const { ask, chunks } = await connect('openai-responses', reply);
    await expect(ask()).rejects.toThrow(message);
    // Text streamed before the failure cannot be taken back, so it is allowed here; a chunk of any
    // other kind is not.
    expect(chunks.filter(({ type }) => type !== 'text')).toEqual([]);
  });
});
