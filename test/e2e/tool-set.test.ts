import { expect, test } from 'vitest';
import { tempDir, tempHome, writeTree } from '../support/home.ts';
import { call, type ChatRequest, scriptedModel } from '../support/model.ts';
import { runProgram, startWebProgram } from '../support/program.ts';
import { connectSocket } from '../support/socket.ts';

/** For every tool, a call that needs no network and no approval, and a sign that its machinery gave the answer. */
const PROBES: [name: string, args: object, answer: RegExp][] = [
  ['write_file', { path: 'made.txt', content: 'one' }, /made\.txt/],
  ['edit_file', { path: 'made.txt', old_string: 'one', new_string: 'two' }, /1\|two/],
  ['read_file', { path: 'note.txt' }, /1\|hello/],
  ['list_dir', { path: '.' }, /note\.txt/],
  ['grep', { pattern: 'hello' }, /note\.txt:1/],
  ['send_file', { path: 'note.txt' }, /note\.txt/],
  ['exec', { action: 'list' }, /no background jobs/],
  ['fetch', { url: 'http://127.0.0.1:9/' }, /private address/],
  ['fetch_links', { url: 'https://example.com/', html: '<a href="/next">Next</a>' }, /next/],
  ['web_search', { query: 'x' }, /min 2 chars/],
  ['browser', { action: 'status' }, /"running": false/],
  ['desktop', { action: 'status' }, /"driver": "stopped"/],
  ['llm', { action: 'list' }, /test\/model/],
  ['live', { action: 'list' }, /No stream/],
  ['memory', { action: 'list' }, /MEMORY\.md/],
  ['knowledge', { action: 'list' }, /My knowledge/],
  ['skills', { action: 'list' }, /chat/],
  ['ostrel', { command: 'app list' }, /chat/],
  ['mcp', { action: 'list' }, /No MCP servers/],
  ['tasks', { action: 'list' }, /no scheduled tasks/],
  ['hooks', { action: 'events' }, /turn\.end/],
  ['session', { action: 'get' }, /sess_/],
  ['message', { target: 'session', session_id: 'absent', text: 'Hi' }, /needs the web server|does not exist/],
  ['clarify', { questions: [] }, /no usable question/],
  ['plan', { action: 'set', steps: [{ intent: 'Look around' }] }, /Look around/],
  ['reflect', { passed: true }, /plan is complete/],
  ['subagent', { action: 'list' }, /no sub-agents/],
];

const TRY_ALL = { calls: PROBES.map(([name, args]) => ({ name, args, id: name })) };

async function setUp(steps: Parameters<typeof scriptedModel>[0]) {
  const model = await scriptedModel(steps);
  const workspaceRoot = writeTree(tempDir(), { 'note.txt': 'hello' });
  const home = tempHome({ ...model.config, ui: { language: 'en' }, security: { workspaceRoot, approval: 'auto' } });
  return { model, home };
}

function expectEveryTool(request: ChatRequest | undefined): void {
  expect(request?.tools?.map((tool) => tool.function.name)).toEqual(PROBES.map(([name]) => name).sort());
  const results = request?.messages.filter(({ role }) => role === 'tool') ?? [];
  expect(Object.fromEntries(results.map(({ tool_call_id, content }) => [tool_call_id, content]))).toEqual(
    Object.fromEntries(PROBES.map(([name, , answer]) => [name, expect.stringMatching(answer)])),
  );
}

test('every tool answers in the terminal chat', async () => {
  const { model, home } = await setUp([TRY_ALL, 'Done.']);
  await runProgram(home, [], { input: 'Try them all\n' });
  expectEveryTool(model.requests[1]);
});

test('every tool answers under the web server, and to a sub-agent there', async () => {
  const fork = call('subagent', { action: 'run', tasks: [{ task: 'Try them all' }] });
  const { model, home } = await setUp([TRY_ALL, 'Done.', fork, TRY_ALL, 'Reported.', 'Done.']);
  const { port, token } = await startWebProgram(home);
  const socket = await connectSocket(`ws://127.0.0.1:${port}/ws?token=${token}`);
  const { sid } = await socket.ask('session_open', {}, 'session');
  for (const content of ['Try them all', 'Have a sub-agent try them']) {
    socket.send('chat', { sid, content, reqId: content });
    await socket.next('chat_done');
  }
  expectEveryTool(model.requests[1]);
  expectEveryTool(model.requests[4]);
  expect(model.requests[2]?.messages[0]?.content).toContain('<knowledge>');
});
