/*
 * Drives complete harnesses through their public methods and checks the prompts, requests,
 * configuration file, access and session that result. `testHarness` takes the model's scripted
 * replies first and the options, configuration and files second; `reopen` then opens another
 * harness over the same home. The steps inside a test build on each other, because each one leaves
 * a changed file, access mode or session to the next.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { testHarness } from '../../../test/support/harness.ts';
import { writeTree } from '../../../test/support/home.ts';
import { userMessage } from '../../common/message/record.ts';
import { createAppConsent } from '../../features/app-package/consent.ts';
import { setConfigValue } from '../../platform/foundation/config/store.ts';

test('the tool list follows the whitelist and the switches, and the prompt follows the tool list', async () => {
  const { harness, reopen } = await testHarness([], { config: { agent: { planning: false } } });
  // The filter keeps the order of this literal list, so the check is about which tools are
  // present, not about the order in which they were registered.
  expect(['plan', 'reflect', 'clarify', 'subagent'].filter((name) => harness.registry.has(name))).toEqual([
    'clarify',
    'subagent',
  ]);
  // `[^]*` also crosses line breaks, so the clarify tool has to be mentioned somewhere before the
  // sub-agent section.
  expect(harness.buildSystemPrompt()).toMatch(/clarify tool[^]*<subagent_capability>/);

  const narrow = reopen({
    builtinTools: ['read_file', 'memory', 'session'],
    promptExtra: { persona: 'You are a pirate.' },
  });
  // The keys are compared in order and in full, so one extra tool would fail here.
  expect([...narrow.registry.tools.keys()]).toEqual(['read_file', 'memory', 'session']);
  expect(narrow.buildSystemPrompt()).toMatch(/^You are a pirate\.\n\n<content_policy>/);
  // Both texts are joined so that a section cannot pass by moving from one to the other.
  expect(narrow.buildSystemPrompt() + narrow.buildEnvironmentContext()).not.toMatch(
    /clarify|<subagent_capability>|<skills>/,
  );
});

test.each(['en', 'zh-CN'] as const)(
  'the %s prompt is whole, and keeps local facts out of its cached part',
  async (language) => {
    const { harness, workspace, home, paths } = await testHarness([], {
      channel: 'web',
      config: { ui: { language } },
      files: { 'AGENTS.md': 'Use tabs.', 'skills/tea/SKILL.md': '---\nname: tea\ndescription: Brews tea\n---\n' },
    });
    const app = (name: string) => ({
      [`${name}/SKILL.md`]: `---\nname: ${name}\ntitle: Title of ${name}\n---\n`,
      [`${name}/app.js`]: '',
    });
    writeTree(paths.apps, { ...app('clock'), ...app('stranger') });
    // Only `clock` gets consent. `stranger` is installed in the same way, so the difference
    // between their lines below comes from consent alone.
    createAppConsent(paths).give(join(paths.apps, 'clock'));
    const system = harness.buildSystemPrompt();
    const environment = harness.buildEnvironmentContext();

    expect(system).toMatch(/<agents_md>[^]*Use tabs\./);
    // The home path, the session id and the installed skills differ from one run to another, so a
    // system prompt that held them could not be reused from a cache.
    for (const local of [home.dir, harness.session.id, 'Brews tea']) expect(system).not.toContain(local);
    // `.+` stays on one line, so the title must follow `clock` directly, while `- stranger\n`
    // demands that the line ends after the name and shows no title.
    expect(environment).toMatch(
      /<skills>[^]*Brews tea[^]*<first_run>[^]*<ostrel_apps>[^]*- clock.+Title of clock[^]*- stranger\n/,
    );
    expect(environment).toContain(workspace);
    // Finds placeholders that were never filled, such as `{name}`, and bare keys of the form
    // `prompt.someKey`.
    expect(system + environment).not.toMatch(/\{\w+\}|prompt\.[a-z]+[A-Z]/);
  },
);

test('the context breakdown adds up to what the provider measured', async () => {
  const { harness } = await testHarness([{ text: 'Hi', usage: { prompt_tokens: 9001, completion_tokens: 6 } }]);
  await harness.runTurn('Hello');
  const tokens = Object.fromEntries(harness.contextBreakdown().map(({ id, tokens }) => [id, tokens]));
  // The parts must sum to prompt and completion together: 9001 + 6 = 9007.
  expect(Object.values(tokens).reduce((sum, count) => sum + count)).toBe(9007);
  // With `Infinity` as the fallback, a breakdown without a `messages` part fails instead of
  // passing.
  expect(tokens.tools).toBeGreaterThan(tokens.messages ?? Infinity);
});

test('a turn follows the configuration file, and goes on with the old one while the new is unusable', async () => {
  const { harness, model, paths } = await testHarness(['a', 'b', 'c']);
  const onError = vi.fn();
  expect(harness.reloadConfig()).toEqual({ reloaded: false, reason: 'unchanged' });

  setConfigValue(paths.config, 'llm.defaultModel', 'test/other');
  // No explicit reload is needed: the turn itself reads the changed file, and its request goes to
  // `other`.
  await harness.runTurn('Follows the default', { onError });
  // A model chosen by hand outranks the default, so the next change of `llm.defaultModel` does not
  // reach the second request.
  harness.setModel('test/chosen');
  setConfigValue(paths.config, 'llm.defaultModel', 'test/model');
  await harness.runTurn('Keeps a choice', { onError });
  expect(onError).not.toHaveBeenCalled();

  // The configuration names no provider `nobody`. The turn reports this through `onError` and
  // still runs with the settings it had, which is why the last line expects a third request, again
  // to `chosen`.
  setConfigValue(paths.config, 'llm.defaultModel', 'nobody/model');
  await harness.runTurn('Reports', { onError });
  expect(onError.mock.lastCall?.[0].message).toContain('nobody');
  expect(model.requests.map((request) => request.model)).toEqual(['other', 'chosen', 'chosen']);
});

test('a pinned model can be neither changed nor pointed elsewhere', async () => {
  const { harness, paths, reopen } = await testHarness();
  setConfigValue(paths.config, 'security.modelPin', 'test/model');
  expect(harness.reloadConfig({ force: true }).error).toBeUndefined();
  // Read after the pin was written, so the comparison below shows that the refused default left no
  // trace in the file.
  const saved = readFileSync(paths.config, 'utf8');

  expect(() => harness.setDefaultModel('test/other')).toThrow(/test\/other/);
  expect(() => harness.supervisor.fork({ task: 'x', model: 'test/other' })).toThrow(/test\/other/);
  expect(readFileSync(paths.config, 'utf8')).toBe(saved);

  // The pin covers the endpoint as well as the name. Here the name stays the same and only the
  // address moves, yet the running harness refuses the reload and a new one refuses to start.
  setConfigValue(paths.config, 'llm.providers.test.baseURL', 'http://127.0.0.1:9/v1');
  expect(harness.reloadConfig({ force: true }).reloaded).toBe(false);
  expect(reopen).toThrow();
});

test('full access outlives a reload, but not a change of workspace or session', async () => {
  const { harness, workspace } = await testHarness();
  // Taken once and read to the end of the test: the object must follow every later change of
  // access and workspace itself, rather than be replaced.
  const { security } = harness;
  mkdirSync(join(workspace, 'sub'));

  harness.setAccessMode('full');
  expect(harness.setLanguage('zh-CN').language).toBe('zh-CN');
  // Naming the workspace that is already open is no change, so full access stays.
  harness.setWorkspace(workspace);
  expect(security.access).toBe('full');

  // The name is trimmed and resolved against the current workspace, and the override is kept as an
  // absolute path.
  expect(harness.setWorkspace(' sub ').workspaceOverride).toBe(join(workspace, 'sub'));
  expect([security.access, security.workspaceRoot]).toEqual(['default', join(workspace, 'sub')]);
  expect(() => harness.setWorkspace('missing')).toThrow(/missing/);

  const { id } = harness.session;
  harness.setAccessMode('full');
  harness.newSession();
  expect([security.access, security.workspaceRoot]).toEqual(['default', workspace]);
  // The session brings its own workspace back, but not the full access it had when it was left.
  harness.switchSession(id);
  expect([security.access, security.workspaceRoot]).toEqual(['default', join(workspace, 'sub')]);
});

test('a session that someone else holds is opened only by force', async () => {
  const { harness, reopen } = await testHarness();
  const { id } = harness.session;

  // The first harness still holds the session, so this one opens with a fresh session instead of
  // throwing. An explicit switch does throw, with a different message for a held session than for
  // an unknown one.
  const other = reopen({ sessionId: id });
  expect(other.session.id).not.toBe(id);
  expect(() => other.switchSession(id)).toThrow(/another window/);
  expect(() => other.switchSession('sess_none')).toThrow(/sess_none/);
  expect(other.switchSession(id, { force: true })).toMatchObject({ id, restored: true, locked: true });
});

test.each([
  ['cli', 31, true],
  ['cli', 29, false],
  ['web', 31, false],
])('on %s after %i idle minutes, a fresh session is started: %s', async (channel, minutes, resets) => {
  const { harness } = await testHarness(['Hi'], { channel, config: { session: { reset: { idleMinutes: 30 } } } });
  const { session } = harness;
  // The message is backdated by the minutes of the case: 31 lies just beyond the limit of 30 and
  // 29 just within it.
  session.addMessage(
    userMessage('Old', { meta: { timestamp: new Date(Date.now() - minutes * 60_000).toISOString() } }),
  );
  await harness.runTurn('New');
  // `harness.session` is a getter, while `session` still holds the object from before the turn, so
  // comparing identity shows whether it was replaced.
  expect(harness.session !== session).toBe(resets);
});

test('only knowledge bases that exist can be bound, and their index enters the prompt', async () => {
  const tool = {
    name: 'knowledge',
    description: '',
    parameters: { type: 'object' } as const,
    handler: () => ({ content: '' }),
  };
  const { harness } = await testHarness([], {
    knowledgeProvider: { tool, hasKb: (id) => id === 'b_1', promptSection: ({ bound }) => `Bound: ${bound.join()}` },
  });
  // One unknown id refuses the call, even next to a known one.
  expect(() => harness.setKnowledge(['b_1', 'b_2'])).toThrow('Knowledge base not found: b_2');
  // Ids are trimmed, empty ones dropped and duplicates merged, so three entries become one.
  expect(harness.setKnowledge([' b_1 ', 'b_1', ''])).toEqual(['b_1']);
  expect(harness.buildSystemPrompt()).toContain('<knowledge>\nBound: b_1\n</knowledge>');
});
