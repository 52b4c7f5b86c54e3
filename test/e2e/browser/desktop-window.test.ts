/*
 * Runs the desktop program itself on a hidden screen, with the world around it played on loopback.
 * serveGateway answers logins, takes feedback and forwards chats to a scripted model; ownBrowser
 * replaces the command that opens links, and follows a login link by itself. The tests cover
 * sign-in and restart, a chat begun on a phone, the rights of the window, a second start and a
 * failed one. Where a click replaces the page, the wait for the load begins together with the
 * click, and booted comes before the new page is used.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { buffer, json } from 'node:stream/consumers';
import type { Frame, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { processesNaming } from '../../support/chromium.ts';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openApp, withOs } from '../../support/browser/shell.ts';
import { booted, hiddenScreen, observableChromium, startDesktopProgram } from '../../support/browser/desktop-window.ts';
import { tempDir, tempHome, writeTree } from '../../support/home.ts';
import { telegramPlatform } from '../../support/channels/telegram.ts';
import { loggedLines } from '../../support/logs.ts';
import { sendJson, serve } from '../../support/loopback.ts';
import { call, scriptedModel, type Step } from '../../support/model.ts';
import { needs } from '../../support/needs.ts';
import { runProgram } from '../../support/program.ts';

const KEY = 'sk-issued-by-the-gateway';

beforeEach((context) => needs(context, 'chromium', 'xvfb'));

/** A gateway that approves every login at once, takes feedback, and passes chats on to a scripted model. */
async function serveGateway(steps: Step[]) {
  const model = await scriptedModel(steps);
  const feedback: unknown[] = [];
  const { url } = await serve(async (req, res) => {
    const { pathname, searchParams } = new URL(req.url ?? '', 'http://gateway');
    // The routes below are the same with and without this prefix.
    const path = pathname.replace('/api/v1', '');
    if (path === '/auth') {
      // Sends the browser straight back to the callback with a fixed code, so nobody has to fill
      // in a form.
      return res.writeHead(302, { location: `${searchParams.get('callback_url')}?code=c` }).end();
    }
    if (path === '/auth/keys') return sendJson(res, { key: KEY });
    if (path === '/account') return sendJson(res, { data: { user_id: 'u1', nickname: 'Ada' } });
    if (path === '/ostrel/desktop/feedback') {
      feedback.push(await json(req));
      return sendJson(res, { ok: true, ticketId: 'T-7' });
    }
    // Any path not named above gets a list with the one model m1, so only chat completions go on
    // to the scripted model.
    if (path !== '/chat/completions') return sendJson(res, { data: [{ id: 'm1' }] });
    const answer = await fetch(`${model.baseURL}/chat/completions`, { method: 'POST', body: await buffer(req) });
    res.writeHead(answer.status, Object.fromEntries(answer.headers));
    // Passed on chunk by chunk, so a streamed answer stays a stream. An answer without a body
    // writes nothing.
    for await (const chunk of answer.body ?? []) res.write(chunk);
    return res.end();
  });
  return { url, feedback };
}

/** The user's own browser: a command that follows the link it is given, and notes it down. */
function ownBrowser() {
  const dir = tempDir();
  const log = join(dir, 'opened');
  // With node -e the first argument is argv[1]. The link is noted before it is fetched and a
  // failed fetch is swallowed, so links that lead nowhere are in the log too. The code stands
  // inside double quotes in the shell script below and may therefore use only single quotes
  // itself.
  const open = `require('node:fs').appendFileSync('${log}', process.argv[1] + '\\n'); fetch(process.argv[1]).catch(() => {})`;
  const script = `#!/bin/sh\nexec '${process.execPath}' -e "${open}" "$1"\n`;
  writeFileSync(join(dir, 'xdg-open'), script, { mode: 0o755 });
  // Until a first link has been opened there is no log, which reads as an empty list. After that
  // there is one entry for each line.
  const opened = () => (existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []);
  // The directory goes in front of the PATH, so this xdg-open is found before one the system may
  // have.
  return { env: { PATH: `${dir}:${process.env.PATH}`, OSTREL_DRY_OPEN: '' }, opened };
}

const usualConfig = () => ({
  browser: { executablePath: observableChromium() },
  ui: { language: 'en' },
  web: { restoreWindows: true },
});

