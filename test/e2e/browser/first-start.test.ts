/*
 * Sets up a model provider from an empty home, through the dialog that greets a new user: once
 * with a pasted key and once by signing in. A local gateway plays the provider, with its login as
 * well as its models, and `pointAtGateway` types its address into the dialog. Both tests finish by
 * reading the configuration file, so they check what was saved and not merely what was shown.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell } from '../../support/browser/shell.ts';
import { tempHome } from '../../support/home.ts';
import { sendJson, serve } from '../../support/loopback.ts';
import { startWebProgram } from '../../support/program.ts';

const KEY = 'sk-the-right-key';

/** A gateway that approves every login at once, and whose models answer to one key. */
function serveGateway() {
  // The order matters: the two login paths come before the check of the key, because someone who
  // is signing in has none yet. Whatever comes after that check needs the exact key.
  return serve((req, res) => {
    const { pathname, searchParams } = new URL(req.url ?? '', 'http://gateway');
    if (pathname === '/auth')
      return res.writeHead(302, { location: `${searchParams.get('callback_url')}?code=c` }).end();
    if (pathname.endsWith('/auth/keys')) return sendJson(res, { key: KEY });
    if (req.headers.authorization !== `Bearer ${KEY}`) return sendJson(res, { error: { message: 'bad key' } }, 401);
    if (!pathname.endsWith('/chat/completions')) return sendJson(res, { data: [] });
    // One chunk carries both the text and the finish reason, and the end marker follows, so a
    // trial message is answered in a single write.
    const chunk = { choices: [{ index: 0, delta: { content: 'Hello' }, finish_reason: 'stop' }] };
    return res
      .writeHead(200, { 'content-type': 'text/event-stream' })
      .end(`data: ${JSON.stringify(chunk)}\n\ndata: [DONE]\n\n`);
  });
}

async function startFromEmptyHome() {
  const home = tempHome();
  const [gateway, server, page] = await Promise.all([
    serveGateway(),
    startWebProgram(home),
    openPage({ reducedMotion: 'reduce' }),
  ]);
  await loadShell(page, server.url);
  const setup = page.getByRole('dialog', { name: 'Welcome to VovazoRE' });

  async function pointAtGateway(): Promise<void> {
    await setup.getByRole('button', { name: 'Advanced' }).click();
    await setup.getByLabel('API address').fill(`${gateway.url}/api/v1`);
  }

  return { page, setup, pointAtGateway, savedConfig: () => readFileSync(home.configFile, 'utf8') };
}

test('a pasted key sets up a provider, once it has a model and works', async () => {
  const { page, setup, pointAtGateway, savedConfig } = await startFromEmptyHome();
  // Waits for whatever message follows the click, so it serves for the complaints and for the
  // success at the end.
  async function connect(complaint: string): Promise<void> {
    await setup.getByRole('button', { name: 'Connect', exact: true }).click();
    await page.getByText(complaint).waitFor();
  }

  await setup.getByRole('button', { name: 'OpenAI' }).click();
  await connect('Enter an API key.');
  await setup.getByLabel('API key').fill('sk-wrong');
  await connect('Enter the name of a model.');
  await setup.getByLabel('Model').fill('small');
  await pointAtGateway();
  await connect('That didn’t work.');
  expect(await accessibilityFaults(page)).toEqual([]);

  // The spaces around the key must be trimmed: the gateway compares the whole header, and the file
  // below has to hold the bare key.
  await setup.getByLabel('API key').fill(` ${KEY} `);
  await connect('You’re all set');
  expect(await setup.count()).toBe(0);
  expect(savedConfig()).toContain('"defaultModel": "openai/small"');
  expect(savedConfig()).toContain(`"apiKey": "${KEY}"`);
});

test('signing in through the browser needs no key, and a cancelled attempt leaves the other providers open', async () => {
  const { page, setup, pointAtGateway, savedConfig } = await startFromEmptyHome();
  const link = setup.getByRole('link', { name: 'Open the sign-in page' });
  const signIn = () => setup.getByRole('button', { name: 'Sign In with the Browser' }).click();
  await pointAtGateway();

  await signIn();
  // Keeps the address of the first attempt, which choosing another provider cancels. It is asked
  // for later, when a second attempt is open, and must then answer 410, meaning gone.
  const abandoned = (await link.getAttribute('href')) ?? '';
  await setup.getByRole('button', { name: 'DeepSeek' }).click();
  await setup.getByLabel('API key').waitFor();
  await setup.getByRole('button', { name: 'Kessam' }).click();
  await setup.getByRole('radio', { name: 'Sign in', exact: true }).click();
  await setup.getByRole('button', { name: 'Advanced' }).click();
  await pointAtGateway();

  await signIn();
  await link.waitFor();
  expect((await fetch(abandoned)).status).toBe(410);
  // The gateway sends the browser straight back to the callback with a code, and the program can
  // exchange that for the key without anyone typing it.
  await link.click();
  await page.getByText('You’re all set').waitFor();
  // No model was named in this test, so only the provider in front of the slash is checked.
  expect(savedConfig()).toContain('"defaultModel": "kessam/');
});
