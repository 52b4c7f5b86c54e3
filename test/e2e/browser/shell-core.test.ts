import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { build, type Rolldown } from 'vite';
import { beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { openPage } from '../../support/browser/page.ts';
import { sendJson, serve } from '../../support/loopback.ts';

/**
 * The empty icon keeps the browser from asking the server for one. The window's fixed place, from
 * 100 to 700 across, is what the menu test reckons with.
 */
const PAGE = `<!doctype html><link rel="icon" href="data:,"><script type="module" src="core.js"></script>
<style>.window { position: fixed; left: 100px; top: 100px; width: 600px; height: 400px }</style>
<div class="window" data-win-id="w1"></div><div class="dock">dock</div>`;

/**
 * These go to the page in the first frame. The upload test depends on them: with chunks of 1 MB, a
 * body of one byte more needs two requests.
 */
const LIMITS = { maxUploadMb: 4, uploadChunkMb: 1, silentUploadMaxBytes: 8 * 2 ** 20 };

let script: string;

// The bundle stays in memory. With code splitting off it is a single chunk, so the first output
// holds the whole program.
beforeAll(async () => {
  const input = `${import.meta.dirname}/fixtures/core-page.ts`;
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, rolldownOptions: { input, output: { codeSplitting: false } } },
  })) as Rolldown.RolldownOutput;
  script = output[0].code;
});

/** The page under the path /sub/ of a server that speaks just enough of the protocol. */
async function openShell(query = '?token=secret') {
  // Tests read and change this object while the server runs. A new token holds from the next
  // request on, because `admitted` compares it each time.
  const remote = {
    token: 'secret',
    frames: [] as Record<string, unknown>[],
    puts: [] as string[],
    files: new Map<string, Buffer>(),
  };
  const urlOf = (req: IncomingMessage) => new URL(req.url ?? '', 'http://host');
  const admitted = (req: IncomingMessage) => urlOf(req).searchParams.get('token') === remote.token;
  const sendScript = (res: ServerResponse, code: string) =>
    res.writeHead(200, { 'content-type': 'text/javascript' }).end(code);

  async function fileApi(req: IncomingMessage, res: ServerResponse) {
    const { path = '', offset, complete, sha256 } = Object.fromEntries(urlOf(req).searchParams);
    const stored = remote.files.get(path) ?? Buffer.alloc(0);
    // A request with a fingerprint merely asks whether the stored file is the same. It is answered
    // before the body is read, and it leaves no entry in `puts`.
    if (sha256) return sendJson(res, { path, match: createHash('sha256').update(stored).digest('hex') === sha256 });
    const body = await buffer(req);
    // The request is left open without an answer, which gives the page time to cancel it.
    if (path === 'stalls') return;
    if (path === 'refused') return sendJson(res, { error: 'disk full' }, 507);
    // An entry is the path, then the offset and the word 'complete' if they were sent, such as
    // 'two 1048576 complete'. Refused and stalled uploads never get this far.
    remote.puts.push([path, offset, complete && 'complete'].filter(Boolean).join(' '));
    // What is stored is kept up to the offset, and the body follows. With 5 bytes stored, a part
    // at offset 5 is appended; with no offset the file is replaced.
    remote.files.set(path, Buffer.concat([stored.subarray(0, Number(offset ?? 0)), body]));
    sendJson(res, { path });
  }

  // The order matters: the page, its script and the app packages come before the token check, so
  // an app can be imported from an address without a token.
  const { url, server } = await serve((req, res) => {
    const { pathname } = urlOf(req);
    if (pathname === '/sub/') return res.writeHead(200, { 'content-type': 'text/html' }).end(PAGE);
    if (pathname === '/sub/core.js') return sendScript(res, script);
    if (pathname.includes('/pkg/bad/')) return sendScript(res, 'export default {}');
    if (pathname.includes('/pkg/')) return sendScript(res, `export default { mount: () => '${req.url}' }`);
    if (!admitted(req)) return sendJson(res, {}, 401);
    if (pathname === '/sub/api/files') return fileApi(req, res);
    // A storage key that ends in a colon is refused. Other requests get 0, a falsy value that the
    // storage test needs.
    return pathname.endsWith('%3A') ? sendJson(res, { error: 'invalid app/key' }, 400) : sendJson(res, 0);
  });
  const sockets = new WebSocketServer({
    server,
    path: '/sub/ws',
    // The token is checked before the socket opens, so a wrong one makes the connection attempt
    // itself fail.
    verifyClient: ({ req }: { req: IncomingMessage }) => admitted(req),
  });
  sockets.on('connection', (socket) => {
    socket.send(JSON.stringify({ e: 'state', ...LIMITS }));
    socket.on('message', (data: Buffer) => {
      const frame = JSON.parse(data.toString());
      remote.frames.push(frame);
      if (frame.op === 'mount_attach') socket.send(JSON.stringify({ e: 'mount_attached', reqId: frame.reqId }));
      // An interrupt is never answered. The socket is cut instead, while the page's request is
      // still waiting.
      if (frame.op === 'interrupt') socket.terminate();
    });
  });

  const page = await openPage({ expectedErrors: [/Failed to load resource/, /WebSocket connection/] });
  await page.goto(`${url}/sub/${query}`);
  // The limits come with the first frame, so once they are in the store the socket is known to
  // work.
  await page.waitForFunction(() => core.store.maxUploadMb);
  const push = (frame: object) => sockets.clients.forEach((socket) => socket.send(JSON.stringify(frame)));
  // The request cannot succeed, so its error is caught and the code handed back. Without the catch
  // each drop would fail the test.
  const dropConnection = () =>
    page.evaluate(() => core.wsRequest({ op: 'interrupt', sid: 's' }).catch((error: { code: string }) => error.code));
  return { page, remote, push, dropConnection };
}

