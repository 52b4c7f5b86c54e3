// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import { bus } from '../../core/bus.ts';
import { store } from '../../core/store.ts';
import { osVoice } from './api.ts';
import { insertDictation } from './editable.ts';
import { watchVoiceHotkey } from './long-press.ts';

/**
 * Vitest lifts `vi.mock` above the imports, so what its factory uses has to be hoisted too.
 * `setupTap` puts the session's block handler in here, and a test then speaks by calling it.
 */
const microphone = vi.hoisted(() => ({ speak: (_block: Float32Array) => {} }));

vi.mock('./microphone.ts', () => ({
  openMic: async () => ({}),
  async setupTap(_stream: unknown, onBlock: (block: Float32Array) => void) {
    microphone.speak = onBlock;
    // The same rate as the recogniser's, so the resampler passes blocks through and the tests can
    // count samples exactly.
    return 16_000;
  },
}));

let core: ReturnType<typeof freshCore>;
/**
 * Even with 0 ms this lets pending promises run, which takes a new session through the mocked
 * microphone to its request for a channel.
 */
const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const ops = () => core.sent.map(({ op }) => op);
const reply = (e: 'asr_ready' | 'asr_error', fields: object) =>
  core.receive(e, { reqId: core.sent.findLast(({ reqId }) => reqId)?.reqId, ...fields });

// Called once for all tests, because its listeners are not removed again and a call for each test
// would pile them up.
watchVoiceHotkey();

beforeEach(() => {
  vi.useFakeTimers();
  core = freshCore();
  store.asr.ready = true;
});

