/*
 * Drives a running web server from outside, over WebSocket and HTTP, from the greeting through
 * malformed input, sign-out, configuration edits and the system view to shutdown. Servers are not
 * shared: a test starts its own, and builds one directly with `createWebServer` where it needs a
 * second on the same options or control over the timers. `steps` scripts the model's answers in
 * order, and `socket.sync()` serves as a barrier before a test asserts what has or has not
 * arrived.
 */
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { call, heldAnswer } from '../../../test/support/model.ts';
import { serverSetting, startServer } from '../../../test/support/server.ts';
import { connectSocket } from '../../../test/support/socket.ts';
import { WS_OPS } from '../../common/protocol/names.ts';
import { setConfigValue } from '../../platform/foundation/config/store.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { writeJson } from '../../platform/foundation/json-file.ts';
import { writeRestartDone } from '../../platform/foundation/restart/run-files.ts';
import { createDesktopProfile } from '../../platform/llm/gateway/desktop-profile.ts';
import { createWebServer } from './server.ts';

test('a client is greeted with the state and then the sessions', async () => {
  const { connect: greeted, address, workspace } = await startServer();
  const socket = await greeted();
  await socket.next('sessions');
  // An array has to match in length and order, so a frame sent ahead of the state, or between the
  // two, fails this as well.
  expect(socket.frames).toMatchObject([
    {
      e: 'state',
      language: 'en',
      defaultModel: 'test/model',
      workspaceRoot: workspace,
      remote: 'auto',
      needsSetup: false,
    },
    { e: 'sessions', items: [], total: 0, hasMore: false },
  ]);
  expect(address).toMatchObject({
    generatedToken: true,
    url: `http://127.0.0.1:${address.port}/?token=${address.token}`,
  });
});

test('an app can be published with six large screenshots', async () => {
  const socket = await (await startServer()).connect();
  // Six times 2,800,000 is 16,800,000 characters in one frame, just over 16 MiB (16,777,216). The
  // op does not exist, so its error answer shows that the frame was taken in and parsed instead of
  // ending the connection.
  const shots = Array.from({ length: 6 }, () => 'A'.repeat(2_800_000));
  expect(await socket.request('no_such_op', { shots })).toMatchObject({ e: 'error' });
});

