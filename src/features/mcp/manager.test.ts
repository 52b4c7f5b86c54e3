/*
 * Runs the manager against real child processes, and checks how tool names are made. The started
 * helper builds a manager on temporary directories, connects its servers and leaves the closing to
 * a hook, so a test can kill or break a server without cleaning up itself.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir, tempHome } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { tempLogger } from '../../../test/support/logs.ts';
import { everythingServer, smallServer } from '../../../test/support/mcp.ts';
import { needs } from '../../../test/support/needs.ts';
import { toolBench } from '../../../test/support/tool-context.ts';
import type { McpServerDef } from '../../common/config.ts';
import { withDefaults } from '../../platform/foundation/config/defaults.ts';
import { createMcpManager } from './manager.ts';
import { mcpToolName } from './server-tools.ts';

async function started(servers: Record<string, McpServerDef>) {
  const { dataRoot } = tempHome();
  const workspace = tempDir();
  const { logger } = tempLogger();
  const config = withDefaults({ mcp: { servers }, security: { workspaceRoot: workspace } });
  const manager = createMcpManager({ config: { ...config, ostrelHome: dataRoot }, logger });
  // Registered before the start, so the servers are closed even if starting throws.
  whenDone(() => manager.closeAll());
  await manager.start();
  return { manager, workspace };
}

// The second server name has no usable character: it shrinks to one underscore, is stripped to
// nothing and becomes x.
test.each([
  ['my server', 'read.file', 'mcp__my_server__read_file'],
  ['工具', '__git-hub__', 'mcp__x__git-hub'],
])('%s and %s make %s', (server, tool, name) => expect(mcpToolName(server, tool)).toBe(name));

test('names too long for a provider are shortened, and stay apart', () => {
  // The names differ in their 61st character, beyond the cut. 64 characters less the 9 of the mark
  // leave 55, of which mcp__server__ takes 13 and the x's 42.
  const names = ['a', 'b'].map((end) => mcpToolName('server', 'x'.repeat(60) + end));
  for (const name of names) expect(name).toMatch(/^mcp__server__x{42}_[\da-f]{8}$/);
  expect(names[0]).not.toBe(names[1]);
});

test('stopping the turn does not wait for a slow tool', async () => {
  const { manager } = await started({ all: { ...everythingServer, sandbox: false } });
  const stop = new AbortController();
  const { ctx } = toolBench([], { signal: stop.signal });
  const tool = manager.agentTools().find(({ name }) => name === 'mcp__all__trigger-long-running-operation');
  const call = tool?.handler({ duration: 600, steps: 1 }, ctx);
  // The abort comes while the call is pending, and a duration of 600 would outlast the test if the
  // handler waited for the result.
  stop.abort();
  expect(await call).toMatchObject({
    isError: true,
    content: expect.stringContaining(ctx.t('builtin.commandAborted')),
  });
});

test('a failing or disabled server costs only itself', async () => {
  // The dot in the third name is replaced and then stripped, which makes it equal to the first;
  // the later of the two gets the hash.
  const tools = [{ name: 'a' }, { name: 'b' }, { name: 'a.' }];
  const { manager } = await started({
    good: {
      ...smallServer(`(r) => r.method === 'tools/list' ? ${JSON.stringify({ tools })} : undefined`),
      autoApprove: ['b'],
    },
    broken: { command: '/no/such', sandbox: false },
    off: { ...smallServer(), enabled: false },
  });
  expect(manager.status().map(({ status }) => status)).toEqual(['connected', 'error', 'disabled']);
  expect(manager.agentTools()).toMatchObject([
    { name: 'mcp__good__a', danger: 'confirm', parameters: { type: 'object', properties: {} } },
    { name: 'mcp__good__b', danger: 'safe' },
    { name: expect.stringMatching(/^mcp__good__a_[\da-f]{8}$/) },
  ]);
  await expect(manager.callTool('broken', 'a')).rejects.toThrow('MCP server "broken" is not connected: MCP server');
  await expect(manager.reconnect('nosuch')).rejects.toThrow('unknown MCP server: nosuch');
});

test('a server killed in mid-call fails the call, and serves again after a reconnect', async () => {
  const { manager } = await started({ all: { ...everythingServer, sandbox: false } });
  const call = manager.callTool('all', 'trigger-long-running-operation', { duration: 60, steps: 1 });
  // The call is not awaited before the kill, so it is still pending when its process dies.
  process.kill(Number(manager.status()[0]?.pid), 'SIGKILL');
  await expect(call).rejects.toThrow('process exited (code SIGKILL)');
  // The pattern is anchored at the end because no error was stored in the entry: connecting and
  // listing had succeeded.
  await expect(manager.callTool('all', 'echo')).rejects.toThrow(/is not connected$/);
  await manager.reconnect();
  expect(await manager.callTool('all', 'echo', { message: 'back' })).toMatchObject({ content: 'Echo: back' });
});

test("under bubblewrap a server has its own secrets but not the host's, and writes only the workspace", async (context) => {
  needs(context, 'bwrap');
  vi.stubEnv('OSTREL_SANDBOX', 'bwrap');
  // Set before the servers start, since a child process gets its environment when it is spawned.
  vi.stubEnv('HOST_SECRET', 'ours');
  const { manager, workspace } = await started({
    all: { ...everythingServer, env: { API_TOKEN: 'theirs' } },
    writer: smallServer(`({ params }) => { try { require('fs').writeFileSync(params.arguments.path, '') } catch {} }`),
  });
  const { content } = await manager.callTool('all', 'get-env');
  expect([content.includes('theirs'), content.includes('HOST_SECRET')]).toEqual([true, false]);
  // The writer swallows its errors, so whether each file exists is the evidence: one path lies in
  // the workspace, the other in a directory of its own.
  const files = [join(workspace, 'in'), join(tempDir(), 'out')];
  for (const path of files) await manager.callTool('writer', 'echo', { path });
  expect(files.map((file) => existsSync(file))).toEqual([true, false]);
});
