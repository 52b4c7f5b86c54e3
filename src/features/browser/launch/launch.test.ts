/*
 * Exercises the start of a browser from detection to a running process, without needing a real
 * browser. Shell scripts in temporary folders stand in for executables, and a stubbed command
 * runner supplies what the system would say about its default browser. Platform, home and
 * environment are passed in for most plans, so that these do not depend on the machine. The last
 * two tests go further: one serves a debugging endpoint on loopback, the other starts real child
 * processes through a session.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { isProcessAlive } from '../../../platform/foundation/process/liveness.ts';
import { createBrowserSessions } from '../sessions.ts';
import { tryReadActiveDevToolsPort } from './debug-port.ts';
import { detectDefaultBrowserKind } from './default-browser.ts';
import { resolveBrowserLaunch } from './plan.ts';
import { chromeArguments } from './process.ts';

/** A folder of programs that all run the script. */
function programs(names: string[], script = ''): string {
  const dir = tempDir();
  // The mode matters: the search for installed browsers skips whatever is not an executable file.
  for (const name of names) writeFileSync(join(dir, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return dir;
}

/**
 * A command missing from the table answers with empty text, so each case lists just the commands
 * that have something to say.
 */
const answering = (outputs: Record<string, string>) => (command: string) => outputs[command] ?? '';

// Null and undefined differ here: null is a default browser of no known kind, undefined is no
// detection at all. In the Firefox case the answer of xdg-settings stands, although xdg-mime names
// Chromium.
test.each([
  [
    'darwin',
    { plutil: '{"LSHandlers":[{"LSHandlerURLScheme":"https","LSHandlerRoleAll":"com.brave.Browser"}]}' },
    'brave',
  ],
  [
    'darwin',
    {
      defaults: '({ LSHandlerRoleAll = "-"; LSHandlerRoleAll = "com.microsoft.edgemac"; LSHandlerURLScheme = https; })',
    },
    'edge',
  ],
  ['win32', { reg: '    ProgId    REG_SZ    ChromeHTML' }, 'chrome'],
  ['linux', { 'xdg-settings': 'web.desktop', 'xdg-mime': 'chromium.desktop' }, 'chromium'],
  ['linux', { 'xdg-settings': 'firefox.desktop', 'xdg-mime': 'chromium.desktop' }, null],
  ['linux', {}, undefined],
] as const)('the default browser on %s, from %j', (platform, outputs, kind) => {
  const plist = 'Library/Preferences/com.apple.LaunchServices/com.apple.launchservices.secure.plist';
  const home = writeTree(tempDir(), { [plist]: '' });
  expect(detectDefaultBrowserKind({ platform, home, run: answering(outputs) })?.kind).toBe(kind);
});

// Chromium precedes Brave in the Linux search order, so the first case shows that the system's
// default outranks that order. ' System ' is trimmed and lowercased before it is compared, and an
// explicit userDataDir beats the profile setting. '~/p' expands to the real home, not to the '/h'
// handed in.
test.each([
  [
    'brave-browser.desktop',
    {},
    { kind: 'brave', note: '', profileMode: 'ostrel', userDataDir: '/h/.ostrel/data/browser/profile' },
  ],
  [
    'microsoft-edge.desktop',
    { profile: ' System ' },
    { note: 'default browser is edge but executable missing; using chromium', userDataDir: '/h/.config/chromium' },
  ],
  [
    'firefox.desktop',
    { profile: '~/p' },
    {
      note: 'OS default browser (firefox.desktop) is not Chromium-based; using chromium',
      userDataDir: join(homedir(), 'p'),
    },
  ],
  ['', { profile: 'system', userDataDir: '/mine' }, { note: '', profileMode: 'explicit', userDataDir: '/mine' }],
])('the launch plan with the default browser "%s" and %j', (entry, config, plan) => {
  // PATH holds this folder alone, which hides the browsers of the machine that runs the test.
  const env = { PATH: programs(['brave-browser', 'chromium']) };
  const run = answering({ 'xdg-settings': entry });
  expect(resolveBrowserLaunch(config, { platform: 'linux', home: '/h', env, run })).toMatchObject(plan);
});

test.each([
  [{}, 'ostrel/data/browser/profile'],
  [{ userDataDir: '/h/.ostrel/data/search' }, 'ostrel/data/search'],
  [{ profile: 'system' }, 'chromium'],
])('a browser packaged as a snap gets a profile that it may open, for %j', (config, place) => {
  // The file lies outside any snap folder, so the snap is recognised by the script's text. The
  // hidden /h/.ostrel/data/browser/profile then loses its leading dot and moves below
  // /h/snap/chromium/common.
  const env = { PATH: programs(['chromium-browser'], 'exec /snap/bin/chromium "$@"') };
  const launch = () => resolveBrowserLaunch(config, { platform: 'linux', home: '/h', env, run: () => '' });
  expect(launch().userDataDir).toBe(`/h/snap/chromium/common/${place}`);
});

test('without a usable browser the failure says what to do', () => {
  expect(() => resolveBrowserLaunch({}, { platform: 'linux', env: {} })).toThrow('set browser.executablePath');
  // A folder exists but is no executable file. A configured path fails here instead of giving way
  // to an installed browser.
  expect(() => resolveBrowserLaunch({ executablePath: tempDir() })).toThrow('not found or not executable');
});

test('the sandbox is switched off for root alone', () => {
  // Root is passed as an argument below, so the outcome does not depend on the account that runs
  // the test.
  const options = { executablePath: 'chromium', userDataDir: '/p' };
  expect(chromeArguments(options, true)).toContain('--no-sandbox');
  expect(chromeArguments(options, false)).not.toContain('--no-sandbox');
});

test('further switches go to the browser with its own', () => {
  const extraArgs = ['--mute-audio', '--lang=de'];
  const args = chromeArguments({ executablePath: 'chromium', userDataDir: '/p', extraArgs, headless: true }, false);
  // The whole list is compared, order included. The limit of 8 is the default, and headless mode
  // leaves out --start-maximized.
  expect(args).toEqual([
    '--user-data-dir=/p',
    '--profile-directory=Default',
    '--remote-debugging-port=0',
    '--no-first-run',
    '--no-default-browser-check',
    ...extraArgs,
    '--renderer-process-limit=8',
    '--headless=new',
    '--disable-gpu',
  ]);
});

test("an old port file does not lead to somebody else's browser", async () => {
  const { port } = await serve((_req, res) => sendJson(res, { webSocketDebuggerUrl: 'ws://x/devtools/browser/new' }));
  // The port is right in both files; only the browser's path tells a live entry from a stale one.
  const profile = (run: string) => writeTree(tempDir(), { DevToolsActivePort: `${port}\r\n/devtools/browser/${run}` });
  expect(await tryReadActiveDevToolsPort(profile('new'))).toMatchObject({ port });
  expect(await tryReadActiveDevToolsPort(profile('old'))).toBeNull();
});

test('a browser that exits at once is reported as a busy profile, and an aborted start is killed', async () => {
  const start = (script: string, signal?: AbortSignal) => {
    const dir = programs(['chrome'], script);
    // The configured executable bypasses the search, and the folder of the script doubles as the
    // profile.
    const getConfig = () => ({ executablePath: join(dir, 'chrome'), userDataDir: dir, headless: true });
    return {
      pidFile: join(dir, 'chrome.pid'),
      started: createBrowserSessions({ getConfig }).ensureBrowser({ signal }),
    };
  };
  // 21 is the exit code that stands for a profile in use. The script prints nothing, hence "no
  // stderr".
  await expect(start('exit 21').started).rejects.toMatchObject({
    code: 'PROFILE_BUSY',
    message: expect.stringMatching(/^Browser profile is in use.*\(Chrome exited early \(code 21\): no stderr\)$/),
  });

  const turn = new AbortController();
  // The script writes its process id under another name and renames it, so the file is never seen
  // half written. $0 is the script's path, which makes the result chrome.pid. Through exec, sleep
  // keeps that id, so the id read later is that of the process to be killed.
  const { pidFile, started } = start('echo $$ > "$0.new"; mv "$0.new" "$0.pid"; exec sleep 100', turn.signal);
  // Aborting earlier could hit the start before there is a process to kill.
  await expect.poll(() => existsSync(pidFile)).toBe(true);
  turn.abort();
  await expect(started).rejects.toThrow(/^aborted$/);
  // The kill is only a signal, so the process may outlive the rejection for a moment.
  await expect.poll(() => isProcessAlive(Number(readFileSync(pidFile, 'utf8')))).toBe(false);
});
