/*
 * Binds WeChat through the channel settings while a gateway run by the test answers the plugin
 * with statuses the test queues. The order carries the test: a scan, a request for a number, the
 * confirmation, one answered message, and then an expiry that has to bring the code back.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openShell } from '../../support/browser/shell.ts';
import { rorevurGateway } from '../../support/channels/rorevur.ts';
import { writeTree } from '../../support/home.ts';

test('WeChat is bound from the settings, with a number on the way, and again when its session expires', async () => {
  const gateway = await rorevurGateway();
  const { page, home, openApp } = await openShell({
    steps: ['Hello from the agent'],
    config: { plugins: { 'wechat-rorevur': { loginUrl: gateway.url } } },
  });
  const settings = await openApp('settings');
  await settings.getByRole('button', { name: 'Channels', exact: true }).click();
  await settings.getByRole('switch', { name: 'WeChat' }).click();
  await settings.getByRole('button', { name: 'WeChat' }).click();
  const code = settings.locator('.channel-code');
  await code.waitFor();

  gateway.statuses.push({ status: 'scaned' }, { status: 'need_verifycode' });
  await page.getByText('Your phone shows a number').first().waitFor();
  // The number is handed over as a file, written before another `need_verifycode` is queued. The
  // poll below then waits for a request carrying `verify_code=42`.
  writeTree(join(home.dataRoot, 'plugins/wechat-rorevur'), { 'verify_code.txt': '42' });
  gateway.statuses.push({ status: 'need_verifycode' });
  await expect.poll(() => gateway.requests.join()).toContain('verify_code=42');
  gateway.confirm();
  await code.waitFor({ state: 'detached' });
  gateway.say('Hi');
  await expect.poll(gateway.texts).toEqual(['Hello from the agent']);

  gateway.expire();
  // The code was detached after the confirmation, so it must be drawn afresh here, with no further
  // click in the settings.
  await code.waitFor();
});
