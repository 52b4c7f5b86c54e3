/*
 * Runs the `llm` tool against a local server that plays a media provider, with a scripted model
 * for the chat. Each test that calls the tool builds a bench of its own, so queued answers,
 * workspaces and recorded requests are not shared. The tests look at what the tool returns, which
 * requests reached the media provider, what landed in files and how many questions the user was
 * asked. Two tables check plain functions and refusals.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { sendJson, serve } from '../../../test/support/loopback.ts';
import { scriptedModel } from '../../../test/support/model.ts';
import { needs } from '../../../test/support/needs.ts';
import { toolBench } from '../../../test/support/tool-context.ts';
import { tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { NullLogger } from '../../platform/foundation/log/logger.ts';
import { createLLM } from '../../platform/llm/client.ts';
import { createLlmTool } from './llm-tool.ts';
import { modelCapability } from './llm/capabilities.ts';
import { cleanTranslatedPrompt } from './llm/model3d.ts';

const MODELS = ['seed3d-pro', 'gpt-image-1', 'hyper3d-pro', 'veo3', 'a-tts', 'whisper'];
const PNG = Buffer.from('89504e470d0a1a0a', 'hex');

/**
 * An object is sent as JSON; a function writes the response itself, for files, empty bodies and
 * other status codes.
 */
type Answer = object | ((res: ServerResponse) => void);

const bytes = (type: string, content: string) => (res: ServerResponse) =>
  res.writeHead(200, { 'content-type': type }).end(content);

/** A media provider that gives its answers in order, and a chat provider that answers `chat`. */
async function llmBench(answers: Answer[] = [], chat = 'An answer') {
  const requests: { path?: string; body: string }[] = [];
  const { url } = await serve(async (req, res) => {
    // A catalogue lookup gets a 404 without being recorded or using up an answer, so `requests`
    // holds just the calls that a test is about. An address with "3d" in it goes on to the queue
    // even if it contains "/models".
    if (req.url?.includes('/models') && !req.url.includes('3d')) return sendJson(res, {}, 404);
    requests.push({ path: req.url, body: await text(req) });
    // The queue is emptied from the front. Once it has run out, each request gets an empty object.
    const answer = answers.shift() ?? {};
    return typeof answer === 'function' ? answer(res) : sendJson(res, answer);
  });
  const model = await scriptedModel([], { aside: chat });
  // The media provider joins the scripted ones, so both kinds of model can be found in one
  // configuration.
  const providers = { ...model.config.llm.providers, media: { baseURL: url, apiKey: 'key', models: MODELS } };
  const bench = toolBench([createLlmTool(tEnglish)], {
    config: { llm: { ...model.config.llm, providers } },
    files: { 'a.png': PNG, 'a.bmp': PNG, 'a.wav': 'RIFF' },
    answer: true,
    structuredOutput: true,
    videoPollIntervalMs: 1,
    videoMaxWaitMs: 0,
  });
  bench.ctx.llm = createLLM(bench.config, new NullLogger(), bench);
  // Latin-1 turns each byte into one character, so binary files can be compared as text. A missing
  // path makes this read the workspace folder, which throws and fails the test.
  const saved = (path = '') => readFileSync(join(bench.workspace, path), 'latin1');
  return { ...bench, model, requests, saved, llm: (args: object) => bench.run('llm', args) };
}

// The names probe word limits: "vl" counts when it stands apart but not inside "qwenvl", and "veo"
// does not count inside "aveo". "music-gen-tts" fits two capabilities, and music wins. The last
// two rows show the catalogue entry deciding.
test.each([
  ['p/qwen2.5-vl-72b', null, 'vision'],
  ['p/qwenvl', null, ''],
  ['p/veo3', null, 'video'],
  ['p/aveo', null, ''],
  ['p/music-gen-tts', null, 'music'],
  ['p/flux', { input: ['text'], output: ['text'] }, ''],
  ['p/ears', { input: ['audio'], output: ['text'] }, 'asr'],
])('%s with the catalogue entry %j is a model for "%s"', (name, meta, capability) => {
  expect(modelCapability(name, meta)).toBe(capability);
});