describe('hostile input', () => {
  test('upgrades without the token, from another site or to another host are refused', async () => {
    const { address } = await startServer();
    const base = `ws://127.0.0.1:${address.port}`;
    // Each refusal below changes one part of this address or its headers. A wrong token or path
    // gives 401, a foreign origin or host gives 403 even with the right token, and the last line
    // shows that the unchanged address does connect.
    const good = `${base}/ws?token=${address.token}`;
    await expect(connectSocket(`${base}/ws?token=wrong`)).rejects.toThrow('401');
    await expect(connectSocket(`${base}/other?token=${address.token}`)).rejects.toThrow('401');
    await expect(connectSocket(good, { origin: 'https://evil.example' })).rejects.toThrow('403');
    await expect(connectSocket(good, { headers: { host: `evil.example:${address.port}` } })).rejects.toThrow('403');
    await (await connectSocket(good)).next('state');
  });

  test('resets during an upgrade and broken frames end only their own connection', async () => {
    const { address, connect: greeted } = await startServer();
    // A right and a wrong token take the upgrade down different ways, accepted and refused, and a
    // reset must be survived on both.
    for (const token of [address.token, 'wrong']) {
      const raw = connect(address.port, '127.0.0.1').on('error', () => {});
      await once(raw, 'connect');
      const headers = `Host: 127.0.0.1:${address.port}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\nSec-WebSocket-Key: a2V5`;
      // `latin1` sends `\x83` as one byte, where UTF-8 would make it two. Read as a WebSocket
      // frame, that is the reserved opcode 3, with no mask and no content. The reset waits for the
      // write callback, so that the bytes are handed over first.
      raw.write(`GET /ws?token=${token} HTTP/1.1\r\n${headers}\r\n\r\n\x83\x00`, 'latin1', () => raw.resetAndDestroy());
      await once(raw, 'close');
    }
    const [binary, calm] = [await greeted(), await greeted()];
    // Text frames alone are accepted, so one binary byte closes this connection with 1003, while
    // its neighbour, opened before that, must still answer.
    binary.ws.send(Buffer.of(1));
    expect(await binary.closed).toBe(1003);
    await calm.sync();
  });

  test('frames that are no op are answered with an error', async () => {
    const socket = await (await startServer()).connect();
    for (const raw of [
      '{',
      '42',
      'null',
      '{"op":"ping","sid":"s","reqId":7}',
      '{"op":"__proto__"}',
      '{"op":{"toString":1},"reqId":{}}',
    ])
      socket.ws.send(raw);
    await socket.sync();
    // Only `{` fails to parse; `42` and `null` are valid JSON without an op and count as an
    // unknown op with an empty name. A string `sid` and a numeric `reqId` come back with the
    // error, but the object given as `reqId` in the last frame does not. `__proto__` must not be
    // found as an inherited property of the op table.
    expect(socket.all('error')).toEqual([
      { e: 'error', message: t('web.badMessage') },
      { e: 'error', message: t('web.unknownOp', { op: '' }) },
      { e: 'error', message: t('web.unknownOp', { op: '' }) },
      { e: 'error', message: t('web.unknownOp', { op: 'ping' }), sid: 's', reqId: 7 },
      { e: 'error', message: t('web.unknownOp', { op: '__proto__' }) },
      { e: 'error', message: t('web.unknownOp', { op: '' }) },
    ]);
  });

  test('junk in every field of every op leaves the server up and the conversation whole', async () => {
    const { openSession } = await startServer({ steps: ['Kept', 'Still here'] });
    const { socket, sid, chat } = await openSession();
    await chat('Keep this');

    const fields =
      'content prompt app agentSkill id ids name args task title path access action answers limit offset messageId model key';
    // Valid JSON, 20,000 arrays deep, which can exhaust the stack of code that walks a value
    // recursively.
    const deep = `${'['.repeat(20_000)}${']'.repeat(20_000)}`;
    // These act without reading any field: they would delete the session, or call on services outside this test.
    const ops = Object.values(WS_OPS).filter((op) => !/^(session_delete|llm_setup|market_)/.test(op));
    // An object whose `toString` is a number throws when it is turned into a string. `JSON.parse`
    // makes `__proto__` an ordinary own key, which a careless merge would write through to the
    // shared prototype; the `polluted` check below looks for that.
    for (const junk of ['null', '{"toString":1,"__proto__":{"polluted":1}}', deep]) {
      const payload = `${fields} reqId`.split(' ').map((field) => `"${field}":${junk}`);
      for (const [index, op] of ops.entries()) {
        // Put together as text because an object literal would treat `__proto__` as its prototype,
        // and `JSON.stringify` would then leave it out.
        socket.ws.send(`{"op":"${op}","sid":"${sid}",${payload.join()}}`);
        // Waits after the tenth, twentieth and so on, and after the last op, so that the ops of
        // one kind of junk are through before the next begins.
        if (index % 10 === 9 || op === ops.at(-1)) await socket.sync();
      }
    }

    expect((await chat('And now?')).text).toBe('Still here');
    // Two questions and two answers make four messages, so no op with junk has added to or removed
    // from the conversation.
    expect((await socket.ask('session_history', { sid }, 'session_history')).history).toHaveLength(4);
    expect({}).not.toHaveProperty('polluted');
    // An op answered as unknown never reached a handler, and the loop above would have proved
    // nothing about it.
    const unknown = ops.filter((op) =>
      socket.all('error').some(({ message }) => message === t('web.unknownOp', { op })),
    );
    expect(unknown).toEqual([]);
  });
});

test('signed out of the desktop host, only the set-up is open; during an update, not even that', async () => {
  // `status` reads this variable at every call, so assigning it later moves the running server
  // into an update.
  let phase = 'idle';
  const { connect: greeted, address } = await startServer({
    options({ paths, config }) {
      const desktopSupport = {
        status: () => ({ update: { phase }, buildChannel: 'beta', kernelVersion: '1.0.0' }),
        handle() {},
      };
      return { desktopProfile: createDesktopProfile(paths, config), desktopSupport };
    },
  });
  expect(address.url).not.toContain('token');
  await expect(connectSocket(`ws://127.0.0.1:${address.port}/ws?token=${address.token}`)).rejects.toThrow('401');

  const socket = await greeted();
  expect(await socket.request('session_new')).toMatchObject({ message: t('web.desktopLoginRequired') });
  expect(await socket.request('ping')).toMatchObject({ message: t('web.unknownOp', { op: 'ping' }) });
  phase = 'installing';
  expect(await socket.request('set_language')).toMatchObject({ message: t('desktopClient.busy') });

  // `greet` returns after the state while signed out, so there is no list of sessions, and exactly
  // one state frame has been sent.
  expect(socket.all('sessions')).toEqual([]);
  expect(socket.all('state')).toMatchObject([
    { needsSetup: true, apps: [], setup: { buildChannel: 'beta', presets: [{ key: 'kessam' }] } },
  ]);
});

