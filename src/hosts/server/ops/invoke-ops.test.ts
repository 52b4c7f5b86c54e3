/*
 * Checks how apps call tools and how the user's permission is asked for, given and withheld. The
 * first tests drive a started server through sockets, where a call is often left pending while its
 * prompt is read and answered. The later ones build a core directly, to reach timeouts, closing
 * connections, the host's dialog and the release of runtimes.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { serverSetting, startServer } from '../../../../test/support/server.ts';
import { loadConfig } from '../../../platform/foundation/config/store.ts';
import { createDesktopProfile } from '../../../platform/llm/gateway/desktop-profile.ts';
import { createAppTools } from '../apps/app-tools.ts';
import { createAppPermissions } from '../apps/permissions.ts';
import type { Connection } from '../bus/bus.ts';
import { createCore } from '../core.ts';

test('a listed tool runs at once, and control of the computer never does', async () => {
  // The wildcard lists every tool, which makes the refusal of `desktop.click` below a rule that
  // the list cannot lift.
  const { connect, workspace } = await startServer({ config: { web: { appTools: ['*'] } } });
  const socket = await connect();
  const invoke = (name: string, args?: unknown) => socket.ask('invoke', { name, args }, 'invoke_result');
  writeTree(workspace, { 'a.txt': 'hello' });

  expect(await invoke('read_file', { path: 'a.txt' })).toMatchObject({
    ok: true,
    result: expect.stringContaining('hello'),
    data: expect.anything(),
  });
  expect(await invoke('hooks', { action: 'list' })).toMatchObject({ ok: true });
  // Arguments that are not an object still get an ordinary result, with `ok` false.
  expect(await invoke('read_file', 'junk')).toMatchObject({ ok: false });
  expect(await invoke('desktop.click')).toMatchObject({ ok: false, error: expect.stringContaining('not allowed') });
  // Neither the listed tools nor the barred one led to a prompt.
  expect(socket.all('app_perm')).toEqual([]);
});

test('a tool streams to the app that asks for it, ahead of the result', async () => {
  const config = { llm: { providers: { test: { models: ['model'] } } } };
  const socket = await (await startServer({ config, aside: { text: ['Good ', 'day'] } })).connect();
  const args = { action: 'ask', model: 'test/model', prompt: 'Greet me' };
  const invoke = (stream: boolean) => socket.ask('invoke', { name: 'llm', args, stream }, 'invoke_result');
  // The call without streaming comes first: had it sent deltas, they would show up in the exact
  // list below, which has room for those of the second call only.
  expect(await invoke(false)).toMatchObject({ ok: true });
  const { reqId } = await invoke(true);
  expect(socket.all('invoke_delta')).toMatchObject([
    { reqId, kind: 'text', text: 'Good ' },
    { reqId, kind: 'text', text: 'day' },
  ]);
});

test('any other tool is put to the user, and only the shell that was asked can answer', async () => {
  const { connect, paths } = await startServer({ config: { web: { appTools: ['read_*'] } } });
  const [socket, other] = [await connect(), await connect()];
  const invoke = () => socket.ask('invoke', { name: 'list_dir', app: 'notes', args: { path: '.' } }, 'invoke_result');

  // Not awaited, because the call cannot finish before its prompt is answered.
  const denied = invoke();
  const { id, ...prompt } = await socket.next('app_perm');
  expect(prompt).toMatchObject({ kind: 'allowlist', name: 'list_dir', app: 'notes', args: 'path: .' });
  // The id is right but the connection is wrong. `sync` gives the server time to handle the
  // message; had it counted, the call would end with `ok` true and the check below would fail.
  other.send('app_perm', { id, decision: 'once' });
  await other.sync();
  expect(await socket.request('app_perm', { id, decision: 'once', app: 'notes' })).toMatchObject({ e: 'error' });
  // `yes` is not one of the known decisions and ends as a denial.
  socket.send('app_perm', { id, decision: 'yes' });
  expect((await denied).ok).toBe(false);

  const granted = invoke();
  socket.send('app_perm', { id: (await socket.next('app_perm')).id, decision: 'always' });
  // The second call gets no answer from the test, so it can succeed only because `always` put the
  // tool on the list.
  expect([(await granted).ok, (await invoke()).ok]).toEqual([true, true]);
  expect(loadConfig(paths.config).config.web.appTools).toEqual(['read_*', 'list_dir']);
});

test("a tool's own question is granted once or not at all", async () => {
  // With approval set to `ask`, writing outside the workspace makes the tool itself raise a
  // question, of kind `confirm` rather than `allowlist`.
  const { connect, logged } = await startServer({ config: { security: { approval: 'ask' } } });
  const socket = await connect();
  const path = join(tempDir(), 'outside.txt');
  async function write(decision: string) {
    const result = socket.ask('invoke', { name: 'write_file', args: { path, content: 'x' } }, 'invoke_result');
    socket.send('app_perm', { id: (await socket.next('app_perm', ({ kind }) => kind === 'confirm')).id, decision });
    return [(await result).ok, existsSync(path)];
  }
  // `always` is no valid answer to such a question, so nothing is written. This case has to run
  // first, as the file exists once `once` has been granted.
  expect(await write('always')).toEqual([false, false]);
  expect(await write('once')).toEqual([true, true]);
  expect(JSON.stringify(logged('approval.request'))).toContain('app_perm');
});

const connection = (): Connection => ({ id: 'c', closed: false, watched: new Set(), send: vi.fn(), close() {} });

test('silence, a closed connection and a closing server all deny', async () => {
  const core = createCore((await serverSetting({ config: { security: { confirmTimeoutSec: 1 } } })).options);
  const { requestAppPerm } = createAppPermissions(core);
  const conn = connection();
  // Nobody answers, so this decision comes from the timeout of one second.
  expect(await requestAppPerm(conn, { kind: 'access' })).toBe('deny');
  for (const end of [() => core.bus.disconnect(conn), () => core.lifetime.end()]) {
    const decision = requestAppPerm(conn, { kind: 'access' });
    end();
    // The denial must win against `setImmediate`, which yields `undefined`. A denial that came
    // only from the timeout would be too late and fail here.
    expect(await Promise.race([decision, new Promise(setImmediate)])).toBe('deny');
  }
});

test("on the desktop host, the host's dialog decides and is closed afterwards", async () => {
  const { options } = await serverSetting();
  const desktopConfirm = vi.fn((_request: { signal: AbortSignal }) => Promise.resolve('once'));
  const desktopProfile = createDesktopProfile(options.paths, options.config);
  const ask = (confirm?: typeof desktopConfirm) =>
    createAppPermissions(createCore({ ...options, desktopProfile, desktopConfirm: confirm })).requestAppPerm(
      connection(),
      { kind: 'confirm' },
    );
  // With a dialog its answer is passed on; without one the result is a denial.
  expect([await ask(desktopConfirm), await ask()]).toEqual(['once', 'deny']);
  // The aborted signal is what tells the host to close its dialog.
  expect(desktopConfirm.mock.calls[0]?.[0].signal.aborted).toBe(true);
});

test('a discarded runtime is released when its last call has ended', async () => {
  const core = createCore((await serverSetting()).options);
  const tools = createAppTools(core);
  const release = vi.fn();
  tools.addSource({ lend: () => ({ tools: [], release }) });
  // Keeps the call open until the test resolves it, so that the reload falls in the middle of it.
  const work = Promise.withResolvers<void>();
  const call = tools.withAppRuntime('memory', () => work.promise);
  core.settings.reloadServerConfig();
  // One turn of the event loop, in which a release made too early would show.
  await new Promise(setImmediate);
  expect(release).not.toHaveBeenCalled();
  work.resolve();
  await call;
  await vi.waitFor(() => expect(release).toHaveBeenCalledOnce());
});
