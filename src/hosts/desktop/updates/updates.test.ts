import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { createDesktopSupport, type DesktopSupportOptions, type DesktopSupportStatus } from '../support/support.ts';
import type { DesktopUpdater } from './updater.ts';
import { createMacUpdater } from './mac-updater.ts';
import { createWindowsUpdater } from './windows-updater.ts';

const WINDOWS = { platform: 'win32', arch: 'x64', packaged: true } as const;

/** An application of version 1.2.0 whose feed answers with `feed`, or with a status alone. */
async function application(feed: unknown, options: DesktopSupportOptions = {}) {
  const asked: string[] = [];
  const { url } = await serve((req, res) => {
    asked.push(req.url ?? '');
    // A bare status carries a location too, so that 302 is a redirect that could be followed. The
    // feed reader refuses it, and the result is an error rather than a second request.
    return typeof feed === 'number' ? res.writeHead(feed, { location: '/' }).end() : sendJson(res, feed);
  });
  const updater: DesktopUpdater = Object.assign(new EventEmitter() as DesktopUpdater, {
    setFeedURL: vi.fn(),
    checkForUpdates: vi.fn(),
    quitAndInstall: vi.fn(),
  });
  const support = createDesktopSupport({
    ...WINDOWS,
    version: '1.2.0',
    updater,
    getConfig: () => ({ updateBaseURL: url, credential: { baseURL: url, apiKey: 'key' } }),
    ...options,
  });
  const act = async (action: string, args = {}) =>
    ((await support.handle({}, { action, ...args })) as DesktopSupportStatus).update;
  // Turns a rejection into its code. An action that succeeds gives the text of an object instead,
  // which matches no code, so a missing refusal fails the test.
  const refusal = (action: string, args = {}) => act(action, args).then(String, ({ code }) => code);
  return { asked, updater, support, act, refusal };
}

/**
 * Compared as text, 1.10.0 would come before the running 1.2.0. It is newer only when the parts
 * are compared as numbers, 10 against 2.
 */
const release = { version: '1.10.0', url: 'https://releases.test/a.exe' };
const feedWith = (updateTo: object) => ({ currentRelease: '1.10.0', releases: [{ version: '1.10.0', updateTo }] });

// A feed that names the running version needs no installer entry. For a newer one the entry must
// exist and its updateTo must repeat the version, so an empty list and 1.9.0 under 1.10.0 both end
// in errors. 1.3 and 1.3.0-beta fail earlier, as the version must be three plain numbers.
test.each([
  [204, { phase: 'latest', version: '' }],
  [500, { phase: 'error', error: 'updateFailed' }],
  [302, { phase: 'error' }],
  [{ currentRelease: '1.2.0' }, { phase: 'latest', version: '1.2.0' }],
  [{ currentRelease: '1.3' }, { phase: 'error' }],
  [{ currentRelease: '1.3.0-beta' }, { phase: 'error' }],
  [{ currentRelease: '1.10.0', releases: [] }, { phase: 'error' }],
  [feedWith({ version: '1.9.0' }), { phase: 'error' }],
  [feedWith(release), { phase: 'available', version: '1.10.0', error: '' }],
])('the feed %j leads to %j', async (feed, update) => {
  const { act, asked } = await application(feed, { systemVersion: '10.0 pro', buildChannel: ' Beta ' });
  expect(await act('check')).toMatchObject(update);
  expect(asked[0]).toBe('/win32/x64/releases.json?os_version=10.0+pro&channel=beta');
});