test('one-time parameters leave the address, and another token is taken only with consent', async () => {
  const { page } = await openShell('?token=secret&app=notes&desktop-language=zh-HK');
  // The token and the language are gone from the address, while the app stays. The language zh-HK
  // is taken as zh-CN.
  expect(await page.evaluate(() => [location.search, core.BOOT_APP, core.store.language])).toEqual([
    '?app=notes',
    'notes',
    'zh-CN',
  ]);
  // The handler must be in place before the page loads, because the question about the other token
  // comes up during loading.
  page.once('dialog', (dialog) => void dialog.dismiss());
  await page.goto(new URL('?token=other&verify=1', page.url()).href);
  expect(await page.evaluate(() => [location.search, localStorage.getItem('ostrel.token')])).toEqual([
    '?verify=1',
    'secret',
  ]);
});

test('the socket comes back by itself, gives up on a refused token, and tries again when told to', async () => {
  const { page, remote, dropConnection } = await openShell();
  expect(await dropConnection()).toBe('WS_DISCONNECTED');
  await page.waitForFunction(() => core.store.connected && core.store.connLostAt === 0);

  remote.token = 'changed';
  await dropConnection();
  // A retry time of 0 together with authFailed means that no further attempt is planned. That is
  // why the right token alone does not help below, and retryNow has to be called.
  await page.waitForFunction(() => core.store.authFailed && core.store.connRetryAt === 0);
  remote.token = 'secret';
  await page.evaluate(() => core.retryNow());
  await page.waitForFunction(() => core.store.connected && !core.store.authFailed);
});

test('an app is imported by its fingerprint, without the token, and must be mountable', async () => {
  const { page } = await openShell();
  const load = (pkgFp: string) =>
    page.evaluate(async (pkgFp) => (await core.loadRemoteApp({ name: 'a b', pkgFp })).mount({}), pkgFp);
  // The served module's mount returns the address it was requested under, so the comparison shows
  // the escaped name, the fingerprint in the path, and that no token was added.
  expect([await load('1'), await load('2')]).toEqual([1, 2].map((n) => `/sub/api/apps/a%20b/pkg/${n}/app.js`));
  await expect(load('bad')).rejects.toThrow('app "a b" must export default { mount }');
});

test('storage gives back falsy values and reports a refused write', async () => {
  const { page } = await openShell();
  // The first key gives the stored 0 and not the fallback 5. The second is refused by the server,
  // and there the fallback does apply.
  expect(await page.evaluate(() => Promise.all(['k', 'k:'].map((key) => core.osStorage.get(key, 5))))).toEqual([0, 5]);
  await expect(page.evaluate(() => core.osStorage.set('k:', 1))).rejects.toThrow('invalid app/key');
});

