/*
 * Drives the scheduler window in a real browser, once for a timed task and once for an event hook.
 * Each test goes from the empty list through the form to a card, runs that card by hand, and opens
 * it to look at what is stored. The steps build on each other, as the card that the form leaves
 * behind is the one that is run later. The accessibility check is repeated as new views and
 * dialogs come up.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell } from '../../support/browser/shell.ts';

test('a task from the form runs, and its history opens', async () => {
  // The scripted step holds the words that the card has to show once the run has succeeded.
  const { page, openApp } = await openShell({ steps: [{ text: 'All is quiet.' }] });
  const tasks = await openApp('tasks');
  await tasks.getByText('No scheduled tasks').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await tasks.getByRole('button', { name: /^Every 30m/ }).click();
  const form = page.getByRole('dialog', { name: 'New task' });
  await form.getByText('Every 30 minutes · Next soon').waitFor();
  await form.getByRole('radio', { name: 'Weekly' }).click();
  // Clicking Mon takes that day away and leaves Tuesday to Friday at 09:00. The dialog later shows
  // the same choice as 0 9 * * 2,3,4,5: minute 0, hour 9, weekdays 2 to 5.
  await form.getByRole('button', { name: 'Mon' }).click();
  await form.getByText('Tue, Wed, Thu, Fri 09:00').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  // What was typed is not thrown away unasked.
  await form.getByLabel('Instruction').fill('Look whether all is quiet');
  await page.keyboard.press('Escape');
  // Cancel answers the question raised by Escape and keeps the form, so Control+Enter can still
  // submit it.
  await page.locator('.sys-dialog-mask').getByRole('button', { name: 'Cancel' }).click();
  await page.keyboard.press('Control+Enter');

  // No step types this name, so it has to come with the template that opened the form.
  const card = tasks.getByRole('article').filter({ hasText: 'Log ERROR watch' });
  await card.getByRole('button', { name: 'Run now' }).click();
  await card.getByText('Succeeded').waitFor();
  await card.getByText('All is quiet.').waitFor();
  await card.getByRole('button', { name: 'Log ERROR watch' }).click();
  await page.getByRole('dialog', { name: 'Log ERROR watch' }).getByText('0 9 * * 2,3,4,5').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Escape');
  await card.getByRole('button', { name: 'Conversations of its runs' }).click();
  await page.locator('.session-row .li-sub', { hasText: 'Log ERROR watch' }).waitFor();
});

test('a hook from the form runs a command, whose failure is none of the window’s', async () => {
  const { page, workspace, openApp } = await openShell();
  const tasks = await openApp('tasks');
  await tasks.getByRole('tab', { name: 'Hooks' }).click();
  await tasks.getByText('No event hooks').waitFor();
  await page.keyboard.press('Control+Shift+N');
  const form = page.getByRole('dialog', { name: 'New hook' });
  const event = form.getByLabel('Event', { exact: true });
  await event.selectOption('os.stop');
  expect(await form.getByRole('radio', { name: 'Notification' }).isDisabled()).toBe(true);
  await event.selectOption('task.end');
  // The command leaves a file and then ends with a failure, so that having run and having failed
  // can be told apart.
  await form.getByLabel(/^Shell command/).fill('touch ran; false');
  expect(await accessibilityFaults(page)).toEqual([]);
  // Permission is asked for twice, on saving the hook and again on running it.
  const allow = () => page.getByRole('button', { name: 'Allow Once' }).click();
  await form.getByRole('button', { name: 'Save' }).click();
  await allow();
  const card = tasks.getByRole('article').filter({ hasText: 'touch ran' });
  await card.getByRole('button', { name: /^Run now/ }).click();
  await allow();
  await card.getByText('Failed', { exact: true }).waitFor();
  // The failure belongs on the card; the window itself must not count as broken.
  expect(await page.evaluate(() => shell.store.windows[0]?.appError)).toBe(null);
  expect(existsSync(join(workspace, 'ran'))).toBe(true);
  await card.getByRole('button', { name: /^touch ran/ }).click();
  await page.getByRole('dialog').getByText('by hand').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
});
