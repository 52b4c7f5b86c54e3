// Model servers that speak their protocol, but each with a habit that real ones have.
import { json } from 'node:stream/consumers';
import type { ApiType } from '../../src/common/config.ts';
import { asList, asRecord, asText, type JsonObject } from '../../src/common/json.ts';
import { sendJson, serve } from './loopback.ts';

/** What a request says, whatever its protocol. */
export interface Heard {
  /** The conversation's text without the system prompt. */
  text: string;
  /** The roles of the messages, as the protocol has them. */
  roles: string[];
  /**
   * True for a message with the system role as well as for a `system` member beside the messages.
   */
  hasSystem: boolean;
  /**
   * The member's presence counts, even if its list is empty.
   */
  hasTools: boolean;
  hasImages: boolean;
  /** Some tool call came back without the reasoning that led to it. */
  forgotReasoning: boolean;
  /**
   * The whole parsed request, for habits and tests that look at members not summed up here.
   */
  body: JsonObject;
}

/**
 * What the model says, free of any protocol. Each member may be missing, and the protocols then
 * leave the matching part out or use a default.
 */
export interface Said {
  thinking?: string;
  text?: string;
  /** `args` as a text is sent as it stands. */
  calls?: { name: string; args: object | string }[];
  /** The answer stops at the limit on its length. */
  cut?: boolean;
  /**
   * Reported as the usage of the prompt; 100 when not given.
   */
  promptTokens?: number;
}

/**
 * An HTTP answer in place of a model's. Its required `status` is what tells it from a `Said`.
 */
interface Refusal {
  status: number;
  body: unknown;
  headers?: Record<string, string>;
}

/**
 * The hooks are consulted in the order `breaksOff`, `refuse`, `write`, `whole`, `send`, and an
 * answer that ends early skips the rest. With `whole` there are no events, so `send` is not
 * called.
 */
export interface Habit {
  refuse?(heard: Heard): Refusal | undefined;
  /** Changes what the model says before it is put into the protocol. */
  write?(said: Said): Said;
  /** Changes the events of the answer. */
  send?(events: JsonObject[]): JsonObject[];
  /** Begins an answer, and then has no room for the request after all. */
  breaksOff?(requestCount: number): boolean;
  /** Answers with one JSON object, although a stream was asked for. */
  whole?: true;
}

const refuse = (message: string, status = 400): Refusal => ({ status, body: { error: { message } } });

/**
 * The text form of a complete call, with its closing tag.
 */
const wordsOf = (name: string, args: unknown) =>
  `<tool_call>\n${JSON.stringify({ name, arguments: args })}\n</tool_call>`;

