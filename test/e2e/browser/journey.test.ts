import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp } from '../../support/browser/shell.ts';
import { tempHome, writeTree } from '../../support/home.ts';
import { smallServer } from '../../support/mcp.ts';
import { call, type ChatRequest, scriptedModel, type Step } from '../../support/model.ts';
import { runProgram, startWebProgram } from '../../support/program.ts';

const LANGUAGES = [
  {
    locale: 'en-US',
    key: 'API key',
    model: 'Model',
    more: 'Advanced',
    url: 'API address',
    connect: 'Connect',
    allow: 'Allow',
  },
  { locale: 'zh-CN', key: 'API 密钥', model: '模型', more: '高级', url: 'API 地址', connect: '连接', allow: '允许' },
];

const COUNTER = {
  'SKILL.md': '---\nname: counter\ndescription: Counts clicks\ntype: ostrel-app\n---\n',
  'app.js': `export default { mount({ el, Vue }) {
    Vue.createApp({ data: () => ({ n: 0 }), template: '<button @click="n++">Count {{ n }}</button>' }).mount(el);
  } }`,
};

const lastResult = ({ messages }: ChatRequest) => JSON.stringify(messages.findLast(({ role }) => role === 'tool'));

test.each(LANGUAGES)('a new user goes from an empty home through a day of work, in $locale', async (words) => {
  const home = tempHome();
  const env = { LANG: `${words.locale.replace('-', '_')}.UTF-8`, LC_ALL: '' };
  const workspace = writeTree(join(home.dir, 'Ostrel', 'workspace'), { 'plan.md': 'Launch in May.\n' });
  const [model, server, page] = await Promise.all([
    scriptedModel(),
    startWebProgram(home, { env }),
    openPage({ locale: words.locale, reducedMotion: 'reduce' }),
  ]);

  await loadShell(page, server.url);
  const setup = page.getByRole('dialog');
  await setup.getByRole('button', { name: 'OpenAI' }).click();
  await setup.getByLabel(words.key).fill('sk-a-new-key');
  await setup.getByLabel(words.model).fill('model');
  await setup.getByRole('button', { name: words.more }).click();
  await setup.getByLabel(words.url).fill(model.baseURL);
  await setup.getByRole('button', { name: words.connect, exact: true }).click();
  await setup.waitFor({ state: 'detached' });

  const chat = chatIn(page.locator('.window:has(.chat)').first());
  await page.addLocatorHandler(chat.button(words.allow), (allow) => allow.click());
  /** One turn, in which the user allows whatever is asked. */
  async function turn(request: string, steps: Step[], reply: string): Promise<void> {
    model.say(...steps);
    await chat.say(request);
    await chat.answered(reply);
  }

  const edit = call('edit_file', { path: 'plan.md', old_string: 'May', new_string: 'June' });
  const copy = call('exec', { command: 'cp plan.md final.md' });
  await turn('Move the launch to June', [call('read_file', { path: 'plan.md' }), edit, copy, 'Moved.'], 'Moved.');
  expect(readFileSync(join(workspace, 'final.md'), 'utf8')).toBe('Launch in June.\n');

  const add = call('mcp', { action: 'add', name: 'small', server: smallServer() });
  await turn('Add my server', [add, 'Added.'], 'Added.');
  // It connects in the background, and only a turn that starts after that has its tool.
  async function tryEcho(): Promise<string> {
    const reply = `Tried after ${model.requests.length} requests.`;
    await turn('Try it', [call('mcp__small__echo', { word: 'pong' }), reply], reply);
    return JSON.stringify(model.requests.at(-1)?.messages.at(-1));
  }
  await expect.poll(tryEcho, { interval: 1000, timeout: 40_000 }).toContain('pong');

  const note = { action: 'create', target: 'entry', title: 'Tides', content: 'High water at Brest is at noon.' };
  const filing: Step[] = [
    call('knowledge', { action: 'list', target: 'kb' }),
    (request) => call('knowledge', { ...note, kb: /b_\w+/.exec(lastResult(request))?.[0] }),
    // A search waits only so long for the index.
    (request) =>
      call('knowledge', { action: 'reindex', kb: /b_\w+/.exec(JSON.stringify(request.messages.slice(-4)))?.[0] }),
    'Filed.',
  ];
  await turn('Keep this note', filing, 'Filed.');
  const cite = (request: ChatRequest) => `At noon. [${/b_\w+\/k_\w+(#\d+)?/.exec(lastResult(request))?.[0]}]`;
  await turn('When is high water?', [call('knowledge', { action: 'search', query: 'Brest' }), cite], 'At noon.');
  await chat.replies.last().getByText('Tides').waitFor();

  const task = call('tasks', { action: 'add', name: 'Digest', schedule: '0 9 1 1 *', prompt: 'Sum up the year' });
  await turn('Remind me', [task, 'Scheduled.'], 'Scheduled.');

  const writes = Object.entries(COUNTER).map(([name, content]) =>
    call('write_file', { path: join(home.dataRoot, 'apps', 'counter', name), content }),
  );
  await turn('Build me a counter', [...writes, 'Built.'], 'Built.');
  await page.locator('[data-icon-key=counter]').waitFor({ state: 'attached' });
  const counter = await openApp(page, 'counter');
  await counter.getByRole('button', { name: 'Count 0' }).click();
  await counter.getByRole('button', { name: 'Count 1' }).waitFor();
  const sid = await chat.sid();

  await page.goto('about:blank');
  await server.stop();
  await loadShell(page, (await startWebProgram(home, { env })).url);
  await page.locator('[data-icon-key=counter]').waitFor({ state: 'attached' });

  model.say(call('tasks', { action: 'list' }), lastResult);
  const { stdout } = await runProgram(home, ['resume', sid], { env, input: 'What is scheduled?\n' });
  expect(stdout).toContain('Digest');
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('Move the launch to June');
});
