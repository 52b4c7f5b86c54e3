import { beforeEach, expect, test } from 'vitest';
import type { AppVerifyResult } from '../../../src/common/app-verify.ts';
import { appJsTemplate } from '../../../src/features/app-package/skeleton.ts';
import { openShell } from '../../support/browser/shell.ts';
import { needs } from '../../support/needs.ts';

beforeEach((context) => needs(context, 'chromium'));

test('a new app passes verification, counts, says so, and asks the agent', async () => {
  const { page, openApp } = await openShell({
    steps: ['**Done**'],
    config: { ui: { language: 'en' } },
    apps: { starter: appJsTemplate('My "first" app') },
  });
  const { ok, selfTest } = await page.evaluate<AppVerifyResult>('__ostrelVerify("starter", {})');
  expect([ok, selfTest?.cases?.map(({ name }) => name)]).toEqual([true, ['storage', 'ask-mock']]);

  const window = await openApp('starter');
  await window.getByRole('button', { name: '+1' }).click();
  await page.locator('.toast', { hasText: 'Count saved: 1' }).filter({ hasText: 'My "first" app' }).waitFor();

  expect(await window.getByRole('button', { name: 'Send', exact: true }).isDisabled()).toBe(true);
  await window.locator('.ask-row input').fill('Do it');
  await page.keyboard.press('Enter');
  await window.locator('.answer strong', { hasText: 'Done' }).waitFor();
});
