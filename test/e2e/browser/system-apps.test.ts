/*
 * Drives the sessions app and the system app against a running server. The first test makes its
 * own chats by running saved tasks over the socket, then finds, exports and deletes one through
 * the window. The second visits each section of the system app and finally has the program
 * restart, which ends the server process, so nothing may follow that needs the server.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { endBackgroundServer } from '../../support/background-server.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { SERVER_AWAY } from '../../support/browser/page.ts';
import { openShell } from '../../support/browser/shell.ts';

test('conversations are found, exported and deleted', async () => {
  const { page, openApp } = await openShell({ steps: [{ text: 'Paris.' }, { text: 'Rome.' }] });
  await page.evaluate(async () => {
    for (const [name, prompt] of Object.entries({ France: 'Capital of France?', Italy: 'Capital of Italy?' })) {
      // There is no such day, so the task never comes due by itself.
      const task = { name, prompt, schedule: '0 0 30 2 *' };
      const saved = await shell.wsRequest({ op: 'task_save', task });
      if (saved.e !== 'task_saved') throw new Error(saved.e);
      await shell.wsRequest({ op: 'task_run', id: saved.task.id });
      const isRunning = async () => {
        const answer = await shell.wsRequest({ op: 'task_list' });
        return answer.e === 'tasks' && answer.runningId !== null;
      };
      // The tasks must run one after the other. The model gives its prepared answers in order, so
      // France gets 'Paris.' and Italy gets 'Rome.', which the export is checked for.
      while (await isRunning()) await new Promise((resolve) => setTimeout(resolve, 50));
    }
  });
  const sessions = await openApp('sessions');
  const rows = sessions.getByRole('article');
  await expect.poll(() => rows.count()).toBe(2);
  await sessions.getByRole('searchbox').fill('italy');
  await expect.poll(() => rows.count()).toBe(1);
  expect(await accessibilityFaults(page)).toEqual([]);

  await rows.hover();
  // The wait for the download starts before the click, or a quick download could be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    rows.getByRole('button', { name: 'Export Markdown' }).click(),
  ]);
  expect(readFileSync(await download.path(), 'utf8')).toContain('Rome.');
  await rows.click({ button: 'right' });
  await page.getByText('Delete chat').click();
  await page.locator('.sys-dialog-mask').getByRole('button', { name: 'OK' }).click();
  // The search for 'italy' still holds after the deletion, so the list is empty until the filter
  // is cleared and the other chat shows again.
  await sessions.getByText('No matching sessions').waitFor();
  await sessions.getByRole('button', { name: 'Clear filters' }).click();
  await expect.poll(() => rows.count()).toBe(1);
});

test('the system app shows what runs, and restarts the program', async () => {
  const { page, server, openApp } = await openShell({
    expectedErrors: [SERVER_AWAY],
  });
  endBackgroundServer();
  const system = await openApp('system');
  for (const name of ['Overview', /^Processes/, 'Sessions', 'Components', 'Health']) {
    await system.getByRole('navigation').getByRole('button', { name }).click();
    // The heading must match the chosen section before the check, which would otherwise look at
    // the section before it.
    await system.getByRole('heading', { level: 1, name }).waitFor();
    expect(await accessibilityFaults(page), String(name)).toEqual([]);
  }
  await system.getByRole('button', { name: 'Request restart' }).click();
  await page.locator('.sys-dialog-mask').getByRole('button', { name: 'OK' }).click();
  // The process must end by itself with status 0, not by a crash.
  expect((await server.ended).status).toBe(0);
});
