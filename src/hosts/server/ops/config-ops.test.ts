/*
 * Exercises the settings, history, model, desktop support and plugin ops, mostly through a real
 * socket on a started server. The usual pattern is to send an op, check its direct reply, then
 * wait for the state frame that tells of the change. Refusals are checked by their error reply
 * and, for settings, by an unchanged config file. Where the caller's address or a bare handler
 * matters, a hand-made connection collects the sent text instead.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startServer } from '../../../../test/support/server.ts';
import { saveModelCatalog } from '../../../platform/llm/catalog/store.ts';
import { createBus, type Connection } from '../bus/bus.ts';
import { pluginOps } from './plugin-ops.ts';

test('a setting is saved and answered before the state goes out, and secrets stay out of the view', async () => {
  const socket = await (await startServer()).connect();
  // The key is sent with spaces around it and must come back trimmed.
  const saved = await socket.ask(
    'config_set',
    { key: ' llm.providers.spare.apiKey ', value: 'sk-very-secret-value' },
    'config_saved',
  );
  expect(saved.key).toBe('llm.providers.spare.apiKey');
  // Both frames come from the same list, so comparing their positions proves the order: the
  // asker's answer first, the state after it.
  expect(socket.frames.indexOf(await socket.next('state'))).toBeGreaterThan(socket.frames.indexOf(saved));
  // The match is on the middle of the secret, so a view that masks just its start or end would
  // fail too.
  expect(JSON.stringify([saved, await socket.ask('config_get', {}, 'config')])).not.toContain('very-secret');
});

test('what is not a setting is refused, and nothing is written', async () => {
  const { connect, paths } = await startServer();
  const socket = await connect();
  const before = readFileSync(paths.config, 'utf8');
  // Covers an empty key, an unknown section, wrong case, and names that reach an object's
  // prototype, both at the top and below a real section.
  const keys = ['', 'nosuch.key', 'Web.port', 'constructor.x', '__proto__.x', 'web.__proto__.x'].map((key) => ({
    key,
    value: 1,
  }));
  // Zero, one past an hour, a fraction and a number given as text: the timeout has to be a whole
  // number within its range.
  const timeouts = [0, 3601, 2.5, '60'].map((value) => ({ key: 'security.confirmTimeoutSec', value }));
  for (const fields of [...keys, ...timeouts])
    expect([fields, (await socket.request('config_set', fields)).e]).toEqual([fields, 'error']);
  expect(readFileSync(paths.config, 'utf8')).toBe(before);
  // The same 0 that was refused above is accepted here, because `remove` drops the setting and the
  // value is not judged.
  await socket.ask('config_set', { key: 'security.confirmTimeoutSec', value: 0, remove: true }, 'config_saved');
});

test('a new default workspace is created, and a place that can have none is refused', async () => {
  const { connect, fetch, home, paths } = await startServer();
  const socket = await connect();
  const choose = (value: string) => socket.ask('config_set', { key: 'security.workspaceRoot', value }, 'config_saved');
  // Neither `new` nor `place` exists yet, so the parent folder has to be created as well.
  await choose(join(home.dir, 'new', 'place'));
  // The relative path is resolved in the new workspace, so an empty listing shows both that the
  // folder exists and that it is already in use.
  expect(await (await fetch('/api/files?path=.')).json()).toMatchObject({ dir: true, entries: [] });
  // The config path is a file, so it can be neither a workspace itself nor the parent of one.
  for (const value of [paths.config, join(paths.config, 'below-a-file')])
    expect(await socket.request('config_set', { key: 'security.workspaceRoot', value })).toMatchObject({ e: 'error' });
});

test('a backup can be restored', async () => {
  const socket = await (await startServer()).connect();
  const { items, restartRequired } = await socket.ask('config_history', { action: 'backup' }, 'config_history');
  expect(restartRequired).toBe(false);
  // Changes something after the backup, so that the restore has a visible effect: the language
  // goes from `en` to `zh-CN` and back.
  socket.send('set_language', { language: 'zh-CN' });
  expect(await socket.next('state')).toMatchObject({ language: 'zh-CN', languageConfigured: 'zh-CN' });

  expect(await socket.request('config_history', { action: 'restore', id: items[0]?.id })).toMatchObject({
    restartRequired: true,
  });
  await socket.next('state', ({ language }) => language === 'en');
  // An unknown action and an id that climbs out of the backup folder are both errors.
  for (const fields of [{ action: 'purge' }, { action: 'restore', id: '../config' }]) {
    expect((await socket.request('config_history', fields)).e).toBe('error');
  }
});

test("a session's model is changed for all to see; a refusal goes to the asker alone", async () => {
  const { openSession, options } = await startServer();
  const { socket, sid } = await openSession();
  // Keeps the provider and swaps the model, so `acme/main` would become `acme/other`; the provider
  // must be one that is configured.
  const model = options.config.llm.defaultModel.replace(/\/.*/, '/other');
  expect(await socket.ask('set_model', { sid, model }, 'model_set')).toMatchObject({ sid, model });
  await socket.next('session_state', (state) => state.model === model);
  for (const fields of [
    { sid, model: 'nobody/x' },
    { sid: 'gone', model },
  ]) {
    // `toEqual` allows no further defined fields, so the refusal is a plain error tied to the
    // request by `reqId`.
    expect(await socket.request('set_model', fields)).toEqual({
      e: 'error',
      message: expect.any(String),
      reqId: expect.any(String),
    });
  }
});

