/*
 * Checks that what a card on a board has ordered, be it a picture, a video or an agent's work,
 * still reaches that card when the user changes tabs, the page is loaded again or the server
 * restarts. Each test places its cards with order, which works by keyboard and prompt. The media
 * provider and the held model answer keep results back until the test lets them go, so the
 * interruption falls between the order and its arrival.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { invokeKnowledge, newBoard } from '../../support/browser/knowledge-app.ts';
import { SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';
import { mediaProvider } from '../../support/media-provider.ts';
import { call, heldAnswer } from '../../support/model.ts';
import { startWebProgram } from '../../support/program.ts';

/** Places a card, and has it make something. */
async function order(stage: Locator, mode: string, prompt: string): Promise<void> {
  // The key goes to whatever has the focus, so the stage must have it first. The new card is then
  // found by being the selected one.
  await stage.focus();
  await stage.page().keyboard.press('i');
  const card = stage.locator('.board-card.selected');
  await card.getByRole('button', { name: mode, exact: true }).click();
  await card.getByRole('textbox').fill(prompt);
  await card.getByRole('textbox').press('Enter');
}

test('what a new board has ordered arrives, though the user goes elsewhere and the server is restarted', async () => {
  const media = await mediaProvider();
  const { page, home, server, openApp } = await openShell({
    config: { llm: { providers: { media: media.settings } } },
    expectedErrors: [SERVER_AWAY],
  });
  const window = await openApp('knowledge');
  let stage = await newBoard(window);
  const allow = page.getByRole('button', { name: 'Allow Once' });
  await order(stage, 'Picture', 'A red fox');
  await allow.click();
  await order(stage, 'Video', 'A fox that runs');
  await allow.click();
  await stage.getByText('This takes a few minutes.').waitFor();
  // This text is never saved by hand. It has to outlast the change of tabs, the restart and the
  // reload below.
  await stage.focus();
  await page.keyboard.press('t');
  await stage.click({ position: { x: 40, y: 300 } });
  await page.keyboard.type('Not saved yet');
  await page.keyboard.press('Escape');

  const { kbs } = await invokeKnowledge(window, { action: 'list', target: 'kb' });
  const kb = kbs[0]?.id;
  const { entry } = await invokeKnowledge(window, { action: 'create', target: 'entry', kb, title: 'Elsewhere' });
  await openApp('knowledge', { kb, id: entry.id });
  const tabs = window.locator('.doc-tab');
  // Both orders are with the provider by now, and neither has been answered.
  expect(media.orders).toEqual(['/images/generations', '/videos']);
  media.release();
  await tabs.first().click();
  await stage.locator('.board-picture').waitFor();
  // The board is left again, so the video is finished while another document is in front.
  await tabs.last().click();

  await server.stop();
  // The same port keeps the address that the open page already uses valid.
  await startWebProgram(home, { port: server.port });
  media.finish();
  await tabs.first().click();
  // The count is two only when the picture and the video have both arrived.
  await expect.poll(() => stage.locator('.gen-output').count()).toBe(2);
  await stage.getByText('Not saved yet').waitFor();

  // Loading anew drops what only the page held, so the outputs and the text now have to come from
  // what was stored.
  await loadShell(page);
  stage = page.locator('.board-stage');
  await expect.poll(() => stage.locator('.gen-output').count()).toBe(2);
  await stage.getByText('Not saved yet').waitFor();
});

test('a picture reaches its card though the page was loaded again while it was made', async () => {
  const media = await mediaProvider();
  const { page, openApp } = await openShell({
    config: { llm: { providers: { media: media.settings } } },
    // The folder comes with the first file.
    expectedErrors: [/path=generated/],
  });
  const stage = await newBoard(await openApp('knowledge'));
  await order(stage, 'Picture', 'A red fox');
  await page.getByRole('button', { name: 'Allow Once' }).click();
  // The order must have reached the provider before the reload, or there would be nothing under
  // way to come back to.
  await expect.poll(() => media.orders).toEqual(['/images/generations']);
  await loadShell(page);
  // The Stop button shows that the card still knows of its order after the reload.
  await stage.getByRole('button', { name: 'Stop' }).waitFor();
  media.release();
  await stage.locator('.board-picture').waitFor();
  // The crumb is to name the file after the prompt.
  expect(await page.locator('.crumb-file').innerText()).toBe('A red fox');
});

test('an agent that was asked on a card writes two files after an approval, and both find the card after a reload', async () => {
  // The answer after the last tool call is held back, which leaves the agent at work while the
  // page is loaded again.
  const held = heldAnswer('Both are written.');
  const steps = [
    call('exec', { command: 'touch seen.txt' }),
    call('write_file', { path: 'trip/plan.md', content: '# Plan\n\nPack.' }),
    call('write_file', { path: 'trip/list.md', content: '# List\n\nTent.' }),
    held.step,
  ];
  const { page, openApp } = await openShell({ steps, config: { security: { approval: 'ask' } } });
  const window = await openApp('knowledge');
  const stage = await newBoard(window);
  await order(stage, 'Ask the agent', 'Plan the trip');
  const card = stage.locator('.gen-card');
  await card
    .getByRole('button', { name: /^Allow/ })
    .first()
    .click();
  // The model is asked for this step only after the three calls before it, so both files are
  // written by now.
  await held.asked;
  await loadShell(page);
  await card.getByText('The agent is working').waitFor();
  held.release();
  await card.getByText('Both are written.').waitFor();
  expect(await card.getByRole('textbox').inputValue()).toBe('');
  // The card has two results but shows one at a time. "Tent." stands only in the second file, so
  // seeing it proves that the choice in the list changed the output.
  await card.locator('.gen-output').getByText('Plan', { exact: true }).click();
  await window.locator('.board-selection-bar').getByRole('button', { name: 'Results' }).click();
  await card.locator('.board-documents').getByText('List', { exact: true }).click();
  await card.locator('.gen-output').getByText('Tent.').waitFor();

  // A card of another kind joins the finished one, so the accessibility check sees both.
  await order(stage, 'Picture', 'An owl');
  expect(await accessibilityFaults(page)).toEqual([]);
});
