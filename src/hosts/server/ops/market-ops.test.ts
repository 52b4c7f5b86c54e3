/*
 * Drives the market and package handlers end to end, with a started server and a market on the
 * loopback address. The tests follow an app from publishing through installing to removal, then
 * cancel transfers midway, make the market fail or forge its answers, and try names and packages
 * that point outside the app folders. Results are checked in the replies and on disk.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { opxOf, soundApp } from '../../../../test/support/app-package.ts';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { sendJson } from '../../../../test/support/loopback.ts';
import { loopbackMarket } from '../../../../test/support/market.ts';
import { startServer } from '../../../../test/support/server.ts';

async function setUp() {
  const market = await loopbackMarket();
  const server = await startServer({ config: market.config });
  // Random bytes hardly compress, so the archive stays large enough to be uploaded in several
  // parts; a later test halts the upload at its third.
  writeTree(join(server.paths.apps, 'notes'), soundApp('notes', {}, { 'assets/noise': randomBytes(30_000) }));
  return { ...server, market, socket: await server.connect() };
}

test('an app is published, installed from the market and removed again', async () => {
  const { socket, paths } = await setUp();
  expect(socket.all('state')[0]?.market).toEqual({ enabled: true, configured: true, hasKey: true });
  expect(await socket.request('market_config')).toMatchObject({ hasKey: true, defaultProvider: 'publisher' });
  // The empty changelog counts as given and replaces the app's own, which is why it is reported
  // missing.
  expect(await socket.request('market_preflight', { id: 'notes', override: { changelog: '' } })).toMatchObject({
    mode: 'create',
    check: { ok: false, problems: [{ code: 'FM_MISSING', text: expect.stringMatching(/: changelog$/) }] },
  });
  expect(await socket.request('market_submit', { id: 'notes', override: { category: 'misc' } })).toMatchObject({
    ok: false,
    problems: [{ detail: 'misc' }],
  });

  expect(await socket.request('market_submit', { id: 'notes', operationId: 'up' })).toMatchObject({ ok: true });
  // Progress may report a phase many times. The set drops the repeats and keeps the order in which
  // phases first came.
  const phases = new Set(socket.all('market_progress').map(({ operationId, phase }) => `${operationId}:${phase}`));
  expect([...phases].join(' ')).toBe('up:manifest up:archive up:init up:upload up:complete up:validate');
  expect(await socket.request('market_status', { id: 'notes' })).toMatchObject({ state: 'listed' });
  expect(await socket.request('market_get', { id: 'none' })).toMatchObject({ e: 'market_get', app: null });

  expect(await socket.request('market_install', { id: 'notes' })).toMatchObject({ ok: true, version: '1.0.0' });
  // The installed copy appears as `mivo.notes`, next to the user's own `notes`.
  await socket.next('apps', ({ apps }) => apps.some(({ name }) => name === 'mivo.notes'));
  // Each kind has its own way out: `app_remove` refuses the market copy, and `mivo_remove` takes
  // it by its bare id while leaving `notes` for the next step.
  expect(await socket.request('app_remove', { name: 'mivo.notes' })).toMatchObject({ e: 'error' });
  expect(await socket.request('mivo_remove', { name: 'notes' })).toMatchObject({
    name: 'mivo.notes',
    marketId: 'notes',
  });
  expect(await socket.request('app_remove', { name: 'notes' })).toMatchObject({ e: 'app_removed' });
  expect([readdirSync(paths.mivos), readdirSync(paths.apps)]).toEqual([[], []]);
});

test('any connection can cancel a submit or an install, and an id runs once at a time', async () => {
  const { socket, connect, market, paths } = await setUp();
  const other = await connect();
  await market.stock('stocked', '1.0.0', soundApp('stocked'));
  for (const [op, id, request] of [
    ['market_submit', 'notes', /parts\/3/],
    ['market_install', 'stocked', /blobs/],
  ] as const) {
    // Set up before the operation starts, and awaited after it, so that the cancel arrives while
    // the transfer is under way.
    const reached = market.stall(request);
    const running = socket.request(op, { id, operationId: 'x' });
    await reached;
    // The same id is refused while it runs, even from another connection.
    expect(await other.request(op, { id, operationId: 'x' })).toMatchObject({
      error: expect.stringContaining('already'),
    });
    expect(await other.request(`${op}_cancel`, { operationId: 'x' })).toMatchObject({ ok: true, operationId: 'x' });
    expect(await running).toMatchObject({ ok: false, error: expect.stringMatching(/^The \w+ was cancelled/) });
    // Once cancelled, the operation is gone, and a second cancel finds nothing to stop.
    expect(await other.request(`${op}_cancel`, { operationId: 'x' })).toMatchObject({ ok: false });
  }
  // Nothing is left behind: no open upload at the market, no temporary archive and no
  // half-installed app.
  expect([market.uploads.size, readdirSync(join(paths.uploads, 'market')), readdirSync(paths.mivos)]).toEqual([
    0,
    [],
    [],
  ]);
});

test("the market's failures come in the op's own reply, and its answers cannot forge a frame", async () => {
  const { socket, market } = await setUp();
  // The forged answer is registered ahead of `/./`, which matches any request; the search has to
  // receive it while the other calls fail.
  market.overrides.set(/^GET \/apps$/, (res) => sendJson(res, { items: [], e: 'app_control', reqId: 'other' }));
  market.overrides.set(/./, (res) => sendJson(res, { message: 'down' }, 500));
  // That the reply arrives under its own name and request shows that the forged `e` and `reqId`
  // did not get through.
  expect(await socket.request('market_search')).toMatchObject({ e: 'market_search', items: [] });
  for (const e of ['market_get', 'market_mine', 'market_verify_key']) {
    expect(await socket.request(e, { id: 'x' })).toMatchObject({ e, error: expect.stringContaining('down') });
  }
  // A market that is down says nothing about the key, so `invalid` stays false.
  expect(await socket.request('market_verify_key', { publishProvider: 'x' })).toMatchObject({
    ok: false,
    invalid: false,
  });
});

test('an opx file is inspected, and installed over an app only by force', async () => {
  const { socket, workspace, paths } = await setUp();
  writeTree(workspace, {
    'a.opx': opxOf('notes', soundApp()),
    'evil.opx': opxOf('../x', soundApp('../x')),
    text: 'no',
  });
  const opx = (path: string, fields = {}) => socket.request('app_opx', { path, ...fields });
  const info = { id: 'notes', version: '2.0.0', exists: true, existingVersion: '1.0.0' };

  expect(await opx('text')).toMatchObject({ ok: false, error: 'not a zip' });
  expect(await opx('@computer')).toMatchObject({ ok: false, error: 'This path cannot be used.' });
  expect(await opx('evil.opx')).toMatchObject({ ok: false, error: expect.stringContaining('"../x" is invalid') });
  const inspected = opx('a.opx');
  // Counts the three replies so far. The inspection is still running, so the number must be the
  // same after `sync`.
  const answered = socket.all('app_opx').length;
  await socket.sync();
  // A package may take long to unpack, and others are answered meanwhile.
  expect(socket.all('app_opx')).toHaveLength(answered);
  expect(await inspected).toMatchObject({ ok: true, action: 'inspect', ...info, files: [{ path: 'SKILL.md' }, {}] });
  // Without `force` the install is refused, but the reply still names both versions: 2.0.0 in the
  // package and 1.0.0 in place.
  expect(await opx('a.opx', { action: 'install' })).toMatchObject({ ok: false, ...info });
  expect(await opx('a.opx', { action: 'install', force: true })).toMatchObject({ ok: true });
  // The old folder is replaced, not merged: `assets` from `setUp` is gone.
  expect(readdirSync(join(paths.apps, 'notes'))).toEqual(['SKILL.md', 'app.js']);
});

test('removing a market app stays inside the market folder', async () => {
  const { socket, paths } = await setUp();
  const outside = tempDir();
  // A link inside the market folder that leads out of it.
  symlinkSync(outside, join(paths.mivos, 'link'));
  // Without its `mivo.` prefix the first name is `..`, the parent folder. The empty name would
  // mean the market folder itself.
  for (const name of ['mivo...', '../apps', '', 'link', 'missing']) {
    expect(await socket.request('mivo_remove', { name })).toMatchObject({ e: 'error' });
  }
  expect([outside, paths.mivos, paths.apps].every(existsSync)).toBe(true);
});