/** Each server is named by what it does. */
export const HABITS = {
  'keeps to the protocol': {},
  'wants its reasoning back': {
    refuse: ({ forgotReasoning }) =>
      forgotReasoning ? refuse('The reasoning must be passed back to the API.') : undefined,
  },
  'has a small context window': {
    // Counts four characters as a token, so 24,000 characters are the 6000 tokens of the message.
    // A text of 28,000 is refused as having 7000.
    refuse: ({ text }) =>
      text.length > 24_000
        ? refuse(`This model's maximum context length is 6000 tokens, but the request has ${text.length / 4}.`)
        : undefined,
  },
  'insists that roles take turns and knows no system role': {
    // A system prompt in its own `system` member passes; one among the messages does not. For the
    // first role the lookup at -1 gives undefined, so it never counts as a repeat.
    refuse({ roles, hasSystem, body }) {
      if (hasSystem && !('system' in body)) return refuse('System role not supported', 500);
      const repeats = roles.some((role, index) => role === 'user' && roles[index - 1] === 'user');
      return repeats ? refuse('Conversation roles must alternate user/assistant/user/assistant') : undefined;
    },
  },
  'takes no question right after the result of a tool': {
    refuse: ({ roles }) =>
      roles.some((role, index) => role === 'user' && roles[index - 1] === 'tool')
        ? refuse("Unexpected role 'user' after role 'tool'")
        : undefined,
  },
  'refuses every optional member': {
    // Names just the first member found, in the order of this list. A request with `tool_choice`
    // and `thinking` is refused for `tool_choice`, and once more for `thinking` if only the first
    // is dropped.
    refuse({ body }) {
      const extra = ['stream_options', 'tool_choice', 'reasoning_effort', 'thinking', 'reasoning'].find(
        (name) => name in body,
      );
      return extra
        ? { status: 422, body: { detail: [{ loc: ['body', extra], msg: 'Extra inputs are not permitted' }] } }
        : undefined;
    },
  },
  'cannot see and does not say so': {
    // Nothing in the status or the body mentions images, so a client cannot learn the cause from
    // the answer.
    refuse: ({ hasImages }) => (hasImages ? { status: 500, body: 'Internal Server Error' } : undefined),
  },
  'numbers no calls and sends arguments as an object': {
    // The round trip through JSON is there for its reviver, which rewrites `tool_calls` wherever
    // it occurs. Events of the other two protocols have no such key and come out equal.
    send: (events) => events.map((event) => JSON.parse(JSON.stringify(event), unnumbered) as JsonObject),
  },
  'writes its calls and thoughts into the text': {
    // Thinking and calls are taken out of the answer, so the protocol sends nothing but text.
    // Arguments given as a text leave the object and the tag unclosed, as if the model had been
    // stopped in the middle of a call. Missing parts are filtered out so that they add no blank
    // lines.
    write: ({ thinking, text = '', calls = [], ...said }) => ({
      ...said,
      text: [
        thinking && `<think>\n${thinking}\n</think>\n`,
        text,
        ...calls.map(({ name, args }) =>
          typeof args === 'string' ? `<tool_call>\n{"name": "${name}", "arguments": ${args}` : wordsOf(name, args),
        ),
      ]
        .filter(Boolean)
        .join('\n'),
    }),
  },
  'closes thoughts that it has not opened': {
    // The closing tag is written even when there was no thinking, with `Well.` before it. Calls
    // stay in `said` and are sent in the protocol's own way.
    write: ({ thinking = 'Well.', text = '', ...said }) => ({ ...said, text: `${thinking}\n</think>\n\n${text}` }),
  },
  'is often overloaded after the first event': { breaksOff: (requestCount) => requestCount % 10 === 0 },
  'answers whole where a stream was asked for': { whole: true },
} satisfies Record<string, Habit>;

export type HabitName = keyof typeof HABITS;

/** Leaves out the numbers and ids of chat-completions calls, and parses their arguments. */
function unnumbered(this: unknown, name: string, value: unknown): unknown {
  // As a JSON reviver this is called for every key, and other values must be handed back, since
  // undefined would delete them.
  if (name !== 'tool_calls') return value;
  return asList(value).map((call) => {
    const called = asRecord(asRecord(call).function);
    const args = asText(called.arguments);
    // Building a new object is what drops `index` and `id`. Arguments that do not end in a brace,
    // such as a call cut off at `{"path": "a`, stay a text, because parsing them would throw.
    return { function: { ...called, arguments: args.endsWith('}') ? JSON.parse(args) : args } };
  });
}

/**
 * The event that an answer starts with before it breaks off.
 */
const OPENINGS: Record<ApiType, JsonObject> = {
  openai: { choices: [{ delta: { role: 'assistant' } }] },
  'openai-responses': { type: 'response.created' },
  anthropic: { type: 'message_start', message: { usage: { input_tokens: 10 } } },
};

