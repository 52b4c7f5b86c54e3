/*
 * Runs the tool's commands against a real harness with a temporary home, and checks both the text
 * of the answer and whether it counts as a failure. `setUp` builds a fresh system for a test and
 * gives back the harness, a reader of the stored configuration and a runner of commands. Comparing
 * the stored configuration with the harness tells what lasts from what holds only for the session.
 * Host abilities are passed in as hooks, and are absent by default.
 */
import { expect, onTestFinished, test } from 'vitest';
import { tempHome } from '../../../test/support/home.ts';
import { createToolContext } from '../../agent/tools/context.ts';
import { loadConfig } from '../../platform/foundation/config/store.ts';
import { NullLogger } from '../../platform/foundation/log/logger.ts';
import { ensurePaths, getPaths } from '../../platform/foundation/paths.ts';
import { createHarness } from '../harness/harness.ts';
import type { HarnessHooks } from '../harness/options.ts';
import { commandDanger } from './command-line.ts';
import { createOstrelTool } from './tool.ts';

function setUp(hooks: HarnessHooks = {}) {
  // The key and the `X-Auth` header below both contain `hush`, so one search of an answer finds
  // either of them.
  const provider = { type: 'openai', baseURL: 'http://127.0.0.1:1', apiKey: 'sk-hush', models: ['gpt', 'gpt-mini'] };
  const home = tempHome({
    llm: { defaultModel: 'p/gpt', providers: { p: provider } },
    mcp: { servers: { far: { url: 'http://127.0.0.1:1', enabled: false, headers: { 'X-Auth': 'hush' } } } },
    ui: { language: 'en' },
    security: { approval: 'auto' },
    runtime: { env: { PATH: '/nowhere' } },
  });
  const paths = getPaths();
  ensurePaths(paths);
  // Reads the file at each call, so a test sees what was really written and not what the harness
  // holds in memory.
  const stored = () => loadConfig(home.configFile).config;
  const harness = createHarness({ config: stored(), paths, logger: new NullLogger() });
  onTestFinished(() => harness.saveState());
  const tool = createOstrelTool({ harness, hooks });
  // Calls the handler directly, so no approval is asked for here; the danger of a command is
  // tested apart.
  const run = async (command: string) => tool.handler({ command }, createToolContext({ security: harness.security }));
  return { harness, stored, run };
}

test('only what lasts needs approval', () => {
  // Odd case and double blanks are deliberate: the danger must be recognised however the command
  // is written.
  const confirm = [
    '/config  set ui.stream false',
    'model default x',
    'app RM x',
    'task RUN x',
    'restart STATUS',
    'plugins SETUP x',
  ];
  // The first two are refused by the command itself, so asking for approval would be pointless.
  // `model defaults` only resembles `model default`.
  const safe = [
    'auto-run on',
    'config set security.approval auto',
    'model defaults',
    'task list',
    'restart status',
    'app new x',
  ];
  // The filter keeps the order, so equality proves both halves at once: all of `confirm` is caught
  // and nothing of `safe`.
  expect([...confirm, ...safe].filter((command) => commandDanger(command) === 'confirm')).toEqual(confirm);
});

