/*
 * Films the tab while a note is typed, then follows the film through the file list into a player
 * and a chat. The switches let Chromium capture and play without a person answering its prompts.
 * The recording must be over and its download on offer before the files are searched. The last
 * check reads what the model was sent, to see that the file went along with the question.
 */
import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openShell } from '../../support/browser/shell.ts';

const CAPTURE = [
  '--use-fake-ui-for-media-stream',
  '--auto-accept-this-tab-capture',
  '--autoplay-policy=no-user-gesture-required',
];

test('a film of the screen is found among the files, plays, and is handed to the agent', async () => {
  const { page, model, openApp } = await openShell({ args: CAPTURE, expectedErrors: [/404 .*screen-recorder/] });
  const recorder = await openApp('screen-recorder');
  await recorder.getByRole('button', { name: /fps/ }).click();
  await recorder.getByLabel('FPS').selectOption('15');
  await page.keyboard.press('Escape');
  await recorder.getByLabel('Countdown').uncheck();
  await recorder.getByRole('button', { name: 'Start' }).click();
  // It makes room for what is to be shown.
  await recorder.waitFor({ state: 'hidden' });
  const notepad = await openApp('notepad');
  // Typing 23 characters at 60 ms each takes about 1.4 seconds, enough for the length asked for
  // below.
  await notepad.locator('.cm-content').pressSequentially('Click here, then there.', { delay: 60 });
  await page.keyboard.press('F1');
  await recorder.getByRole('article').getByRole('button', { name: 'Download' }).waitFor();

  const files = await openApp('files');
  const open = (name: RegExp) => files.locator('.file-row', { hasText: name }).first().dblclick();
  await files.getByRole('button', { name: 'AI generated' }).click();
  await open(/^screen-recorder/);
  await open(/\d{4}/);
  await open(/^recording\.mp4/);
  const film = page.locator('video.pv-video');
  // The duration is NaN until the metadata have loaded, and NaN is not greater than 1, so this
  // polls.
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(1);
  await page.getByRole('button', { name: 'Ask VovazoRE about this file' }).click();
  const chat = chatIn(page.locator('.window:has(.chat)').last());
  model.say('A note is written.');
  await chat.input.pressSequentially('What happens in it?');
  await chat.input.press('Enter');
  await chat.answered('A note is written.');
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toMatch(/screen-recorder\/\S+\/recording\.mp4/);
});
