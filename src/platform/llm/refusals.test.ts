/*
 * Runs the real client against a local provider with scripted replies, and checks what it does
 * when a server refuses, stalls or answers oddly. The connect helper ties a provider, a cache
 * directory and a chunk list together, and each test then looks at the requests sent, the chunks
 * received or the window stored in the cache. Replies are given in the order in which requests
 * will arrive, retries included, so their number and order must match what the client is expected
 * to send.
 */
import { expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import {
  eventsReply,
  jsonReply,
  loopbackProvider,
  recordingLogger,
  type Reply,
} from '../../../test/support/provider.ts';
import type { ApiType } from '../../common/config.ts';
import { asList, asRecord } from '../../common/json.ts';
import { assistantMessage, systemMessage, toolMessage, userMessage } from '../../common/message/record.ts';
import { learnedContextWindow } from './lessons.ts';
import { createLLM } from './client.ts';
import type { LLMChunk } from './types.ts';

/**
 * One good answer for each protocol, each giving the text 'Hello', so a table can switch protocols
 * and keep the same assertion.
 */
const ANSWERS: Record<ApiType, Reply> = {
  openai: eventsReply([{ choices: [{ delta: { content: 'Hello' } }] }, '[DONE]']),
  'openai-responses': jsonReply({
    status: 'completed',
    object: 'response',
    output: [{ type: 'message', content: [{ text: 'Hello' }] }],
  }),
  anthropic: jsonReply({ type: 'message', content: [{ type: 'text', text: 'Hello' }], stop_reason: 'end_turn' }),
};
const tools = [{ name: 'look', description: 'Looks.', parameters: { type: 'object' } }];
/**
 * One message of each role, so that each change to the conversation has something to act on. The
 * tables refer to them by position: system 0, user 1, assistant with a call 2, tool result 3.
 */
const messages = [
  systemMessage('Be brief.'),
  userMessage('Look.'),
  assistantMessage('', [{ id: 'a:1', name: 'look' }]),
  toolMessage({ toolCallId: 'a:1', name: 'look', content: 'Seen' }),
];

/**
 * The cache directory is made once for each connection. Clients built by repeated asks share it,
 * and separate tests do not, so lessons cannot leak from one test to another.
 */
async function connect(type: ApiType, ...replies: Reply[]) {
  const provider = await loopbackProvider(...replies);
  const cache = tempDir();
  const config = {
    llm: { defaultModel: 'p/m', providers: { p: { ...provider.conf, type } } },
    agent: { thinking: 'on' as const },
  };
  // Gathers the chunks of all asks on this connection, so a notice repeated by a second ask would
  // show up here.
  const chunks: LLMChunk[] = [];
  // A new client each time, as after a change of the settings: what was learned must outlast it.
  const ask = (offered = tools) =>
    createLLM(config, recordingLogger(), { paths: { cache } }).gather({ messages, tools: offered }, (chunk) =>
      chunks.push(chunk),
    );
  return { ...provider, cache, chunks, ask };
}

const refusal = (status: number, message: string) => jsonReply({ error: { message } }, status);

// The last column lists fields of the changed request; undefined means the field must be gone. An
// empty object in a messages list accepts any message but still counts towards the length, so the
// system role case proves that four messages became three. The id '2b2c40a67' is the start of the
// SHA-256 of 'a:1', the same in the call and its result. Where the server names a limit, 8192 is
// taken over; where it names none, 32000 is halved to 16000.
test.each<[ApiType, number, string, object]>([
  ['openai', 400, 'Unrecognized request argument supplied: stream_options', { stream_options: undefined }],
  ['openai', 400, 'Unsupported parameter: reasoning_effort', { reasoning_effort: undefined }],
  ['openai', 400, '`tool_choice` is not supported', { tool_choice: undefined }],
  [
    'openai',
    400,
    'Tool call id was a:1 but must be a-z, A-Z, 0-9, with a length of 9.',
    { messages: [{}, {}, { tool_calls: [{ id: '2b2c40a67' }] }, { tool_call_id: '2b2c40a67' }] },
  ],
  [
    'openai',
    500,
    'Jinja Exception: System role not supported',
    { messages: [{ role: 'user', content: 'Be brief.\n\nLook.' }, {}, {}] },
  ],
  [
    'openai',
    400,
    'The `reasoning_content` in the thinking mode must be passed back to the API.',
    { messages: [{}, {}, { reasoning_content: '' }, {}] },
  ],
  [
    'openai',
    400,
    'org/model:latest does not support tools',
    {
      tools: undefined,
      messages: [{}, {}, { content: '[Called look with {}]' }, { role: 'user', content: '[Result of look]\nSeen' }],
    },
  ],
  [
    'anthropic',
    400,
    'max_tokens: 32000 > 8192, which is the maximum allowed number of output tokens',
    { max_tokens: 8192 },
  ],
  ['anthropic', 400, 'max_tokens (32000) is too large for this server', { max_tokens: 16_000 }],
  [
    'openai-responses',
    400,
    "Unsupported parameter: 'reasoning.effort' is not supported with this model.",
    { reasoning: undefined },
  ],
  ['openai-responses', 400, 'Encrypted content is not supported with this model.', { include: undefined }],
])('%s: after %d "%s" the request is changed, and stays so', async (type, status, message, changed) => {
  // Two asks make three requests: the refused one, its changed repeat within the first ask, and
  // the second ask, whose new client must start from the stored lesson. A fourth would mean that
  // the lesson was lost.
  const { ask, requests } = await connect(type, refusal(status, message), ANSWERS[type], ANSWERS[type]);
  for (let count = 0; count < 2; count++) expect((await ask()).text).toBe('Hello');
  expect(requests).toHaveLength(3);
  for (const { json } of requests.slice(1)) {
    for (const [name, value] of Object.entries(changed)) {
      if (value === undefined) expect(json).not.toHaveProperty(name);
      else expect(json).toMatchObject({ [name]: value });
    }
  }
});

// The notice comes from what an attempt has newly learned. The second ask starts with the lesson
// already known, so it has no news to tell.
test('a model without tools is said to be one, once', async () => {
  const { ask, chunks } = await connect(
    'openai',
    refusal(400, 'm does not support tools'),
    ANSWERS.openai,
    ANSWERS.openai,
  );
  await ask();
  await ask();
  expect(chunks.filter(({ type }) => type === 'notice')).toEqual([
    { type: 'notice', kind: 'info', text: expect.stringContaining('p/m cannot use tools') },
  ]);
});

// The tool is blamed in three ways: by its name, by tools.1, and by function_declarations[1]. Both
// positions count from zero, so they mean the second tool offered.
test.each([
  "Invalid schema for function 'draw': In context=('properties', 'b'), array schema missing items.",
  'tools.1.custom.input_schema: JSON schema is invalid',
  'GenerateContentRequest.tools[0].function_declarations[1].parameters.properties[b].items: missing field.',
])('"%s" takes one tool away, and no other', async (message) => {
  const draw = { name: 'draw', description: 'Draws.', parameters: { type: 'object' } };
  const { ask, chunks, requests } = await connect('openai', refusal(400, message), ANSWERS.openai, ANSWERS.openai);
  // The order matters: 'draw' must come second for the messages that give a position.
  for (let count = 0; count < 2; count++) await ask([...tools, draw]);
  expect(requests.map(({ json }) => asList(asRecord(json).tools).length)).toEqual([2, 1, 1]);
  expect(chunks.filter(({ type }) => type === 'notice')).toEqual([
    { type: 'notice', kind: 'info', text: expect.stringMatching(/p\/m does not accept .*: draw$/) },
  ]);
});

// The error type contains "invalid" and the message contains "function", yet no tool is named. The
// error must reach the caller after a single request, without a repeat that leaves a tool out.
test('what every refusal is called blames no tool', async () => {
  const error = { message: 'Stop after the first function', type: 'invalid_request_error' };
  const { ask, requests } = await connect('openai', jsonReply({ error }, 400));
  await expect(ask()).rejects.toThrow(error.message);
  expect(requests).toHaveLength(1);
});

// The limit may stand before or after the size of the prompt, so neither the first nor the largest
// number will do: 8192 is right beside 10234, and 200000 beside 208310. A window of 0 means that
// none was stored, though the error still counts as too long.
test.each<[string, number]>([
  ["This model's maximum context length is 8192 tokens. However, your messages resulted in 10234 tokens.", 8192],
  ['the request exceeds the available context size, try increasing it (n_prompt_tokens: 9000, n_ctx: 4096)', 4096],
  ['prompt is too long: 208310 tokens > 200000 maximum', 200_000],
  ['The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).', 1_048_576],
  ['The decoder prompt (length 5000) is longer than the maximum model length of 4096.', 4096],
  ['Invalid request: Your request exceeded model token limit: 262144 (requested: 270000)', 262_144],
  ['length of prompt_tokens (33000) must be less than max_seq_len (32768).', 32_768],
  ['`inputs` tokens + `max_new_tokens` must be <= 8193. Given: 9000 `inputs` tokens', 8193],
  ['Range of input length should be [1, 98304]', 98_304],
  ['Your input exceeds the context window of this model.', 0],
  // Numbers of other things: an error's code, and what was too much.
  ['invalid params, context window exceeds limit (2013)', 0],
  ['prompt too long; exceeded max context length by 4000 tokens', 0],
])('"%s" teaches a window of %d', async (message, window) => {
  const { ask, cache } = await connect('openai', refusal(400, message));
  await expect(ask()).rejects.toMatchObject({ tooLong: true });
  expect(learnedContextWindow('p/m', cache) ?? 0).toBe(window);
});

// The refusal stores 4096. A prompt of 4000 tokens that is answered agrees with it, so it stays;
// one of 5000 could not have fitted, so the stored window is dropped.
test('a window that the server has outgrown is forgotten', async () => {
  const call = { index: 0, id: 'c', function: { name: 'look', arguments: '{}' } };
  const answer = (prompt_tokens: number) =>
    eventsReply([
      { choices: [{ delta: { tool_calls: [call] } }] },
      { choices: [], usage: { prompt_tokens } },
      '[DONE]',
    ]);
  const tooLong = refusal(400, "This model's maximum context length is 4096 tokens.");
  const { ask, cache } = await connect('openai', tooLong, answer(4000), answer(5000));
  await expect(ask()).rejects.toThrow();
  await ask();
  expect(learnedContextWindow('p/m', cache)).toBe(4096);
  await ask();
  expect(learnedContextWindow('p/m', cache)).toBeUndefined();
});

// The retry after the 500 must repeat the first request unchanged, and so must the second ask,
// which makes three equal bodies. The first backoff is 300 ms plus less than 200 ms of chance.
test('a server that was down for a moment teaches nothing', async () => {
  const down: Reply = (res) => res.writeHead(500).end('Internal Server Error');
  const { ask, requests } = await connect('openai', down, ANSWERS.openai, ANSWERS.openai);
  await ask();
  await ask();
  expect(requests.map(({ json }) => json)).toEqual(Array(3).fill(requests[0]?.json));
});

test('a provider that asks for a pause gets it, and the user is told', async () => {
  // The header has to be set before the refusal writes its response, since headers cannot be added
  // once they are sent.
  const limited: Reply = (res, request) => {
    res.setHeader('retry-after', '1');
    return refusal(429, 'Slow down')(res, request);
  };
  const { ask, chunks } = await connect('openai', limited, ANSWERS.openai);
  const start = performance.now();
  await ask();
  // Without the header the first wait would stay under 500 ms, so this proves that the provider's
  // second was kept. The bound is a little below 1000 because a timer may fire slightly early by
  // this clock.
  expect(performance.now() - start).toBeGreaterThan(995);
  // The notice is yielded before the wait begins, so it comes ahead of the answer. One second is
  // just long enough to be told.
  expect(chunks[0]).toMatchObject({ type: 'notice', kind: 'wait', text: expect.stringContaining('1 s') });
});

/**
 * The stream ends with a finish reason and no text, so that reason is the one thing the error can
 * show.
 */
const filtered = eventsReply([{ choices: [{ delta: {}, finish_reason: 'content_filter' }] }]);
/**
 * The expected words lack both the tags and the style rule, so the page has to be reduced to its
 * readable text.
 */
const page: Reply = (res) => res.end('<html><style>b{}</style><h1>Sign in</h1> to the network</html>');
const errorLine: Reply = (res) => res.end('error: {"message":"No slot is free"}\n\n');

// These replies do not announce failure by their status, so the client has to find it in the body.
// An empty answer returned as success would fail here, as would an error that hides the provider's
// words.
test.each<[string, ApiType, Reply, string]>([
  ['plain JSON', 'openai', jsonReply({ detail: 'Wrong path' }), 'Wrong path'],
  ['an error with status 200', 'anthropic', jsonReply({ error: { message: 'No such model' } }), 'No such model'],
  ['a page', 'openai-responses', page, 'Sign in to the network'],
  ['an error line', 'openai', errorLine, 'No slot is free'],
  ['a filter', 'openai', filtered, 'content_filter'],
  ['a refusal', 'anthropic', jsonReply({ type: 'message', content: [], stop_reason: 'refusal' }), 'refusal'],
])('%s in place of an answer is an error that shows it', async (_, type, reply, words) => {
  await expect((await connect(type, reply)).ask()).rejects.toThrow(words);
});
