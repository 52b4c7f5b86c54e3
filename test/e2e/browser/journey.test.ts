/*
 * Plays one long day of use, once per language, against a web program, a scripted model and a
 * browser page that work on a temporary home. The steps depend on their order: the setup dialog
 * points the program at the model, later turns edit a file, add a server, file a note, schedule a
 * task and build an app, and the end restarts the program and resumes the same chat from the
 * command line. Model steps are queued ahead of the request that uses them, and those that are
 * functions read ids out of that request.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { TOUR_L } from '../../../apps/ostrel-demo-app/texts/tour-texts.ts';
import { en } from '../../../web/core/i18n/en.ts';
import { zhCN } from '../../../web/core/i18n/zh-CN.ts';
import { endBackgroundServer, stopBackgroundServer } from '../../support/background-server.ts';
import { freePort } from '../../support/loopback.ts';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openPage, SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, openApp } from '../../support/browser/shell.ts';
import { tempHome, writeTree } from '../../support/home.ts';
import { smallServer } from '../../support/mcp.ts';
import { call, type ChatRequest, scriptedModel, type Step } from '../../support/model.ts';
import { runProgram, startWebProgram } from '../../support/program.ts';

/**
 * Labels are looked up in these tables further down, so one test body serves both locales.
 */
const LANGUAGES = [
  { locale: 'en-US', words: en, tour: TOUR_L.en },
  { locale: 'zh-CN', words: zhCN, tour: TOUR_L['zh-CN'] },
];

const COUNTER = {
  'SKILL.md': '---\nname: counter\ndescription: Counts clicks\ntype: ostrel-app\n---\n',
  'app.js': `export default { mount({ el, Vue }) {
    Vue.createApp({ data: () => ({ n: 0 }), template: '<button @click="n++">Count {{ n }}</button>' }).mount(el);
  } }`,
};

/**
 * The newest tool message is turned into one string, so that a regular expression can find an id
 * however deeply it is nested.
 */
const lastResult = ({ messages }: ChatRequest) => JSON.stringify(messages.findLast(({ role }) => role === 'tool'));

