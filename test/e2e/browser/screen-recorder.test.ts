/*
 * Records the desktop through the recorder's own controls and checks the finished film with
 * ffprobe, which must be on the path. It then breaks off a second recording by loading the shell
 * anew and expects that one to be finished as well. Both halves share one workspace, so the counts
 * at the end include the film from the first half.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, globSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { loadShell, openApp, openShell } from '../../support/browser/shell.ts';

const CAPTURE = [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  '--auto-accept-this-tab-capture',
  '--autoplay-policy=no-user-gesture-required',
];

/** Codec, frame rate and length of each stream. */
const probe = (file: string) =>
  execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=codec_name,r_frame_rate', '-of', 'csv=p=0', file], {
    encoding: 'utf8',
  });

test('the desktop is recorded with a pause and the camera, and a broken-off recording is finished later', async () => {
  const { page, workspace } = await openShell({ args: CAPTURE, expectedErrors: [/404 .*screen-recorder/] });
  const open = () => openApp(page, 'screen-recorder');
  let recorder = await open();
  expect(await accessibilityFaults(page)).toEqual([]);
  await recorder.getByLabel('Camera PiP').check();
  await recorder.getByText('Camera on').waitFor();
  await recorder.getByRole('button', { name: /fps/ }).click();
  await recorder.getByLabel('FPS').selectOption('15');
  await page.keyboard.press('Escape');
  await recorder.getByLabel('Minimize on start').uncheck();
  await recorder.getByLabel('Countdown').uncheck();
  await recorder.getByRole('button', { name: 'Start' }).click();
  // The delay holds the mouse button down for 1.5 seconds before the click lands, so there is
  // something on film before the pause.
  await recorder.getByRole('button', { name: 'Pause' }).click({ delay: 1500 });
  await recorder.getByRole('button', { name: 'Resume' }).click();
  await page.waitForTimeout(2500);
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('F1');
  await recorder.getByText('Saved to workspace').waitFor();
  const [film = ''] = globSync(join(workspace, 'generated/screen-recorder/*/recording.mp4'));
  // ffprobe prints one line per stream, and [^]* also matches line breaks. 15/1 is the frame rate
  // chosen above.
  expect(probe(film)).toMatch(/h264,15\/1[^]*aac/);
  expect(existsSync(join(film, '../sheet.jpg'))).toBe(true);

  // The page goes away in mid-recording, and comes back when the recording has been silent for long enough.
  await recorder.getByRole('button', { name: 'Start' }).click();
  await expect.poll(() => globSync(join(workspace, 'generated/screen-recorder/*/seg_0001.webm')).length).toBe(1);
  await loadShell(page);
  // File times are given in seconds, hence the division. Setting them back by 60 seconds spares
  // the test a real wait.
  const aMinuteAgo = Date.now() / 1000 - 60;
  for (const file of globSync(join(workspace, 'generated/screen-recorder/*/*')))
    utimesSync(file, aMinuteAgo, aMinuteAgo);
  // The wait for the notice starts together with the opening, so a notice that shows early is not
  // missed. The old locator is replaced along with the page.
  [recorder] = await Promise.all([open(), page.getByText('Recovered unfinished recording').waitFor()]);
  expect(globSync(join(workspace, 'generated/screen-recorder/*/recording.mp4'))).toHaveLength(2);
  expect(await recorder.getByRole('article').count()).toBe(2);
});