test('an update is fetched and installed only with consent, and a failed installation brings the server back', async () => {
  const order: string[] = [];
  const recovered = Promise.withResolvers<void>();
  const { act, refusal, updater, support } = await application(feedWith(release), {
    prepareInstall: async () => order.push('prepare'),
    recoverInstall: async () => recovered.resolve(),
  });
  expect(await refusal('download', { confirmed: true })).toBe('notReady');
  await act('check');
  // The phase is now "available": the download fails for want of consent, the installation because
  // nothing is downloaded yet, whatever the user agreed to.
  expect([await refusal('download'), await refusal('install', { confirmed: true })]).toEqual(['notReady', 'notReady']);
  expect(await act('download', { confirmed: true })).toMatchObject({ phase: 'downloading' });
  expect(await act('download', { confirmed: true })).toMatchObject({ phase: 'downloading' });
  expect(updater.setFeedURL).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ release, serverType: 'json' }));

  // The name comes from the updater and is cut from 150 characters to 100. The check that follows
  // finds the phase "ready" and returns without asking the feed, so the download isn't forgotten.
  updater.emit('update-downloaded', {}, '', 'x'.repeat(150));
  expect(await act('check')).toEqual({ phase: 'ready', version: 'x'.repeat(100), error: '' });
  // Fails in two ways at once. The event arrives first and starts the recovery; the exception then
  // finds it running.
  vi.mocked(updater.quitAndInstall).mockImplementation(() => {
    order.push('install');
    updater.emit('error', new Error('no right to write'));
    throw new Error('no right to write');
  });
  expect(await act('install', { confirmed: true })).toMatchObject({ phase: 'installing' });
  await recovered.promise;
  expect([order, support.status().update]).toMatchObject([['prepare', 'install'], { error: 'installFailed' }]);

  support.dispose();
  expect(await refusal('status')).toBe('unsupported');
});

test.each([
  [{ packaged: false }, 'unsupported'],
  [{ platform: 'linux' }, 'unsupported'],
  [{ arch: 'arm64' }, 'unsupported'],
  [{ getConfig: () => ({}) }, 'notConfigured'],
  [{ getConfig: () => ({ updateBaseURL: 'ftp://x' }) }, 'invalidService'],
])('with %j there is no check: %s', async (options, code) => {
  const { refusal, asked } = await application(204, options);
  expect([await refusal('check'), asked]).toEqual([code, []]);
  expect(await refusal('explode')).toBe('invalidAction');
});

/** The updater with an installer on loopback, which stands behind the HTTPS address of the feed. */
async function windowsUpdater(change: object = {}, body = 'MZ installer') {
  // The redirect leads to a file that would pass, so only the refusal to follow it can make that
  // case fail.
  const { url } = await serve((req, res) =>
    req.url === '/moved.exe' ? res.writeHead(302, { location: '/a.exe' }).end() : res.end(body),
  );
  const cacheDir = join(tempDir(), 'updates');
  const spawnImpl = vi.fn(() => {
    const child = Object.assign(new EventEmitter(), { pid: 7, unref() {} });
    // The updater begins to listen for "spawn" after this function has returned. Emitted at once,
    // the event would be missed and the installation would wait forever.
    setImmediate(() => child.emit('spawn'));
    return child as never;
  });
  const verifyPublisher = vi.fn(async (_file: string) => {});
  const quit = vi.fn();
  const updater = createWindowsUpdater({
    cacheDir,
    executable: 'C:\\Program Files\\VovazoRE\\VovazoRE.exe',
    quit,
    spawnImpl: spawnImpl as never,
    verifyPublisher,
    fetchImpl: (address, init) => fetch(String(address).replace('https://releases.test', url), init),
  });
  // Given in upper case, which the updater accepts and lowers. The size of 12 below is the byte
  // length of this same text.
  const sha256 = createHash('sha256').update('MZ installer').digest('hex').toUpperCase();
  const installer = { ...release, sha256, size: 12, ...change };
  updater.setFeedURL({ url: '', serverType: 'json', release: installer });
  const outcome = new Promise<string>((resolve) => {
    updater.on('update-downloaded', (_event, _notes, name) => resolve(name));
    updater.on('error', ({ message }) => resolve(message));
  });
  return { updater, outcome, cacheDir, spawnImpl, verifyPublisher, quit };
}

