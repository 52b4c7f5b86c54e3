/*
 * Exercises the browser sessions against real Chromium processes: how a browser is started,
 * shared, attached to and ended, and when a script or a navigation counts as done. `browserBench`
 * gives each test a small site, sessions and, where needed, the path of the profile.
 * `processesNaming` looks for processes that still name this profile, so a browser that was merely
 * forgotten is told from one that has ended.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { beforeEach, expect, test } from 'vitest';
import { pageOf } from '../../../src/features/browser/input/page.ts';
import { createBrowserSessions } from '../../../src/features/browser/sessions.ts';
import { createBrowserTool } from '../../../src/features/browser/tool.ts';
import { browserBench } from '../../support/browser-tool.ts';
import { processesNaming } from '../../support/chromium.ts';
import { needs } from '../../support/needs.ts';

beforeEach((context) => needs(context, 'chromium'));

test('callers share one start, a killed browser is started again, and a closed one leaves no process', async () => {
  const { sessions, profile, open, act } = await browserBench({ '/': '<h1>Home</h1>' });
  const [first, second] = await Promise.all([sessions.ensureBrowser(), sessions.ensureBrowser()]);
  // `toBe` compares identity, so both callers hold the same handle and not two equal ones.
  expect(first).toBe(second);

  // The expectation is attached before the kill, so the promise already has a handler when it is
  // rejected. The evaluation after it takes a round trip, which puts the endless script under way
  // by the time the process dies.
  const pending = expect(sessions.evaluate('new Promise(() => {})')).rejects.toThrow(/^CDP (connection )?closed/);
  await sessions.evaluate('0');
  first.child?.kill('SIGKILL');
  await pending;
  // Tidying up after a browser that is gone must neither throw nor start a new one, as the status
  // below confirms.
  await pageOf(sessions, {}).tidy('Emulation.clearDeviceMetricsOverride');
  expect(sessions.status().running).toBe(false);
  expect(await open('/')).toMatch('heading "Home"');

  // At once, while the old process still holds the profile.
  await act('close');
  expect(await open('/')).toMatch('spawned');

  await act('close');
  expect(JSON.parse(await act('status'))).toEqual({ running: false, tabs: [], port: null, owned: false, pid: null });
  await expect.poll(() => processesNaming(profile)).toEqual([]);
});

test('an endless script is ended with the patience for it, and the page goes on', async () => {
  const { sessions, open } = await browserBench({ '/': '<h1>Home</h1>' });
  await open('/');
  // The two hang in different ways: the loop blocks the page's thread and has to be broken off
  // before anything else can run there, while the pending promise leaves the thread free.
  for (const endless of ['while (true) {}', 'new Promise(() => {})']) {
    await expect(sessions.evaluate(endless, { timeoutMs: 300 })).rejects.toThrow('CDP timeout');
    expect(await sessions.evaluate('document.body.innerText')).toBe('Home');
  }
});

test('a browser that was attached to, by its port or by its profile, is left alive', async () => {
  const { sessions: owner, config, ctx, open } = await browserBench({ '/': '<h1>Theirs</h1>' });
  await open('/');
  const { port } = owner.status();

  // The guest is given the owner's settings, and so its profile. It finds the browser that is
  // running there and attaches, which is why it reports the same port but no process of its own.
  const guest = createBrowserSessions({ getConfig: () => config.browser });
  await guest.ensureBrowser();
  expect(guest.status()).toMatchObject({ port, owned: false, pid: null, note: 'attached existing DevTools' });
  const { content } = await createBrowserTool({ sessions: guest }).handler({ action: 'attach', port }, ctx);
  expect(content).toMatch('heading "Theirs"');
  expect(guest.status()).toMatchObject({ owned: false, profileMode: 'attach' });

  // Stopping must pass over a browser that the guest does not own, so the owner's page still
  // answers afterwards.
  guest.stopAllSync();
  expect(await owner.evaluate('document.body.innerText')).toBe('Theirs');
});

test('an idle browser is closed, and one that is left at the end of the program goes with it', async () => {
  const { sessions, config, profile } = await browserBench({}, { config: { browser: { idleTimeoutMs: 50 } } });
  await sessions.ensureBrowser();
  await expect.poll(() => processesNaming(profile)).toEqual([]);

  const module = new URL('../../../src/features/browser/sessions.ts', import.meta.url).href;
  // What happens at the end of a program can only be seen from outside it, so this runs in a
  // process of its own and never closes its browser. `execFile` settles once that process has
  // exited, which also shows that an open browser does not keep the program alive.
  const program = `const { createBrowserSessions } = await import('${module}');
    const sessions = createBrowserSessions({ getConfig: () => (${JSON.stringify(config.browser)}), idleTimeoutMs: 0 });
    console.log(await sessions.evaluate('"ran"'));`;
  expect((await promisify(execFile)(process.execPath, ['--input-type=module', '-e', program])).stdout).toBe('ran\n');
  await expect.poll(() => processesNaming(profile)).toEqual([]);
});

test('a navigation can be aborted, ends where it was redirected to, and outlasts a page that never falls quiet', async () => {
  const turn = new AbortController();
  // `/slow` aborts the navigation from inside its request handler, so the abort surely falls while
  // the request is open. `given` resolves when that connection closes, which proves that the
  // browser dropped the request too.
  const given = Promise.withResolvers<unknown>();
  const { sessions, url } = await browserBench({
    '/': '<title>Home</title>',
    '/hop': (_req, res) => res.writeHead(302, { location: '/' }).end(),
    '/slow': (_req, res) => (res.on('close', given.resolve), turn.abort()),
    '/busy': "<script>fetch('/poll')</script>",
    '/stuck': '<img src="/poll">',
    '/poll': () => {},
  });
  sessions.setRequestGuard(undefined);

  await expect(sessions.navigate(`${url}/slow`, { signal: turn.signal })).rejects.toThrow(/^aborted$/);
  await given.promise;
  const settled = await sessions.navigate(`${url}/hop`, { waitUntil: 'networkidle' });
  expect(settled).toMatchObject({ url: `${url}/`, title: 'Home', softWait: '' });

  // Both pages ask for `/poll`, which never answers. A script's `fetch` does not hold up the load
  // event, so `/busy` succeeds and `softWait` names the wait that was given up. An image does hold
  // it up, so `/stuck` never loads and the navigation fails.
  const limits = { waitUntil: 'networkidle', timeoutMs: 4000 };
  expect((await sessions.navigate(`${url}/busy`, limits)).softWait).toBe('networkidle');
  await expect(sessions.navigate(`${url}/stuck`, limits)).rejects.toThrow('wait networkidle timeout');
});

test('a request of a page that has been left does not hold back the wait for quiet', async () => {
  const { sessions, url } = await browserBench({
    // With no icon to fetch, a page that comes back from the browser's cache makes no request at all.
    '/': '<link rel="icon" href="data:,">',
    '/next': '<link rel="icon" href="data:,">',
    '/poll': () => {},
  });
  sessions.setRequestGuard(undefined);
  await sessions.navigate(url, { waitUntil: 'networkidle' });
  await sessions.navigate(`${url}/next`, { waitUntil: 'networkidle' });

  // The wait begins on a quiet page, then a request starts that never ends, and 200 ms later the
  // page is left. If that request still counted after the page had gone, the wait could never see
  // quiet.
  const quiet = sessions.waitForLoad('networkidle');
  // Later than the wait's first look, which would start the quiet timer by itself.
  await sessions.evaluate("fetch('/poll'); void setTimeout(() => history.back(), 200)");
  expect(await quiet).toBeUndefined();
});
