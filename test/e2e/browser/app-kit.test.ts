/*
 * Builds an app from a fixture folder into the data directory of a shell that is already running,
 * then presses two of its buttons in a browser. The scripted model first calls for a command, then
 * gives the text that the app has to show.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { buildApp } from '../../../scripts/build/apps.ts';
import { openShell } from '../../support/browser/shell.ts';
import { call } from '../../support/model.ts';

test('an app made from the kit has texts, a service, and an agent whose questions reach the user', async () => {
  const { page, openApp, home } = await openShell({
    steps: [call('exec', { command: 'curl http://127.0.0.1:9/market' }), 'Back from the market.'],
  });
  await buildApp(join(import.meta.dirname, 'fixtures/errand'), join(home.dataRoot, 'apps/errand'));
  // The app arrives after the shell has started, so it can be opened once the shell's store lists
  // it.
  await page.waitForFunction(() => shell.store.apps.some(({ name }) => name === 'errand'));
  const window = await openApp('errand');
  const outcome = window.locator('output');
  const allow = () => page.getByRole('button', { name: 'Allow Once' }).click();

  await window.getByRole('button', { name: 'Turn round' }).click();
  await allow();
  await expect.poll(() => outcome.textContent()).toBe('to the market');

  await window.getByRole('button', { name: 'Go to market' }).click();
  await allow();
  await expect.poll(() => outcome.textContent()).toBe('Back from the market.');
});
