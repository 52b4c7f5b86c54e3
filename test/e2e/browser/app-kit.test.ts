import { join } from 'node:path';
import { expect, test } from 'vitest';
import { buildApp } from '../../../scripts/build/apps.ts';
import { openShell } from '../../support/browser/shell.ts';

test('an app made from the kit has texts and a service', async () => {
  const { page, openApp, home } = await openShell();
  await buildApp(join(import.meta.dirname, 'fixtures/errand'), join(home.dataRoot, 'apps/errand'));
  await page.waitForFunction(() => shell.store.apps.some(({ name }) => name === 'errand'));
  const window = await openApp('errand');
  const outcome = window.locator('output');

  await window.getByRole('button', { name: 'Turn round' }).click();
  await expect.poll(() => outcome.textContent()).toBe('to the market');
});
