/*
 * Runs the media clients for pictures, jobs and speech against loopback servers and compares both
 * the results and the requests that arrived. Replies are scripted in the order of the expected
 * requests, so one list may serve several calls. The tests of broken archives need no server and
 * hand the unpacker ZIP bytes, some cut short or put together by hand.
 */
import { constants, deflateRawSync } from 'node:zlib';
import JSZip from 'jszip';
import { describe, expect, test } from 'vitest';
import { bytesReply, jsonReply, loopbackProvider, type Reply } from '../../../../test/support/provider.ts';
import { generateImage } from './image.ts';
import { extForMime } from './mime.ts';
import { unwrapModel3dDownload } from './model3d-archive.ts';
import { createModel3dJob, downloadModel3d, generateModel3d } from './model3d.ts';
import { createMusicJob, generateMusic } from './music.ts';
import { createVoice, deleteVoice, listVoices, previewVoice, synthesizeSpeech, trainVoice } from './speech.ts';
import { generateVideo } from './video.ts';

const ask = { model: 'm', prompt: 'A cat' };
/**
 * The headers and one byte arrive, then nothing, so fetch succeeds and it is reading the body that
 * hangs.
 */
const endlessBody: Reply = (res) => res.writeHead(200).write('x');

function zipOf(
  files: Record<string, string>,
  options: JSZip.JSZipGeneratorOptions<'nodebuffer'> = {},
): Promise<Buffer> {
  const zip = new JSZip();
  for (const [name, content] of Object.entries(files)) zip.file(name, content, { dir: name.endsWith('/') });
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE', ...options });
}

describe('images', () => {
  test('a linked picture is downloaded without the key', async () => {
    const host = await loopbackProvider(bytesReply('ABC', { 'content-type': 'image/webp; q=1' }));
    const { conf, requests } = await loopbackProvider(
      jsonReply({ data: [{ url: host.url, revised_prompt: 'A tabby' }] }),
    );
    const image = await generateImage({ ...ask, conf, images: [{ base64: 'QQ==' }] });
    expect(image).toEqual({ base64: 'QUJD', mimeType: 'image/webp', revisedPrompt: 'A tabby' });
    expect(requests[0]?.json).toEqual({
      ...ask,
      n: 1,
      response_format: 'b64_json',
      image: 'data:image/png;base64,QQ==',
    });
    expect(host.requests[0]?.headers).not.toHaveProperty('authorization');
  });

  test('only a provider without the endpoint is asked in chat', async () => {
    const chat = (message: object) => jsonReply({ choices: [{ message }] });
    const picture = chat({ images: [{ image_url: { url: 'data:;base64,QUJD' } }] });
    // Three calls share these replies: 501 and 404 each lead on to a chat answer, while the 400
    // ends its call at once.
    const { conf, requests } = await loopbackProvider(
      jsonReply({}, 501),
      picture,
      jsonReply({}, 404),
      chat({ content: 'No' }),
      jsonReply('Bad', 400),
    );
    expect(await generateImage({ ...ask, conf, images: [{ base64: 'QQ==' }] })).toEqual({
      base64: 'QUJD',
      mimeType: 'image/png',
    });
    expect(requests[1]?.json).toMatchObject({ messages: [{ content: [{ type: 'image_url' }, { text: 'A cat' }] }] });
    await expect(generateImage({ ...ask, conf })).rejects.toThrow('model returned no image: No');
    await expect(generateImage({ ...ask, conf })).rejects.toThrow('HTTP 400: "Bad"');
  });

  test('the time-out is an abort, and covers the download', async () => {
    // The provider answers at once with a link, so only a limit that is still running during the
    // download can end this call.
    const host = await loopbackProvider(endlessBody);
    const { conf } = await loopbackProvider(jsonReply({ data: [{ url: host.url }] }));
    await expect(generateImage({ ...ask, conf, timeoutMs: 100 })).rejects.toMatchObject({ name: 'AbortError' });
  });

  test('every type gets an extension', () => {
    expect(['IMAGE/JPEG', 'audio/aac', 'video/x-matroska', 'model/stl', ''].map(extForMime)).toEqual([
      'jpg',
      'mp3',
      'mp4',
      'glb',
      'png',
    ]);
  });
});

