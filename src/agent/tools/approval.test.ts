/*
 * Checks which calls the approval gate lets through, asks about or refuses, and how the action
 * allowlist and the call descriptions choose their result. The tests share trait registrations
 * made at load time, which give `exec`, `write_file` and `desktop` their approval routes; other
 * names such as `tasks` have none. Many outcomes are compared by `reason`, which tells a refusal
 * by policy from a question answered with no.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { actionAllowed, trustEmbedTools } from './allowlist.ts';
import { approve } from './approval.ts';
import { describe } from './describe.ts';
import { ToolRegistry } from './registry.ts';
import { ok } from './result.ts';
import type { Tool } from './tool.ts';

defineTraits('exec', { describe: ({ command }) => `Run ${String(command)}`, approval: 'command' });
defineTraits('write_file', { approval: 'write' });
defineTraits('desktop', { approval: 'person' });

/**
 * Declares no danger level, so its calls miss the shortcut for safe ones and get as far as the
 * approval routes.
 */
const risky = (name: string): Tool => ({
  name,
  description: '',
  parameters: { type: 'object' },
  handler: () => ok(''),
});

function gate(setup?: ToolSetup) {
  const bench = toolContext(setup);
  // A sandbox would change the verdict on commands, so it is off here unless a test overrides it.
  bench.ctx.security = { ...bench.ctx.security, shouldSandboxCommand: () => false };
  const decide = (name: string, args: object) =>
    approve(risky(name), { id: 'c', name, arguments: args }, bench.ctx, new ToolRegistry());
  return { ...bench, decide };
}

/**
 * The bench answers no unless told otherwise, so this reason proves that a question was put.
 */
const ASKED = 'confirm:rejected';

// A harmless `ls` passes even under deny, but with PATH set its verdict becomes the approval mode
// itself. For the key file, deny mode gives `approval:deny` because it returns before the path is
// looked at.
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
  // A deny verdict returns before the sandbox is considered, so confinement does not make up for
  // it.
  expect((await decide('exec', { command: 'sudo make' })).allowed).toBe(false);
  expect(questions).toEqual([]);
});

test('the question shows directory and environment, and the security log has decision and answer', async () => {
  const { decide, questions, workspace, paths } = gate({ answer: true });
  await decide('exec', { command: 'ls', cwd: 'src', env: { PATH: './bin' } });
  expect(questions[0]?.text).toBe(`Run ls\nDirectory: ${join(workspace, 'src')}\nEnvironment: {"PATH":"./bin"}`);
  const log = readdirSync(paths.logs).find((name) => name.startsWith('security')) ?? '';
  // Two entries in this order: the verdict before the question, then the answer to it.
  expect(readFileSync(join(paths.logs, log), 'utf8').match(/(?<="result":")\w+/g)).toEqual(['ask', 'approved']);
});

test('the action allowlist goes by name, wildcard, the MCP entry and the identity of trusted tools', () => {
  const hosts = risky('mine');
  trustEmbedTools([hosts, null]);
  const admits = (actionAllowlist: string[], tool: Tool) =>
    actionAllowed(tool, toolContext({ config: { security: { actionAllowlist } } }).ctx, tool);
  expect([admits(['*'], risky('a')), admits(['mcp'], risky('mcp__s__t')), admits(['a'], hosts)]).not.toContain(false);
  // The copy has the same name and members as the trusted tool but another identity, so it fails;
  // the empty list refuses even the trusted object.
  expect([admits(['a'], risky('b')), admits(['a'], { ...hosts }), admits([], hosts)]).not.toContain(true);
});

test('a call is described by the record of its tool, and by what goes with the name when that gives or takes nothing', () => {
  const summary = (tool: Partial<Tool>, name = 'exec') => {
    const registry = new ToolRegistry().register({ ...risky(name), ...tool });
    return describe({ id: 'c', name, arguments: { command: 'ls' } }, t, registry);
  };
  // The second tool throws while describing itself, so the text from its traits steps in.
  // `constructor` shows that a name which plain objects inherit is not mistaken for registered
  // traits.
  expect([
    summary({ describe: () => 'My own' }),
    summary({ describe: () => JSON.parse('{') }),
    summary({ describe: () => undefined }, 'mcp__a__b'),
    summary({}, 'constructor'),
  ]).toEqual(['My own', 'Run ls', 'Call the MCP tool mcp__a__b', 'Use constructor']);
});
