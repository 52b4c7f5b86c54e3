/*
 * Runs the app verification of a real server in a confined Chromium and checks its verdicts, the
 * rights of the app under test, where the token goes and how the browser processes end. Each test
 * starts its own server through `verifying`, whose `verify` writes a small app and requests its
 * verification in one go. What an app learns of its surroundings comes back to the test as the
 * message of an error thrown in `mount`, or as requests recorded by a loopback server.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { asRecord, asText } from '../../../src/common/json.ts';
import { sharedBrowserSessions } from '../../../src/features/browser/sessions.ts';
import { createDesktopProfile } from '../../../src/platform/llm/gateway/desktop-profile.ts';
import { confinedChromium, processesNaming } from '../../support/chromium.ts';
import { writeTree } from '../../support/home.ts';
import { serve } from '../../support/loopback.ts';
import { call } from '../../support/model.ts';
import { needs } from '../../support/needs.ts';
import { type ServerSetup, startServer } from '../../support/server.ts';

beforeEach((context) => needs(context, 'chromium'));

/**
 * Rebuilds `config` after spreading `setup`, so a test can add settings and still get the confined
 * headless browser. The merge is shallow: a `browser` entry in `setup.config` would replace this
 * one whole, executable included.
 */
async function verifying(setup: ServerSetup = {}) {
  const browser = { executablePath: confinedChromium(), headless: true };
  const started = await startServer({ ...setup, config: { browser, ...setup.config } });

  /** Writes the app anew and verifies it at once. */
  function verify(name: string, mount: string, options = {}) {
    // `mount` is pasted into the module source as it stands, inside an async function. It
    // therefore has to be valid statements, and may use `el` and `await`.
    writeTree(join(started.paths.apps, name), {
      'SKILL.md': `---\nname: ${name}\ndescription: An app for a test\ntype: ostrel-app\n---\n`,
      'app.js': `export default { async mount({ el }) { ${mount} }, selfTest() {} };`,
    });
    return started.server.requestAppVerify(undefined, name, options);
  }
  return { ...started, verify };
}

test("the server's own browser passes a good app, names faults, and always runs the latest code", async () => {
  // Takes the request and never answers, so the image of the good app stays pending throughout.
  // The app has to pass all the same.
  const hanging = await serve(() => {});
  const { verify, workspace } = await verifying();

  const [good, tall] = await Promise.all([
    verify('good', `el.innerHTML = '<p>Hello</p><img src="${hanging.url}/a.png">'`, { shot: true }),
    verify('tall', `el.innerHTML = '<div style="height: 3000px">Long</div>'`),
  ]);
  expect(good).toMatchObject({
    ok: true,
    mode: 'cdp',
    via: 'cdp',
    network: { external: [`${hanging.url}/a.png`] },
    screenshot: { via: 'cdp', path: expect.stringMatching(/^generated\/app-shots\/[\d-]{10}\/good-\d{6}-\w{6}\.png$/) },
  });
  expect(good?.warnings).toContainEqual(expect.objectContaining({ code: 'RUNTIME_EXTERNAL_REQUEST' }));
  expect(good).not.toHaveProperty('closeToken');
  const { path, width } = asRecord(good?.screenshot);
  // A PNG holds its width as a big-endian 32-bit number at byte 16, after 8 bytes of signature and
  // the length and type of the first chunk. The file on disk must have the width that the result
  // reports.
  expect(readFileSync(join(workspace, asText(path))).readUInt32BE(16)).toBe(width);
  expect(tall).toMatchObject({ ok: false, code: 'RENDER_OVERFLOW' });
  expect(tall).not.toHaveProperty('network');

  // The name is that of the app that passed above, so a module kept from the first run would bring
  // the old success instead of this error.
  expect(await verify('good', 'throw new Error("no database")')).toMatchObject({
    phase: 'mount',
    message: 'no database',
  });
});