test('a first user signs in, sends feedback, allows a tool, saves a file, restarts and closes the window', async () => {
  const gateway = await serveGateway([
    call('exec', { command: 'echo saved > note.txt' }),
    'It is written.',
    call('ostrel', { command: 'restart' }),
    'Back in a moment.',
  ]);
  const home = tempHome(usualConfig());
  const env = { ...ownBrowser().env, DISPLAY: await hiddenScreen() };
  const { page, output, ended } = await startDesktopProgram(home, env);
  // Reads the output anew at each call, so it lists the addresses printed up to that moment.
  const servers = () => output.stdout.match(/http\S+/g) ?? [];

  const setup = page.getByRole('dialog', { name: 'Welcome to VovazoRE' });
  await setup.getByRole('button', { name: 'Advanced' }).click();
  await setup.getByLabel('API address').fill(`${gateway.url}/api/v1`);
  await setup.getByRole('checkbox').check();
  const signIn = setup.getByRole('button', { name: 'Sign In with the Browser' });
  await Promise.all([page.waitForEvent('load'), signIn.dblclick()]);
  await booted(page);

  await page.getByRole('button', { name: 'Ada' }).click();
  await page.getByRole('menuitem', { name: 'Help and Feedback' }).click();
  await page.getByLabel('Description').fill('The dock is upside down');
  const picture = { name: 'shot.png', mimeType: 'image/png', buffer: await page.screenshot() };
  await page.locator('input[type=file]').setInputFiles(picture);
  await page.getByRole('img', { name: 'Screenshots 1' }).waitFor();
  await page.getByRole('button', { name: 'Send' }).click();
  await page.getByText('Reference: T-7').waitFor();
  // The picture goes in as PNG, but what arrives must begin with /9j/, which is how the first
  // bytes of a JPEG read in base64.
  expect(gateway.feedback).toMatchObject([
    { description: 'The dock is upside down', images: [{ data: expect.stringMatching(/^\/9j\//) }] },
  ]);

  const chat = chatIn(await openApp(page, 'chat'));
  await chat.say('Write it down');
  const allow = page.getByRole('dialog', { name: 'Allow This Action?' }).getByRole('button', { name: 'Allow Once' });
  // A script in the page is not the user.
  await allow.dispatchEvent('click');
  // An event made by dispatchEvent has isTrusted set to false. It must leave the request open:
  // there is no reply yet, and the button is still there for the real click.
  expect(await chat.replies.count()).toBe(0);
  await allow.click();
  await chat.answered('It is written.');
  await withOs(chat.window, (os) => os.writeText('own.txt', 'from the page'));
  // Both files are read through the page, which shows that the command and the page write to the
  // same folder. The line break comes from echo; writeText adds none.
  expect(await withOs(chat.window, (os) => Promise.all([os.readText('note.txt'), os.readText('own.txt')]))).toEqual([
    'saved\n',
    'from the page',
  ]);

  await chat.say('Restart');
  // The locator now finds the dialog for the restart. As the restart replaces the page, the load
  // is awaited here and not the model's reply.
  await Promise.all([page.waitForEvent('load'), allow.click()]);
  await booted(page);
  // Signing in and restarting each make another server. An account keeps its address, under which the browser stores.
  const [guest, ada, ...later] = servers();
  // Three addresses are expected: one before the login, another after it, and the second again
  // after the restart. Since later must equal [ada], a fourth server would fail the check.
  expect([guest !== ada, later]).toEqual([true, [ada]]);
  await page.close();
  expect(await ended).toMatchObject({ status: 0, stderr: '' });
  // Looked at only after the program has ended, by which time the file must be gone.
  expect(existsSync(join(home.dataRoot, 'web/desktop.json'))).toBe(false);
});

test('a conversation that began on a phone goes on in the window', async () => {
  let heard = '';
  const gateway = await serveGateway([
    call('exec', { command: 'echo Quay Street > report.md' }),
    call('send_file', { path: 'report.md' }),
    'Here it is.',
    ({ messages }) => {
      // Keeps what the model was sent for the question asked in the window, to be compared at the
      // end.
      heard = JSON.stringify(messages);
      return 'It is in your chats.';
    },
  ]);
  const phone = await telegramPlatform();
  const plugins = { telegram: { enabled: true, botToken: phone.token, baseUrl: phone.url } };
  const home = tempHome({ ...usualConfig(), plugins });
  const { page } = await startDesktopProgram(home, { ...ownBrowser().env, DISPLAY: await hiddenScreen() });
  const setup = page.getByRole('dialog', { name: 'Welcome to VovazoRE' });
  await setup.getByRole('button', { name: 'Advanced' }).click();
  await setup.getByLabel('API address').fill(`${gateway.url}/api/v1`);
  await setup.getByRole('checkbox').check();
  await Promise.all([
    page.waitForEvent('load'),
    setup.getByRole('button', { name: 'Sign In with the Browser' }).click(),
  ]);
  await booted(page);

  phone.say({ text: 'Hello' });
  // Waits for a notification with six digits in a row, which is the pairing code. While there is
  // no match the function gives undefined, and the wait goes on.
  const code = await page.waitForFunction(
    () => /\d{6}/.exec(shell.store.notifications.map(({ body }) => body).join(' '))?.[0],
  );
  phone.say({ text: await code.jsonValue() });
  await expect.poll(() => phone.texts().at(-1)).toContain('Paired');
  phone.say({ text: 'Send me the report' });
  // The request for consent comes to the phone as a message that names the command, and the answer
  // yes lets it run. The file then follows without a second question.
  await expect.poll(() => phone.texts().at(-1)).toContain('echo Quay Street');
  phone.say({ text: 'yes' });
  await expect.poll(() => phone.texts().at(-1)).toBe('Here it is.');
  expect(phone.calls.find(({ method }) => method === 'sendDocument')).toMatchObject({
    document: { name: 'report.md', text: 'Quay Street\n' },
  });

  const chat = chatIn(await openApp(page, 'chat'));
  await chat.window.getByRole('button', { name: /Telegram/ }).click();
  await chat.window.locator('.side-main', { hasText: '· Telegram' }).click();
  await chat.replies.getByText('Here it is.').waitFor();
  await chat.say('Where do I find it later?');
  await chat.answered('It is in your chats.');
  // The question was typed in the window, yet the model must also have been sent the phone's
  // message. A new conversation would not contain it.
  expect(heard).toContain('Send me the report');
});

test('the window keeps to the shell, whose rights go to nobody else', async () => {
  const authorizations = new Set<string | undefined>();
  const stranger = await serve((req, res) => {
    // Notes the header of each plain request, or undefined where there is none, so that a header
    // added on the way would show up as a further value.
    authorizations.add(req.headers.authorization);
    // The page's fetch carries an authorization header, so the browser asks beforehand whether
    // that is allowed. The header has to be named, because a wildcard does not cover it; otherwise
    // the fetch itself would never arrive.
    const welcome = { 'access-control-allow-origin': '*', 'access-control-allow-headers': 'authorization' };
    res.writeHead(200, { 'content-type': 'text/html', ...welcome }).end('<title>Elsewhere</title>');
  });
  // A WebSocket arrives as an upgrade and not as a request, so its headers are noted separately
  // before the connection is closed.
  stranger.server.on('upgrade', ({ headers }: IncomingMessage, socket) => {
    authorizations.add(headers.authorization);
    socket.end();
  });
  const home = tempHome(usualConfig());
  const { env, opened } = ownBrowser();
  const { page, context, ended } = await startDesktopProgram(home, { ...env, DISPLAY: await hiddenScreen() });
  await booted(page);
  const shell = page.url();
  /** What the server says to a page that asks for the system's state, whether the page may see that or not. */
  async function stateFor(asking: Page | Frame): Promise<number> {
    const url = `${shell}api/state`;
    // The status is read from the browser context, because a page of another origin cannot see it
    // in a no-cors response. The wait is set up before the fetch, so a fast answer is not missed.
    const answer = context.waitForEvent('response', (response) => response.url() === url);
    await asking.evaluate((address) => void fetch(address, { mode: 'no-cors' }), url);
    return (await answer).status();
  }

  expect(await stateFor(page)).toBe(200);
  // Reaches the other origin in three ways: a fetch with a header of its own, a WebSocket and a
  // frame.
  await page.evaluate((url) => {
    void fetch(url, { headers: { authorization: 'mine' } });
    Object.assign(globalThis, { line: new WebSocket(url.replace('http', 'ws')) });
    document.body.append(Object.assign(document.createElement('iframe'), { src: url }));
  }, stranger.url);
  const guest = () => page.frames().find((frame) => frame.url().startsWith(stranger.url));
  await expect.poll(guest).toBeDefined();
  // Should the frame have gone, the shell would be asked in its place, and its 200 would fail the
  // check.
  expect(await stateFor(guest() ?? page)).toBe(403);
  // Only the page's own header and no header at all may have arrived. Values stay in the set, so a
  // third one could not be missed by polling late.
  await expect.poll(() => authorizations).toEqual(new Set([undefined, 'mine']));

  // A second window of the shell's own is let in, but without its rights.
  const [second] = await Promise.all([context.waitForEvent('page'), page.evaluate(() => void open('/ws_events.js'))]);
  await second.waitForLoadState();
  // This page has the shell's origin but not its authorization, hence 401, where the foreign frame
  // got 403.
  expect(await stateFor(second)).toBe(401);
  await second.close();

  // The shell of before may still be there when the page that took its place is asked for.
  const left = page.waitForEvent('framenavigated', (frame) => frame.url().startsWith('blob:'));
  // Tries three ways to leave the shell: another origin, a plain file of its own server and a
  // document made in the page. The entry blob: only marks the last case, whose real address has to
  // be created inside the page.
  for (const address of [stranger.url, `${shell}ws_events.js`, 'blob:']) {
    await page.evaluate((url) => {
      location.href = url === 'blob:' ? URL.createObjectURL(new Blob(['<title>Not the shell</title>'])) : url;
    }, address);
  }
  await left;
  await booted(page);
  expect(page.url()).toBe(shell);

  // A shell that read this link as code would split it at the & and expand $HOME. It has to reach
  // the log unchanged.
  const link = `${stranger.url}/terms?a=1&b=$HOME`;
  await page.evaluate((url) => void open(url, '_blank', 'noopener'), link);
  await expect.poll(opened).toEqual([link]);
  // A further page may be refused at once or closed afterwards. Either will do, as long as one
  // page is left.
  await context.newPage().catch(() => {});
  await expect.poll(() => context.pages().length).toBe(1);

  const captured = page.evaluate(async () => {
    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, preferCurrentTab: true } as object);
    return stream.getTracks().map((track) => track.kind);
  });
  expect(await captured).toEqual(['video']);
  const quit = page.getByRole('button', { name: 'Decline and Quit' });
  // The window often goes before it has acknowledged the click.
  const [end] = await Promise.all([ended, quit.click().catch(() => {})]);
  expect(end).toMatchObject({ status: 0 });
});

test('a second start shows the first, and one that was killed leaves nothing in the way', async () => {
  const home = tempHome(usualConfig());
  const env = { DISPLAY: await hiddenScreen() };
  const first = await startDesktopProgram(home, env);
  const [, address] = await first.printed(/listening at (\S+)/);
  // With the same home, the second start must end at once with status 0 and print nothing. Its
  // arguments turn up in the log as one event.
  expect(await runProgram(home, ['desktop', 'again'], { env })).toMatchObject({ status: 0, stdout: '', stderr: '' });
  const logs = join(home.dataRoot, 'logs/desktop');
  const launches = () => loggedLines(logs).filter(({ event }) => event === 'desktop.second_instance');
  expect(launches()).toMatchObject([{ detail: { args: 'desktop,again' } }]);

  // SIGKILL gives the program no chance to tidy up. The next start waits until no process names
  // the profile, so it meets only what was left on disk, and it must come up at the same address.
  first.child.kill('SIGKILL');
  await expect.poll(() => processesNaming(first.profile)).toEqual([]);
  const next = await startDesktopProgram(home, env);
  expect((await next.printed(/listening at (\S+)/))[1]).toBe(address);
  await next.stop('SIGTERM');
  await expect.poll(() => processesNaming(first.profile)).toEqual([]);
});

test('what keeps the server from starting stands in the window, or in the terminal when there is none', async () => {
  const home = tempHome(usualConfig());
  const { page, output, stop } = await startDesktopProgram(home, { DISPLAY: await hiddenScreen() });
  await booted(page);
  // The restart request makes the running program start its server again, this time with a config
  // that keeps it from starting.
  writeTree(home.dir, {
    '.ostrel/config.json': JSON.stringify({ security: { sandbox: 'none' } }),
    '.ostrel/data/run/desktop/restart-request.json': '{"force":true}',
  });
  const reason = page.getByRole('alert').getByText('security.sandbox');
  await reason.waitFor();
  // The reason has to be there after a reload too, so it cannot be a message that is shown only
  // once.
  await page.reload();
  await reason.waitFor();
  // Only the first server got as far as listening; the one after the restart must not have printed
  // the line.
  expect(output.stdout.match(/listening/g)).toHaveLength(1);
  expect(existsSync(join(home.dataRoot, 'web/desktop.json'))).toBe(false);
  await stop();

  // Both display variables are empty, so there is no screen to open a window on. The dot in the
  // pattern stops at line breaks, so the message must be a single line.
  const { status, stderr } = await runProgram(home, ['desktop'], { env: { DISPLAY: '', WAYLAND_DISPLAY: '' } });
  expect([status, stderr]).toEqual([1, expect.stringMatching(/^ostrel: There is no screen here.*\n$/)]);
});
