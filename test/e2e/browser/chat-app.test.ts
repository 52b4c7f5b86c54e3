/*
 * Takes the chat window through whole conversations in a browser, with the model's replies
 * scripted in `steps`. Each request to the model takes the next step, so the order of steps must
 * match the order of requests, and `model.requests` shows afterwards what was asked. Answers from
 * `heldAnswer` stop halfway until released, which lets a test act while a turn is running. Results
 * are checked on both sides: what the user sees, and what reached the model or the workspace.
 */
import { existsSync, globSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { chatIn, heldAnswer } from '../../support/browser/chat-app.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';
import { call, type ChatRequest } from '../../support/model.ts';

/**
 * One Markdown block of each kind, joined by empty lines so that none runs into the next. The last
 * would set `hacked` if its markup were live, and its closing words tell the test that the answer
 * is complete.
 */
const RICH = [
  '```js\nconst answer = 42;\n```',
  '| Planet | Moons |\n| --- | --- |\n| Mars | 2 |',
  '$$E = mc^2$$',
  '```mermaid\ngraph LR\n  A --> B\n```',
  '<img src=x onerror="globalThis.hacked = true"><script>globalThis.hacked = true</script> The end.',
].join('\n\n');

/**
 * The content of the newest user message as JSON text, so the tests can search it whatever its
 * shape. Without a request the result is undefined.
 */
const lastQuestion = (request?: ChatRequest) =>
  JSON.stringify(request?.messages.findLast(({ role }) => role === 'user')?.content);

test('a streamed answer is typeset, hostile markup stays text, and the finished work folds away', async () => {
  const answer = heldAnswer('Here it is.', RICH);
  const steps = [call('list_dir', { path: '.' }), { thinking: 'Let me see.', text: answer.text }];
  const { page, openApp } = await openShell({ steps });
  const chat = chatIn(await openApp('chat'));

  await chat.say('Show <b>me</b>');
  await chat.replies.getByText('Here it is.').waitFor();
  await chat.button('Stop').waitFor();
  answer.release();
  await chat.answered('The end.');

  // One selector each for the highlighted code, the table, the formula and the diagram. They are
  // waited for because drawing may finish after the text has arrived.
  for (const drawn of ['.hljs-keyword', 'td', '.katex', '.diagram-box svg']) {
    await chat.replies.locator(drawn).first().waitFor();
  }
  expect(await chat.questions.allInnerTexts()).toEqual(['Show <b>me</b>']);
  expect(await chat.replies.innerText()).toContain('<script>globalThis.hacked = true</script>');
  // Read after everything has been drawn. Had the `onerror` handler or the script run, the value
  // would be true.
  expect(await page.evaluate('globalThis.hacked')).toBeUndefined();
  // How far the log is from its lower end, with 0 meaning fully scrolled down. Anything below 2
  // passes, as scroll positions can be fractions of a pixel.
  const gap = () => chat.log.evaluate((log) => log.scrollHeight - log.scrollTop - log.clientHeight);
  await expect.poll(gap).toBeLessThan(2);

  // The tool call's chip is absent while the work is folded away and appears once the summary line
  // is opened.
  expect(await chat.log.locator('.cv-chip').count()).toBe(0);
  await chat.log.getByText(/^Worked for/).click();
  await chat.log.locator('.cv-chip').waitFor();

  // Two calls of 110 tokens each, the first of which only used a tool.
  await chat.button(/0\.2K tok/).click();
  // The button rounds the 220 tokens to 0.2K, and the dialog gives them in full.
  await chat.window.getByRole('dialog', { name: 'Whole question' }).getByText('220 tokens').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('an approval, a question, a plan, a file and a sub-agent are all dealt with in the window', async () => {
  // The sub-agent draws on the same list: `It is sound.` is its answer, and `All done.` is the one
  // given to the user.
  const steps = [
    call('plan', { action: 'set', steps: [{ intent: 'Ask' }, { intent: 'Deliver' }] }),
    call('exec', { command: 'touch report.txt' }),
    call('clarify', { questions: [{ prompt: 'Colour?', options: [{ label: 'Red' }, { label: 'Blue' }] }] }),
    call('reflect', { passed: true }),
    call('send_file', { path: 'report.txt' }),
    call('subagent', { action: 'run', tasks: [{ name: 'checker', task: 'Check it' }] }),
    'It is sound.',
    'All done.',
  ];
  const { page, openApp, model, workspace } = await openShell({ steps, config: { security: { approval: 'ask' } } });
  const chat = chatIn(await openApp('chat'));

  await chat.say('Write the report');
  await chat.button('Allow').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await chat.button('Allow').click();
  await chat.window.getByLabel('Blue').check();
  await chat.button('Submit').click();
  // A later step asks for approval as well, after the question has been answered.
  await chat.button('Allow').click();
  await chat.answered('All done.');

  expect(existsSync(join(workspace, 'report.txt'))).toBe(true);
  // Requests 0 to 2 brought the plan, the command and the question, so request 3 is the first that
  // can carry the chosen answer.
  expect(JSON.stringify(model.requests[3]?.messages.at(-1))).toContain('Blue');
  // The `flash` class may be gone before the test looks, so an observer turns it into a lasting
  // attribute. It has to be in place before the click below, and as it watches `class` alone,
  // setting the attribute does not trigger it again.
  await chat.log.locator('.cv-plan').evaluate((card) => {
    new MutationObserver(() => card.matches('.flash') && card.toggleAttribute('data-flashed', true)).observe(card, {
      attributeFilter: ['class'],
    });
  });
  await chat.window.getByText('1/2', { exact: true }).click();
  await chat.log.locator('.cv-plan[data-flashed]').waitFor();

  await chat.log.getByText('report.txt', { exact: true }).hover();
  const [download] = await Promise.all([page.waitForEvent('download'), chat.button('Download').first().click()]);
  expect(download.suggestedFilename()).toBe('report.txt');
  await chat.button('Delivered Files').click();
  await chat.window.getByRole('navigation', { name: 'Delivered Files' }).getByText('report.txt').waitFor();
  await page.keyboard.press('Escape');

  await chat.log.getByText(/^Worked for/).click();
  await chat.button('View').click();
  // The sub-agent's own conversation opens as a second window.
  await chatIn(page.locator('.window').nth(1)).replies.getByText('It is sound.').waitFor();
});

test('a mention, a paste, an upload and a quote reach the model, and Enter in a composition sends nothing', async () => {
  const { page, openApp, model, workspace } = await openShell({ steps: ['Got it.'], files: { 'notes.md': 'x' } });
  const chat = chatIn(await openApp('chat'));
  // `keyboard.type` writes to whatever has the focus, so the composer must have it first.
  await chat.window.locator('.composer-input:focus').waitFor();

  await page.keyboard.type('Read @notes');
  await chat.window.getByRole('option', { name: /notes\.md/ }).waitFor();
  // While the list of suggestions is open, Enter picks the file and does not send. The count of
  // zero questions further down depends on this too.
  await chat.input.press('Enter');
  // The paste is built inside the page, so the system clipboard plays no part. Its four-space
  // indent is what must survive on the way to the model.
  await chat.input.evaluate((input) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'if (a) {\n    b();\n}');
    input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  const file = { name: 'data.csv', mimeType: 'text/csv', buffer: Buffer.from('a,b') };
  // Same bytes under another name: both files must show up in the composer, even though their
  // content is identical.
  const namesake = { ...file, name: 'same content.csv' };
  await chat.window.locator('.chat-dock input[type=file]').first().setInputFiles([file, namesake]);
  await chat.input.getByText('data.csv').waitFor();
  await chat.input.getByText('same content.csv').waitFor();
  await page.evaluate(() => shell.store.windows[0]?.acceptSelectionQuote?.({ text: 'one\n  two', label: 'A quote' }));
  await chat.input.getByText('A quote').waitFor();

  // During a composition Enter confirms the text of an input method, so it must not send the
  // message.
  await chat.input.dispatchEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true });
  expect(await chat.questions.count()).toBe(0);
  await chat.input.press('Enter');
  await chat.answered('Got it.');

  // Parsing undoes the JSON that `lastQuestion` adds and gives back the raw text. The quote is
  // itself JSON within that text, hence the escaped line break in the part expected for it.
  const sent = JSON.parse(lastQuestion(model.requests[0])) as string;
  // The stored name has a prefix in front of `-data.csv`, so the path is looked up in the
  // workspace.
  const [upload = ''] = globSync('uploads/*-data.csv', { cwd: workspace });
  for (const part of ['cited workspace file: notes.md', upload, '{\n    b();\n}', '"text":"one\\n  two"']) {
    expect(sent).toContain(part);
  }
  // The four are the mention, both uploads and the quote. The paste went in as plain text.
  expect(await chat.questions.locator('.cv-ref').allInnerTexts()).toHaveLength(4);
  expect(await chat.input.innerText()).toMatch(/^\s*$/);
});

test('queued messages can be edited and reordered, and go out one for each turn', async () => {
  // `first` is released in the middle of the test. `third` never is, so its turn can end only by
  // being stopped.
  const [first, third] = [heldAnswer('Working', ' on it.'), heldAnswer('Never ends')];
  const { openApp, model } = await openShell({ steps: [first, 'Second done.', third, 'Urgent done.', 'Last done.'] });
  const chat = chatIn(await openApp('chat'));

  await chat.say('Begin');
  for (const text of ['A', 'B', 'C', 'D']) await chat.say(text);
  await chat.button('Edit the text').nth(1).click();
  await chat.window.getByRole('textbox', { name: 'Edit the text' }).fill('B, changed');
  await chat.window.page().keyboard.press('Enter');
  // Dragging the second entry onto the first turns A, B, C, D into B, A, C, D.
  await chat.window.locator('.queue li').nth(1).dragTo(chat.window.locator('.queue li').first());
  await expect.poll(() => chat.queued.allInnerTexts()).toEqual(['B, changed', 'A', 'C', 'D']);

  // Its turn comes while the user is still writing.
  await chat.button('Edit the text').first().click();
  await chat.window.getByRole('textbox', { name: 'Edit the text' }).fill('B, changed again');
  // This ends the turn while B, at the head of the queue, is open for editing. It must wait for
  // the Enter below and not go out with its old text.
  first.release();
  await chat.answered('on it.');
  await chat.window.page().keyboard.press('Enter');
  await chat.replies.getByText('Never ends').waitFor();
  // B has been answered and A is the turn that hangs, which leaves C and D queued. The last button
  // belongs to D, so D goes out at once and C follows it.
  await chat.button('Stop the current turn and send now').last().click();
  await chat.answered('Last done.');

  expect(await chat.questions.allInnerTexts()).toEqual(['Begin', 'B, changed again', 'A', 'D', 'C']);
  // One request for each of the five messages: neither the edits nor the stop caused another.
  expect(model.requests).toHaveLength(5);
});

test('two windows are independent, and each session keeps its own draft', async () => {
  // Never released, so the first session stays busy and its queued message stays where it is
  // throughout the test.
  const slow = heldAnswer('Slow', ' and steady.');
  const { page, openApp } = await openShell({ steps: [slow, 'Quick.'] });
  const one = chatIn(await openApp('chat'));
  await one.say('First');
  await one.replies.getByText('Slow').waitFor();
  await one.say('Queued');
  await one.input.fill('Half a thought');
  const firstSid = await one.sid();

  const two = chatIn(await openApp('chat', { forceNew: true }));
  await two.say('Second');
  await two.answered('Quick.');
  expect(await one.questions.allInnerTexts()).toEqual(['First']);
  expect(await two.questions.allInnerTexts()).toEqual(['Second']);

  const secondSid = await two.sid();
  await withOs(two.window, (os) => os.close());
  await two.window.waitFor({ state: 'detached' });
  // Without `forceNew` the session opens in the window that is left, which is why `one` now shows
  // the other conversation. `void` keeps the result of `openWindow` from being passed back to the
  // test.
  await page.evaluate((sid) => void shell.openWindow('chat', { sid }), secondSid);
  await one.replies.getByText('Quick.').waitFor();
  // The window is the same but the session is not, so neither the half-written text nor the queue
  // of the first may show here.
  expect([(await one.input.innerText()).trim(), await one.queued.count()]).toEqual(['', 0]);

  await page.evaluate((sid) => void shell.openWindow('chat', { sid }), firstSid);
  await one.questions.getByText('First').waitFor();
  expect([await one.input.innerText(), await one.queued.allInnerTexts()]).toEqual(['Half a thought', ['Queued']]);
});

test('the model, the workspace and the access level are set for the session', async () => {
  const config = { llm: { providers: { test: { models: ['model', 'other'] } } } };
  const { page, openApp, model, workspace } = await openShell({
    steps: [call('list_dir', { path: '.' }), 'Hello.'],
    config,
    files: { 'sub/a.txt': '' },
  });
  const chat = chatIn(await openApp('chat', { workspacePath: join(workspace, 'sub') }));
  await chat.button('Workspace: sub').waitFor();

  await chat.window.locator('.model-control > button').click();
  await chat.window.getByRole('combobox').fill('oth');
  await page.keyboard.press('Enter');
  await chat.button('other').waitFor();

  await chat.button('Standard access').click();
  await chat.window.getByRole('switch').click();
  // Full access has to be confirmed. Escape declines, and the switch must go back to off.
  await page.getByRole('dialog', { name: 'Allow Full Access?' }).waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => chat.window.getByRole('switch').isChecked()).toBe(false);

  await chat.say('Hi');
  await chat.answered('Hello.');
  expect(model.requests[0]?.model).toBe('other');
  // `a.txt` lies in `sub`, so a listing of `.` that names it shows that the tool ran in the chosen
  // workspace.
  expect(model.requests[1]?.messages.at(-1)?.content).toContain('a.txt');
});

