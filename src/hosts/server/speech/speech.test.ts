/*
 * Runs speech recognition end to end, mostly with a real server between a test socket and a
 * loopback recogniser that records in `hearings` what reached it. Tests steer the recogniser
 * through `say`, through a gate on admission or by closing it, and then read the frames the client
 * got. The choice of the target and the idle timeout are tested without the server. Cases that
 * need ffmpeg say so through `needs`.
 */
import { describe, expect, test, vi } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { needs } from '../../../../test/support/needs.ts';
import { loopbackRecogniser, toneWav } from '../../../../test/support/recogniser.ts';
import { startServer } from '../../../../test/support/server.ts';
import type { AsrConfig } from '../../../common/config.ts';
import { withDefaults } from '../../../platform/foundation/config/defaults.ts';
import { KESSAM_PRESET } from '../../../platform/foundation/gateway-preset.ts';
import { asrState, resolveAsrTarget } from './target.ts';
import { startAsrSession } from './upstream.ts';

async function listening(setup?: Parameters<typeof loopbackRecogniser>[0]) {
  const recogniser = await loopbackRecogniser(setup);
  const server = await startServer({ config: recogniser.config });
  return { ...server, hearings: recogniser.hearings, recogniser, socket: await server.connect() };
}

describe('the recogniser in force', () => {
  const providers = {
    keyless: { type: 'openai', baseURL: 'https://keyless.test' },
    other: { type: 'openai', baseURL: 'http://other.test/v1//', apiKey: 'k' },
    main: { type: 'openai', baseURL: 'HTTPS://main.test', apiKey: 'k' },
    foreign: { type: 'anthropic', baseURL: 'https://foreign.test', apiKey: 'k' },
    renamed: { type: 'openai', baseURL: KESSAM_PRESET.baseURL, apiKey: 'k' },
  } as const;

  // The preset wins over a chosen provider until it is switched off. Then the provider counts,
  // with blanks trimmed, and without one the provider of the default model, here `main`. The
  // scheme changes from http to ws whatever its case, and trailing slashes go: a base ending in
  // `/v1//` gives one ending in `/v1`. A provider without a key or of another type yields no
  // target. The model `browser` has no address and is ready all the same.
  test.each<[Partial<AsrConfig>, string | undefined, boolean]>([
    [{ provider: 'other' }, KESSAM_PRESET.baseURL.replace('http', 'ws'), true],
    [{ kessam: false }, 'wss://main.test', true],
    [{ kessam: false, provider: ' other ' }, 'ws://other.test/v1', true],
    [{ kessam: false, provider: 'foreign' }, undefined, false],
    [{ kessam: false, provider: 'keyless' }, undefined, false],
    [{ kessam: false, model: 'browser' }, undefined, true],
  ])('with %o is at %s', (asr, base, ready) => {
    const config = withDefaults({ asr, llm: { providers, defaultModel: 'main/org/model' } });
    expect(resolveAsrTarget(config)?.url).toBe(base && `${base}/audio/transcriptions`);
    expect(asrState(config).ready).toBe(ready);
  });
});

test('speech is relayed both ways, with the key kept on the server and bad chunks refused', async () => {
  const { socket, connect, hearings, logged } = await listening();
  const { asrId } = await socket.ask('asr_start', { language: '' }, 'asr_ready');
  expect(hearings[0]?.request).toMatchObject({
    url: '/v1/audio/transcriptions',
    headers: { authorization: 'Bearer sk-speech-key' },
  });
  expect(hearings[0]?.start).toEqual({
    type: 'start',
    model: 'ears',
    format: 'pcm',
    sample_rate: 16_000,
    channels: 1,
    enable_speaker_info: true,
  });

  // Refused are the empty chunk, the one with a blank, the one a character too long and the
  // number. Only the last, at 699,056 characters, is passed on, and its partial shows that the
  // four before it were dealt with.
  for (const data of ['', 'a b', 'A'.repeat(699_057), 7, 'A'.repeat(699_056)])
    socket.send('asr_audio', { asrId, data });
  await socket.next('asr_partial');
  expect([socket.all('asr_error').length, hearings[0]?.audio.length]).toEqual([4, 1]);

  // Another connection cannot end the session, even with the right id. `sync` makes sure its
  // request was handled before the recogniser speaks again, so the final proves that the session
  // is still alive.
  const stranger = await connect();
  stranger.send('asr_stop', { asrId, cancel: true });
  await stranger.sync();
  hearings[0]?.say({ type: 'final', text: 'x'.repeat(200), segments: [{ start: '1.5', text: 'x', definite: 1 }] });
  expect((await socket.next('asr_final')).segments).toEqual([{ speaker: '', start: 1.5, end: 0, text: 'x' }]);

  socket.send('asr_stop', { asrId });
  expect(await socket.next('asr_done')).toMatchObject({ asrId, reason: 'done' });
  expect(socket.frames.at(-2)).toEqual({ e: 'asr_final', asrId, text: 'hello world' });
  expect(JSON.stringify([socket.frames, logged('asr.upstream')])).not.toContain('sk-speech-key');
  // Of the 200 characters sent, the log may hold no run longer than 80.
  expect(JSON.stringify(logged('asr.upstream'))).not.toContain('x'.repeat(81));
});

