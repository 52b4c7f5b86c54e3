/*
 * Tests the shell as the host of users' apps, from mounting and closing to failures, services,
 * languages, reconnection and recovery. The pages run against a real server, and most tests start
 * with `openShell`, which sets up the apps, files and model answers. Where the order of events is
 * what matters, the test holds requests back and lets them go itself. Errors that a test provokes
 * are announced as `expectedErrors`.
 */
import { readFileSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import { join } from 'node:path';
import type { Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell, startShellServer, withOs } from '../../support/browser/shell.ts';
import { whenDone } from '../../support/lifetime.ts';
import { type Loopback, serve } from '../../support/loopback.ts';
import { startWebProgram } from '../../support/program.ts';

const notes = readFileSync(new URL('fixtures/showcase-app.js', import.meta.url), 'utf8');

test("a user's app mounts in its shadow root, asks the agent, calls tools and keeps data", async () => {
  const { page, openApp, workspace } = await openShell({
    apps: { notes },
    files: { 'todo.md': 'milk' },
    steps: ['Buy milk.'],
  });
  const window = await openApp('notes');
  await window.getByText('Clicked 0').click();
  await window.getByText('Clicked 1').waitFor();
  // A search from the document does not enter shadow roots, so null means that the app's markup is
  // kept apart from the shell's.
  expect(await page.evaluate(() => document.querySelector('.page'))).toBeNull();

  const results = await withOs(window, async (os) => {
    await os.storage.set('count', 3);
    const { text: listing } = await os.invoke('list_dir', { path: '.' });
    // The stored count is read back after another call has gone to the server in between.
    return [await os.storage.get('count'), listing, (await os.ask('What is left to do?')).text];
  });
  expect(results).toEqual([3, expect.stringContaining('todo.md'), 'Buy milk.']);

  const { path = '', width } = await withOs(window, (os) => os.capture({ includeChrome: true }));
  // A PNG file begins with one byte that is no letter, followed by `PNG`, so the bytes from 1 up
  // to 4 are compared.
  expect([readFileSync(join(workspace, path)).toString('latin1', 1, 4), width >= 560]).toEqual(['PNG', true]);
});

test("the guide's example works as printed, in one window even after a double click", async () => {
  const guide = readFileSync(new URL('../../../docs/apps.md', import.meta.url), 'utf8');
  // Takes the first block of a language out of the guide: what follows its opening fence, up to
  // the next closing one. With no such block the result is empty, and the app could not work.
  const block = (language: string) => guide.split(`\`\`\`${language}\n`)[1]?.split('\n```')[0] ?? '';
  const haiku = { code: block('js'), files: { 'SKILL.md': block('markdown') } };
  const { page } = await openShell({ apps: { haiku }, steps: ['A frog jumps in'] });

  // The double click could ask for two windows. The list at the end must hold a single one, with
  // the size that the example asks for.
  await page.locator('[data-icon-key=haiku]').dblclick();
  await page.getByLabel('Topic').fill('frogs');
  await page.keyboard.press('Enter');
  await page.getByText('A frog jumps in').waitFor();
  expect(await page.evaluate(() => shell.store.windows.map(({ w, h }) => [w, h]))).toEqual([[420, 320]]);
});

test('an app exchanges bytes and control messages with its service', async () => {
  // The service sends bytes back as they are, but renames `resize` to `resized`, so the answer
  // cannot be mistaken for an echo of the control message.
  const service = `export default ({ createService }) => {
    const service = createService();
    service.onData((channel, bytes) => service.send(channel, bytes));
    service.onCtrl((channel, { resize }) => service.ctrl(channel, { resized: resize }));
  };`;
  const { openApp, page } = await openShell({
    apps: { echo: { code: 'export default { mount() {} };', files: { 'service.js': service } } },
  });
  // Not awaited yet: opening the service waits for the permission that the test gives below, and
  // awaiting here would block for good.
  const listening = withOs(await openApp('echo'), async (os) => {
    const channel = await os.service.open('echo');
    // Both listeners are in place before anything is sent, so a quick reply cannot be missed.
    const replies = Promise.all([new Promise(channel.onData), new Promise(channel.onCtrl)]);
    channel.send('héllo');
    channel.ctrl({ resize: { cols: 80 } });
    const [bytes, message] = await replies;
    channel.close();
    // The accented letter takes two bytes in UTF-8, so decoding it checks that the bytes arrive
    // unchanged. If they are not bytes, `text` is false and the comparison fails.
    const text = bytes instanceof Uint8Array && new TextDecoder().decode(bytes);
    return [text, message, await os.service.open('absent').catch(String)];
  });
  await page.getByRole('button', { name: 'Allow Once' }).click();
  expect(await listening).toMatchObject(['héllo', { resized: { cols: 80 } }, 'Error: service not found: absent']);
});

test("the page's language is the one that it shows, also in the title of an empty chat", async () => {
  const { page, openApp } = await openShell();
  const language = () => page.getAttribute('html', 'lang');
  expect(await language()).toBe('en');
  await openApp('chat');
  const title = () => page.evaluate(() => shell.store.windows[0]?.title);
  await expect.poll(title).toBe('New chat');
  // Sets the state directly, so the test is about what the page makes of it and not about how a
  // language is saved.
  await page.evaluate(() => Object.assign(shell.store, { languageConfigured: 'zh-CN', language: 'zh-CN' }));
  expect(await language()).toBe('zh-CN');
  // The title of the open chat has to follow as well, although the window was opened while the
  // language was English.
  await expect.poll(title).toBe('新对话');
});

test('a socket that comes while the boot is asking over HTTP does not make it boot twice', async () => {
  const [{ server }, page] = await Promise.all([
    startShellServer({ config: { web: { restoreWindows: false } } }),
    openPage(),
  ]);
  // Resolves with the held request for the state, so the test knows that it has been made and
  // decides when it is answered.
  const asked = Promise.withResolvers<Route>();
  await page.route('**/api/state*', asked.resolve);
  // The socket is connected only once the request is under way, which forces the order that the
  // test is about.
  await page.routeWebSocket(/\/ws/, async (socket) => {
    await asked.promise;
    socket.connectToServer();
  });
  await loadShell(page, server.url);
  // Closing the window while the request is still held leaves a desktop where a second boot would
  // show itself by a new window.
  await page.getByRole('button', { name: 'Close window' }).click();

  // The wait is set up before the request is let go, or a quick answer could be over before anyone
  // listens.
  const answered = page.waitForEvent('requestfinished', (request) => request.url().includes('/api/state'));
  await (await asked.promise).continue();
  await answered;
  // A round trip over the socket gives the page time to act on the answer before the windows are
  // counted.
  await page.evaluate(() => shell.wsRequest({ op: 'skills_list' }));
  expect(await page.locator('.window').count()).toBe(0);
});

test('apps that fail are marked and explained, and the shell lives on', async () => {
  const { page, openApp } = await openShell({
    expectedErrors: [/\[app mount\]/, /\[app:clumsy\]/],
    apps: {
      broken: `export default { mount({ el }) { el.textContent = 'half'; throw new Error('no <b>luck</b>'); } };`,
      clumsy: `export default { mount({ el, Vue }) {
        Vue.createApp({ template: '<button @click="missing()">Go</button>' }).mount(el);
      } };`,
    },
  });
  const errors = () => page.evaluate(() => shell.store.windows.map(({ appError }) => appError?.phase));

  const broken = await openApp('broken');
  // The tags show up in the text, so the message was inserted as text and not as HTML. It also
  // starts with `Error`, so the unfinished `half` has gone.
  expect(await broken.locator('.app-root').textContent()).toMatch(/^Error: no <b>luck<\/b>/);
  const clumsy = await openApp('clumsy');
  await clumsy.getByText('Go').click();
  expect(await errors()).toEqual(['mount', 'runtime']);

  await withOs(clumsy, (os, el) => {
    // The first error is cleared, so the mark that comes next can only stem from the alert that
    // the app shows itself.
    os.clearError();
    el.insertAdjacentHTML('beforeend', '<p role="alert">Out of ink</p>');
  });
  await expect.poll(() => clumsy.locator('.t-app-error').getAttribute('title')).toContain('Out of ink');
  await clumsy.getByRole('button', { name: 'Close window' }).click();

  const drafts = page.locator('[data-app-id=chat] [contenteditable]');
  await openApp('chat');
  await drafts.fill('A letter');
  // The chat may cover this window. `dispatchEvent` sends the click to the element without needing
  // it to be visible or on top.
  await broken.locator('.t-app-error').dispatchEvent('click');
  // The last input belongs to the chat that the click opened. Its draft must name the app, the
  // phase and the message; the `s` flag lets the pattern run across lines.
  await expect.poll(() => drafts.last().innerText()).toMatch(/id: broken.*while starting.*no <b>luck.*apps.broken/s);
  // The letter already begun must not be overwritten by the report.
  expect(await drafts.first().innerText()).toBe('A letter');
  await broken.getByRole('button', { name: 'Close window' }).dispatchEvent('click');
  // Of the four windows the two that failed are closed, and the two chats left have no error.
  expect(await errors()).toEqual([undefined, undefined]);
});

test('a window that is closed while it mounts cleans up afterwards', async () => {
  // The app closes its own window before mounting is over, and only later sets an indicator and
  // returns its clean-up. The title tells that the clean-up was still called, and the indicator
  // must not remain without a window.
  const slow = `export default { columns: true, async mount({ os }) {
    os.close();
    await new Promise((resolve) => requestAnimationFrame(resolve));
    os.setIndicator({ title: 'Recording' });
    return () => { document.title = 'cleaned'; };
  } };`;
  const { page } = await openShell({ apps: { slow }, query: 'app=slow' });
  await expect.poll(() => page.title()).toBe('cleaned');
  expect(await page.evaluate(() => shell.store.indicators.length)).toBe(0);
});

test('the shell works under a sub-path behind a proxy, and reconnects to a restarted server', async () => {
  const page = await openPage({ expectedErrors: [SERVER_AWAY, /502/] });
  // `/desk/ws` becomes `/ws`. Any path outside `/desk/` is sent to one that does not exist, so an
  // address that ignores the sub-path fails instead of working by accident.
  const inner = (url = '') => (url.startsWith('/desk/') ? url.slice('/desk'.length) : '/outside-the-sub-path');
  // The server is to see its own address as host, not the proxy's. `server` is declared further
  // down, which works because this runs only when a request comes, after the server has started.
  const readdressed = ({ headers }: IncomingMessage) => ({ ...headers, host: `127.0.0.1:${server.port}` });
  const proxy: Loopback = await serve((req, res) => {
    const options = { port: server.port, path: inner(req.url), method: req.method, headers: readdressed(req) };
    const forwarded = request({ host: '127.0.0.1', ...options }, (answer) => {
      answer.pipe(res.writeHead(answer.statusCode ?? 502, answer.headers));
    });
    // While the server is stopped, connecting fails; answering 502 lets the page go on trying
    // instead of hanging.
    req.pipe(forwarded.on('error', () => res.writeHead(502).end()));
  });
  // Upgrades do not reach the request handler above, so the handshake is written by hand over a
  // plain connection. The empty line after the headers ends it, and from then on bytes are passed
  // both ways unchanged.
  proxy.server.on('upgrade', (req, socket: Socket) => {
    const upstream = connect(server.port, '127.0.0.1');
    const headers = Object.entries(readdressed(req)).map(([name, value]) => `${name}: ${String(value)}\r\n`);
    upstream.write(`GET ${inner(req.url)} HTTP/1.1\r\n${headers.join('')}\r\n`);
    socket.pipe(upstream).pipe(socket);
    // When either side ends or fails, both are destroyed, so the page notices that the server has
    // gone. Destroying twice does no harm.
    const end = () => [socket, upstream].forEach((side) => side.destroy());
    for (const side of [socket, upstream]) side.on('error', end).on('close', end);
    whenDone(end);
  });

  // The proxy has to exist first, because its address goes into the allowed origins of the
  // server's configuration.
  const { server, home } = await startShellServer({
    apps: { notes },
    config: { web: { allowedOrigins: [proxy.url] } },
  });
  await loadShell(page, `${proxy.url}/desk/?token=${server.token}`);
  const window = await openApp(page, 'notes');
  await window.getByText('Clicked 0').waitFor();

  await server.stop();
  await page.waitForFunction(() => !shell.store.connected);
  // The same port keeps the proxy's target valid, and the same home keeps the settings and apps of
  // the server that stopped.
  await startWebProgram(home, { port: server.port });
  await page.waitForFunction(() => shell.store.connected);
  // The window opened before the restart is used again, so the call shows that the page went on
  // without being loaded anew.
  expect(await withOs(window, async (os) => (await os.invoke('list_dir', { path: '.' })).ok)).toBe(true);
});

test('a desktop that cannot start offers to reset its layout', async () => {
  const { page, server } = await openShell({ expectedErrors: [/desktop boot failed/] });
  const pins = `${server.origin}/api/appdata/os/dockPins?token=${server.token}`;
  // Stored in advance, so that the end of the test can tell whether the reset really removed it.
  await fetch(pins, { method: 'PUT', headers: { 'content-type': 'application/json' }, body: '["corrupt"]' });
  await page.addInitScript(() => {
    // The script runs at each load, but session storage outlasts a reload: only the first start
    // after this point fails, and the one after the reset can succeed.
    if (sessionStorage.sabotaged) return;
    sessionStorage.sabotaged = true;
    const createApp = () => JSON.parse('corrupt layout');
    // Catches the moment at which the page assigns its global `Vue`, and puts in a copy whose
    // `createApp` throws, since the text is no JSON. `configurable` is needed because the setter
    // replaces the very property that it belongs to.
    Object.defineProperty(globalThis, 'Vue', {
      configurable: true,
      set(vue) {
        Object.defineProperty(globalThis, 'Vue', { value: { ...vue, createApp } });
      },
    });
  });
  await page.reload();

  await page.getByRole('heading', { name: 'Desktop failed to start' }).waitFor();
  await page.getByRole('button', { name: 'Reset desktop layout' }).click();
  // Given as a string, which is evaluated in the page until it is truthy, so the stored pins are
  // read only after the new start is complete.
  await page.waitForFunction('globalThis.__ostrelBooted');
  expect(await (await fetch(pins)).text()).not.toContain('corrupt');
});