test.each(LANGUAGES)(
  'a new user goes from an empty home through a day of work, in $locale',
  async ({ locale, words, tour }) => {
    const home = tempHome();
    endBackgroundServer();
    // en-US becomes en_US.UTF-8. LC_ALL is emptied because a value there would take precedence
    // over LANG.
    const env = { LANG: `${locale.replace('-', '_')}.UTF-8`, LC_ALL: '' };
    const workspace = writeTree(join(home.dir, 'Ostrel', 'workspace'), { 'plan.md': 'Launch in May.\n' });
    const port = await freePort();
    const [model, server, page] = await Promise.all([
      scriptedModel(),
      startWebProgram(home, { env, port, token: '' }),
      openPage({ locale, reducedMotion: 'reduce', expectedErrors: [SERVER_AWAY] }),
    ]);

    const [printedUrl] = await server.printed(/http:\S+token=[\w-]+/);
    await loadShell(page, printedUrl);
    const setup = page.getByRole('dialog');
    await setup.getByRole('button', { name: 'OpenAI' }).click();
    await setup.getByLabel(words.setupApiKey).fill('sk-a-new-key');
    await setup.getByLabel(words.setupModel).fill('model');
    await setup.getByRole('button', { name: words.setupAdvanced }).click();
    // Although OpenAI was chosen, this address sends the chat's requests to the scripted model.
    await setup.getByLabel(words.setupBaseUrl).fill(model.baseURL);
    await setup.getByRole('button', { name: words.setupConnect, exact: true }).click();
    await setup.waitFor({ state: 'detached' });
    await page.getByRole('button', { name: tour.titleSkip }).click();

    const chat = chatIn(page.locator('.window:has(.chat)').first());
    // The next approval may follow at once, so the button need never be seen to go.
    await page.addLocatorHandler(chat.button(words.allow), (allow) => allow.click(), { noWaitAfter: true });
    /** One turn, in which the user allows whatever is asked. */
    async function turn(request: string, steps: Step[], reply: string): Promise<void> {
      // Queued before the message is sent, so the model has its answers ready when the request
      // comes.
      model.say(...steps);
      await chat.say(request);
      await chat.answered(reply);
    }

    model.say({ status: 401, text: 'Incorrect API key' });
    await chat.say('Hello');
    await chat.log.getByText('Incorrect API key').waitFor();
    // An error marker could still appear while the log is busy, so the count of zero means
    // something only after this wait.
    await chat.window.locator('.chat .cv-log[aria-busy="false"]').waitFor();
    expect(await chat.button(words.appErrorMarker).count()).toBe(0);

    const edit = call('edit_file', { path: 'plan.md', old_string: 'May', new_string: 'June' });
    const copy = call('exec', { command: 'cp plan.md final.md' });
    // Four steps answer four requests: read, edit, copy and the closing text. The copy follows the
    // edit, so final.md must say June.
    await turn('Move the launch to June', [call('read_file', { path: 'plan.md' }), edit, copy, 'Moved.'], 'Moved.');
    expect(readFileSync(join(workspace, 'final.md'), 'utf8')).toBe('Launch in June.\n');

    const add = call('mcp', { action: 'add', name: 'small', server: smallServer() });
    await turn('Add my server', [add, 'Added.'], 'Added.');
    // It connects in the background, and only a turn that starts after that has its tool.
    async function tryEcho(): Promise<string> {
      // The request count differs between attempts, so a reply from an earlier attempt can't be
      // taken for this one.
      const reply = `Tried after ${model.requests.length} requests.`;
      await turn('Try it', [call('mcp__small__echo', { word: 'pong' }), reply], reply);
      // The last message of the last request is the result of the echo. The call before it also
      // contains the word pong and would prove nothing.
      return JSON.stringify(model.requests.at(-1)?.messages.at(-1));
    }
    await expect.poll(tryEcho, { interval: 1000 }).toContain('pong');

    const note = { action: 'create', target: 'entry', title: 'Tides', content: 'High water at Brest is at noon.' };
    // The functions run when their request arrives, since the ids don't exist before. For the
    // reindex, the last four messages are the list call, its result, the create call and its
    // result, so the base id is among them.
    const filing: Step[] = [
      call('knowledge', { action: 'list', target: 'kb' }),
      (request) => call('knowledge', { ...note, kb: /b_\w+/.exec(lastResult(request))?.[0] }),
      // A search waits only so long for the index.
      (request) =>
        call('knowledge', { action: 'reindex', kb: /b_\w+/.exec(JSON.stringify(request.messages.slice(-4)))?.[0] }),
      'Filed.',
    ];
    await turn('Keep this note', filing, 'Filed.');
    // A search result with b_1/k_2#0 gives "At noon. [b_1/k_2#0]". The turn waits for the fixed
    // part in front of the citation.
    const cite = (request: ChatRequest) => `At noon. [${/b_\w+\/k_\w+(#\d+)?/.exec(lastResult(request))?.[0]}]`;
    await turn('When is high water?', [call('knowledge', { action: 'search', query: 'Brest' }), cite], 'At noon.');
    await chat.replies.last().getByText('Tides').click();
    const cited = page.locator('.window', { has: page.locator('.crumb-stem', { hasText: 'Tides' }) });
    await cited.getByRole('button', { name: words.menuCloseWindow }).click();

    // There is no such day, so the task never comes due by itself.
    const task = call('tasks', { action: 'add', name: 'Digest', schedule: '0 9 30 2 *', prompt: 'Sum up the year' });
    const runNow = (request: ChatRequest) =>
      call('tasks', { action: 'run', id: /task_\w+/.exec(lastResult(request))?.[0] });
    // The run task asks the model too: "A good year." answers the task, and "Scheduled." then ends
    // the chat turn.
    await turn('Remind me, and try it now', [task, runNow, 'A good year.', 'Scheduled.'], 'Scheduled.');
    await page.waitForFunction(() => shell.store.notifications.some(({ body }) => body === 'A good year.'));

    const writes = Object.entries(COUNTER).map(([name, content]) =>
      call('write_file', { path: join(home.dataRoot, 'apps', 'counter', name), content }),
    );
    await turn('Build me a counter', [...writes, 'Built.'], 'Built.');
    await page.locator('[data-icon-key=counter]').waitFor({ state: 'attached' });
    const counter = await openApp(page, 'counter');
    await counter.getByRole('button', { name: 'Count 0' }).click();
    await counter.getByRole('button', { name: 'Count 1' }).waitFor();
    const sid = await chat.sid();

    await page.getByRole('button', { name: words.brandMenu }).click();
    await page.getByRole('menuitem', { name: words.brandRestart }).click();
    await page.getByRole('button', { name: words.ok, exact: true }).click();
    await server.ended;
    // Date.now() is taken after the old process has ended, so a connection made before that
    // doesn't count as the new one.
    await page.waitForFunction((ended) => shell.store.connSince > ended, Date.now());
    await counter.getByRole('button', { name: words.menuCloseWindow }).click();
    await turn('Still there?', ['Still here.'], 'Still here.');
    await page.goto('about:blank');

    // The page has left the chat, yet the background server still holds it, so this resume is
    // refused until that server is stopped.
    const tooEarly = await runProgram(home, ['resume', sid], { env, input: '' });
    expect(tooEarly.stdout).toMatch(/still open elsewhere|仍被其他进程/);
    await stopBackgroundServer();

    // lastResult serves as a step itself: the model answers with the raw task list, and finding
    // Digest in it shows that the task outlived the restart.
    model.say(call('tasks', { action: 'list' }), lastResult);
    const { stdout } = await runProgram(home, ['resume', sid], { env, input: 'What is scheduled?\n' });
    expect(stdout).toContain('Digest');
    expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('Move the launch to June');
  },
);
