/*
 * Checks the list of chats beside the chat app, both as a place to sort and find chats and as a
 * way into them. Sessions are written into the home before the app opens, so the list has a known
 * content without asking the model for it. The tests work on the list by mouse and keyboard and
 * poll its titles or rows, since changes show up with a delay.
 */
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { chatIn, heldSession, storedSession } from '../../support/browser/chat-app.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';

test('chats are filed by dragging, renamed, searched and deleted, and the sidebar is the same after a reload', async () => {
  const { page, home, openApp } = await openShell({ steps: ['Hello there.'] });
  storedSession(home, 1);
  storedSession(home, 2);
  // Numbers 1, 2 and 3 give chats titled 'Question 0', 'Question 1' and 'Question 2'. The last is
  // held by this test's own process, whose PID its tooltip has to name.
  heldSession(home, 3);
  const chat = chatIn(await openApp('chat'));
  const side = page.getByRole('navigation', { name: 'Chats' });
  const row = (text: string) => side.locator('.side-row', { hasText: text });
  const titles = () => side.locator('.side-title').allInnerTexts();
  const choose = async (text: string, entry: string) => {
    await row(text).click({ button: 'right' });
    await page.getByRole('menuitem', { name: entry }).click();
  };
  const answer = async (text: string) => {
    await page.getByRole('dialog').getByRole('textbox').fill(text);
    await page.keyboard.press('Enter');
  };

  await chat.say('Plan a trip');
  await chat.answered('Hello there.');
  await expect.poll(titles).toEqual(['A short title', 'Question 2', 'Question 1', 'Question 0']);
  expect(await row('Question 2').locator('.side-main').getAttribute('title')).toContain(`PID ${process.pid}`);

  await chat.button('New Folder…').click();
  await answer('Travel');
  for (const text of ['Question 0', 'A short title']) await row(text).dragTo(row('Travel'));
  // A folder stands above the loose chats, with its own chats directly below it.
  await expect.poll(titles).toEqual(['Travel', 'A short title', 'Question 0', 'Question 2', 'Question 1']);
  // Dropping a chat on the folder it is already in must not count it twice, so the number stays at
  // 2.
  await row('Question 0').dragTo(row('Travel'));
  expect(await row('Travel').innerText()).toMatch(/2$/);
  // Dropping it on a loose chat takes it out of the folder, and it returns to its old place at the
  // end.
  await row('Question 0').dragTo(row('Question 1'));
  await expect.poll(titles).toEqual(['Travel', 'A short title', 'Question 2', 'Question 1', 'Question 0']);

  await choose('A short title', 'Rename');
  await answer('Lisbon');
  await row('Lisbon').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await side.getByRole('searchbox').fill('lisb');
  await expect.poll(titles).toEqual(['Lisbon']);
  await page.keyboard.press('Escape');

  // Waits for the request that carries the new width. Reloading before it is answered could bring
  // the old one back.
  const saved = page.waitForResponse((response) => !!response.request().postData()?.includes('"width":256'));
  await side.getByRole('separator').press('ArrowRight');
  await saved;
  await loadShell(page);
  await expect.poll(titles).toEqual(['Travel', 'Lisbon', 'Question 2', 'Question 1', 'Question 0']);
  expect(await side.getByRole('separator').getAttribute('aria-valuenow')).toBe('256');

  await row('Lisbon').click();
  await choose('Lisbon', 'Delete Chat');
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  // When the open chat is deleted, the app moves on to another, here the held one with 'Answer 2'.
  await page.locator('.chat').getByText('Answer 2').waitFor();
  expect(await row('Travel').innerText()).toMatch(/0$/);
});

test('scrolling loads the next page, and in a narrow window choosing a chat closes the sidebar', async () => {
  const { page, home, openApp } = await openShell({ viewport: { width: 390, height: 760 } });
  for (let n = 0; n < 45; n++) storedSession(home, 1);
  const chat = chatIn(await openApp('chat'));
  const rows = page.locator('.side-item');
  await chat.button('Sidebar').click();
  await expect.poll(() => rows.count()).toBeGreaterThanOrEqual(40);
  // Each round scrolls to the other end, because a list that already stands at the bottom would
  // fire no further scroll event. That way a first attempt that came too early does no harm.
  await expect
    .poll(async () => {
      await page
        .locator('.side-list')
        .evaluate((list) => list.scrollTo({ top: list.scrollTop ? 0 : list.scrollHeight }));
      return rows.count();
    })
    .toBe(45);

  await rows.last().click();
  await chat.answered('Answer 0');
  // No rows are left in the page once a chat is chosen, so the sidebar does not cover it.
  expect(await rows.count()).toBe(0);
});