test('models are listed from the configuration and a freshly fetched catalogue, by name or capability', async () => {
  const { llm } = await llmBench();
  expect((await llm({ action: 'list' })).content).toContain('[test]\n  test/model (text -> text)');
  // The capability is found in spite of its brackets and capitals. The first two lines are cut
  // off, and the models come in alphabetical order, not in that of `MODELS`.
  expect((await llm({ action: 'list', model: '[Model3D]' })).content.split('\n').slice(2)).toEqual([
    '  media/hyper3d-pro [model3d] (text,image -> model3d)',
    '  media/seed3d-pro [model3d] (image -> model3d)',
  ]);
});

test('another model is asked about a picture, under a loose name', async () => {
  const { llm, model, questions } = await llmBench();
  await llm({ action: 'list' });
  // "OTH" has to find test/other, and the answer must say which model was used. The picture goes
  // ahead of the question in the message.
  const { content, data } = await llm({ action: 'ask', model: 'OTH', prompt: 'What?', attachments: ['a.png'] });
  expect(content).toMatch(/^\(Used test\/other for "OTH"\.\)\nAn answer\n\n/);
  expect(data).toMatchObject({ text: 'An answer', usage: { promptTokens: 100 } });
  expect(model.asides[0]?.messages[0]?.content).toMatchObject([{ type: 'image_url' }, { text: 'What?' }]);
  expect(questions).toEqual([]);
});

// Each row breaks one rule, and the empty `requests` proves that nothing was sent. "a.bmp" holds
// the same bytes as "a.png", so its name alone causes the refusal. Five attachments are one more
// than allowed.
test.each([
  [{ action: 'ask', model: 'media/unlisted', prompt: 'x' }, /No suitable model/],
  [{ action: 'image', model: 'x', prompt: 'x', save_to: '/var/tmp/elsewhere.png' }, /outside the workspace/],
  [{ action: 'image', model: 'x', prompt: 'x', attachments: ['a.bmp'] }, /supported type/],
  [{ action: 'image', model: 'x', prompt: 'x', attachments: Array(5).fill('a.png') }, /At most 4/],
  [{ action: 'music', model: 'media/m', prompt: 'x' }, /audio_duration/],
  [{ action: 'model3d', model: 'seed3d', prompt: 'x' }, /pictures only/],
  [{ action: 'transcribe', model: 'x', attachments: ['a.wav', 'a.wav'] }, /exactly one/],
  [{ action: 'voices', model: 'media/m', voices_op: 'create', transcript: 'x', audio: 'a.wav' }, /a name/],
])('%j fails before anything is billed', async (args, complaint) => {
  const { llm, requests } = await llmBench();
  expect(await llm(args)).toMatchObject({ isError: true, content: expect.stringMatching(complaint) });
  expect(requests).toEqual([]);
});

test('an image and speech land as files, after approval', async () => {
  const { llm, saved, questions } = await llmBench([
    { data: [{ b64_json: PNG.toString('base64'), revised_prompt: 'A cat' }] },
    bytes('audio/mpeg', 'ID3 sound'),
  ]);
  // The picture sent back is a PNG, so ".jpg" gives way to ".png", and the dot in the folder's
  // name is left alone. The size of 8 is the length of `PNG`.
  const image = await llm({ action: 'image', model: 'media/new', prompt: 'cat', save_to: 'a.b/cat.jpg' });
  expect(image).toMatchObject({ file: { path: 'a.b/cat.png', size: 8 }, content: expect.stringMatching(/\nA cat$/) });

  // The format is a path in disguise. Nothing of it may show up in the file's name, which ends in
  // ".mp3" to suit the audio sent back.
  const speech = await llm({
    action: 'speech',
    model: 'tts',
    prompt: 'Hi',
    voice: 'v',
    response_format: 'x/../../a.png',
  });
  expect(speech.file?.path).toMatch(/^generated\/speech-\d+\.mp3$/);
  expect([saved(speech.file?.path), questions.length]).toEqual(['ID3 sound', 2]);
});

test('voices are listed unasked, and deleted only with approval', async () => {
  const { llm, questions } = await llmBench([
    { data: [{ id: 'v1', status: 'ready', name: 'Ann' }] },
    (res) => res.writeHead(204).end(),
  ]);
  expect((await llm({ action: 'voices', model: 'media/m' })).content).toContain('\n- v1 · ready · Ann');
  // A 204 has no body to read, and still counts as deleted. The one question at the end belongs to
  // this call, as listing asks none.
  expect((await llm({ action: 'voices', model: 'media/m', voices_op: 'delete', voice_id: 'v1' })).data).toMatchObject({
    deleted: true,
  });
  expect(questions).toHaveLength(1);
});