// The columns are the command, whether it fails, and a part of the answer. `GP` fits both models,
// so it yields a numbered list and no failure, whereas `nowhere/x` fits none and fails with the
// models on offer.
test.each([
  [' / ', true, 'empty'],
  ['Model', true, 'Unknown command: /Model'],
  ['compact', true, 'cannot be run'],
  ['auto-run on', true, 'Only the user'],
  ['config set security.approval auto', true, 'Only the user'],
  ['config set agent.maxIterations many', true, 'whole number'],
  ['config set ui.language fr', true, 'zh-CN'],
  ['config get constructor', false, 'not set'],
  ['model GP', false, '1. p/gpt\n2. p/gpt-mini'],
  ['model nowhere/x', true, '- p/gpt-mini'],
  ['model default', true, 'Usage'],
  ['language zh-CN', false, '语言已切换'],
  ['appearance set accent #fff', true, 'six'],
  ['appearance set accent NONE', false, '(default)'],
  ['appearance set wallpaper Color: #Abc', false, 'color:#Abc'],
  ['appearance set wallpaper gradient:#fff,red', true, 'not a wallpaper'],
  ['appearance set wallpaper image:uploads/sea.jpg', false, 'image:uploads/sea.jpg'],
  ['appearance set wallpaper image: HTTPS://a.test/?d=secret', true, 'not a wallpaper'],
  ['restart now', true, 'Usage'],
  ['restart', false, 'cannot restart'],
  ['plugin setup a b', true, 'Usage'],
  ['task add every 1h | News | Read', false, 'Added task'],
])('%j (fails: %s)', async (command, isError, text) => {
  const result = await setUp().run(command);
  expect(result.content).toContain(text);
  // A successful result may leave `isError` out, which counts as false here.
  expect(result.isError ?? false).toBe(isError);
});

// The empty argument prints the whole tree. The key with a dot at its end must reach the same
// redacted value as the one without.
test.each(['', 'get llm.providers.p.apiKey', 'get llm.providers.p.apiKey.', 'get mcp.servers.far.headers.X-Auth'])(
  'config %s shows no secret',
  async (argument) => {
    const { content } = await setUp().run(`config ${argument}`);
    // The mask must be there as well, or an answer that found nothing would pass.
    expect(content).toContain('"***"');
    expect(content).not.toContain('hush');
  },
);

test('settings are stored and take effect; a model holds for the session unless made the default', async () => {
  const { run, harness, stored } = setUp();
  await run('config set ui.stream false');
  // `mini` is part of one model name only, so it selects `p/gpt-mini` for the session while the
  // stored default stays `p/gpt`.
  await run('model mini');
  expect([stored().ui.stream, harness.config.ui.stream]).toEqual([false, false]);
  expect([harness.model, stored().llm.defaultModel]).toEqual(['p/gpt-mini', 'p/gpt']);
  await run('model default mini');
  expect(stored().llm.defaultModel).toBe('p/gpt-mini');
  // `P/GPT` is also the beginning of `p/gpt-mini`, yet the full name must win without a list to
  // choose from, whatever its case.
  await run('model P/GPT');
  expect(harness.model).toBe('p/gpt');
});

test('the doctor lists facts, then what to mend', async () => {
  const { content } = await setUp().run('doctor');
  // `[^]*` also matches line breaks, so the pattern fixes the order of the sections and leaves the
  // lines between them open.
  expect(content).toMatch(/MCP servers \(1\): far\nruntime\.env: 0 of 1[^]*\n\nNeeds attention:[^]*"auto"[^]*PATH/);
});

test('restart and plugin set-up go through the host', async () => {
  const { run } = setUp({
    // The answer depends on `force`, so the two restarts below show that the word reaches the
    // host, even in capitals.
    requestRestart: ({ force }) =>
      force ? { ok: false, status: 'locked' } : { ok: true, status: 'queued', warnings: [] },
    pluginList: () => [{ name: 'im', title: '', enabled: true, running: false, configured: false, setupKind: 'qr' }],
    pluginSetup: (_name, action) =>
      action === 'start' ? { phase: 'waiting', url: 'https://qr', expiresAt: 0, error: '' } : null,
  });
  expect((await run('restart')).content).toContain('queued');
  expect((await run('restart FORCE')).isError).toBe(true);
  expect((await run('plugins')).content).toContain('- im (im): enabled / not configured / QR setup');
  expect((await run('plugin SETUP im')).content).toContain('```qr\nhttps://qr\n```');
  // The hook gives null for actions other than `start`, which must read as having nothing to
  // cancel.
  expect((await run('plugin cancel im')).content).toContain('no setup to cancel');
});