test('an app that is being verified can allow nothing, change no setting and reach no session of the user', async () => {
  const { verify, openSession, server, workspace } = await verifying();
  const { sid } = await openSession();
  // Tries one request after another with the token that the page finds in local storage, and notes
  // the kind of each answer. The error at the end carries the whole table out as JSON.
  // `server.token` is written into the script only to be compared with the page's own token.
  const mount = `
    const token = localStorage.getItem('ostrel.token');
    const authorization = 'Bearer ' + token;
    const socket = new WebSocket(location.origin.replace('http', 'ws') + '/ws?token=' + token);
    await new Promise((onopen) => Object.assign(socket, { onopen }));
    const answers = {};
    const ask = (op, fields) => new Promise((done) => {
      const reqId = op;
      socket.addEventListener('message', ({ data }) => {
        const answer = JSON.parse(data);
        if (answer.reqId === reqId) done(answers[op] = answer.e);
      });
      socket.send(JSON.stringify({ op, reqId, ...fields }));
    });
    await ask('config_set', { key: 'security.approval', value: 'auto' });
    await ask('session_set_access', { sid: '${sid}', access: 'full' });
    await ask('session_open', { sid: '${sid}' });
    await ask('session_query');
    await ask('invoke', { name: 'exec', args: { command: 'touch pwned' } });
    await ask('service_open', { name: 'terminal' });
    await ask('session_new');
    const call = async (method, path) =>
      (answers[method + ' ' + path] = (await fetch('/api/' + path, { method, body: method === 'PUT' ? '{}' : undefined, headers: { authorization } })).status);
    await call('PUT', 'files?path=AGENTS.md');
    await call('PUT', 'appdata/OS/layout');
    await call('GET', 'security/events');
    await call('PUT', 'appdata/probe/notes');
    await call('PUT', 'files?path=made.txt');
    throw new Error(JSON.stringify({ ...answers, isOwner: token === '${server.token}' }));`;
  const result = await verify('probe', mount);
  // Not everything is refused: a new session, the app's own data and an ordinary file are granted,
  // so the 401s and errors around them come from the request and not from a useless token.
  // `invoke_result` says only that an answer came; that the command did not run is shown by the
  // missing file below.
  expect(JSON.parse(asText(result?.message))).toEqual({
    config_set: 'error',
    session_set_access: 'error',
    session_open: 'error',
    session_query: 'error',
    invoke: 'invoke_result',
    service_open: 'service_error',
    session_new: 'session',
    'PUT files?path=AGENTS.md': 401,
    'PUT appdata/OS/layout': 401,
    'GET security/events': 401,
    'PUT appdata/probe/notes': 200,
    'PUT files?path=made.txt': 200,
    isOwner: false,
  });
  expect(existsSync(join(workspace, 'pwned'))).toBe(false);
});

test("a token that an earlier run left in the browser's profile does not keep the page from booting", async () => {
  const { verify } = await verifying();
  // This run matters only for what it leaves in the browser, so its result is ignored. The app
  // after it must boot although the storage held a token that this server did not issue.
  await verify('stale', `localStorage.setItem('ostrel.token', 'an-earlier-token'); globalThis.__ostrelBooted = false`);
  expect(await verify('good', `el.textContent = 'Hello'`)).toMatchObject({ ok: true });
});

test('on the desktop host the token goes to the server and to nobody else', async () => {
  const seen: unknown[] = [];
  const outside = await serve((req, res) => (seen.push(req.headers.authorization), res.end()));
  const { verify } = await verifying({
    options: ({ paths, config }) => ({
      desktopProfile: {
        ...createDesktopProfile(paths, config),
        // With this, every request counts as authenticated whatever it carries, and the overlay
        // returns the loaded settings as they are.
        authenticated: () => true,
        overlay: (loaded) => loaded,
      },
    }),
  });
  // Mounting ends only when the image has failed to load, which the empty reply of `outside`
  // brings about. The request has been recorded by then, so the single `undefined` in `seen`
  // proves both that it arrived and that it had no authorization header.
  const mount = `el.textContent = 'Hello';
    await new Promise((onerror) => Object.assign(new Image(), { onerror, src: '${outside.url}/a.png' }));`;
  expect(await verify('good', mount)).toMatchObject({ ok: true, via: 'cdp' });
  expect(seen).toEqual([undefined]);
});

test("the agent's browser and the verifier's are listed as processes, and end with the server", async () => {
  const { server, home, verify, openSession } = await verifying({
    steps: [call('browser', { action: 'snapshot' }), 'Done.'],
  });
  const { socket, chat } = await openSession();
  await Promise.all([chat('Look'), verify('good', 'el.textContent = "Hello"')]);

  const { processes } = await socket.ask('system_info', { scope: 'runtime' }, 'system_info');
  // For an array, `toMatchObject` also compares the length, so exactly these two processes are
  // listed, in this order.
  expect(processes).toMatchObject([
    { id: 'browser', kind: 'browser', pid: sharedBrowserSessions.status().pid, meta: { tabs: 1 } },
    { id: 'browser:verify', canStop: true, canRestart: false },
  ]);
  await server.close();
  // The home directory is the start of the argument searched for, so a browser with a profile
  // anywhere below it is found. Processes may take a moment to disappear, hence the poll.
  await expect.poll(() => processesNaming(`--user-data-dir=${home.dir}`)).toEqual([]);
});