describe('jobs', () => {
  const created = jsonReply({ id: 'a/b' });

  test('a 3D job is polled until its archive can be unpacked', async () => {
    // The OBJ file comes first, yet the GLB is wanted, even in capitals, and its folder is dropped
    // from the file name.
    const zip = await zipOf({ 'a.obj': 'v 0 0 0', 'out/Cat.GLB': 'glTF-body' });
    const done = jsonReply({ status: 'Succeeded', usage: { cost: 2 } });
    // The empty answer gives the status 'unknown', which is neither done nor failed, so the job is
    // polled again.
    const { conf, routes } = await loopbackProvider(created, jsonReply({}), done, bytesReply(zip));
    expect(await generateModel3d({ ...ask, conf, pollIntervalMs: 1 })).toEqual({
      status: 'completed',
      jobId: 'a/b',
      buffer: Buffer.from('glTF-body'),
      mimeType: 'model/gltf-binary',
      filename: 'Cat.GLB',
      usage: { cost: 2 },
    });
    expect(routes()).toEqual([
      'POST /models3d',
      'GET /models3d/a%2Fb',
      'GET /models3d/a%2Fb',
      'GET /models3d/a%2Fb/content?index=0',
    ]);
  });

  test('a job may fail, outlive the wait or be aborted', async () => {
    const stop = new AbortController();
    const failed = jsonReply({ status: 'failed', error: { message: 'Too spicy' } });
    // The first job uses two replies, created and failed. The second, with no time to wait, uses
    // only its creation. The third is aborted by the server's handler while its poll is still
    // unanswered.
    const { conf } = await loopbackProvider(created, failed, created, created, () => stop.abort());
    const job = { ...ask, conf, pollIntervalMs: 1 };
    await expect(generateVideo(job)).rejects.toThrow('video job a/b failed: Too spicy');
    expect(await generateVideo({ ...job, maxWaitMs: 0 })).toEqual({ status: 'pending', jobId: 'a/b' });
    await expect(generateVideo({ ...job, signal: stop.signal })).rejects.toMatchObject({ name: 'AbortError' });
  });

  test('music gets its own option names, and a job done at once is not polled', async () => {
    const { conf, requests } = await loopbackProvider(jsonReply({ id: 'j', status: 'COMPLETED' }), bytesReply('tune'));
    // duration has to arrive as audio_duration, and the null and empty options not at all. The
    // expected type is that of mp3, although response_format says wav.
    const options = { duration: 30, response_format: 'wav', audio_format: 'mp3', seed: null, style: '' };
    expect(await generateMusic({ ...ask, conf, options })).toMatchObject({ mimeType: 'audio/mpeg', usage: null });
    expect(requests[0]?.json).toEqual({ ...ask, audio_duration: 30, response_format: 'wav', audio_format: 'mp3' });
  });

  test('what is missing is named before anything is sent', async () => {
    // Without a base URL, an attempt to send would fail with another message, so these errors
    // prove that the checks come first. In the last case the options supply the prompt, which
    // passes the check and gets as far as the missing address.
    await expect(createMusicJob({ ...ask, conf: {}, prompt: ' ' })).rejects.toThrow('prompt is required');
    await expect(createMusicJob({ ...ask, conf: {} })).rejects.toThrow('audio_duration is required');
    await expect(createModel3dJob({ model: 'm', conf: {} })).rejects.toThrow('prompt or images is required');
    await expect(createModel3dJob({ model: 'm', conf: {}, options: ask })).rejects.toThrow('provider has no baseURL');
  });

  // The starred form is percent-encoded UTF-8, where %E7%8C%AB are the three bytes of one
  // character. The plain form is taken literally, so 100% stays as it is, and a header without a
  // name falls back to model.glb.
  test.each([
    ["attachment; filename*=UTF-8''%E7%8C%AB.glb", '猫.glb'],
    ['attachment; FILENAME="100%.glb"', '100%.glb'],
    ['inline', 'model.glb'],
  ])('a model served as %s is called %s', async (disposition, filename) => {
    const { conf } = await loopbackProvider(bytesReply('glTF', { 'content-disposition': disposition }));
    expect(await downloadModel3d({ conf, jobId: 'j' })).toMatchObject({ filename });
  });

  // With streamFiles, the sizes follow the data in a descriptor instead of standing in the header.
  // A local header takes 30 bytes and the name a.glb 5, so cutting at 38 leaves 3 bytes of data.
  test.each([
    ['zip has no model file', () => zipOf({ 'only/': '' })],
    ['"a.glb" uses data descriptor', () => zipOf({ 'a.glb': 'x' }, { streamFiles: true })],
    ['"a.glb" truncated', async () => (await zipOf({ 'a.glb': 'some content' })).subarray(0, 38)],
  ])('an archive fails with: %s', async (message, build) => {
    const zip = await build();
    expect(() => unwrapModel3dDownload(zip)).toThrow(message);
  });

  test('a compression bomb is not inflated to its end', async () => {
    // A flushed block stands by itself, so repeating it makes gigabytes out of one compression.
    const block = deflateRawSync(Buffer.alloc(2 ** 24), { finishFlush: constants.Z_SYNC_FLUSH });
    // Each block inflates to 16 MiB, so 256 of them make 4 GiB. None is marked as the last, so the
    // empty stream at the end supplies the final block.
    const bomb = Buffer.concat([...Array.from({ length: 256 }, () => block), deflateRawSync('')]);
    const header = (await zipOf({ 'a.glb': 'x' })).subarray(0, 35);
    // Offset 18 of a local header holds the compressed size, which has to cover the whole bomb.
    // The uncompressed size still says 1 byte, so the limit cannot rest on what the header
    // declares.
    header.writeUInt32LE(bomb.length, 18);
    expect(() => unwrapModel3dDownload(Buffer.concat([header, bomb]))).toThrow('"a.glb" is larger than');
  });
});

