/*
 * Holds whole conversations between the program and a loopback provider that speaks the wire
 * format of one API type. `chatWith` queues the provider's answers, each `say` runs the program
 * once, and `sent` gives back the requests of the conversation for comparison. Both tests also
 * make sure that the API key is in no log file.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ApiType } from '../../src/common/config.ts';
import { tempHome } from '../support/home.ts';
import { runProgram } from '../support/program.ts';
import { eventsReply, jsonReply, loopbackProvider, type Reply } from '../support/provider.ts';

const HERE = '{"path":"."}';

/** The built program's chat with a provider that keeps every connection open after its answer. */
async function chatWith(type: ApiType, answers: unknown[][]) {
  // Listings and titles offer no tools, and are no part of the conversation.
  const reply: Reply = (res, request) =>
    (request.json.tools ? eventsReply(answers.shift() ?? [], 'stay open') : jsonReply({}, 404))(res, request);
  // All twenty replies share the one `answers` queue. A request with tools takes the next answer,
  // while others get a 404 and use none up, so their number and timing do not shift the
  // conversation.
  const { conf, requests } = await loopbackProvider(...Array.from({ length: 20 }, () => reply));
  const home = tempHome({
    llm: { defaultModel: 'p/m', providers: { p: { type, ...conf } } },
    logging: { llmTrace: true },
  });
  const logs = join(home.dataRoot, 'logs');
  return {
    // Each call is a new process that resumes the session, so whatever it remembers has come from
    // disk.
    say: async (input: string) => (await runProgram(home, ['resume'], { input })).stdout,
    sent: () => requests.map(({ json }) => json).filter(({ tools }) => tools),
    // Tracing is switched on above, so the logs cover the exchanges with the model. Files in
    // subfolders are searched too.
    logsHoldKey: () =>
      readdirSync(logs, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .some(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8').includes(conf.apiKey)),
  };
}

test('Responses: reasoning items are replayed after a tool call and after a restart', async () => {
  const reasoning = (id: string) => ({ type: 'reasoning', id, encrypted_content: `sealed ${id}` });
  const message = (text: string) => ({ type: 'message', role: 'assistant', content: [{ type: 'output_text', text }] });
  const completed = (output: object[]) => [{ type: 'response.completed', response: { status: 'completed', output } }];
  const looking = [reasoning('r1'), { type: 'function_call', call_id: 'c1', name: 'list_dir', arguments: HERE }];
  const answering = [reasoning('r2'), message('目录是空的。')];
  // Each list of output items becomes an answer of one `response.completed` event. `look` uses up
  // the first two, as the tool call leads to a second request, and `and now?` the third.
  const chat = await chatWith('openai-responses', [looking, answering, [message('Again.')]].map(completed));

  expect(await chat.say('look')).toContain('▸ 目录是空的。');
  expect(await chat.say('and now?')).toContain('▸ Again.');
  const [, afterTool, afterRestart] = chat.sent();
  // The sealed content has to come back unchanged, together with the call it belongs to; other
  // items may stand around them.
  expect(afterTool?.input).toEqual(expect.arrayContaining(looking));
  expect(afterRestart?.input).toEqual(expect.arrayContaining([...looking, ...answering]));
  expect(chat.logsHoldKey()).toBe(false);
});

test('Messages: a tool call is answered, and an error event fails the half-given reply', async () => {
  // The first answer is a complete tool call. The second breaks off: some text, then an `error`
  // event in place of an end.
  const chat = await chatWith('anthropic', [
    [
      { type: 'content_block_start', index: 0, content_block: { type: 'tool_use', id: 'c1', name: 'list_dir' } },
      { type: 'content_block_delta', index: 0, delta: { type: 'input_json_delta', partial_json: HERE } },
      { type: 'message_stop' },
    ],
    [
      { type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text: '目录是' } },
      { type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } },
    ],
  ]);

  // The text received before the error stays on the screen, with the error's message after it.
  expect(await chat.say('look')).toMatch(/✓ [^]*▸ 目录是\n[^]*Overloaded/);
  expect(JSON.stringify(chat.sent()[1])).toContain('"tool_use_id":"c1"');
  expect(chat.logsHoldKey()).toBe(false);
});