test('an edit of the configuration file reaches the clients and the next session', async () => {
  const { connect: greeted, paths } = await startServer();
  const socket = await greeted();
  setConfigValue(paths.config, 'ui.language', 'zh-CN');
  setConfigValue(paths.config, 'llm.defaultModel', 'test/other');
  // Asked for right after the two writes, without waiting for a state frame, so a new session has
  // to pick up the changed model by itself.
  expect((await socket.ask('session_new', {}, 'session')).model).toBe('test/other');
  expect(await socket.next('state')).toMatchObject({ language: 'zh-CN', defaultModel: 'test/other' });
});

test.each([
  ['llm.fallback', 5],
  ['web.market', null],
])('with %s set to %j, the shell still gets the state that it needs to repair that', async (key, value) => {
  const { connect: greeted, fetch } = await startServer();
  // `config_saved` shows that the odd value was stored and not refused, so the fetch below really
  // builds its state from it.
  await (await greeted()).ask('config_set', { key, value }, 'config_saved');
  expect((await fetch('/api/state')).status).toBe(200);
});

test('an empty token asks for a generated one, whatever the configuration holds', async () => {
  const { address } = await startServer({ config: { web: { token: 'configured' } }, options: () => ({ token: '' }) });
  expect(address.generatedToken).toBe(true);
});

test('failed writes raise one notification', async () => {
  const { connect: greeted, paths } = await startServer();
  const socket = await greeted();
  // `paths.config` is a file, so nothing can be written beneath it. Both writes fail, and the two
  // failures must share one notification.
  for (const name of ['a', 'b']) writeJson(join(paths.config, name), {});
  await socket.sync();
  expect(socket.all('notify')).toMatchObject([{ title: t('web.writeFailedTitle'), type: 'error', source: 'disk' }]);
});

test('whoever opens the desktop hears that a backup stands in for the damaged configuration', async () => {
  const { connect: greeted, paths } = await startServer();
  // Cut off in the middle of the JSON while the server is running. The notice belongs to the
  // greeting, so a client that connects afterwards receives it.
  writeFileSync(paths.config, '{ "llm": ');
  expect(await (await greeted()).next('notify')).toMatchObject({ title: t('config.damagedTitle'), type: 'warn' });
});

test('idle sessions are closed, but not watched ones', async () => {
  // Only intervals are faked; timeouts keep running in real time for the sockets and the helpers.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { server, openSession } = await startServer();
  const watched = await openSession();
  server.openSlot();
  // Makes both slots 31 minutes idle. The one opened next keeps its fresh time, which leaves a
  // single slot that is both old and without a client.
  for (const slot of server.slots.values()) slot.lastActive -= 31 * 60_000;
  const recent = server.openSlot();

  // Two steps of 30 seconds pass a full minute of interval time, and the round trip after each
  // gives the work started by a tick a chance to finish.
  for (let half = 0; half < 2; half++) {
    vi.advanceTimersByTime(30_000);
    await watched.socket.sync();
  }
  expect([...server.slots.keys()]).toEqual([watched.sid, recent.sid]);
});

