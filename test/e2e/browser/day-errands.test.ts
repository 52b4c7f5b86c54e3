/*
 * Plays one session of a user with a scripted agent, and checks outside the chat what the agent's
 * tools have done. The market is stocked and its config handed to the shell before the page opens.
 * Each turn queues the model's steps, sends the request and waits for the closing reply, so one
 * turn is over before the next begins. The results are then looked for in the memory app, a
 * notification, a terminal and an icon on the desktop.
 */
import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openShell } from '../../support/browser/shell.ts';
import { call, type ChatRequest, type Step } from '../../support/model.ts';
import { loopbackMarket } from '../../support/market.ts';

const GAME = {
  'SKILL.md': '---\nname: chess\ntype: ostrel-app\ndescription: Chess\nversion: 1.2.0\n---\n',
  'app.js': 'export default { mount({ el }) { el.textContent = "Let us play"; } }',
};

/**
 * Searches the last message as JSON, so its shape does not matter. In the run step that message
 * holds the result of the call that added the task. Without a match the id is undefined.
 */
const taskIn = ({ messages }: ChatRequest) => /task_\w+/.exec(JSON.stringify(messages.at(-1)))?.[0];

test('the agent tidies its memory and writes a log on schedule, the terminal shows it, and a game is installed', async () => {
  const market = await loopbackMarket();
  await market.stock('chess', '1.2.0', GAME);
  const { page, model, workspace, openApp } = await openShell({ config: market.config });
  const chat = chatIn(await openApp('chat', { size: { width: 600, height: 560 } }));
  // The next approval may follow at once, so the button need never be seen to go.
  await page.addLocatorHandler(chat.button('Allow'), (allow) => allow.click(), { noWaitAfter: true });
  /** One turn of the agent, in which the user allows whatever is asked. */
  async function turn(request: string, reply: string, ...steps: Step[]): Promise<void> {
    // Queued before the request goes out, since the model may be asked as soon as the message is
    // sent.
    model.say(...steps, reply);
    await chat.say(request);
    await chat.answered(reply);
  }

  const remember = (content: string) => call('memory', { action: 'add', target: 'user', content });
  await turn('We moved', 'Noted.', remember('Works at Quay Street'), remember('Works at Quay Street 14, second floor'));
  async function known(): Promise<string[]> {
    const memory = await openApp('memory');
    const entries = memory.getByRole('navigation').getByRole('button', { name: 'Works at' });
    // allInnerTexts does not wait and would give an empty list from a window that is still
    // loading, so a first entry is awaited.
    await entries.first().waitFor();
    const texts = await entries.allInnerTexts();
    await memory.getByRole('button', { name: 'Close Window' }).click();
    return texts;
  }
  expect(await known()).toHaveLength(2);
  // Index 1 must take the shorter entry, which was added first, and leave the one with the second
  // floor.
  await turn('Tidy your memory', 'Merged.', call('memory', { action: 'remove', target: 'user', index: 1 }));
  expect(await known()).toEqual([expect.stringContaining('second floor')]);

  const log = call('write_file', { path: 'week.log', content: 'Monday: two offers, one lease.\n' });
  // There is no such day, so the task never comes due by itself.
  const add = call('tasks', {
    action: 'add',
    name: 'Week',
    schedule: '0 9 30 2 *',
    prompt: 'Write the log of my week',
  });
  // A function, because the id is not known until the add call has been answered.
  const run = (request: ChatRequest) => call('tasks', { action: 'run', id: taskIn(request) });
  // The chat and the task take their steps from one queue. After add and run, the task uses log
  // and its closing text, which comes back as the notification below; the reply to the chat is
  // left for last.
  await turn('Log my week, from time to time', 'It is planned.', add, run, log, 'The log is written.');
  await page.waitForFunction(() => shell.store.notifications.some(({ body }) => body === 'The log is written.'));
  const terminal = await openApp('terminal');
  const screen = () => terminal.locator('.xterm-rows').innerText();
  // Nothing is typed before a prompt, $ or # with only white space after it, ends the screen.
  await expect.poll(screen).toMatch(/[$#]\s*$/);
  await page.keyboard.type(`tail ${workspace}/week.log`);
  await page.keyboard.press('Enter');
  await expect.poll(screen).toContain('Monday: two offers');
  await terminal.getByRole('button', { name: 'Close Window' }).click();

  const mivo = await openApp('mivo');
  await mivo.getByRole('button', { name: /Notes/ }).click();
  await mivo.getByRole('button', { name: 'Install' }).click();
  await page.locator('.sys-dialog-mask').getByRole('button', { name: 'OK' }).click();
  await mivo.getByRole('button', { name: 'Launch' }).waitFor();
  await mivo.getByRole('button', { name: 'Close Window' }).click();
  await chat.button('Minimize').click();
  await page.locator('[data-icon-key="mivo.chess"]').dblclick();
  await page.getByText('Let us play').waitFor();
});
