import type { ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { sendJson, serve } from './loopback.ts';

/** A chat-completions request, as the provider receives it. */
export interface ChatRequest {
  model: string;
  messages: {
    role: string;
    content: string | { type: string; text?: string }[] | null;
    tool_call_id?: string;
    tool_calls?: { id: string; function: { name: string; arguments: string } }[];
  }[];
  tools?: { function: { name: string; description: string; parameters: unknown } }[];
}

export interface Answer {
  thinking?: string;
  /** One delta, or a sequence of them; an asynchronous one lets a test hold the stream open. */
  text?: string | Iterable<string> | AsyncIterable<string>;
  calls?: { name: string; args?: object; id?: string }[];
  usage?: { prompt_tokens: number; completion_tokens: number };
  /** Why the model stops, when that is not the ordinary reason. */
  finish?: 'length';
  /** Fails the request with this HTTP status, and `text` as the provider's message. */
  status?: number;
}

export type Step = string | Answer | ((request: ChatRequest) => string | Answer | Promise<string | Answer>);

/**
 * A model provider on loopback that answers the agent's requests with `steps`, in order. Requests that offer no
 * tools (titles, summaries) are not part of the conversation: `aside` answers them.
 */
export async function scriptedModel(steps: Step[] = [], { aside = 'A short title' }: { aside?: Step } = {}) {
  const script = [...steps];
  const requests: ChatRequest[] = [];
  const asides: ChatRequest[] = [];
  let callCount = 0;

  const { url } = await serve(async (req, res) => {
    if (req.url?.split('?')[0] === '/v1/models') return sendJson(res, { data: [{ id: 'model' }, { id: 'other' }] });
    if (req.url !== '/v1/chat/completions') return sendJson(res, { error: { message: 'not found' } }, 404);

    const request = withEnvironmentApart((await json(req)) as ChatRequest);
    (request.tools ? requests : asides).push(request);
    const step = (request.tools ? script.shift() : aside) ?? { status: 400, text: 'The script has run out.' };
    const answer = typeof step === 'function' ? await step(request) : step;
    await stream(res, typeof answer === 'string' ? { text: answer } : answer, () => `call_${++callCount}`);
  });

  const baseURL = `${url}/v1`;
  return {
    baseURL,
    requests,
    asides,
    /** The configuration that makes this the default model. */
    config: {
      llm: {
        defaultModel: 'test/model',
        providers: { test: { type: 'openai' as const, baseURL, apiKey: 'sk-scripted-model-key' } },
      },
    },
    /** Appends steps to the script. */
    say: (...more: Step[]) => void script.push(...more),
  };
}

/** The environment context goes out in one message with the first question; tests look at them one by one. */
export function withEnvironmentApart(request: ChatRequest): ChatRequest {
  const messages = request.messages.flatMap((message) => {
    if (message.role !== 'user' || typeof message.content !== 'string') return message;
    const [environment = '', ...rest] = message.content.split(
      /(?<=^<environment_context>[^]*\n<\/environment_context>)\n\n/,
    );
    return rest.length > 0
      ? [
          { ...message, content: environment },
          { ...message, content: rest.join('\n\n') },
        ]
      : message;
  });
  return { ...request, messages };
}

export type ScriptedModel = Awaited<ReturnType<typeof scriptedModel>>;

/** The step in which the model calls one tool. */
export const call = (name: string, args: object = {}): Answer => ({ calls: [{ name, args }] });

/** A step that keeps the agent waiting until the test releases it. */
export function heldAnswer(answer: string | Answer) {
  const asked = Promise.withResolvers<void>();
  const released = Promise.withResolvers<void>();
  const step = () => {
    asked.resolve();
    return released.promise.then(() => answer);
  };
  return { step, asked: asked.promise, release: released.resolve };
}

async function stream(res: ServerResponse, answer: Answer, nextCallId: () => string): Promise<void> {
  const {
    thinking,
    text = [],
    calls = [],
    usage = { prompt_tokens: 100, completion_tokens: 10 },
    finish,
    status,
  } = answer;
  if (status) return sendJson(res, { error: { message: text } }, status);

  const send = (event: object) => res.write(`data: ${JSON.stringify(event)}\n\n`);
  const sendDelta = (delta: object) => send({ choices: [{ delta }] });

  res.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders();
  if (thinking) sendDelta({ reasoning_content: thinking });
  for await (const content of typeof text === 'string' ? [text] : text) {
    if (res.destroyed) return;
    sendDelta({ content });
  }
  for (const [index, { name, args = {}, id = nextCallId() }] of calls.entries()) {
    sendDelta({ tool_calls: [{ index, id, function: { name, arguments: JSON.stringify(args) } }] });
  }
  send({ choices: [{ delta: {}, finish_reason: finish ?? (calls.length > 0 ? 'tool_calls' : 'stop') }], usage });
  res.end('data: [DONE]\n\n');
}