test('a window opens with its guide and draft, and takes dropped files, apps and knowledge entries', async () => {
  const { openApp, model } = await openShell({ steps: ['Taken.'] });
  const chat = chatIn(await openApp('chat', { guide: 'Start **here**', draft: 'Compare' }));
  await chat.window.locator('.guide strong').waitFor();
  await chat.sid();

  // Drops data on the log. The event is built inside the page because a `DataTransfer` can't be
  // handed over from the test; `Files` becomes a real file named by its value, and other types are
  // set as text.
  const drop = (data: Record<string, string>) =>
    chat.log.evaluate((log, data) => {
      const dataTransfer = new DataTransfer();
      for (const [type, value] of Object.entries(data)) {
        if (type === 'Files') dataTransfer.items.add(new File(['x'], value));
        else dataTransfer.setData(type, value);
      }
      log.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    }, data);
  const entries = JSON.stringify({
    items: [
      { kind: 'entry', id: 'k_1', title: 'Minutes', kb: 'work' },
      { kind: 'kb', id: 'work' },
    ],
  });
  for (const _ of ['once', 'again']) {
    await drop({ 'application/x-ostrel-app': JSON.stringify({ key: 'chat' }) });
    await drop({ 'application/x-ostrel-kb': entries });
  }
  // `dirs` marks `plans` as a folder. The file inside it is dropped along with it and still keeps
  // a reference of its own.
  await drop({
    'application/x-ostrel-entries': JSON.stringify({ paths: ['plans/a.md', 'plans'], dirs: { plans: true } }),
  });
  await drop({ 'application/x-ostrel-entry': JSON.stringify({ path: 'b.md' }) });
  await drop({ Files: 'dropped.txt' });
  // The file's name must be in the composer before the message is sent.
  await chat.input.getByText('dropped.txt').waitFor();
  await chat.button('Send').click();
  await chat.answered('Taken.');

  // Sorted, so the order of the references does not matter. `toSorted` compares character codes,
  // which puts `@` before capitals and capitals before small letters.
  expect((await chat.questions.locator('.cv-ref').allInnerTexts()).toSorted()).toEqual([
    '@Minutes',
    'Chat',
    'a.md',
    'b.md',
    'dropped.txt',
    'plans',
  ]);
  // Each lookahead starts from the same place, so the parts may come in any order. `.` does not
  // match line breaks, but in JSON text they are escaped and the whole is one line.
  expect(lastQuestion(model.requests[0])).toMatch(
    /(?=.*dropped\.txt)(?=.*k_1)(?=.*work)(?=.*plans\/a\.md)(?=.*b\.md).*Compare/,
  );
  expect(await chat.window.locator('.guide').count()).toBe(0);
});

test('the agent reads the files of the local folder that a window was opened for', async () => {
  const { openApp, model } = await openShell({ steps: [call('read_file', { path: 'mounts/site/a.txt' }), 'Read.'] });
  // The file exists in the browser's memory alone and is mounted through a first window, before
  // the one under test is opened.
  await withOs(await openApp('chat'), ({ mounts }) => {
    const file = new File(['Only in the browser'], 'a.txt');
    // Browsers fill `webkitRelativePath` when a folder is picked, and it can't be assigned, so a
    // property of the same name is defined on the file itself. Its first part, `site`, is the name
    // that `dirMount` uses below.
    return mounts.mount({ files: [Object.defineProperty(file, 'webkitRelativePath', { value: 'site/a.txt' })] });
  });
  const chat = chatIn(await openApp('chat', { dirMount: 'site', forceNew: true }));

  await chat.say('Read it');
  await chat.answered('Read.');
  // The second request carries the result of `read_file`, so the text has travelled from the
  // browser to the agent's tool.
  expect(model.requests[1]?.messages.at(-1)?.content).toContain('Only in the browser');
});