afterEach(() => {
  // Goes before the return to real timers, so that a session's timers are cleared on the clock
  // that made them.
  osVoice.cancel();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('speech that ends before the channel is ready is still recognised, up to the size of the backlog', async () => {
  const session = osVoice.start();
  await wait();
  // These are 130 full chunks, and the stop flushes a 131st with the last 5 samples. The queue
  // holds 120, so the oldest 11 are lost.
  microphone.speak(new Float32Array(2048 * 130 + 5));
  session.stop();
  // Longer than the 12 seconds that a stop waits for its results, but that wait begins only once
  // the channel is open. The request itself may take 20 seconds.
  await wait(15_000);
  await reply('asr_ready', { asrId: 'a' });
  expect(ops()).toEqual(['asr_start', ...Array(120).fill('asr_audio'), 'asr_stop']);

  await core.receive('asr_final', { asrId: 'another', text: 'not ours' });
  await core.receive('asr_final', { asrId: 'a', text: 'ours' });
  await core.receive('asr_done', { asrId: 'a' });
  expect(await session.done).toEqual({ text: 'ours', segments: [], reason: 'done', error: '' });
});

test('a stop that is never answered times out, and a channel that opens after a cancel is closed', async () => {
  const first = osVoice.start();
  await wait();
  await reply('asr_ready', { asrId: 'a' });
  first.stop();
  await wait(12_000);
  expect((await first.done).reason).toBe('timeout');

  const onEnd = vi.fn();
  osVoice.start({ onEnd });
  await wait();
  osVoice.cancel();
  // Checked without waiting in between, because a cancel has to run `onEnd` before it returns.
  expect([onEnd.mock.calls[0]?.[0].reason, osVoice.active]).toEqual(['cancelled', false]);
  await reply('asr_ready', { asrId: 'b' });
  expect(core.sent.at(-1)).toEqual({ op: 'asr_stop', asrId: 'b', cancel: true });
});

// Channel a drops from a stable state, so it is revived after 300 ms. Channel b lasts the 800 ms
// that count as stable, which gives "up", and its drop is revived as well. Channel c drops after
// 700 ms, still on trial, which gives "down". The three messages sent are the three requests for a
// channel.
test('a recording revives its recognition, gives up when it drops again at once, and goes on regardless', async () => {
  const notices: string[] = [];
  const session = osVoice.start({ record: true, onNotice: ({ asr }) => notices.push(asr) });
  await wait();
  for (const [asrId, lastsMs] of [
    ['a', 0],
    ['b', 800],
    ['c', 700],
  ] as const) {
    await reply('asr_ready', { asrId });
    await wait(lastsMs);
    await core.receive('asr_done', { asrId });
    await wait(300);
  }
  // Recognition has already been given up, so this must add neither a second "down" nor an end to
  // the recording.
  bus.emit('ws:close');
  await wait(5000);
  expect([notices, session.active]).toEqual([['restart', 'up', 'restart', 'down'], true]);
  expect(ops()).toHaveLength(3);
});

test('the browser’s own recogniser is paused by stopping it, and sends nothing to the server', async () => {
  const engine = { start: vi.fn(), stop: vi.fn(), abort: vi.fn(), lang: '', onend() {}, onresult(_event: object) {} };
  // A plain function, since an arrow function cannot be called with `new`. The object it returns
  // takes the place of the new instance.
  vi.stubGlobal('webkitSpeechRecognition', function () {
    return engine;
  });
  store.asr.engine = 'browser';
  const onPartial = vi.fn();
  const session = osVoice.start({ onPartial });
  await wait();
  const result = (transcript: string, isFinal: boolean) => ({ 0: { transcript }, isFinal });
  // `resultIndex` is 1, so the first entry is not news and "old" must stay out of the text.
  engine.onresult({ resultIndex: 1, results: [result('old', true), result('好', true), result('的', false)] });
  session.pause();
  // The engine reports its end after the pause, and the session has to stay active all the same.
  engine.onend();
  expect([engine.lang, onPartial.mock.calls[0]?.[0], session.active]).toEqual(['zh-CN', '的', true]);

  session.stop();
  expect(await session.done).toMatchObject({ text: '好', reason: 'done' });
  expect(core.sent).toEqual([]);
});

test('a dictation that fails shows why for a while, and one that is displaced drops at once', async () => {
  store.asr.ready = false;
  expect(await osVoice.dictate()).toBe('');
  await wait(2900);
  expect(store.voice).toMatchObject({ status: 'error', error: expect.stringContaining('set up') });

  store.asr.ready = true;
  void osVoice.dictate({ target: document.body });
  await wait(600);
  // By now 3500 ms have passed since the failure, and nothing left over from the error may have
  // taken the new overlay down.
  expect([store.voice?.status, osVoice.targets(document.body)]).toEqual(['listening', true]);
  osVoice.start();
  expect([store.voice, store.voiceClose, osVoice.targets(document.body)]).toEqual([null, 'drop', false]);
});

test.each([
  ['held', '<textarea></textarea>', '', 350, true],
  ['tapped', '<textarea></textarea>', '', 349, false],
  ['held with another key', '<input>', 'e', 350, false],
  ['held on a check box', '<input type="checkbox">', '', 350, false],
])('the voice key %s', async (_, html, other, heldMs, dictates) => {
  document.body.innerHTML = html;
  document.querySelector<HTMLElement>('body > *')?.focus();
  // The events go straight to the window, where the listeners are. The target comes from the focus
  // and not from the event.
  for (const key of ['Alt', other].filter(Boolean)) window.dispatchEvent(new KeyboardEvent('keydown', { key }));
  await wait(heldMs);
  window.dispatchEvent(new KeyboardEvent('keyup', { key: 'Alt' }));
  // Long enough for a timer that was wrongly left armed to fire. A real dictation is still on
  // show, as its request for a channel has had no answer.
  await wait(1000);
  expect(store.voice !== null).toBe(dictates);
});

test('dictated text replaces the selection and is announced', () => {
  const input = Object.assign(document.createElement('input'), { value: 'one two three', oninput: vi.fn() });
  // Selects "two", the characters from 4 up to 7.
  input.setSelectionRange(4, 7);
  insertDictation(input, '2');
  expect([input.value, input.oninput.mock.calls.length]).toEqual(['one 2 three', 1]);
});

test('a file’s transcription is refused with a code, can be cancelled early, and fails when it breaks off', async () => {
  // The handler is attached at once, so the rejection is not reported as unhandled while the reply
  // is awaited.
  const refused = osVoice.transcribeFile('a.mp3').done.catch((error: unknown) => error);
  await reply('asr_error', { error: 'no ffmpeg', code: 'unavailable' });
  expect(await refused).toMatchObject({ message: 'no ffmpeg', code: 'unavailable' });

  const early = osVoice.transcribeFile('a.mp3');
  early.cancel();
  await reply('asr_ready', { asrId: 'a' });
  expect(core.sent.at(-1)).toEqual({ op: 'asr_stop', asrId: 'a', cancel: true });
  await core.receive('asr_done', { asrId: 'a', reason: 'cancelled' });
  expect((await early.done).reason).toBe('cancelled');

  const broken = osVoice.transcribeFile('a.mp3');
  await reply('asr_ready', { asrId: 'b' });
  await core.receive('asr_final', { asrId: 'b', text: 'half' });
  // The server closed the channel without being asked, which counts as an error, yet the text
  // heard so far is kept.
  await core.receive('asr_done', { asrId: 'b', reason: 'closed' });
  expect(await broken.done).toMatchObject({ text: 'half', reason: 'error' });
});
