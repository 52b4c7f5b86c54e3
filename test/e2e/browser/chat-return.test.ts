// Coming back to a chat, and being called back to one.

import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { chatIn, heldAnswer } from '../../support/browser/chat-app.ts';
import { breakableLine } from '../../support/browser/dead-line.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell, startShellServer } from '../../support/browser/shell.ts';
import { call } from '../../support/model.ts';

test('a half-filled card and an open edit outlast a lost connection, a look at another chat and a reload', async () => {
  const questions = [{ prompt: 'Which colour?', type: 'text' }];
  const { server } = await startShellServer({ steps: [call('clarify', { questions }), 'Blue it is.'] });
  const page = await openPage();
  // The line is set up before the shell loads, so that the page's connection is made through it
  // from the start.
  const line = await breakableLine(page);
  await loadShell(page, server.url);
  const chat = chatIn(await openApp(page, 'chat'));
  await chat.say('Paint it');
  const answer = chat.log.getByRole('textbox', { name: 'Which colour?' });
  await answer.fill('Blue');
  // Goes to an empty chat and back. The waits matter: the old rows must be gone before the return,
  // or the check afterwards could read a card that never left the screen.
  const lookElsewhere = async () => {
    await chat.window.getByRole('button', { name: 'New chat', exact: true }).click();
    await chat.log.locator('.cv-row').first().waitFor({ state: 'detached' });
    await chat.window.locator('.side-main').click();
    await chat.log.locator('.cv-row.user').waitFor();
  };

  line.cut('lost');
  await line.notice();
  await chat.window.getByText('Reconnecting').waitFor();
  // The notice has to appear and then vanish. Checking the field earlier would prove nothing about
  // the time after the reconnect.
  await chat.window.getByText('Reconnecting').waitFor({ state: 'detached' });
  expect(await answer.inputValue()).toBe('Blue');
  await lookElsewhere();
  expect(await answer.inputValue()).toBe('Blue');
  await loadShell(page);
  // No window is opened here, because the shell brings it back itself. The locators are resolved
  // anew on each use, so they still fit after the reload.
  expect(await answer.inputValue()).toBe('Blue');
  await chat.button('Submit').click();
  await chat.answered('Blue it is.');

  await chat.button('Edit and ask again').click();
  const edited = chat.window.locator('.edit-box .composer-input');
  await edited.fill('Paint it twice');
  await lookElsewhere();
  expect(await edited.innerText()).toBe('Paint it twice');
  await loadShell(page);
  expect(await edited.innerText()).toBe('Paint it twice');
  await chat.button('Cancel').click();
  await lookElsewhere();
  // Cancelling has to drop the stored edit as well. If only the box were closed, coming back to
  // the chat would open it again.
  expect(await edited.count()).toBe(0);
});

test('whoever comes back to a running answer sees it from its beginning', async () => {
  const answer = heldAnswer('The beginning.', 'The end.');
  const { page, openApp: open } = await openShell({ steps: [{ text: answer.text }] });
  const chat = chatIn(await open('chat'));
  await chat.say('Tell me');
  await chat.replies.getByText('The beginning.').waitFor();
  const sid = await chat.sid();
  // The reload falls between the two halves of the answer, as the second is held until release.
  // The page that comes back therefore has to get the first half from the server.
  await loadShell(page);
  const again = chatIn(await open('chat', { sid }));
  await again.replies.getByText('The beginning.').waitFor();
  answer.release();
  await again.answered('The end.');
  // Anchored at both ends, so a beginning that is shown twice, or is missing, fails the test.
  expect(await again.replies.innerText()).toMatch(/^The beginning\.\s+The end\.$/);
});

test('the desktop calls the user to a chat that waits unseen, and stops once it is seen', async () => {
  // With approval set to 'ask', the command waits for the user, and 'Made.' is used only after
  // Allow.
  const { page, openApp: open } = await openShell({
    steps: [call('exec', { command: 'touch made' }), 'Made.'],
    config: { security: { approval: 'ask' } },
  });
  const chat = chatIn(await open('chat'));
  await chat.say('Make it');
  await chat.button('Allow').waitFor();
  // While the chat is on screen, its waiting must not show in the title.
  expect(await page.title()).toBe('VovazoRE');
  // The same window moves on to a new chat, which leaves the waiting one unseen. From then on the
  // title counts it, as '(1)'.
  await chat.window.getByRole('button', { name: 'New chat', exact: true }).click();

  const notice = page.locator('.toast', { hasText: 'A chat is waiting for your approval' });
  await notice.waitFor();
  expect(await page.title()).toBe('(1) VovazoRE');
  await page.locator('.dock-call').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await notice.getByRole('button', { name: 'Open the chat' }).click();
  await notice.waitFor({ state: 'detached' });
  await chat.button('Allow').click();
  await chat.answered('Made.');
  // The count has to go once the chat was opened and answered.
  expect(await page.title()).toBe('VovazoRE');
});

test('an answer that was cut off says so and goes on, code can be copied, and a phone shows the chat first', async () => {
  // The finish reason 'length' marks the reply as cut off, here in the middle of a word: 'And th'
  // is continued by 'ere it is.'.
  const cut = { text: '```js\nconst a = 1;\n```\n\nAnd th', finish: 'length' as const };
  const {
    page,
    openApp: open,
    model,
  } = await openShell({
    steps: [cut, 'ere it is.', '', '', ''],
    viewport: { width: 390, height: 844 },
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  const chat = chatIn(await open('chat'));
  // At a width of 390 the list of chats is not in the page at first, which leaves the room to the
  // chat.
  expect(await chat.window.getByRole('navigation', { name: 'Chats' }).count()).toBe(0);
  await chat.say('Explain');
  await chat.log.getByText('length limit').waitFor();
  await chat.log.locator('.code-copy').click();
  // Only the code is copied, without its fences but with the final line break.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('const a = 1;\n');

  expect(await accessibilityFaults(page)).toEqual([]);
  await chat.button('Go on').click();
  await chat.answered('ere it is.');
  expect(JSON.stringify(model.requests[1]?.messages.at(-1))).toContain('go on from where you stopped');
  await chat.say('And now say nothing');
  // The replies left for this question are empty. The chat must report that as a failure and offer
  // to go on, instead of showing nothing.
  await chat.log.locator('.cv-notice.failed').waitFor();
  await chat.button('Go on').waitFor();
});
