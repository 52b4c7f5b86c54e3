/*
 * Exercises single controls of the chat window: quoting a selection, the outline, the effort
 * slider, picked elements and compaction. Each test opens its own shell, mostly on a session
 * stored beforehand, and works the control as a user would. The result is then read from wherever
 * it matters, be it the page, the request that reached the model, the exported file or the shell's
 * store.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getPaths } from '../../../src/platform/foundation/paths.ts';
import { chatIn, storedSession } from '../../support/browser/chat-app.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';
import { writeTree } from '../../support/home.ts';
import { heldAnswer } from '../../support/model.ts';

test('a question about a selection is typed below its quote, after an empty line', async () => {
  const { page, home, openApp, model } = await openShell({ steps: ['Because.'] });
  const chat = chatIn(await openApp('chat', { sid: storedSession(home, 1) }));
  // Both clicks use this one offset inside the reply: the double click selects the word there, and
  // the right click has to land on that selection for the menu to act on it.
  const word = { position: { x: 12, y: 10 } };
  await chat.replies.dblclick(word);
  await chat.replies.click({ ...word, button: 'right' });
  await chat.window.getByRole('menuitem', { name: 'Ask About Selection' }).click();
  await chat.window.locator('.composer-input:focus', { hasText: '> Answer' }).waitFor();
  await page.keyboard.type('Why?');
  await page.keyboard.press('Enter');

  await chat.answered('Because.');
  // The empty line matters because Markdown lets a line directly below a quote continue it, which
  // would make `Why?` part of the quoted text.
  expect(model.requests[0]?.messages.at(-1)?.content).toContain('> Answer\n\nWhy?');

  // Typing one character and deleting it leaves an empty composer. The storage key must then be
  // gone altogether, not hold an empty draft.
  await chat.input.pressSequentially('x');
  await chat.input.press('Backspace');
  await expect.poll(() => page.evaluate(() => localStorage.getItem('ostrel.composer.drafts'))).toBeNull();
});

test('under a larger font scale the outline still brings a question to the top', async () => {
  const { home, openApp } = await openShell({ config: { web: { appearance: { fontScale: '1.2' } } } });
  const chat = chatIn(await openApp('chat', { sid: storedSession(home, 40) }));
  await chat.answered('Answer 39');
  await chat.button('Questions in This Chat').click();
  await chat.window.getByRole('navigation', { name: 'Questions in This Chat' }).getByText('Question 20').click();

  const target = chat.questions.getByText('Question 20');
  // Distance from the top of the log to the top of the question. A missing box gives NaN, which
  // fails the comparison below, so the poll goes on until both are laid out.
  const offset = async () => ((await target.boundingBox())?.y ?? NaN) - ((await chat.log.boundingBox())?.y ?? NaN);
  await expect.poll(async () => Math.abs(await offset())).toBeLessThan(60);
});

test('the card of the model under the pointer sets that model’s effort', async () => {
  const config = { llm: { providers: { test: { models: ['model', 'other'] } } } };
  const { page, home, openApp } = await openShell({ config });
  const reasoning = { supportedEfforts: ['low', 'medium', 'high'], defaultEffort: 'low' };
  const catalog = { provider: 'test', entries: ['model', 'other'].map((id) => ({ id, reasoning })) };
  // The catalogue of efforts is written once the shell has made its home folder, so the page has
  // to be loaded again before the chat opens.
  writeTree(join(getPaths(home.dataRoot).cache, 'models'), { 'test.json': JSON.stringify(catalog) });
  await loadShell(page);
  const chat = chatIn(await openApp('chat'));

  await chat.window.locator('.model-control > button').click();
  const row = chat.window.locator('.model-name', { hasText: 'other' });
  await row.hover();
  const slider = chat.window.locator('.model-card').getByRole('slider');
  const [from, to] = [await row.boundingBox(), await slider.boundingBox()];
  if (!from || !to) throw new Error('The card is not showing');
  // The pointer leaves the row to the left in 40 small moves, as a hand would. One jump would skip
  // whatever lies between the row and the card, and with it the chance of the card changing or
  // closing.
  await page.mouse.move(from.x - 30, from.y + from.height / 2, { steps: 40 });
  // Eight pixels from the right end picks the last of the three efforts, `high`. The default is
  // `low`, so the value below can't be there by default.
  await slider.click({ position: { x: to.width - 8, y: to.height / 2 } });

  // The whole object is compared, so an effort set for `test/model` as well would fail the test.
  await expect.poll(() => page.evaluate(() => ({ ...shell.store.thinkingEffort }))).toEqual({ 'test/other': 'high' });
});

test('a picked element shows once in the question, and reads as plain words in the exported page', async () => {
  const { page, openApp, model } = await openShell({ steps: ['## Verdict\n\nA note.'] });
  const picks = [{ text: 'Buy oat milk.', label: 'Buy oat milk.', path: 'main/p', appId: 'notes' }];
  const chat = chatIn(await openApp('chat', { picks, draft: 'What is it?' }));
  await chat.sid();
  await chat.button('Send').click();
  await chat.answered('A note.');
  expect(model.requests[0]?.messages.at(-1)?.content).toContain('"path":"main/p"');
  expect(await chat.questions.locator('.cv-ref').allInnerTexts()).toEqual(['Buy oat milk.']);

  const [download] = await Promise.all([page.waitForEvent('download'), chat.titleMenu('Export as HTML')]);
  const html = readFileSync(await download.path(), 'utf8');
  // `[^]` also matches line breaks, which `.` does not. The pattern wants the picked text inside
  // the question's own paragraph, and the answer's `## Verdict` one level down as an `h3`, below
  // an `h2` of the page.
  expect(html).toMatch(/<p>What is it\?\s*Buy oat milk\.\s*<\/p>\s*<h2>[^]*<h3>Verdict<\/h3>/);
});

test('a compaction is announced as done only when it has shortened the context', async () => {
  // With a ratio this small the 40-turn session is compacted, while the session of one turn is
  // still refused as too short.
  const { page, home, openApp } = await openShell({ config: { memory: { keepRecentRatio: 0.0001 } } });
  for (const [turns, notice] of [
    [1, 'too short to compact'],
    [40, 'The context was compacted'],
  ] as const) {
    const chat = chatIn(await openApp('chat', { sid: storedSession(home, turns), forceNew: true }));
    await chat.answered(`Answer ${turns - 1}`);
    await chat.titleMenu(/^Compact/);
    await page.locator('.toast', { hasText: notice }).waitFor();
    // Emptying the array in place clears this round's toast before the next session is opened.
    await page.evaluate(() => shell.store.toasts.splice(0));
  }
});

test('a compaction may take longer than an ordinary request', async () => {
  const summary = heldAnswer('They talked.');
  const { page, home, openApp } = await openShell({
    aside: summary.step,
    config: { memory: { keepRecentRatio: 0.0001 } },
  });
  const chat = chatIn(await openApp('chat', { sid: storedSession(home, 40) }));
  await chat.answered('Answer 39');
  // The clock is replaced after the session has loaded, so loading runs in real time and timers
  // set by the compaction fall under the test's control.
  await page.clock.install();
  await chat.titleMenu(/^Compact/);
  // Time may jump only once the model has been asked. Earlier, no request would be waiting and the
  // jump would prove nothing.
  await summary.asked;

  // Twenty seconds pass at once with the summary still held back. A time limit that ran out within
  // them would end the request, and the toast of success would not come.
  await page.clock.fastForward(20_000);
  summary.release();
  await page.locator('.toast', { hasText: 'The context was compacted' }).waitFor();
});