test('a video job that outlasts the wait is resumed by its id', async () => {
  // The first answer creates the job and the second is a poll. With a longest wait of 0, the call
  // then returns the id instead of a film.
  const answers: Answer[] = [{ id: 'j1', status: 'queued' }, { status: 'processing' }];
  const { llm, saved, requests } = await llmBench(answers);
  expect((await llm({ action: 'video', model: 'veo', prompt: 'Waves', first_frame: 'a.png' })).data).toMatchObject({
    jobId: 'j1',
    model: 'media/veo3',
  });
  expect(JSON.parse(requests[0]?.body ?? '')).toMatchObject({
    model: 'veo3',
    frame_images: [{ frame_type: 'first_frame' }],
  });

  const resume = (...next: Answer[]) => {
    // Drops what is left and fills the same array. The server holds on to that array, so a new one
    // would never reach it.
    answers.splice(0, Infinity, ...next);
    return llm({ action: 'video_status', model: 'media/veo3', job_id: 'j1' });
  };
  expect(await resume({ status: 'expired' })).toMatchObject({
    isError: true,
    content: expect.stringContaining('expired'),
  });
  // The capital in "Succeeded" must not matter. The second answer is the film itself, fetched once
  // the job is done.
  const done = await resume({ status: 'Succeeded', usage: { cost: 0.42 } }, bytes('video/mp4', 'film'));
  expect(done.content).toMatch(/generated\/video-\d+\.mp4 .* · cost 0\.42$/);
  expect(saved(done.file?.path)).toBe('film');
});

test('a caller that does not wait gets the id of the job at once', async () => {
  const { llm, requests, ctx } = await llmBench([{ id: 'j1', status: 'queued' }]);
  // A minute of waiting is allowed, so it is `wait: false` that ends the call after the single
  // request that creates the job.
  ctx.videoMaxWaitMs = 60_000;
  const { data } = await llm({ action: 'video', model: 'veo', prompt: 'Waves', wait: false });
  expect([data, requests.length]).toEqual([{ jobId: 'j1', status: 'queued', model: 'media/veo3' }, 1]);
});

test('a 3D model that knows only English gets a translated prompt', async () => {
  const { llm, requests } = await llmBench(
    [{ id: 'j', status: 'completed' }, bytes('model/gltf-binary', 'glTF')],
    '```text\n“A red chair”\n```',
  );
  // The name fits no model. The seed3d model comes first in `MODELS` but takes pictures only, so a
  // prompt without one goes to hyper3d-pro.
  const { data } = await llm({ action: 'model3d', model: 'anything', prompt: '红椅子', face: 9 });
  // The fence and the curly quotes around the chat model's answer are gone, and `face` arrives
  // unchanged.
  expect(JSON.parse(requests[0]?.body ?? '')).toEqual({ model: 'hyper3d-pro', prompt: 'A red chair', face: 9 });
  expect(data).toMatchObject({
    path: expect.stringMatching(/\.glb$/),
    prompt: 'A red chair',
    promptOriginal: '红椅子',
  });
  expect(cleanTranslatedPrompt('Here is the translation you wanted:\nA stool\n')).toBe('A stool');
});

test('a long recording is transcribed in spans, whole or page by page', async (context) => {
  needs(context, 'ffmpeg');
  const heard = ['one', 'two', 'three'].map((word) => ({ text: ` ${word} `, segments: [{ start: 1, end: 2 }] }));
  const { llm, workspace } = await llmBench([...heard]);
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=250:r=48000', join(workspace, 'long.wav')]);
  // The blank attachment is ignored, so the call still has exactly one recording.
  const transcribe = (more = {}) =>
    llm({ action: 'transcribe', model: 'media/whisper', attachments: [' ', 'long.wav'], ...more });

  // The 250 seconds are sent in two spans, 0 to 180 and 180 to 250. Each answer has a segment at
  // second 1 of its own span, so the second one must be moved to 181.
  expect(await transcribe()).toMatchObject({
    content: 'one\ntwo',
    data: { total: 250, segments: [{ start: 1 }, { start: 181 }] },
  });
  // A span of 5 is raised to 10, as `next` shows. The page uses up the third answer.
  expect((await transcribe({ span: 5 })).data).toMatchObject({ text: 'three', done: false, next: 10 });
  // A start beyond the end is an empty last page, not an error, so a caller that pages through can
  // stop there.
  expect(await transcribe({ start: 999 })).toMatchObject({ isError: false, data: { text: '', done: true } });
});
