/*
 * Runs the desktop tool with the real Linux driver against live zenity windows. Each test gets its
 * own virtual screen, session bus and home directory, then works as a model would: it cuts
 * references out of one answer and uses them in the next action. Results are checked in the tool's
 * text, in the files it leaves and in what zenity prints.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { beforeEach, expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { needs } from '../../../test/support/needs.ts';
import { toolBench } from '../../../test/support/tool-context.ts';
import { killTree } from '../../platform/foundation/kill-tree.ts';
import { createDesktopTool } from './desktop-tool.ts';
import { createLinuxPlatform } from './driver/adapter.ts';
import { createDesktopSessions } from './sessions.ts';

beforeEach((context) => needs(context, 'xvfb', 'dbus', 'atspi', 'zenity'));

/** A screen and a session bus of their own, and the tool on the real driver in them. */
async function realDesktop() {
  const dir = tempDir();
  // The bindings belong to the system's Python.
  const env: Record<string, string> = { PATH: '/usr/bin:/bin', HOME: dir, XDG_RUNTIME_DIR: dir, LANG: 'C.UTF-8' };
  // Cleanup is registered right after the spawn, so a later failure in the setup still ends the
  // process.
  function start(command: string, ...args: string[]) {
    const child = spawn(command, args, { env, detached: true, stdio: ['ignore', 'pipe', 'ignore'] });
    whenDone(() => killTree(child, true, 'SIGTERM'));
    return child.stdout;
  }
  const firstLine = async (command: string, ...args: string[]) =>
    String(await once(start(command, ...args), 'data')).trim();

  // Xvfb picks a free display and writes its number to descriptor 1 when it is ready, so 99 would
  // become ':99'. The order counts: env is filled step by step, and a program sees only what was
  // set before its start.
  env.DISPLAY = `:${await firstLine('Xvfb', '-displayfd', '1', '-noreset', '-nolisten', 'tcp')}`;
  env.DBUS_SESSION_BUS_ADDRESS = await firstLine('dbus-daemon', '--session', '--nofork', '--print-address');
  // Node leaves out variables that are undefined. This keeps the Wayland display and accessibility
  // bus of the host from reaching the driver, which otherwise inherits the host's environment.
  const driverEnv = { ...env, XDG_DATA_HOME: dir, WAYLAND_DISPLAY: undefined, AT_SPI_BUS_ADDRESS: undefined };
  const sessions = createDesktopSessions({
    driverFactory: () => ({ ...createLinuxPlatform().driverSpec(), env: driverEnv }),
  });
  whenDone(sessions.closeDriver);
  const { run, workspace } = toolBench([createDesktopTool({ sessions })], { answer: true });
  const act = async (action: string, args = {}) => (await run('desktop', { action, ...args })).content;
  return { dir, sessions, workspace, start, act };
}

/**
 * Gives the numbers as text in the order of the snapshot: 'ref=7] button "OK"' yields '7' for the
 * line 'button "OK"'. The line is used as a regular expression.
 */
const refsOf = (snapshot: string, line: string) =>
  Array.from(snapshot.matchAll(new RegExp(`ref=(\\d+)] ${line}`, 'g')), (match) => match[1]);

test('a real form is filled, read back and sent, though the driver is killed midway', async () => {
  const { start, act, sessions, workspace } = await realDesktop();
  const fields = ['--add-entry=Name', '--add-entry=City', '--add-password=Secret'];
  // Reading starts now but ends only when zenity closes its output, so the promise is awaited
  // last.
  const printed = text(start('zenity', '--forms', '--title=Sign up', ...fields));
  expect(await act('wait', { app: 'zenity' })).toContain('window: Sign up');

  const form = await act('activate', { app: 'zenity' });
  // The toolkit lists the fields of a form from the last to the first.
  const [secret, city, name] = refsOf(form, 'textfield');
  const filled = await act('fill', {
    fields: [
      { ref: name, value: 'Ada' },
      { ref: city, value: 'wrong' },
      { ref: secret, value: 'hunter2' },
    ],
  });
  expect(filled).toContain('value="Ada"');
  // The password may appear neither in clear nor as bullets, both after filling and when read on
  // its own.
  expect(filled + (await act('read', { ref: secret }))).not.toMatch(/hunter2|●|warning/i);

  // Selecting all and deleting removes 'wrong', and 'z' plus the typed rest makes 'zürich 苏黎世'.
  // The text goes beyond ASCII on purpose of the check that follows.
  const steps = [
    { do: 'click', ref: city },
    { do: 'press', keys: ['CmdOrCtrl+A', 'Backspace', 'z'] },
    { do: 'expect', ref: city, value_contains: 'z' },
    { do: 'type', text: 'ürich 苏黎世' },
    { do: 'screenshot' },
    { do: 'screenshot' },
  ];
  expect(await act('run', { steps })).toContain('value="zürich 苏黎世"');
  const shots = readdirSync(join(workspace, 'desktop')).map((file) => readFileSync(join(workspace, 'desktop', file)));
  // A JPEG begins with the bytes ff d8. Two entries show that the second picture did not overwrite
  // the first.
  expect(shots.map((shot) => shot.toString('hex', 0, 2))).toEqual(['ffd8', 'ffd8']);

  process.kill(Number(sessions.status().pid), 'SIGKILL');
  // Both answers are allowed: the button is found again, or its reference counts as stale after
  // the kill.
  expect(await act('read', { ref: refsOf(form, 'button "OK"')[0] })).toMatch(/"OK"|stale_ref/);
  const [ok] = refsOf(await act('find', { role: 'button', text: 'ok' }), 'button');
  expect(await act('click', { ref: ok, observe: false })).toContain('click via action click');
  // The values live in the application and so outlast the driver. They come out in the order in
  // which the fields were added.
  expect(await printed).toBe('Ada|zürich 苏黎世|hunter2\n');
});

test('an installed application is opened by its name, scrolled, and asked to close', async () => {
  const { act, dir } = await realDesktop();
  const command = `zenity --text-info --title=Terms --filename=${dir}/terms.txt`;
  // The driver's XDG_DATA_HOME is this directory, so its applications folder is where desktop
  // entries are looked up.
  writeTree(dir, {
    'terms.txt': 'clause\n'.repeat(500),
    'applications/reader.desktop': `[Desktop Entry]\nType=Application\nName=Reader\nExec=${command}\n`,
  });
  expect(await act('open', { app: 'Nothing Such' })).toContain('error: app_not_found');
  // The name matches in spite of its case, and the answer names zenity because that is the program
  // the entry runs.
  expect(await act('open', { app: 'reader' })).toMatch(/app: zenity\n.*textfield value="clause/s);
  await act('scroll', { dy: 300, observe: false });
  expect(await act('find', { role: 'scrollbar' })).toContain('value="300"');
  await act('close_app');
  // Closing is a request that the application carries out in its own time, hence the polling.
  await expect.poll(() => act('apps')).not.toContain('zenity');
});