test('sessions that are still connecting count towards the limit, and do not outlive their client', async () => {
  // Keeps both connections pending, so the third start meets the limit of two while neither has a
  // session yet.
  const gate = Promise.withResolvers<void>();
  const { socket, hearings } = await listening({ admit: () => gate.promise });
  socket.send('asr_start');
  socket.send('asr_start');
  expect(await socket.request('asr_start')).toMatchObject({ e: 'asr_error', error: expect.stringContaining('Two') });
  socket.ws.close();
  await socket.closed;
  // Only now do the connections succeed, with the client gone, and each new session has to be
  // closed at once.
  gate.resolve();
  await expect.poll(() => hearings.map(({ closed }) => closed)).toEqual([true, true]);
});

test('a failure of the recogniser ends the session and frees its place', async () => {
  const { socket, hearings, recogniser } = await listening();
  await socket.ask('asr_start', {}, 'asr_ready');
  hearings[0]?.say({ type: 'error', error: 'out of credit' });
  expect(await socket.next('asr_done')).toMatchObject({ reason: 'error' });
  expect(socket.frames.at(-2)).toMatchObject({ e: 'asr_error', error: 'out of credit' });

  recogniser.server.close();
  // Three attempts are one more than the limit: if a failed start kept its place, the third would
  // be refused as busy instead.
  for (let attempt = 0; attempt < 3; attempt++) {
    expect((await socket.ask('asr_start', {}, 'asr_error')).error).toContain('could not be reached');
  }
});

test('a silent session times out', async () => {
  const target = resolveAsrTarget(withDefaults((await loopbackRecogniser()).config));
  const onEnd = vi.fn();
  if (target) await startAsrSession({ target, onEvent() {}, onEnd, idleTimeoutMs: 20 });
  await expect.poll(() => onEnd.mock.calls).toEqual([['timeout']]);
});

describe('a file', () => {
  test('is decoded and fed whole, with progress at every second', async (context) => {
    needs(context, 'ffmpeg');
    const { socket, hearings, workspace } = await listening();
    writeTree(workspace, { 'talk.WAV': toneWav(3.5) });
    await socket.ask('asr_file', { path: 'talk.WAV' }, 'asr_ready');
    expect(await socket.next('asr_done')).toMatchObject({ reason: 'done' });
    expect(socket.all('asr_progress').map(({ at }) => at)).toEqual([0, 1, 2, 3, 3.5]);
    // 3.5 s at 16,000 samples of two bytes are 112,000 bytes: 17 packets of 6,400 make 108,800,
    // and 3,200 are left for the last.
    expect(hearings[0]?.audio.map(({ length }) => length)).toEqual([...Array(17).fill(6400), 3200]);
    expect(socket.all('asr_final')).toHaveLength(1);
  });

  test('is stopped with what was heard so far, or cancelled from the list of processes', async (context) => {
    needs(context, 'ffmpeg');
    const { socket, workspace } = await listening();
    writeTree(workspace, { 'long.wav': toneWav(400) });
    const first = await socket.ask('asr_file', { path: 'long.wav' }, 'asr_ready');
    // `total` is 0 until the length has been probed. At eight times real time the file takes about
    // 50 s, so the stop falls in the middle.
    await socket.next('asr_progress', ({ total }) => total === 400);
    socket.send('asr_stop', { asrId: first.asrId });
    expect(await socket.next('asr_done')).toMatchObject({ reason: 'done' });

    const { asrId } = await socket.ask('asr_file', { path: 'long.wav' }, 'asr_ready');
    const stop = () => socket.request('system_action', { action: 'stop_process', id: `asr:${asrId}` });
    expect(await stop()).toMatchObject({ ok: true });
    expect(await socket.next('asr_done')).toMatchObject({ asrId, reason: 'cancelled' });
    // The entry went with the first stop, so the same id finds nothing.
    expect(await stop()).toMatchObject({ ok: false });
    expect(socket.all('asr_error')).toEqual([]);
  });

  test('that cannot be decoded fails with ffmpeg’s words', async (context) => {
    needs(context, 'ffmpeg');
    const { socket, workspace } = await listening();
    writeTree(workspace, { 'broken.mp3': 'not audio' });
    // Decoding starts after the recogniser is ready, so even a broken file gets `asr_ready` first.
    await socket.ask('asr_file', { path: 'broken.mp3' }, 'asr_ready');
    expect((await socket.next('asr_error')).error).toMatch(/invalid/i);
    expect(await socket.next('asr_done')).toMatchObject({ reason: 'cancelled' });
  });

  test('that is missing, forbidden or no audio is refused before anything is connected', async () => {
    const { socket, workspace, hearings, paths } = await listening();
    writeTree(workspace, { 'notes.TXT': '', 'folder.mp3/inside': '' });
    // In turn: a wrong extension, a folder named like audio, a missing file, the server's config,
    // an empty path and a value that is no text.
    for (const path of ['notes.TXT', 'folder.mp3', 'gone.wav', paths.config, '', { x: 1 }]) {
      expect(await socket.request('asr_file', { path })).toMatchObject({ e: 'asr_error', code: 'path' });
    }
    expect(hearings).toEqual([]);
  });
});