/** A server with the habit, whose model says what `answer` gives. */
export async function untidyServer(api: ApiType, habit: Habit, answer: (heard: Heard) => Said | Refusal) {
  // Gets every request, also those that are refused or broken off, and is handed to the test while
  // it still grows.
  const heard: Heard[] = [];
  const { url } = await serve(async (req, res) => {
    const body = asRecord(await json(req));
    const request = PROTOCOLS[api].hear(body);
    heard.push(request);
    const begin = () => res.writeHead(200, { 'content-type': 'text/event-stream' });
    const send = (event: object) => res.write(`data: ${JSON.stringify(event)}\n\n`);
    // The present request is already counted, so the first one is 1. A habit that breaks off at
    // multiples of 10 fails request 10, and a repeat, as request 11, gets through.
    if (habit.breaksOff?.(heard.length)) {
      // The status 200 is sent before the error, so the client learns of the overload from the
      // stream alone.
      begin();
      send(OPENINGS[api]);
      send({ type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } });
      res.end();
      return;
    }
    // `answer` is not called for a request that the habit refuses, so a scripted sequence of
    // answers does not advance. It may also return a refusal of its own.
    const said = habit.refuse?.(request) ?? answer(request);
    if ('status' in said) {
      for (const [name, value] of Object.entries(said.headers ?? {})) res.setHeader(name, value);
      sendJson(res, said.body, said.status);
      return;
    }
    const written = habit.write?.(said) ?? said;
    if (habit.whole) {
      sendJson(res, PROTOCOLS[api].whole(written, heard.length));
      return;
    }
    const events = PROTOCOLS[api].events(written, heard.length);
    // The stream begins only now, because a refusal needs its own status and a whole answer its
    // own content type.
    begin();
    for (const event of habit.send?.(events) ?? events) send(event);
    // Only chat completions end with this marker; the other two protocols have a last event of
    // their own.
    res.end(api === 'openai' ? 'data: [DONE]\n\n' : undefined);
  });
  return { url, heard };
}

/**
 * Reads requests and writes answers for one API. `requestCount` goes into the call ids, so the
 * first call of the third answer is `c3_0` and ids do not repeat between answers.
 */
interface Protocol {
  hear(body: JsonObject): Heard;
  events(said: Said, requestCount: number): JsonObject[];
  whole(said: Said, requestCount: number): JsonObject;
}

/**
 * A text goes out unchanged, so a test can send arguments that are not valid JSON.
 */
const argsText = (args: object | string) => (typeof args === 'string' ? args : JSON.stringify(args));

/**
 * The part of reading that the protocols share; each passes its own list of items and its own
 * verdict on the reasoning.
 */
function hear(body: JsonObject, items: readonly JsonObject[], forgotReasoning: boolean): Heard {
  // Shorter than `items` exactly when a system message was among them, which `hasSystem` uses
  // below.
  const spoken = items.filter(({ role }) => role !== 'system');
  // The image check searches this JSON for quoted type names. Quotes within a message are escaped
  // here, so a user who writes "image" in quotes does not set it off.
  const text = JSON.stringify(spoken);
  return {
    text,
    roles: spoken.map(({ role, type }) => asText(role) || asText(type)),
    hasSystem: spoken.length < items.length || 'system' in body,
    hasTools: 'tools' in body,
    hasImages: /"(image|image_url|input_image)"/.test(text),
    forgotReasoning,
    body,
  };
}

const records = (value: unknown) => asList(value).map(asRecord);

