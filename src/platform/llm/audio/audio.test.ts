/*
 * Tests the transcription requests against a loopback provider that records what arrives, and the
 * ffmpeg helpers against the real programs. Recordings are generated by ffmpeg itself, so no audio
 * files are kept. Both halves stub environment variables, which is why the stubs are undone after
 * each test.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { needs } from '../../../../test/support/needs.ts';
import { bytesReply, jsonReply, loopbackProvider } from '../../../../test/support/provider.ts';
import { ffmpegAvailable, parseStatsTime, probeAudioSeconds, sliceAudioWav, wavHasAudio } from './ffmpeg.ts';
import { audioInputFormat, transcribeAudio } from './transcription.ts';

afterEach(() => vi.unstubAllEnvs());

describe('transcription', () => {
  // The bytes include a line break and a value that is not valid UTF-8, so handling them as text
  // would show.
  const audio = { model: 'm', data: Buffer.from([0, 255, 13, 10]), filename: 'talk.wav' };

  test('goes out as a form that a hostile file name cannot break', async () => {
    const { conf, requests } = await loopbackProvider(bytesReply('Plain words'));
    // Unescaped, the quote would end the name and the line break would start a header of its own.
    const filename = 'a"\r\nX: y.wav';
    expect(await transcribeAudio({ ...audio, conf, filename, mimeType: 'audio/wav' })).toEqual({ text: 'Plain words' });

    const headers = { 'content-type': requests[0]?.headers['content-type'] ?? '' };
    // The platform's own form parser reads the body back, which checks the boundary and the
    // escaping independently of the code that wrote them.
    const { file, ...fields } = Object.fromEntries(await new Response(requests[0]?.bytes, { headers }).formData());
    expect(fields).toEqual({ model: 'm', response_format: 'verbose_json' });
    expect(file).toMatchObject({ name: filename, type: 'audio/wav', size: 4 });
  });

  test('goes to the gateway as JSON, with speakers told apart in Chinese only', async () => {
    const heard = { text: '你好', segments: [{ start: 0 }], language: 'zh' };
    const { conf, url, requests } = await loopbackProvider(jsonReply(heard), jsonReply({}));
    // With the gateway's address pointing at the loopback server, the same `conf` now takes the
    // JSON way.
    vi.stubEnv('KESSAM_API_BASE_URL', url);
    expect(await transcribeAudio({ ...audio, conf })).toEqual(heard);
    await transcribeAudio({ ...audio, conf, language: 'en' });
    const sent = { model: 'm', input_audio: { data: 'AP8NCg==', format: 'wav' } };
    expect(requests.map(({ json }) => json)).toEqual([
      { ...sent, enable_speaker_info: true },
      { ...sent, language: 'en' },
    ]);
  });

  // The extension wins over the type, in any case of letters. A name without a dot is tried as an
  // extension as a whole, and "voice" is none, so the type decides; with neither known, it is
  // webm.
  test.each([
    ['clip.MP4', '', 'm4a'],
    ['voice.aac', '', 'aac'],
    ['voice', 'audio/aac', 'm4a'],
    ['voice', 'audio/ogg; codecs=opus', 'ogg'],
    ['voice.xyz', '', 'webm'],
  ])('%s of type "%s" is %s', (filename, mimeType, format) => {
    expect(audioInputFormat(filename, mimeType)).toBe(format);
  });
});

test('the last progress stamp counts', () => {
  // "N/A" does not match, so the stamp before it is the last: 3600 + 2 × 60 + 3.5 = 3723.5.
  expect(parseStatsTime('time=00:00:05.00 x\rtime=01:02:03.50 time=N/A')).toBe(3723.5);
  expect(parseStatsTime('')).toBe(0);
});

describe('with ffmpeg', () => {
  beforeEach((context) => needs(context, 'ffmpeg'));

  /** Written to a pipe, a WebM has no duration, just like one that a browser records. */
  function recording(): string {
    // The title puts the word "data" in front of the samples of each slice, so a plain search for
    // the data chunk would stop too early. The line is split at spaces, so no argument may contain
    // one.
    const args = '-v error -f lavfi -i sine=duration=5 -metadata title=data -c:a libopus -f webm pipe:1'.split(' ');
    return join(writeTree(tempDir(), { 'talk.webm': execFileSync('ffmpeg', args) }), 'talk.webm');
  }

  test('a recording without a duration is measured, and only once', async () => {
    const file = recording();
    expect(await ffmpegAvailable()).toBe(true);
    // Makes sure of the premise: without a declared duration, the length has to come from
    // decoding.
    expect(execFileSync('ffprobe', ['-v', 'error', '-show_format', file]).toString()).toContain('duration=N/A');
    const seconds = await probeAudioSeconds(file);
    expect(seconds).toBeCloseTo(5, 0);
    // With an empty folder as the path neither program can be started, so an equal answer must be
    // the remembered one.
    vi.stubEnv('PATH', tempDir());
    expect(await probeAudioSeconds(file)).toBe(seconds);
  });

  test('a recording is split into well-formed spans', async () => {
    const file = recording();
    // The recording lasts 5 seconds: the first span is full, the second has 2 seconds left and the
    // third starts past the end.
    const spans = await Promise.all([0, 3, 60].map((start) => sliceAudioWav(file, start, 3)));
    expect(spans.map(wavHasAudio)).toEqual([true, true, false]);
    const seconds = spans.slice(0, 2).map((wav) => {
      expect(wav.readUInt32LE(4)).toBe(wav.length - 8);
      // The first "data" is the title.
      const samples = wav.indexOf('data', wav.indexOf('data') + 4) + 8;
      expect(wav.readUInt32LE(samples - 4)).toBe(wav.length - samples);
      // 16,000 samples a second of 2 bytes each make 32,000 bytes a second.
      return Math.round((wav.length - samples) / 32_000);
    });
    expect(seconds).toEqual([3, 2]);
  });

  test('slicing fails in ffmpeg’s words, or as an abort', async () => {
    await expect(sliceAudioWav(join(tempDir(), 'gone.webm'), 0, 1)).rejects.toThrow('No such file');
    const stop = new AbortController();
    const slicing = sliceAudioWav(recording(), 0, 5, { signal: stop.signal });
    stop.abort();
    await expect(slicing).rejects.toMatchObject({ name: 'AbortError' });
  });
});
