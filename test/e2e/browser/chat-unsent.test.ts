// What the user has typed is sent once, or stands where it was typed, whatever happens to windows, page and network.

import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { breakableLine } from '../../support/browser/dead-line.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell, startShellServer, withOs } from '../../support/browser/shell.ts';
import { type ChatRequest, heldAnswer } from '../../support/model.ts';

/** The questions of the user, in the order in which the model was asked them. */
function asked(requests: readonly ChatRequest[]): string[] {
  // Takes the last user message of each request, since earlier questions of the chat are sent
  // along again. A question that is delivered twice therefore shows up twice.
  return requests.map(({ messages }) => String(messages.findLast(({ role }) => role === 'user')?.content));
}

/**
 * Runs inside the page, so it can use nothing else from this module. The list is copied first,
 * because closing windows may change it during the loop.
 */
const closeAll = () => [...shell.store.windows].forEach((win) => void win.appOs?.close());

test('what was typed in new chats is there again after a reload, and goes with its first message', async () => {
  const { page, openApp: open } = await openShell({ steps: ['Hello.'] });
  for (const text of ['One', 'Two']) {
    const chat = chatIn(await open('chat', { forceNew: true }));
    await chat.sid();
    await chat.input.fill(text);
  }
  await loadShell(page);
  // Waits until every window that came back has its cleanup set, so that closing does not hit an
  // app that is still starting.
  await page.waitForFunction(() => shell.store.windows.every(({ cleanup }) => cleanup));
  await page.evaluate(closeAll);

  // The elements are awaited in turn, so the windows open one after another and take up the drafts
  // in the order of typing. The third finds none left.
  const [one, two, three] = [
    chatIn(await open('chat', { forceNew: true })),
    chatIn(await open('chat', { forceNew: true })),
    chatIn(await open('chat', { forceNew: true })),
  ];
  expect(await Promise.all([one, two, three].map(({ input }) => input.innerText()))).toEqual(['One', 'Two', '']);
  await one.sid();
  await one.input.press('Enter');
  await one.answered('Hello.');
  await withOs(two.window, (os) => os.close());
  await withOs(three.window, (os) => os.close());
  // 'One' went with its message and must not return. 'Two' was only closed, so the next new chat
  // has to offer it again.
  expect(await chatIn(await open('chat', { forceNew: true })).input.innerText()).toBe('Two');
});

test('an attached file and a quote are still part of the draft after a reload', async () => {
  const { page, openApp: open, model } = await openShell({ steps: ['Noted.'] });
  const before = chatIn(await open('chat'));
  await before.sid();
  const file = { name: 'data.csv', mimeType: 'text/csv', buffer: Buffer.from('a,b') };
  await before.window.locator('.chat-dock input[type=file]').first().setInputFiles(file);
  await before.input.getByText('data.csv').waitFor();
  // The quote goes in through the window's own hook, without a selection in some other app.
  await page.evaluate(() => shell.store.windows[0]?.acceptSelectionQuote?.({ text: 'All of it', label: 'A quote' }));
  await before.input.getByText('A quote').waitFor();

  await loadShell(page);
  const chat = chatIn(page.locator('.window'));
  await chat.input.getByText('A quote').waitFor();
  await chat.input.press('Enter');
  await chat.answered('Noted.');
  // One request only, with the quote ahead of the file. The class [^] also matches line breaks,
  // which a plain dot would not.
  expect(asked(model.requests)).toEqual([expect.stringMatching(/All of it[^]*data\.csv/)]);
});

test('queued messages survive the window and the page, and go although the user looks at other chats', async () => {
  const [first, second] = [heldAnswer('One.'), heldAnswer('Two.')];
  const { page, openApp: open, model } = await openShell({ steps: [first.step, second.step] });
  const chat = chatIn(await open('chat'));
  // The answer to '1a' is held, so '1b' and '1c' have to wait in the queue.
  for (const text of ['1a', '1b', '1c']) await chat.say(text);
  const sid = await chat.sid();
  await first.asked;
  await page.keyboard.press('Control+Shift+N');
  const other = chatIn(page.locator('.window').nth(1));
  for (const text of ['2a', '2b']) await other.say(text);
  await second.asked;

  await loadShell(page);
  const again = chatIn(await open('chat', { sid }));
  await expect.poll(() => again.queued.allInnerTexts()).toEqual(['1b', '1c']);
  await page.evaluate(closeAll);
  // Five questions need five replies. Two are held, and these three serve '1b', '1c' and '2b';
  // they must be ready before the release lets the queues move on.
  model.say('Third.', 'Fourth.', 'Fifth.');
  first.release();
  second.release();
  // Sorted, because the two chats run side by side and the order between them is not fixed. No
  // window is open while the queued messages go.
  await expect.poll(() => asked(model.requests).toSorted()).toEqual(['1a', '1b', '1c', '2a', '2b']);
  const back = chatIn(await open('chat', { sid }));
  // Every scripted reply ends in a period, so this fits whichever replies this chat was given.
  await back.answered('.');
  expect(await back.questions.allInnerTexts()).toEqual(['1a', '1b', '1c']);
});

test.each(['lost', 'late'] as const)(
  'a message that was sent into a dead connection (%s) is asked once',
  async (fate) => {
    const { server, model } = await startShellServer({ steps: ['Here.', 'Again.'] });
    const page = await openPage();
    const line = await breakableLine(page);
    await loadShell(page, server.url);
    const chat = chatIn(await openApp(page, 'chat'));
    await chat.sid();

    // The line is cut before the message is sent, and the page has not noticed yet. It has to show
    // the question at once and still get it to the server after reconnecting.
    line.cut(fate);
    await chat.say('Are you there?');
    await chat.questions.getByText('Are you there?').waitFor();
    await line.notice();
    await chat.window.getByText('Reconnecting').waitFor();
    await chat.answered('Here.');
    await chat.say('Good');
    await chat.answered('Again.');
    // The model's side and the page are both checked: a second delivery would add a request, and a
    // second display would add a question.
    expect(asked(model.requests)).toEqual(['Are you there?', 'Good']);
    expect(await chat.questions.allInnerTexts()).toEqual(['Are you there?', 'Good']);
  },
);
