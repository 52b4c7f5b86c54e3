/*
 * Runs the LLM client against real loopback servers and checks what it sends, what it returns and
 * what it logs. Most tests call `connect` with scripted replies, which are used up in order, one
 * for each request, so the list of replies also fixes how many attempts a test expects. The tests
 * then compare the recorded requests and log lines with the result of `gather`, `stream` or
 * `embed`. Config and catalogue are often changed after the client was built, which works because
 * the client looks at them on each call.
 */
import { execFile } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { connect as dial } from 'node:net';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { describe, expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { serve } from '../../../test/support/loopback.ts';
import {
  eventsReply,
  jsonReply,
  loopbackProvider,
  recordingLogger,
  type Reply,
} from '../../../test/support/provider.ts';
import { API_TYPES } from '../../common/config.ts';
import { noticeMessage, toolMessage, assistantMessage, userMessage } from '../../common/message/record.ts';
import { Logger } from '../foundation/log/logger.ts';
import { saveModelCatalog } from './catalog/store.ts';
import { createLLM } from './client.ts';
import type { LLMConfig } from './types.ts';

const messages = [userMessage('Hi')];
/**
 * One streamed chunk in the chat completions format.
 */
const text = (content: string) => ({ choices: [{ delta: { content } }] });
const answer = eventsReply([text('Hello'), '[DONE]']);
const failure = (status: number, message = 'No.') => jsonReply({ error: { message } }, status);

/**
 * Both provider names lead to the same server, so the recorded requests hold the calls to either.
 * The returned `config` is the very object that the client holds, and `dir` serves as its cache
 * directory.
 */
async function connect(...replies: Reply[]) {
  const provider = await loopbackProvider(...replies);
  const dir = tempDir();
  const config: LLMConfig = {
    llm: {
      defaultModel: 'p/main',
      fallback: ['', 'gone/x', 'p/spare'],
      providers: { p: provider.conf, kessam: provider.conf },
    },
    security: { workspaceRoot: dir },
    logging: { llmTrace: true },
  };
  const logger = recordingLogger();
  const models = () => provider.requests.map(({ json }) => json.model);
  return { ...provider, dir, config, logger, models, llm: createLLM(config, logger, { paths: { cache: dir } }) };
}

describe('failures', () => {
  // Of the fallbacks, the empty one and `gone/x`, whose provider is not configured, are passed
  // over without a log line, so `spare` comes right after the third 429.
  test('a rate limit is tried three times with growing waits, then the next model that resolves', async () => {
    const arrivals: number[] = [];
    const limited: Reply = (res, request) => {
      arrivals.push(performance.now());
      failure(429)(res, request);
    };
    const { llm, models, logger } = await connect(limited, limited, limited, answer);
    expect((await llm.gather({ messages })).text).toBe('Hello');
    expect(models()).toEqual(['main', 'main', 'main', 'spare']);
    // Three attempts have two waits between them, hence two `llm.retry` lines. The second wait is
    // about twice the first.
    const [first = 0, second = 0, third = 0] = arrivals;
    expect(second - first).toBeGreaterThan(295);
    expect(third - second).toBeGreaterThan(595);
    expect(logger.details('llm.retry')).toHaveLength(2);
    expect(JSON.stringify(logger.lines)).not.toContain('gone');
  });

  // The first call takes two replies: 400 for `main`, then the answer for `spare`. The exclusive
  // call gets the last 400 and must reject with it instead of turning to a fallback.
  test('a refusal fails over at once, unless the request is exclusive', async () => {
    const { llm, models } = await connect(failure(400), answer, failure(400));
    await llm.gather({ messages });
    await expect(llm.gather({ messages, model: 'p/only', exclusive: true })).rejects.toMatchObject({
      status: 400,
      retriable: false,
    });
    expect(models()).toEqual(['main', 'spare', 'only']);
  });

  test('a connection lost before the answer is retried; one lost in mid-answer is not', async () => {
    // The real function is set when the request arrives, since the response to destroy does not
    // exist earlier. The callback of `gather` then cuts the line once the first text has come
    // through.
    let cut = () => {};
    const breaking: Reply = (res, request) => {
      cut = () => res.destroy();
      return eventsReply([text('Half')], 'stay open')(res, request);
    };
    const { llm, models, logger } = await connect((res) => res.destroy(), breaking, answer);
    await expect(llm.gather({ messages }, () => cut())).rejects.toThrow(/^📡 The connection .* broke[^]*terminated/);
    // The third reply stays unused: once text has been handed to the caller, a new attempt would
    // repeat it.
    expect(models()).toEqual(['main', 'main']);
    // `produced` tells the two losses apart: the first came before any output and may be retried,
    // the second came after it.
    expect(logger.details('llm.error')).toMatchObject([
      { retriable: true, produced: false, error: expect.stringMatching(/^📡/) },
      { retriable: false, produced: true },
    ]);
  });

  // The smallest event of each protocol that yields text, keyed by API type. The tests below need
  // it because their callbacks run only when output arrives.
  const firstWords = {
    openai: text('a'),
    'openai-responses': { type: 'response.output_text.delta', delta: 'a' },
    anthropic: { type: 'content_block_delta', delta: { type: 'text_delta', text: 'a' } },
  };

  test.each(API_TYPES)('%s: a connection that breaks in mid-answer is explained', async (type) => {
    let cut = () => {};
    const { llm, config } = await connect((res, request) => {
      cut = () => res.destroy();
      return eventsReply([firstWords[type]], 'stay open')(res, request);
    });
    // Set after the client was built, so the protocol has to be looked up at call time.
    config.llm.modelApis = { 'p/main': type };
    await expect(llm.gather({ messages }, () => cut())).rejects.toMatchObject({ scene: 'network', api: type });
  });

  test.each(API_TYPES)('%s: an abort, or a consumer that leaves, closes the socket and is no failure', async (type) => {
    const endless = eventsReply([firstWords[type]], 'stay open');
    const { llm, config, requests, logger } = await connect(endless, endless);
    config.llm.modelApis = { 'p/main': type };
    const stop = new AbortController();
    await expect(llm.gather({ messages, signal: stop.signal }, () => stop.abort())).rejects.toMatchObject({
      name: 'AbortError',
    });
    // The second way to leave: read one event, then end the generator early, as a `break` in a
    // `for await` loop would.
    const stream = llm.stream({ messages });
    await stream.next();
    await stream.return();
    // This waits for both sockets to close. If the client left one open, the test would run into
    // its timeout.
    await Promise.all(requests.map(({ closed }) => closed));
    expect(requests).toHaveLength(2);
    expect(logger.details('llm.error')).toEqual([]);
  });

  test('an abort with a reason of its own is neither retried nor logged', async () => {
    const stop = new AbortController();
    // The reply aborts the signal and never answers. The caller must get the given reason itself,
    // not a general `AbortError`.
    const { llm, requests, logger } = await connect(() => stop.abort(new Error('Shutting down')));
    await expect(llm.gather({ messages, signal: stop.signal })).rejects.toThrow('Shutting down');
    expect([requests.length, logger.details('llm.error')]).toEqual([1, []]);
  });

  // Each row gets one step further: no model at all, a name without a provider, an unknown
  // provider, then a provider without a base URL. `constructor` is there because plain objects
  // inherit a property of that name, which must not pass for a configured provider.
  test.each([
    ['', 'LLM 调用失败'],
    ['bare', '模型名需为'],
    ['constructor/m', '未找到 provider "constructor"'],
    ['p/m', 'provider has no baseURL'],
  ])('the model "%s" fails with %s', async (model, message) => {
    const llm = createLLM({ llm: { providers: { p: {} } } }, recordingLogger());
    await expect(llm.gather({ messages, model })).rejects.toThrow(message);
  });
});

test('a model that refuses images gets notes instead, and is not sent images again', async () => {
  const image = { type: 'image', mimeType: 'image/jpeg', data: Buffer.alloc(1536).toString('base64') } as const;
  // The same image appears in a user message and in a tool result, and the notice between them
  // must not reach the model.
  const pictures = [
    userMessage([image]),
    assistantMessage('', [{ id: 'a', name: 'shoot' }]),
    noticeMessage('For people only'),
    toolMessage({ toolCallId: 'a', name: 'shoot', content: 'Shot', media: [image] }),
  ];
  // Compared at the end, to show that swapping images for notes leaves the caller's messages
  // untouched.
  const before = structuredClone(pictures);
  // Three replies for two calls: the first call is refused and repeated with notes, the second
  // sends notes from the start.
  const { llm, dir, requests, models, logger } = await connect(
    failure(400, 'Image input is not supported'),
    answer,
    answer,
  );
  await llm.gather({ messages: pictures });
  await llm.gather({ messages: pictures });

  // Both messages hold the same bytes, so a single file is expected for them.
  const [name = '', ...others] = readdirSync(join(dir, 'uploads/downgraded'));
  expect([name, others]).toEqual([expect.stringMatching(/^img-[0-9a-f]{16}\.jpg$/), []]);
  const note = expect.stringContaining(join(dir, 'uploads/downgraded', name));
  expect(models()).toEqual(['main', 'main', 'main']);
  for (const { json } of requests.slice(1)) {
    // An array must match in length too, so three items prove that the notice was left out.
    expect(json.messages).toMatchObject([
      { content: [{ type: 'text', text: note }] },
      {},
      { role: 'tool', content: note },
    ]);
  }
  expect(pictures).toEqual(before);
  // The trace shows a size in place of the image data: 1536 bytes are 1.5 KB, given as 2KB.
  expect(JSON.stringify(logger.details('llm.request_detail')[0])).toContain('"url":"[image 2KB]"');
});

test('one picture that is too large does not take the others from the model', async () => {
  const pictures = [userMessage([{ type: 'image', mimeType: 'image/png', data: 'QUJD' }])];
  const tooLarge = failure(400, 'image exceeds 5 MB maximum: 6291456 bytes > 5242880 bytes');
  const { llm, requests } = await connect(tooLarge, answer, answer);
  for (let count = 0; count < 2; count++) await llm.gather({ messages: pictures });
  // The first call sends the picture, is refused and repeats without it. The second call sends it
  // again, because a refusal over size says nothing about whether the model takes images.
  expect(requests.map(({ json }) => JSON.stringify(json).includes('image_url'))).toEqual([true, false, true]);
});

test('the catalogue chooses effort and protocol without the client being rebuilt', async () => {
  const { llm, config, dir, requests } = await connect(answer, answer, answer);
  const graded = { id: 'main', reasoning: { supportedEfforts: ['low', 'high'], defaultEffort: 'high' } };
  const toggle = { id: 'toggle', reasoning: { supportedEfforts: ['none'] } };
  // Written after `createLLM`, so the client has to notice the new files by itself.
  saveModelCatalog(dir, { p: [graded, toggle, { id: 'new', preferredApi: 'openai-responses' }], kessam: [graded] });
  config.agent = { thinking: 'on' };

  await llm.gather({ messages });
  await llm.gather({ messages, model: 'kessam/main', effort: 'medium' });
  await llm.gather({ messages, model: 'p/toggle' });
  await expect(llm.gather({ messages, model: 'p/new', exclusive: true })).rejects.toMatchObject({
    api: 'openai-responses',
  });
  // With no effort asked for, `main` gets its default, `high`. `medium` is not on the list of
  // `kessam/main` and becomes `low`, sent in a `reasoning` object instead of `reasoning_effort`.
  // `toggle` supports nothing but `none`, so neither field is sent.
  expect(requests.slice(0, 3).map(({ json }) => [json.reasoning_effort, json.reasoning])).toEqual([
    ['high', undefined],
    [undefined, { effort: 'low' }],
    [undefined, undefined],
  ]);
});

test('embeddings come back in input order, from one attempt on one model', async () => {
  // The vectors arrive as 2, 0, 1, and each starts with its own index, so the order after sorting
  // can be read from the first numbers.
  const data = [2, 0, 1].map((index) => ({ index, embedding: [index, 1] }));
  const { llm, config, requests } = await connect(jsonReply({ data }), jsonReply({ data }), failure(503));
  const { vectors, dims } = await llm.embed({ model: 'p/e', inputs: ['a', 'b', 'c'], dimensions: 2.5 });
  expect([vectors.map((vector) => vector[0]), dims]).toEqual([[0, 1, 2], 2]);
  // The fractional `dimensions` of 2.5 is not sent on, and `dims` is 2, the length of each vector.
  expect(requests[0]?.json).toEqual({ model: 'e', input: ['a', 'b', 'c'], encoding_format: 'float' });

  // One input but three vectors in the reply: a mismatch is an error, not cut to fit.
  await expect(llm.embed({ model: 'p/e', inputs: 'a' })).rejects.toThrow('embeddings count mismatch: got 3, want 1');
  await expect(llm.embed({ model: 'p/e', inputs: 'a' })).rejects.toThrow('HTTP 503: ');
  config.llm.modelApis = { 'p/e': 'anthropic' };
  await expect(llm.embed({ model: 'p/e', inputs: 'a' })).rejects.toThrow('offers no embeddings');
  // The 503 was not retried, and the `anthropic` call failed before it sent anything.
  expect(requests).toHaveLength(3);
});

test.each(API_TYPES)('%s: the key reaches no log, even with full tracing and masking off', async (type) => {
  // With no replies scripted, the server answers 404, which is enough to have request and failure
  // logged.
  const { config, conf, dir } = await connect();
  config.llm.modelApis = { 'p/main': type };
  config.logging = { llmTrace: true, llmTraceRedact: false };
  await expect(createLLM(config, new Logger({ dir })).gather({ messages })).rejects.toThrow('404');
  const files = readdirSync(dir).filter((name) => !name.startsWith('.'));
  const written = files.map((name) => readFileSync(join(dir, name), 'utf8')).join('');
  // Checked first, since an empty log would also pass the test for the missing key.
  expect(written).toContain('llm.request_detail');
  expect(written).not.toContain(conf.apiKey);
});

test('calls go through the proxy that the environment names', async () => {
  const provider = await loopbackProvider(answer);
  // Plain requests get a 400, so the call can succeed only through a CONNECT tunnel.
  const proxy = await serve((_, res) => res.writeHead(400).end());
  const tunnels: unknown[] = [];
  proxy.server.on('connect', (req, socket) => {
    tunnels.push(req.url);
    // Whatever host was asked for, the tunnel ends at the loopback provider. The 200 goes out once
    // that connection stands.
    const upstream = dial(provider.port, '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'));
    socket.pipe(upstream).pipe(socket);
    // An `error` event without a listener would throw and bring down the test process.
    for (const end of [socket, upstream]) end.on('error', () => upstream.destroy());
  });

  // The proxy switch is read only when a process starts.
  const script = `
    const { createLLM } = await import(${JSON.stringify(new URL('client.ts', import.meta.url))});
    const config = { llm: { providers: { p: { baseURL: 'http://models.invalid:8080' } } } };
    const { text } = await createLLM(config, { info() {}, warn() {} }).gather({ model: 'p/m', messages: [] });
    process.stdout.write(text);`;
  const env = { ...process.env, NODE_USE_ENV_PROXY: '1', HTTP_PROXY: proxy.url };
  // It has to be the asynchronous `execFile`: proxy and provider live in this process and could
  // not answer while a synchronous call blocked it.
  const { stdout } = await promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], { env });
  expect(stdout).toBe('Hello');
  // Names under `.invalid` never resolve, so the answer cannot have come by a direct connection.
  expect(tunnels).toContain('models.invalid:8080');
});
