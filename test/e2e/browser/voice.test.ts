/*
 * Covers speech input with a recogniser on the loopback and the browser's fake microphone:
 * dictation by button, dictation by a held key, and the recording and transcription offered to
 * apps. The helper starts the recogniser first, since the shell needs its configuration, and
 * returns the list of hearings, through which a test sees what reached the other end.
 */
import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';
import { needs } from '../../support/needs.ts';
import { loopbackRecogniser, toneWav } from '../../support/recogniser.ts';

/**
 * Opens a chat whose microphone is the browser's fake one, with permission granted by a switch.
 * The optional admit lets a test hold the recogniser back until its promise resolves.
 */
async function shellWithMicrophone(setup: ShellSetup = {}, admit?: () => Promise<unknown>) {
  const { config, hearings } = await loopbackRecogniser({ admit });
  const args = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
  // The setup is spread last, so a config or args given in it replaces the one made here instead
  // of adding to it.
  const { page, openApp } = await openShell({ config, args, ...setup });
  const chat = chatIn(await openApp('chat', { sideClosed: true }));
  await chat.sid();
  return { page, chat, hearings, overlay: page.locator('.voice-overlay') };
}

test('the microphone button dictates into the composer, and Escape drops a dictation', async () => {
  const { page, chat, hearings, overlay } = await shellWithMicrophone();
  await chat.input.fill('Say: ');
  await chat.button(/^Dictate/).click();
  await overlay.getByText('hello').waitFor();
  // The browser's made-up microphone beeps once a second.
  await expect.poll(() => hearings[0]?.audio.some((chunk) => chunk.some(Boolean))).toBe(true);
  expect(hearings[0]?.audio[0]).toHaveLength(4096);
  await overlay.getByRole('button', { name: 'Done' }).click();
  await overlay.waitFor({ state: 'detached' });
  // \s also accepts a non-breaking space, which an editable field may hold in place of the typed
  // one.
  expect(await chat.input.innerText()).toMatch(/^Say:\shello world/);

  await chat.button(/^Dictate/).click();
  await overlay.getByText('hello').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => hearings[1]?.closed).toBe(true);
  // Splitting at hello gives two parts when the word occurs once: the first dictation is still
  // there and the dropped one added nothing.
  expect([await overlay.count(), (await chat.input.innerText()).split('hello').length]).toEqual([0, 2]);
});

test('what is said while the voice key is held arrives, though the key is released before the channel opens', async () => {
  // The first promise tells that the recogniser has been asked; the second keeps it from answering
  // until the key is up again.
  const [asked, gate] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const { page, chat } = await shellWithMicrophone({}, () => {
    asked.resolve();
    return gate.promise;
  });
  await chat.input.click();
  await page.keyboard.down('Alt');
  await asked.promise;
  // Nothing outside the session tells that samples have come, so a second one keeps the audio clock.
  await page.evaluate(async () => {
    const clock = new AudioContext();
    // requestAnimationFrame serves as the promise's executor and calls resolve at the next frame,
    // so the clock is read once a frame until half a second of audio time has passed.
    while (clock.currentTime < 0.5) await new Promise(requestAnimationFrame);
  });
  await page.keyboard.up('Alt');
  // Opening the gate after the key is released is the point of the test: what was said until then
  // must have been kept.
  gate.resolve();
  await expect.poll(() => chat.input.innerText()).toMatch(/^hello world/);
});

test('an app records while it listens, and has a file transcribed', async (context) => {
  needs(context, 'ffmpeg');
  const { chat } = await shellWithMicrophone({ files: { 'talk.wav': toneWav(2) } });
  const recorded = await withOs(chat.window, async (os) => {
    // The callback may name session before the assignment is finished, as long as the first chunk
    // comes after start has returned. That chunk then ends the recording.
    const session = os.voice.start({ record: true, onChunk: () => session.stop() });
    const { blob, reason } = await session.done;
    return { reason, type: blob?.type, size: blob?.size, active: os.voice.active };
  });
  expect(recorded).toMatchObject({ reason: 'done', type: expect.stringMatching(/^audio\/webm/), active: false });
  expect(recorded.size).toBeGreaterThan(100);

  const transcribed = await withOs(chat.window, async (os) => {
    const seconds: number[] = [];
    // Two seconds of tone are reported as the positions 0, 1 and 2.
    const { text, reason } = await os.voice.transcribeFile('talk.wav', { onProgress: ({ at }) => seconds.push(at) })
      .done;
    return { text, reason, seconds };
  });
  expect(transcribed).toEqual({ text: 'hello world', reason: 'done', seconds: [0, 1, 2] });
});
