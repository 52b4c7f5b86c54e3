/*
 * Lets a scripted agent manage and use MCP servers, then checks the tool results in the session
 * and the configuration on disk. `results` returns the tool messages in the order of the calls, so
 * the expected lists follow the script. Servers connect in the background, which is why tests that
 * use a server's tool wait for `mcpReady` first.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testHarness } from '../../../test/support/harness.ts';
import { writeTree } from '../../../test/support/home.ts';
import { smallServer } from '../../../test/support/mcp.ts';
import { call } from '../../../test/support/model.ts';
import { loadConfig } from '../../platform/foundation/config/store.ts';
import type { AgentHarness } from './contract.ts';

const server = { ...smallServer(), autoApprove: true };
const approving = { confirm: async () => true };
const results = ({ session }: AgentHarness) =>
  session.messages.filter(({ role }) => role === 'tool').map(({ content }) => content);

test('the agent adds a server, uses it, switches it off and removes it', async () => {
  const manage = (action: string, more = {}) => call('mcp', { action, name: 'small', ...more });
  const { harness, paths } = await testHarness([
    manage('add', { server: {} }),
    manage('add', { server }),
    'Added',
    call('mcp__small__echo', { n: 1 }),
    manage('reload'),
    call('ostrel', { command: 'mcp' }),
    manage('disable'),
    manage('tools'),
    manage('remove'),
    manage('remove'),
    'Done',
  ]);
  await harness.runTurn('Add it', approving);
  // A turn fixes its tools when it starts, so the echo tool is called in a second turn, once the
  // server has connected.
  await harness.mcpReady();
  await harness.runTurn('Use it', approving);
  // One entry for each tool call, in order. The empty server is refused for want of a command, and
  // the second `remove` finds nothing left.
  const expected = [
    'command',
    'Saved',
    '{"n":1}',
    '1 of 1',
    'connected',
    'Disabled',
    'No tools',
    'Removed',
    'no MCP server',
  ];
  expect(results(harness)).toEqual(expected.map((part) => expect.stringContaining(part)));
  expect(loadConfig(paths.config).config.mcp.servers).toEqual({});
});

test("a sub-agent uses its parent's connection and leaves it open, until the parent is saved", async () => {
  const { harness } = await testHarness(
    [call('mcp__small__echo', { from: 'child' }), ({ messages }) => JSON.stringify(messages.at(-1)?.content)],
    { config: { mcp: { servers: { small: server } } } },
  );
  await harness.mcpReady();
  // The process id tells a connection that stayed open from one that was closed and started again.
  const pid = harness.mcp?.status()[0]?.pid;
  harness.supervisor.fork({ task: 'Echo', dir: 'own' });
  // The child runs in the background, so its result is polled for; its last reply repeats the
  // tool's output, which contains `child`.
  await expect.poll(() => harness.supervisor.list()).toMatchObject([{ result: expect.stringContaining('child') }]);
  expect(harness.mcp?.status()).toMatchObject([{ status: 'connected', pid }]);
  await harness.saveState();
  expect(harness.mcp?.status()).toMatchObject([{ status: 'closed' }]);
});

test('the prompt names the channel plugins that are installed', async () => {
  const { harness, paths } = await testHarness();
  // Written after the harness was built, so the plugin has to be found when the context is built.
  writeTree(join(paths.plugins, 'pigeon-post'), { 'plugin.js': '' });
  expect(harness.buildEnvironmentContext()).toContain('pigeon-post');
});

test('a masked secret that the agent hands back does not replace the real one', async () => {
  const notes = { url: 'http://127.0.0.1:9/mcp', headers: { Authorization: 'env:NOTES_KEY' } };
  // Differs from the saved entry in a new timeout and in the masked header.
  const masked = { ...notes, timeoutMs: 9000, headers: { Authorization: '***' } };
  const change = call('mcp', { action: 'add', name: 'notes', server: masked });
  const { harness, paths } = await testHarness([change, 'Done'], { config: { mcp: { servers: { notes } } } });
  await harness.runTurn('Wait longer', approving);
  expect(results(harness)).toEqual([expect.stringContaining('env:NAME')]);
  // The change is refused as a whole: the timeout was not saved either, and the reference to the
  // variable still stands in the file.
  expect(loadConfig(paths.config).raw.mcp.servers).toEqual({ notes });
});

test('whoever approves a new server is shown its command, but none of its secrets', async () => {
  const notes = { command: 'notes-server', args: ['--stdio'], env: { KEY: 'hidden' }, sandbox: false };
  const { harness } = await testHarness([call('mcp', { action: 'add', name: 'notes', server: notes }), 'Refused']);
  const questions: string[] = [];
  // `push` returns the new length, here 1, so its negation records the question and declines it in
  // one step.
  await harness.runTurn('Add it', { confirm: async (question) => !questions.push(question) });
  // The variable appears by its name `KEY`, without the value `hidden`.
  expect(questions).toEqual(['Add the MCP server notes · command: notes-server --stdio · env: KEY · sandbox: false']);
});
