import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { getPaths } from '../../src/platform/foundation/paths.ts';
import { pidAlive } from '../../src/platform/foundation/process/liveness.ts';
import { readWebManifest, writeWebManifest } from '../../src/platform/foundation/restart/run-files.ts';
import { endBackgroundServer } from '../support/background-server.ts';
import { tempHome } from '../support/home.ts';
import { whenDone } from '../support/lifetime.ts';
import { freePort, serve } from '../support/loopback.ts';
import { heldAnswer, scriptedModel } from '../support/model.ts';
import { runProgram, startWebProgram } from '../support/program.ts';
import { connectSocket } from '../support/socket.ts';

const ENGLISH = { ui: { language: 'en' } };

test('the server announces itself, and a signal ends it cleanly', async () => {
  const web = await startWebProgram(tempHome(ENGLISH));
  await web.printed(/Ctrl\+C/);
  expect(web.output.stdout).toMatch(/Finish the set-up in the browser[^]*\?token=test-access-token/);
  expect(readWebManifest(getPaths())).toMatchObject({ pid: web.child.pid, kind: 'cli' });
  if (process.platform === 'linux') {
    expect(readFileSync(`/proc/${web.child.pid}/cmdline`, 'utf8')).not.toContain('test-access-token');
  }
  expect(await (await fetch(`${web.origin}/healthz`)).json()).toMatchObject({ ok: true, sessions: 0 });

  await web.stop();
  expect([(await web.ended).status, readWebManifest(getPaths())]).toEqual([0, null]);
});

test('a port in use and an invalid security setting both end the command with a reason', async () => {
  const { port } = await serve(() => {});
  const inUse = await runProgram(tempHome(ENGLISH), ['web', '--port', String(port)]);
  expect(inUse).toMatchObject({ status: 1, stdout: expect.stringContaining('EADDRINUSE') });
  expect(readWebManifest(getPaths())).toBeNull();

  const blocked = await runProgram(tempHome({ ...ENGLISH, security: { approval: 'sometimes' } }), [
    'web',
    '--port',
    '0',
  ]);
  expect(blocked).toMatchObject({ status: 1, stdout: expect.stringMatching(/not started.*\n {2}- /) });
});

test('a restart waits for the turn, then hands over on the same port and token', async () => {
  const held = heldAnswer('Finished');
  const home = tempHome({ ...(await scriptedModel([held.step])).config, ...ENGLISH });
  endBackgroundServer();
  const web = await startWebProgram(home, { port: await freePort() });
  const connect = () => connectSocket(`ws://127.0.0.1:${web.port}/ws?token=${web.token}`);
  const socket = await connect();
  const { sid } = await socket.ask('session_new', {}, 'session');
  socket.send('chat', { sid, content: 'Work' });
  await held.asked;

  const restart = runProgram(home, ['restart']);
  const queued = async () => (await socket.ask('system_info', { scope: 'runtime' }, 'system_info')).restart.pending;
  await expect.poll(queued).toBe(true);
  held.release();
  expect([(await web.ended).status, await socket.closed]).toEqual([0, 1001]);

  const { status, stdout } = await restart;
  const pid = readWebManifest(getPaths())?.pid;
  expect([status, stdout]).toEqual([0, expect.stringContaining(`is up (pid ${pid})`)]);
  const { history } = await (await connect()).ask('session_open', { sid }, 'session');
  expect(history).toMatchObject([{ content: 'Work' }, { content: 'Finished' }]);
});

test('restart starts a server that has died, and leaves a stranger with its pid alone', async () => {
  const home = tempHome(ENGLISH);
  endBackgroundServer();
  const stranger = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  whenDone(() => stranger.kill());
  const argv = ['web', '--port', '0'];
  writeWebManifest(getPaths(), { pid: stranger.pid ?? 0, argv, cwd: home.dir, kind: 'cli', startedAt: 1 });
  expect(await runProgram(home, ['restart'])).toMatchObject({
    status: 1,
    stdout: expect.stringContaining('left alone'),
  });
  expect(pidAlive(stranger.pid)).toBe(true);

  stranger.kill();
  await vi.waitFor(() => expect(pidAlive(stranger.pid)).toBe(false));
  const cold = await runProgram(home, ['restart']);
  expect(readWebManifest(getPaths())?.argv).toEqual(argv);
  expect(cold).toMatchObject({ status: 0, stdout: expect.stringContaining('ostrel web --port 0') });
});

test('a generated token outlives a restart, and shows in no environment', async () => {
  const home = tempHome({ ...(await scriptedModel([])).config, ...ENGLISH });
  endBackgroundServer();
  const web = await startWebProgram(home, { port: await freePort(), token: '' });
  const [, token = ''] = await web.printed(/\?token=([\w-]{32})/);
  expect((await runProgram(home, ['restart'])).stdout).toContain('is up');

  const socket = await connectSocket(`ws://127.0.0.1:${web.port}/ws?token=${token}`);
  expect(await socket.ask('session_new', {}, 'session')).toHaveProperty('sid');
  if (process.platform !== 'linux') return;
  expect(readFileSync(`/proc/${readWebManifest(getPaths())?.pid}/environ`, 'utf8')).not.toContain(token);
});