test('silent uploads and parts arrive whole, in chunks of the size that the server names', async () => {
  const { page, remote } = await openShell();
  await page.evaluate(async () => {
    // The pattern repeats every 251 bytes, which does not divide the chunk size, so swapped or
    // repeated chunks would show in the comparison.
    const bytes = Uint8Array.from({ length: 2 ** 20 + 1 }, (_, index) => index % 251);
    // Without its first byte the data is exactly one chunk and goes out in one request with no
    // offset. The full data below needs a second request for its last byte, at offset 1048576.
    await core.uploadFile(new Blob([bytes.subarray(1)]), 'one', { silent: true });
    await core.uploadFile(new Blob([bytes]), 'two', { silent: true });
    await core.uploadPart(new Blob([bytes.subarray(0, 5)]), 'parts');
    await core.uploadPart(new Blob([bytes.subarray(5)]), 'parts', { offset: 5, complete: true });
  });
  expect(remote.puts).toEqual(['one', 'two 0', 'two 1048576 complete', 'parts 0', 'parts 5 complete']);
  const expected = Buffer.from(Uint8Array.from({ length: 2 ** 20 + 1 }, (_, index) => index % 251));
  expect(['two', 'parts'].map((path) => remote.files.get(path)?.equals(expected))).toEqual([true, true]);

  const part = (offset: number) => page.evaluate((offset) => core.uploadPart(new Blob(['x']), 'p', { offset }), offset);
  await expect(part(1.5)).rejects.toThrow('offset');
  // The offset is itself at the limit of 8 MB, so even a single byte goes beyond it.
  await expect(part(LIMITS.silentUploadMaxBytes)).rejects.toThrow('8 MB');
});

test("a user's upload is listed, can be cancelled, and is not sent twice", async () => {
  const { page, remote } = await openShell();
  const outcomes = await page.evaluate(async () => {
    const seen = [];
    for (const dest of ['', 'same', 'same', 'refused', 'stalls']) {
      const listed = () => core.store.transfers.at(-1);
      // The cancelling happens from within the progress report, when the upload is already on its
      // way.
      const onProgress = () => dest === 'stalls' && listed()?.abort();
      const outcome = await core.uploadFile(new File(['x'], 'a/b:c.txt'), dest, { onProgress }).then(
        (result) => result.deduped ?? false,
        (error: Error & { aborted?: true }) => error.aborted ?? error.message,
      );
      // For 'same' the flag alone is noted: false for the first upload, true for the second, which
      // the server already holds.
      seen.push(dest === 'same' ? outcome : `${listed()?.status} ${outcome}`);
    }
    return seen;
  });
  expect(outcomes).toEqual(['done false', false, true, 'failed disk full', 'cancelled true']);
  // Two entries for five uploads: the repeated one was not sent, and the refused and cancelled
  // ones were not stored. An empty destination becomes a numbered name under uploads/, with the
  // slash and the colon replaced.
  expect(remote.puts).toEqual([expect.stringMatching(/^uploads\/\d+-a_b_c\.txt$/), 'same']);
});

test('a mounted directory is listed, supplied file by file, and announced again after a reconnection', async () => {
  const { page, remote, push, dropConnection } = await openShell();
  const listing = await page.evaluate(async () => {
    // The browser's private file system supplies a real directory handle without a picker, which
    // would need a user.
    const handle = await (await navigator.storage.getDirectory()).getDirectoryHandle('build', { create: true });
    await handle.getDirectoryHandle('node_modules', { create: true });
    const src = await handle.getDirectoryHandle('src', { create: true });
    const file = await (await src.getFileHandle('.env', { create: true })).createWritable();
    await file.write('content');
    // Written data reaches the file when the stream is closed, so this must come before the mount.
    await file.close();
    await core.mountsApi.mount({ handle });
    await core.mountsApi.attach('s', 'build');
    return core.mountsApi.listing('build');
  });
  // The listing names node_modules but does not go into it. The empty `puts` shows that mounting
  // and attaching send no file contents.
  expect([listing, remote.puts]).toEqual(['mounts/build/node_modules/\nmounts/build/src/.env', []]);

  for (const path of ['node_modules/', 'src/.env'])
    push({ e: 'mount_fetch', sid: 's', reqId: path, mount: 'build', path });
  // The first frame is the mount_attach and is skipped. Asking for a folder is answered with a
  // failure, asking for the file with its upload.
  await expect.poll(() => remote.frames.slice(1)).toMatchObject([{ ok: false }, { reqId: 'src/.env', ok: true }]);
  expect(remote.files.get('mounts/build/src/.env')?.toString()).toBe('content');

  await dropConnection();
  await expect.poll(() => remote.frames.at(-1)).toMatchObject({ sid: 's', paths: ['node_modules/', 'src/.env'] });
});