test('an effort must be one that the catalogue offers', async () => {
  const { connect, paths } = await startServer();
  // The catalogue is written straight to the cache, so the test needs no provider to fetch it
  // from. The dot in `m1.5` also checks that a model's name is not split like a setting's dotted
  // key.
  saveModelCatalog(paths.cache, {
    acme: [{ id: 'm1.5', reasoning: { supportedEfforts: ['low', 'high'], defaultEffort: 'low' } }],
  });
  const socket = await connect();
  const set = (model: string, effort: string) => socket.request('set_model_effort', { model, effort });
  expect((await socket.ask('model_catalog', {}, 'model_catalog')).providers.acme).toHaveLength(1);
  // An empty effort is refused too, and the message lists what the model offers.
  expect(await set('acme/m1.5', '')).toMatchObject({ message: expect.stringContaining('low, high') });
  expect(await set('acme/none', 'low')).toMatchObject({ e: 'error' });
  expect(await set('acme/m1.5', 'high')).toMatchObject({ e: 'model_effort_set' });
  expect((await socket.next('state')).thinkingEffort).toEqual({ 'acme/m1.5': 'high' });
});

test('a model is tested with one live request', async () => {
  const { connect, options } = await startServer({ aside: 'O\nK' });
  const socket = await connect();
  const tested = (model: string) => socket.ask('model_test', { model }, 'model_test');
  // The model's reply has a line break, which is shown as a space to keep it on one line.
  expect(await tested(options.config.llm.defaultModel)).toMatchObject({ ok: true, reply: 'O K' });
  expect([await tested(' '), await tested('nobody/x')]).toMatchObject([{ ok: false, model: '' }, { ok: false }]);
});

test("the desktop host's support answers only on its own machine, in the user's words", async () => {
  // The first call succeeds and each later one rejects with a bare code, which the op has to turn
  // into a sentence for the user.
  const handle = vi.fn().mockResolvedValueOnce({ phase: 'idle' }).mockRejectedValue({ code: 'notReady' });
  const status = () => ({ update: { phase: 'idle' }, buildChannel: '', kernelVersion: '' });
  const { connect, server } = await startServer({ options: () => ({ desktopSupport: { status, handle } }) });
  const socket = await connect();
  expect(await socket.request('desktop_support', { action: 'status' })).toMatchObject({
    ok: true,
    data: { phase: 'idle' },
  });
  expect(await socket.request('desktop_support', { action: 'install' })).toMatchObject({
    error: 'The update is not ready yet.',
  });

  const sent: string[] = [];
  // Handed directly to the server with a made-up connection, whose address is not a loopback one.
  // Both ops must be refused for that reason, one in words and one by its `reason`.
  await server.handleOp(remote(sent), '{"op":"desktop_support","action":"status"}');
  await server.handleOp(remote(sent), '{"op":"llm_setup_browser_start"}');
  expect(sent).toEqual([
    expect.stringContaining('only in the desktop app'),
    expect.stringContaining('"reason":"remote"'),
  ]);
});

test("a plugin's wizard is started by default, and answered with the list", async () => {
  const host = { startSetup: vi.fn(), cancelSetup: vi.fn(), list: () => [] };
  const sent: string[] = [];
  // No action is given and the name has spaces, so this shows the default start and the trimming
  // at once.
  await pluginOps({ bus: createBus() }, host).plugin_setup?.(remote(sent), { sid: '', name: ' feishu ' });
  expect([host.startSetup.mock.calls, sent]).toEqual([[['feishu']], ['{"e":"plugins","items":[]}']]);
});

/**
 * A connection that stays open and records what it is sent, for use where no real socket is
 * wanted.
 */
function remote(sent: string[]): Connection {
  return {
    id: 'c',
    remoteAddress: '10.0.0.7',
    closed: false,
    watched: new Set(),
    send: (text) => sent.push(text),
    close() {},
  };
}
