/*
 * Checks the helpers that run before the desktop host starts: the search path, the inherited key,
 * the interface language and the claim on a data root. Environment, platform, home folder and
 * shell are mostly passed in as arguments, so those cases don't depend on the machine. The login
 * shell cases run real scripts, and the instance test opens real sockets below a temporary folder.
 * That last test is one sequence in which each step needs the state that the previous one left.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { sleep } from '../../../common/time.ts';
import { dropEnvApiKey, loginShellPath, mergePath, patchProcessPath } from './environment.ts';
import { claimInstance } from './instance.ts';
import { desktopUiLanguage, preferredLanguages } from './language.ts';

/**
 * `loginShellPath` runs the file directly, so it has to be executable. It passes `-ilc` and then
 * the command, which is why the scripts `shift` before they `eval "$1"`.
 */
function shellThat(script: string): string {
  const shell = join(writeTree(tempDir(), { sh: `#!/bin/sh\n${script}\n` }), 'sh');
  spawnSync('chmod', ['+x', shell]);
  return shell;
}

test('the search path gains what the login shell and the usual folders add, in that order and at its end', () => {
  // The repeated `/usr/bin` and the blank entry both have to vanish from the result.
  const env = { PATH: '/usr/bin:/bin:/usr/bin: :/usr/sbin:/sbin' };
  const patch = patchProcessPath({
    env,
    platform: 'darwin',
    home: '/Users/ada',
    shellPath: () => '/opt/homebrew/bin:/usr/bin:/bin',
  });
  // `env.PATH` is read after the call, so this also proves that the patch was written into the
  // given environment.
  expect(patch).toMatchObject({ source: 'shell', path: env.PATH });
  expect(patch.path.split(':').slice(0, 6)).toEqual([
    '/usr/bin',
    '/bin',
    '/usr/sbin',
    '/sbin',
    '/opt/homebrew/bin',
    '/opt/homebrew/sbin',
  ]);
  // Five system folders and four below the home folder; `/opt/homebrew/bin` comes from the shell
  // as well but counts once.
  expect([patch.added.length, patch.added.at(-1)]).toEqual([9, '/Users/ada/.bun/bin']);

  const windows = { PATH: 'C:\\a' };
  expect(patchProcessPath({ env: windows, platform: 'win32' })).toEqual({ path: 'C:\\a', source: 'skip', added: [] });
  expect(mergePath('a;b', ['b', ' c '], ';')).toBe('a;b;c');
});

test('the login shell is asked past its greetings, and given up when it fails, hangs or says nothing', () => {
  const ask = (script: string, timeoutMs?: number) =>
    loginShellPath({ shell: shellThat(script), timeoutMs, env: { PATH: '/usr/bin:/bin' } });
  expect(ask('echo Welcome; PATH=/mine:$PATH; shift; eval "$1"; echo "Have a nice day"')).toBe('/mine:/usr/bin:/bin');
  expect(ask('shift; eval "$1"; exit 3')).toBe('');
  // A single marker splits the output in two, so the piece after the path is undefined and the
  // half is discarded.
  expect(ask('echo __OSTREL_PATH__/half')).toBe('');
  // An interactive shell shrugs off the signal that asks it to end.
  const since = Date.now();
  expect(ask('trap "" TERM; sleep 30', 200)).toBe('');
  // Far below the 30 seconds of the `sleep`, so only a kill at the timeout can pass.
  expect(Date.now() - since).toBeLessThan(5000);
  expect([loginShellPath({ shell: 'sh' }), loginShellPath({ shell: '/no/such/shell' })]).toEqual(['', '']);
});

test('an inherited gateway key is dropped, even an empty one', () => {
  const env = { KESSAM_API_KEY: '', KESSAM_API_BASE_URL: 'http://gateway' };
  expect([dropEnvApiKey(env), dropEnvApiKey(env), env]).toEqual([
    true,
    false,
    { KESSAM_API_BASE_URL: 'http://gateway' },
  ]);
});

// Only the first preferred language counts, so `en-US` before `zh-CN` gives `en`, and a supported
// setting overrides them all.
test.each([
  [['zh-Hant-TW'], 'auto', 'zh-CN'],
  [['ZH_cn'], undefined, 'zh-CN'],
  [['zhx'], 'auto', 'en'],
  [['en-US', 'zh-CN'], 'auto', 'en'],
  [[], 'zh-CN', 'zh-CN'],
  [['zh'], 'en', 'en'],
])('with %j and the setting %s the interface speaks %s', (preferred, configured, language) => {
  expect(desktopUiLanguage(preferred, configured)).toBe(language);
});

// `C.UTF-8` in `LC_ALL` outranks `LANG` and makes `LANGUAGE` count for nothing; with no variables
// set, the browser's `de` remains.
test.each([
  [{ LANG: 'zh_CN.UTF-8' }, 'zh_CN.UTF-8'],
  [{ LANG: 'en_GB.UTF-8', LANGUAGE: 'zh_TW:en' }, 'zh_TW'],
  [{ LANG: 'en_GB.UTF-8', LC_ALL: 'C.UTF-8', LANGUAGE: 'zh_TW' }, 'C.UTF-8'],
  [{}, 'de'],
])('Linux with %j prefers %s', (env, first) => {
  expect(preferredLanguages(['de'], { platform: 'linux', env })[0]).toBe(first);
});

test('a second launch tells the first, and takes its place only when that has died', async () => {
  const root = join(tempDir(), 'home', 'data');
  const first = await claimInstance(root, []);
  expect(await claimInstance(root, ['desktop', '--late'])).toBeUndefined();
  const heard: string[][] = [];
  // It was still starting, so it hears of it now.
  first?.onSecondLaunch((args) => heard.push(args));
  expect(await claimInstance(root, ['again'])).toBeUndefined();
  await expect.poll(() => heard).toEqual([['desktop', '--late'], ['again']]);
  // The socket lies beside the data root, and claiming creates neither the root itself nor a
  // lasting lock file.
  expect(readdirSync(dirname(root))).toEqual(['data.sock']);

  // Whoever starts the program while it is ending gets a new one.
  first?.retire();
  const next = claimInstance(root, ['soon']);
  // A retired instance keeps the connection open without answering, so the claim is still pending
  // when the 100 ms are over.
  expect(await Promise.race([next, sleep(100)])).toBeUndefined();
  first?.release();
  (await next)?.release();
  // `soon` was never passed on, because a retired instance queues the socket before it looks at
  // the arguments.
  expect(heard).toHaveLength(2);

  // A process that is killed leaves its socket behind.
  const left = `require('node:net').createServer().listen(${JSON.stringify(`${root}.sock`)}, () => process.kill(process.pid, 9))`;
  spawnSync(process.execPath, ['-e', left]);
  expect(existsSync(`${root}.sock`)).toBe(true);
  // All three may find the address taken but unanswered. The lock lets one at a time remove the
  // dead socket, and the losers then reach the winner on another round.
  const claims = await Promise.all([1, 2, 3].map((launch) => claimInstance(root, [String(launch)])));
  const winners = claims.filter((claim) => claim !== undefined);
  whenDone(() => winners.forEach((winner) => winner.release()));
  expect(winners).toHaveLength(1);
});
