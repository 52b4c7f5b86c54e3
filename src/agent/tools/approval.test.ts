import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { actionAllowed, trustEmbedTools } from './allowlist.ts';
import { approve } from './approval.ts';
import { describe } from './describe.ts';
import { ToolRegistry } from './registry.ts';
import { ok } from './result.ts';
import type { Tool } from './tool.ts';

const risky = (name: string): Tool => ({
  name,
  description: '',
  parameters: { type: 'object' },
  handler: () => ok(''),
});

function gate(setup?: ToolSetup) {
  const bench = toolContext(setup);
  bench.ctx.security = { ...bench.ctx.security, shouldSandboxCommand: () => false };
  const decide = (name: string, args: object) =>
    approve(risky(name), { id: 'c', name, arguments: args }, bench.ctx, new ToolRegistry());
  return { ...bench, decide };
}

const ASKED = 'confirm:rejected';

test.each([
  ['exec', { command: 'ls' }, ['security:allow', 'security:allow', 'security:allow']],
  ['exec', { command: 'touch x' }, [ASKED, 'security:allow', 'security:deny']],
  ['exec', { command: 'sudo ls' }, ['security:deny', 'security:deny', 'security:deny']],
  ['exec', { command: 'ls', env: { PATH: './bin' } }, [ASKED, 'security:allow', 'security:deny']],
  ['exec', { command: 'cat .ssh/id_rsa', cwd: '~' }, ['security:deny', 'security:deny', 'security:deny']],
  ['write_file', { path: '~/notes.txt' }, [ASKED, ASKED, 'approval:deny']],
  ['write_file', { path: '~/.ssh/id_rsa' }, ['security:deny', 'security:deny', 'approval:deny']],
  ['desktop', {}, [ASKED, ASKED, 'approval:deny']],
  ['tasks', {}, [ASKED, 'approval:allow', 'approval:deny']],
])('%s %j under ask, auto and deny', async (name, args, expected) => {
  const reasons = [];
  for (const approval of ['ask', 'auto', 'deny'] as const) {
    reasons.push((await gate({ config: { security: { approval } } }).decide(name, args)).reason);
  }
  expect(reasons).toEqual(expected);
});

test('full access still leaves the desktop to a person', async () => {
  const { ctx, decide, questions } = gate();
  ctx.security.setAccess('full');
  expect((await decide('tasks', {})).allowed).toBe(true);
  expect((await decide('desktop', {})).allowed).toBe(false);
  expect(questions).toMatchObject([{ requireUserConfirmation: true }]);
});

test('a sandbox takes the place of the question, but not of the deny list', async () => {
  const { ctx, decide, questions } = gate();
  ctx.security = { ...ctx.security, shouldSandboxCommand: () => true, sandboxKind: () => 'bubblewrap' };
  expect((await decide('exec', { command: 'make', env: { CC: 'cc' } })).reason).toBe('sandbox:bubblewrap');
  expect((await decide('exec', { command: 'sudo make' })).allowed).toBe(false);
  expect(questions).toEqual([]);
});

test('the question shows directory and environment, and the security log has decision and answer', async () => {
  const { decide, questions, workspace, paths } = gate({ answer: true });
  await decide('exec', { command: 'ls', cwd: 'src', env: { PATH: './bin' } });
  expect(questions[0]?.text).toBe(`Run ls\nDirectory: ${join(workspace, 'src')}\nEnvironment: {"PATH":"./bin"}`);
  const log = readdirSync(paths.logs).find((name) => name.startsWith('security')) ?? '';
  expect(readFileSync(join(paths.logs, log), 'utf8').match(/(?<="result":")\w+/g)).toEqual(['ask', 'approved']);
});

test('the action allowlist goes by name, wildcard, the MCP entry and the identity of trusted tools', () => {
  const hosts = risky('mine');
  trustEmbedTools([hosts, null]);
  const admits = (actionAllowlist: string[], tool: Tool) =>
    actionAllowed(tool, toolContext({ config: { security: { actionAllowlist } } }).ctx, tool);
  expect([admits(['*'], risky('a')), admits(['mcp'], risky('mcp__s__t')), admits(['a'], hosts)]).not.toContain(false);
  expect([admits(['a'], risky('b')), admits(['a'], { ...hosts }), admits([], hosts)]).not.toContain(true);
});

test.each([
  ['web_search', { query: 'q'.repeat(50), topic: 'news' }, `${'q'.repeat(40)}… · news`],
  ['message', { target: 'session' }, '(session) to ?'],
  ['live', { action: 'start', input: ' cam ', format: 'v4l2' }, '-f v4l2 -i cam'],
  ['live', { action: 'start', input: 'SCREEN:1' }, 'screen: SCREEN:1'],
  ['live', { action: 'start', source: 'CMD', stream: true, input: 'top' }, 'cmd(stream): top'],
  ['live', { action: 'stop' }, 'Use live'],
  ['browser', { action: 'click', ref: 'e3' }, 'click e3'],
  ['fetch', { urls: ['a', 'b', 'c', 'd', 'e'] }, 'a, b (+3)'],
])('%s %j is described with "%s" when its own description throws', (name, args, text) => {
  const registry = new ToolRegistry().register({ ...risky(name), describe: () => JSON.parse('{') });
  expect(describe({ id: 'c', name, arguments: args }, t, registry)).toContain(text);
});