test('a large directory is cut off, whether it was dropped or chosen in an input', async () => {
  const { page } = await openShell();
  const listings = await page.evaluate(async () => {
    const names = Array.from({ length: 700 }, (_, index) => `f${index}`);
    const children = names.map((name) => ({ name, isFile: true }));
    // Like the browser's reader, this one gives a batch per call and an empty batch at the end. A
    // mount that read just once would see 100 of the 700 files.
    const createReader = () => ({ readEntries: (give: (batch: object[]) => void) => give(children.splice(0, 100)) });
    await core.mountsApi.mount({
      entry: { name: 'dropped', isDirectory: true, createReader } as FileSystemDirectoryEntry,
    });
    // The first two names must be left out of the listing, since its first line has to be f0.
    const files = ['dist/x', '../x', ...names].map((name) => ({ webkitRelativePath: `chosen/${name}` }) as File);
    await core.mountsApi.mount({ files });
    return ['dropped', 'chosen'].map((name) => core.mountsApi.listing(name).split('\n'));
  });
  for (const lines of listings) {
    expect(lines[0]).toMatch(/\/f0$/);
    expect(lines.slice(500)).toEqual(['… +100 more', '… (listing truncated at 600 files)']);
  }
});

test('a menu stays inside its window, by guess and then by measure, and closes on a press elsewhere', async () => {
  const { page } = await openShell();
  const places = await page.evaluate(async () => {
    const frame = document.querySelector<HTMLElement>('.window');
    frame?.addEventListener('contextmenu', (event) => core.openCtxMenu(event, [{ label: 'A' }]));
    frame?.dispatchEvent(new MouseEvent('contextmenu', { clientX: 690, clientY: 800 }));
    const place = () => [core.store.ctxMenu?.x, core.store.ctxMenu?.y];
    const guessed = place();
    // Nothing on this bare page draws the menu, so an element with its class gives the core
    // something to measure in the next frame.
    document.body.insertAdjacentHTML('beforeend', '<div class="ctx-menu" style="width: 300px; height: 100px"></div>');
    await new Promise(requestAnimationFrame);
    return [guessed, place()];
  });
  // The measured menu is 300 wide and the window ends at 700, so its left edge may be at 400 at
  // most. 392 leaves 8 pixels to spare.
  expect(places).toEqual([
    [490, 800],
    [392, 752],
  ]);
  await page.mouse.click(1000, 700);
  expect(await page.evaluate(() => core.store.ctxMenu)).toBeNull();
});

test('a window restored in mid-flight turns around, and no flight leaves styles behind', async () => {
  const { page } = await openShell();
  const rates = await page.evaluate(() => {
    const win = core.openWindow('files');
    if (!win) return [];
    const rates = () => document.getAnimations().map((animation) => animation.playbackRate);
    return [core.minimizeWindow, core.restoreWindow, core.minimizeWindow].map((step) => {
      step(win);
      // Each flight is moved to 200 ms, so the next step always meets one that is still under way.
      for (const animation of document.getAnimations()) animation.currentTime = 200;
      return rates();
    });
  });
  // The restoring shows as a negative rate: the running flight is played backwards, a little
  // faster, and no second one is started.
  expect(rates).toEqual([[1], [-1.15], [1]]);
  await page.waitForFunction(() => document.querySelector<HTMLElement>('.window')?.style.length === 0);
});