test('the installer is verified twice, started with its folder unquoted, and outlives the program', async () => {
  const { updater, outcome, cacheDir, spawnImpl, verifyPublisher, quit } = await windowsUpdater();
  await expect(updater.quitAndInstall()).rejects.toThrow('Installer not ready');
  updater.checkForUpdates();
  updater.checkForUpdates();
  expect(await outcome).toBe('1.10.0');
  const [folder = ''] = readdirSync(cacheDir);
  const file = join(cacheDir, folder, 'installer.exe');

  await updater.quitAndInstall();
  expect([verifyPublisher.mock.calls.length, quit.mock.calls.length]).toEqual([2, 1]);
  expect(spawnImpl).toHaveBeenCalledExactlyOnceWith(
    file,
    ['/S', '--updated', '--force-run', '/D=C:\\Program Files\\VovazoRE'],
    expect.objectContaining({ windowsVerbatimArguments: true, argv0: `"${file}"`, detached: true }),
  );
  // Also 12 bytes long, so the size gives nothing away and only the digest tells the files apart.
  // The updater still holds the release as ready, and checks the file anew at each installation.
  writeFileSync(file, 'MZ infected!');
  await expect(updater.quitAndInstall()).rejects.toThrow('Invalid installer checksum');
  expect(spawnImpl).toHaveBeenCalledOnce();
});

// The first six fail on the feed's description alone, before a folder is made. The body has 12
// bytes: a stated size of 11 is exceeded, while a stated 13 is not, and ends in the checksum
// message.
test.each([
  [{ url: 'http://releases.test/a.exe' }, 'Invalid installer'],
  [{ url: 'https://releases.test/a.exe?x' }, 'Invalid installer'],
  [{ url: 'https://releases.test/a.zip' }, 'Invalid installer'],
  [{ sha256: 'f'.repeat(63) }, 'Invalid installer'],
  [{ size: 1.5 }, 'Invalid installer'],
  [{ size: 2 ** 31 + 1 }, 'Invalid installer'],
  [{ size: 11 }, 'Installer too large'],
  [{ size: 13 }, 'Invalid installer checksum'],
  [{ url: 'https://releases.test/moved.exe' }, 'fetch failed'],
])('a release with %j is not installed: %s', async (change, message) => {
  const { updater, outcome, cacheDir } = await windowsUpdater(change);
  updater.checkForUpdates();
  expect(await outcome).toBe(message);
  // Lists through the parent, since a release refused early leaves no cache folder, and reading
  // that directly would throw.
  await expect
    .poll(() => readdirSync(join(cacheDir, '..')).flatMap((name) => readdirSync(join(cacheDir, '..', name))))
    .toEqual([]);
});

test('on macOS the new bundle must satisfy the running one, and takes its place when that has quit', async () => {
  const dir = tempDir();
  const application = join(dir, 'VovazoRE.app');
  // Empty at first, so finding "Contents" in it at the end proves that the new bundle took its
  // place.
  mkdirSync(application);
  const commands: string[] = [];
  const { url } = await serve((req, res) =>
    req.url === '/feed'
      ? sendJson(res, feedWith({ url: 'https://releases.test/VovazoRE.zip' }))
      : res.end('a zipped bundle'),
  );
  const replaced = Promise.withResolvers<void>();
  const updater = createMacUpdater({
    cacheDir: join(dir, 'updates'),
    application,
    quit: () => {},
    fetchImpl: (address, init) => fetch(String(address).replace('https://releases.test', url), init),
    async run(command, args) {
      commands.push([command, ...args.slice(0, 2)].join(' '));
      // What the system's own tools would do.
      if (command.endsWith('ditto')) mkdirSync(join(args.at(-1) ?? '', 'VovazoRE.app/Contents'), { recursive: true });
      return '# designated => identifier "vovazore" and anchor apple generic\n';
    },
    spawnImpl: ((shell: string, [script = '', , ...bundles]: string[]) => {
      // The pid passed by the updater is this test's own, which stays alive. The script gets that
      // of a process already ended, as if the application had quit.
      const ended = spawnSync(process.execPath, ['-e', '']).pid;
      const child = spawn(shell, [script, String(ended), ...bundles]);
      child.on('exit', () => replaced.resolve());
      return child;
    }) as never,
  });
  updater.setFeedURL({ url: `${url}/feed`, serverType: 'json' });
  const downloaded = once(updater, 'update-downloaded');
  updater.checkForUpdates();
  expect((await downloaded)[2]).toBe('1.10.0');
  await updater.quitAndInstall();
  await replaced.promise;
  expect(readdirSync(application)).toEqual(['Contents']);
  expect(existsSync(`${application}.old`)).toBe(false);
  // Once after unpacking and once more before the installation.
  expect(commands.filter((line) => line.includes('--verify'))).toHaveLength(2);
});