describe('the system view', () => {
  test('shows a job, stops it, and says what it cannot do', async () => {
    const steps = [call('exec', { command: 'sleep 60', background: true }), 'Started'];
    const { socket, sid, chat } = await (
      await startServer({ steps, config: { security: { approval: 'auto' } } })
    ).openSession();
    await chat('Sleep');
    const act = (fields: object) => socket.ask('system_action', fields, 'system_action');
    const runtime = () => socket.ask('system_info', { scope: 'runtime' }, 'system_info');

    expect(await socket.ask('system_info', {}, 'system_info')).toMatchObject({
      scope: 'full',
      sessions: { open: 1, busy: 0, history: 1 },
      sessionsDetail: [{ sid, clients: 1 }],
      memStore: { user: { count: 0 } },
      restart: { supported: false },
    });
    expect(await runtime()).not.toHaveProperty('skills');

    const id = (await runtime()).processes.find(({ meta }) => meta.sessionId === sid)?.id ?? '';
    expect(await act({ action: 'restart_process', id })).toMatchObject({
      ok: false,
      error: t('web.systemProcessNoRestart', { id }),
    });
    // Every plain object inherits `constructor`, so a careless lookup by name would find a
    // function here instead of an unknown action.
    expect(await act({ action: 'constructor' })).toMatchObject({
      ok: false,
      error: t('web.systemActionUnknown', { action: 'constructor' }),
    });
    expect(await act({ action: 'restart' })).toMatchObject({ ok: false, error: t('web.systemRestartUnsupported') });
    // None of the three refused actions may announce a change; the successful stop below does.
    expect(socket.all('system_runtime')).toEqual([]);

    expect(await act({ action: 'stop_process', id })).toMatchObject({ ok: true, id });
    await socket.next('system_runtime');
    // The action is answered before the process has necessarily ended, so the status is polled.
    // Once it is `killed`, a second stop finds nothing to stop.
    await expect.poll(async () => (await runtime()).jobs.at(-1)?.status).toBe('killed');
    expect(await act({ action: 'stop_process', id })).toMatchObject({ error: t('web.systemProcessNoStop', { id }) });
  });

  test('a restart asked for during a turn waits for its end', async () => {
    const held = heldAnswer('Finished');
    const restarted = Promise.withResolvers<unknown>();
    const { openSession, logged } = await startServer({
      steps: [held.step],
      options({ paths }) {
        // Written before the server starts, so that `listen` finds the mark of a finished restart
        // and logs it.
        writeRestartDone(paths, { reason: 'earlier' });
        return { performRestart: restarted.resolve };
      },
    });
    expect(logged('process.restart_done')).toMatchObject([{ reason: 'earlier', attempts: 1 }]);

    const { socket, chat } = await openSession();
    const done = chat('Work');
    // Until the model has been asked, the turn might not have begun, and the restart could go
    // ahead at once instead of being queued.
    await held.asked;
    expect(await socket.ask('system_action', { action: 'restart' }, 'system_action')).toMatchObject({
      ok: true,
      status: 'queued',
    });
    expect((await socket.next('system_runtime')).restart).toMatchObject({ pending: true, idle: false });
    held.release();
    expect((await done).text).toBe('Finished');
    expect(await restarted.promise).toEqual({ force: false, reason: 'system' });
  });
});

describe('closing', () => {
  test('saves a running turn, cuts a stalled request, and leaves port and session to the next server', async () => {
    // This answer is never released, so the turn is certainly unfinished when the server closes.
    const held = heldAnswer('Never');
    const { server, address, options, openSession } = await startServer({ steps: [held.step] });
    const { socket, sid, chat } = await openSession();
    socket.send('chat', { sid, content: 'Running' });
    // Not awaited, because it waits behind the running turn. `close` rejects it before it closes
    // the connections, which is how the client still hears `web.sessionBusy`.
    const queued = chat('Queued');
    await Promise.all([held.asked, socket.sync()]);
    const stalled = connect(address.port, '127.0.0.1').on('error', () => {});
    // The blank line that ends the headers is missing, so this request never completes.
    // `closeHttp` waits 1000 ms for such connections and then cuts them.
    await new Promise((sent) => stalled.write('GET / HTTP/1.1\r\n', sent));

    await server.close();
    expect((await queued).error).toBe(t('web.sessionBusy'));
    expect(await socket.closed).toBe(1001);
    expect(() => server.openSlot()).toThrow('server closing');

    // Listening on the same port proves that it was freed, and opening the same `sid` proves that
    // the question was saved although its turn never finished.
    const next = createWebServer({ ...options, port: address.port });
    onTestFinished(() => next.close());
    await next.listen();
    expect(next.openSlot(sid)).toMatchObject({
      sid,
      harness: { session: { messages: { 0: { content: 'Running' } } } },
    });
  });

  test('goes on past a part that fails to stop', async () => {
    const { server, origin } = await startServer();
    server.openSlot();
    // `release` logs this rejection and goes on. The empty slot table and the refused connection
    // below come from steps that follow the plugin host in `close`.
    vi.spyOn(server.pluginHost, 'stop').mockRejectedValue(new Error('stuck'));
    await server.close();
    expect(server.slots.size).toBe(0);
    await expect(fetch(`${origin}/healthz`)).rejects.toThrow('fetch failed');
  });

  test('completes after a failed listen', async () => {
    const { address, options } = await startServer();
    const rival = createWebServer({ ...options, port: address.port });
    // This server never listened, so its `http.close` reports an error to the callback, which
    // `closeHttp` takes as done; otherwise `close` would hang.
    await expect(rival.listen()).rejects.toThrow('EADDRINUSE');
    await rival.close();
  });

  test('leaves no timer behind', async () => {
    const { options } = await serverSetting();
    // Has to precede `createWebServer`, whose clocks start while it is being built; timers set
    // before the faking would escape the count.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const server = createWebServer({ ...options, performRestart() {} });
    await server.listen();
    // Keeps the final zero from being empty proof, as it would be if no timer had been counted in
    // the first place.
    expect(vi.getTimerCount()).toBeGreaterThan(5);
    await server.close();
    expect(vi.getTimerCount()).toBe(0);
  });
});
