/*
 * Tests the feedback form and the update dialogs of a desktop shell against a scripted support
 * service. openHostedShell starts a server with that service, loads the shell and marks it as a
 * desktop one. Requests are recorded in order and answered from a queue for each action, so a test
 * settles beforehand which attempt fails. The checks cover both what the user sees and what was
 * asked of the service.
 */
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell } from '../../support/browser/shell.ts';
import { startServer } from '../../support/server.ts';

/** The shell of a desktop host whose support service answers from `replies`, action by action. */
async function openHostedShell(replies: Record<string, unknown[]>) {
  const requests: Record<string, unknown>[] = [];
  const desktopSupport = {
    status: () => ({ update: { phase: 'idle' }, buildChannel: '', kernelVersion: '' }),
    handle(_client: object, request: Record<string, unknown>) {
      // Recorded before it is answered, so a refused request counts too.
      requests.push(request);
      // Takes the next reply from the front of the caller's own array. A null, a used-up list and
      // an action without a list all end in the refusal: [null, preview] fails once and then
      // answers.
      const reply = replies[String(request.action)]?.shift();
      if (!reply) throw new Error('refused');
      return reply;
    },
  };
  const { origin, token } = await startServer({
    config: { web: { restoreWindows: true } },
    options: () => ({ desktopSupport }),
  });
  const page = await openPage({ reducedMotion: 'reduce' });
  await loadShell(page, `${origin}/?token=${token}`);
  // Changes only the store of the loaded page, so it has to come after the load.
  await page.evaluate(() => Object.assign(shell.store.setup ?? {}, { desktop: true }));

  async function fromAccountMenu(name: string): Promise<void> {
    await page.getByRole('button', { name: 'Account' }).click();
    await page.getByRole('menuitem', { name }).click();
  }

  return { page, requests, fromAccountMenu };
}

test('feedback goes out with its screenshot redrawn, and survives a failed attempt', async () => {
  const preview = { id: 'p', payload: {}, destination: 'https://support.test' };
  const { page, requests, fromAccountMenu } = await openHostedShell({
    preview: [null, preview],
    submit: [{ ticketId: 'T-7' }],
  });
  const png = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 });
    return canvas.toDataURL().split(',')[1] ?? '';
  });
  const shot = { name: 'shot.png', mimeType: 'image/png', buffer: Buffer.from(png, 'base64') };

  await fromAccountMenu('Help and Feedback');
  await page.getByLabel('Description').fill('The dock is upside down');
  await page.locator('input[type=file]').setInputFiles([shot, { ...shot, mimeType: 'image/gif' }]);
  await page.getByRole('alert').getByText('Couldn’t add that').waitFor();
  await page.locator('input[type=file]').setInputFiles(shot);
  const thumbnail = page.getByRole('img', { name: 'Screenshots 1' });
  // The picture 4000 wide must come back 1600 wide. It polls because naturalWidth is 0 until the
  // image has loaded.
  await expect.poll(() => thumbnail.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1600);
  expect(await accessibilityFaults(page)).toEqual([]);

  // This attempt meets the null in the preview queue. The next one gets the preview and submits it
  // under its id.
  await page.getByRole('button', { name: 'Send' }).click();
  await page.getByRole('alert').getByText('could not be sent').waitFor();
  await page.getByRole('button', { name: 'Send' }).click();
  await page.getByText('Reference: T-7').waitFor();
  // The refused request is left out, and exactly two must remain, since the lengths of the arrays
  // are compared as well. A PNG went in and a JPEG has to go out.
  expect(requests.slice(1)).toMatchObject([
    { description: 'The dock is upside down', includeDiagnostics: false, images: [{ mime: 'image/jpeg' }] },
    { action: 'submit', id: 'p', confirmed: true },
  ]);
});

test('an update is downloaded and installed only with consent', async () => {
  const at = (phase: string) => ({ updateConfigured: true, updateSupported: true, update: { phase, version: '2.0' } });
  // Each visit from the menu uses one status and one check, and the third status reports ready
  // after the download. There is no list for install, so it is refused, and that is the failure
  // shown at the end.
  const { page, requests, fromAccountMenu } = await openHostedShell({
    status: [at('idle'), at('available'), at('ready')],
    check: [at('available'), at('available')],
    download: [at('downloading')],
  });
  const answer = (name: string) => page.getByRole('dialog').getByRole('button', { name }).click();

  await fromAccountMenu('Check for Updates');
  await answer('Later');
  await fromAccountMenu('Check for Updates');
  await answer('Download');
  await answer('Restart and Install');
  await page.getByText('The update did not go through').waitFor();
  // After the first check comes another status and no download, so Later has started nothing.
  expect(requests.map(({ action }) => action).join(' ')).toBe('status check status check download status install');
  await page.getByText('Downloading the update').waitFor({ state: 'detached' });
});