describe('speech', () => {
  const speech = { model: 'm', input: 'Hi', voice: 'v' };

  test('is typed by its format when the answer does not say', async () => {
    const { conf, requests } = await loopbackProvider(bytesReply('RIFF'));
    // A speed of 0 is a value, not a gap, and has to be sent.
    const audio = await synthesizeSpeech({ ...speech, conf, response_format: 'wav', speed: 0 });
    expect(audio).toEqual({ buffer: Buffer.from('RIFF'), mimeType: 'audio/wav' });
    expect(requests[0]?.json).toEqual({ ...speech, response_format: 'wav', speed: 0 });
  });

  test.each([
    ['empty', bytesReply(''), 'JSON or empty audio'],
    ['JSON in disguise', bytesReply('{"error":1}', { 'content-type': 'audio/mpeg' }), 'JSON or empty audio'],
    ['text', bytesReply('Sorry', { 'content-type': 'text/plain' }), 'JSON or empty audio'],
  ])('that is %s fails', async (_, reply, message) => {
    const { conf } = await loopbackProvider(reply);
    await expect(synthesizeSpeech({ ...speech, conf })).rejects.toThrow(message);
  });

  test('that never ends is aborted', async () => {
    const { conf } = await loopbackProvider(endlessBody);
    await expect(synthesizeSpeech({ ...speech, conf, timeoutMs: 50 })).rejects.toMatchObject({ name: 'AbortError' });
  });

  test('voices are listed, made, trained, heard and deleted', async () => {
    const voice = jsonReply({ id: 'v 1' });
    const { conf, routes } = await loopbackProvider(voice, voice, voice, voice, bytesReply('mp3'), (res) =>
      res.writeHead(204).end(),
    );
    const sample = { conf, transcript: 'Hi', input_audio: { data: 'QQ==', format: 'wav' } };
    await listVoices({ conf });
    // The empty type is left out of the query but the limit of 0 is kept. A space becomes + here
    // and %20 in a path.
    await listVoices({ conf, model: 'a b', type: '', limit: 0 });
    expect(await createVoice({ ...sample, name: 'Me', model: 'm' })).toEqual({ id: 'v 1' });
    await trainVoice({ ...sample, voiceId: 'v 1' });
    expect(await previewVoice({ conf, voiceId: 'v 1' })).toMatchObject({ mimeType: 'audio/mpeg' });
    // A 204 has no body, so the id in the result is the one that was passed in.
    expect(await deleteVoice({ conf, voiceId: 'v 1' })).toEqual({ ok: true, id: 'v 1' });
    // This call and the next are turned down before a request is made, as the list of routes below
    // confirms.
    await expect(deleteVoice({ conf, voiceId: '..' })).rejects.toThrow('invalid id');
    await expect(trainVoice({ ...sample, voiceId: 'v', transcript: ' ' })).rejects.toThrow('transcript is required');
    expect(routes()).toEqual([
      'GET /audio/voices',
      'GET /audio/voices?model=a+b&limit=0',
      'POST /audio/voices',
      'POST /audio/voices/v%201/train',
      'GET /audio/voices/v%201/preview',
      'DELETE /audio/voices/v%201',
    ]);
  });
});