const PROTOCOLS: Record<ApiType, Protocol> = {
  openai: {
    hear(body) {
      const messages = records(body.messages);
      // One message with calls but without reasoning is enough, wherever it stands in the
      // conversation.
      const forgot = messages.some((message) => message.tool_calls && !message.reasoning_content);
      return hear(body, messages, forgot);
    },
    events({ thinking, text, calls = [], cut, promptTokens = 100 }, count) {
      const delta = (fields: JsonObject) => ({ choices: [{ delta: fields }] });
      // The limit on length wins over calls: an answer that is cut in the middle of a call reports
      // `length`.
      const reason = cut ? 'length' : calls.length > 0 ? 'tool_calls' : 'stop';
      return [
        ...(thinking ? [delta({ reasoning_content: thinking })] : []),
        ...(text ? [delta({ content: text })] : []),
        ...calls.map(({ name, args }, index) =>
          delta({ tool_calls: [{ index, id: `c${count}_${index}`, function: { name, arguments: argsText(args) } }] }),
        ),
        {
          choices: [{ delta: {}, finish_reason: reason }],
          usage: { prompt_tokens: promptTokens, completion_tokens: 10 },
        },
      ];
    },
    whole({ thinking, text, calls = [], cut, promptTokens = 100 }, count) {
      const toolCalls = calls.map(({ name, args }, index) => ({
        id: `c${count}_${index}`,
        function: { name, arguments: argsText(args) },
      }));
      // Text and thinking that are undefined vanish in the JSON, while `tool_calls` stays as an
      // empty list.
      const message = { role: 'assistant', content: text, reasoning_content: thinking, tool_calls: toolCalls };
      return {
        choices: [{ message, finish_reason: cut ? 'length' : 'stop' }],
        usage: { prompt_tokens: promptTokens, completion_tokens: 10 },
      };
    },
  },

  anthropic: {
    hear(body) {
      const messages = records(body.messages);
      const forgot = messages.some(({ content }) => {
        // Thinking without its signature is blanked and so counts as missing. An unsigned thought
        // before a call gives `['', 'tool_use']`, which is forgotten; with the signature the first
        // type is `thinking` and the message passes.
        const types = records(content).map(({ type, signature }) => (type === 'thinking' && !signature ? '' : type));
        return types.includes('tool_use') && types[0] !== 'thinking';
      });
      return hear(body, messages, forgot);
    },
    events(said, count) {
      // The stream is cut from the whole answer, so the two forms cannot differ in content. `this`
      // requires that `events` is called as a method of its protocol.
      const { content, stop_reason, usage } = this.whole(said, count);
      return [
        { type: 'message_start', message: { usage } },
        ...records(content).flatMap((block, index): JsonObject[] => {
          if (block.type === 'tool_use') {
            // A call opens with an empty input, and its arguments follow as a JSON text in one
            // delta. Other blocks are complete in their opening event.
            const { input, ...opening } = block;
            const partial = { type: 'input_json_delta', partial_json: argsText(input as object | string) };
            return [
              { type: 'content_block_start', index, content_block: { ...opening, input: {} } },
              { type: 'content_block_delta', index, delta: partial },
            ];
          }
          return [{ type: 'content_block_start', index, content_block: block }];
        }),
        { type: 'message_delta', delta: { stop_reason }, usage: { output_tokens: 10 } },
        { type: 'message_stop' },
      ];
    },
    whole({ thinking, text, calls = [], cut, promptTokens = 100 }, count) {
      return {
        type: 'message',
        content: [
          ...(thinking ? [{ type: 'thinking', thinking, signature: 'sealed' }] : []),
          ...(text ? [{ type: 'text', text }] : []),
          ...calls.map(({ name, args }, index) => ({ type: 'tool_use', id: `c${count}_${index}`, name, input: args })),
        ],
        stop_reason: cut ? 'max_tokens' : calls.length > 0 ? 'tool_use' : 'end_turn',
        usage: { input_tokens: promptTokens, output_tokens: 10 },
      };
    },
  },

  'openai-responses': {
    hear(body) {
      const items = records(body.input);
      // Any earlier reasoning item with encrypted content covers a call, so several calls after
      // one thought all pass.
      const forgot = items.some(
        ({ type }, index) =>
          type === 'function_call' &&
          !items.slice(0, index).some((item) => item.type === 'reasoning' && item.encrypted_content),
      );
      return hear(body, items, forgot);
    },
    // Only the text has an event of its own. Thinking and calls arrive in the closing event, which
    // is named after the status: `response.completed`, or `response.incomplete` for a cut answer.
    events(said, count) {
      const response = this.whole(said, count);
      return [
        { type: 'response.created' },
        ...(said.text ? [{ type: 'response.output_text.delta', delta: said.text }] : []),
        { type: `response.${asText(response.status)}`, response },
      ];
    },
    // The status depends on the cut alone, since calls are recognised by their items in `output`.
    whole({ thinking, text, calls = [], cut, promptTokens = 100 }, count) {
      return {
        object: 'response',
        status: cut ? 'incomplete' : 'completed',
        ...(cut && { incomplete_details: { reason: 'max_output_tokens' } }),
        output: [
          ...(thinking ? [{ type: 'reasoning', encrypted_content: 'sealed' }] : []),
          ...(text ? [{ type: 'message', content: [{ type: 'output_text', text }] }] : []),
          ...calls.map(({ name, args }, index) => ({
            type: 'function_call',
            call_id: `c${count}_${index}`,
            name,
            arguments: argsText(args),
          })),
        ],
        usage: { input_tokens: promptTokens, output_tokens: 10 },
      };
    },
  },
};
