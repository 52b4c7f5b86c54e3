/*
 * Runs the verifier on a started server whose configured browser does not exist, so a `cdp` run
 * has to fall back to a shell. The tests play that shell themselves: they open a session, wait for
 * the `app_verify` request on its socket and send `app_verify_result` back under the same `reqId`.
 * Between them they cover no shell at all, a shell that answers more than once, and a session
 * whose workspace is not the server's.
 */
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { startServer } from '../../../../test/support/server.ts';
import { asRecord, asText } from '../../../common/json.ts';

const config = { browser: { executablePath: '/nowhere/chrome' } };

test('with neither a browser nor a shell, the agent learns that the channel is missing', async () => {
  const { server } = await startServer({ config });
  // Asking for the shell outright never tries the browser, so its error is not reported and null
  // is the whole answer.
  expect(await server.requestAppVerify(undefined, 'notes', { mode: 'desktop' })).toBeNull();
  expect(await server.requestAppVerify(undefined, 'notes', {})).toEqual({
    ok: false,
    mode: 'cdp',
    code: 'VERIFY_NO_BROWSER',
    message: 'browser executable not found or not executable: /nowhere/chrome',
  });
});

test('without a browser a watching shell verifies, and its first answer counts, cut to size', async () => {
  const { server, openSession } = await startServer({ config });
  const { socket, sid } = await openSession();
  // Not awaited here, because the promise settles only once the test has answered on the socket.
  const result = server.requestAppVerify(server.slots.get(sid), 'notes', { shot: true });

  const { reqId, ...request } = await socket.next('app_verify');
  // No app named `notes` is registered, hence the defaults 0 and '' for `mtime` and `pkgFp`.
  expect(request).toMatchObject({ sid, app: 'notes', shot: true, keepOpen: false, mtime: 0, pkgFp: '' });
  const warnings = Array.from({ length: 30 }, (_, detail) => ({ detail }));
  // An answer under a foreign `reqId` must not settle the request.
  socket.send('app_verify_result', { reqId: 'another', ok: false });
  socket.send('app_verify_result', {
    reqId,
    ok: true,
    warnings,
    console: [],
    screenshot: { path: 'a.png', width: 'abc' },
  });
  socket.send('app_verify_result', { reqId, ok: false });

  expect(await result).toEqual({
    ok: true,
    phase: '',
    message: '',
    stack: '',
    prompt: '',
    render: null,
    warnings: warnings.slice(0, 20),
    screenshot: { path: 'a.png', width: 0, height: 0, bytes: 0, mime: '', via: 'snapdom' },
    mode: 'cdp',
    via: 'desktop',
    degraded: 'VERIFY_NO_BROWSER',
  });
});

test('a session with a workspace of its own can fetch the screenshot', async () => {
  const { server, openSession, workspace, fetch } = await startServer({ config });
  const { socket, sid } = await openSession();
  // With the default workspace the path would come back relative, and the test would prove
  // nothing.
  await socket.ask('session_set_workspace', { sid, path: tempDir() }, 'session');
  const result = server.requestAppVerify(server.slots.get(sid), 'notes', { shot: true });

  writeTree(workspace, { 'a.png': 'picture' });
  const { reqId } = await socket.next('app_verify');
  socket.send('app_verify_result', { reqId, ok: true, screenshot: { path: 'a.png' } });
  const path = asText(asRecord((await result)?.screenshot).path);
  expect(await (await fetch(`/api/files?sid=${sid}&path=${encodeURIComponent(path)}`)).text()).toBe('picture');
});
