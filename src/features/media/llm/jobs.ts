/*
 * Defines the generating and status actions for video and music as two descriptions for
 * jobActions, which supplies the shared flow of starting, waiting, resuming and saving. What
 * differs is kept here: the arguments passed through, the input made from them and the provider
 * functions.
 */
import { dataUrl, extForMime } from '../../../platform/llm/media/mime.ts';
import { downloadMusic, generateMusic, getMusicJob } from '../../../platform/llm/media/music.ts';
import { downloadVideo, generateVideo, getVideoJob } from '../../../platform/llm/media/video.ts';
import { readAttachment } from './attachments.ts';
import { jobActions } from './job-flow.ts';

export const [llmVideo, llmVideoStatus] = jobActions({
  name: 'video',
  texts: 'builtin.llmVideo',
  options: ['duration', 'resolution', 'aspect_ratio', 'size', 'seed', 'generate_audio'],
  // A first frame is embedded as a data URL in options.frame_images, which jobActions merges into
  // the request. An unusable picture ends the action before a job is created.
  async prepare({ prompt, first_frame: firstFrame }, ctx) {
    if (!firstFrame) return { input: { prompt } };
    const { mimeType, data } = await readAttachment('image', firstFrame, ctx);
    const frame = { type: 'image_url', image_url: { url: dataUrl(mimeType, data) }, frame_type: 'first_frame' };
    return { input: { prompt }, options: { frame_images: [frame] } };
  },
  generate: generateVideo,
  getJob: getVideoJob,
  download: downloadVideo,
  extensionOf: ({ mimeType }) => extForMime(mimeType),
});

export const [llmMusic, llmMusicStatus] = jobActions({
  name: 'music',
  texts: 'builtin.llmMusic',
  options: [
    'lyrics',
    'audio_duration',
    'vocal_language',
    'bpm',
    'key_scale',
    'time_signature',
    'thinking',
    'inference_steps',
    'batch_size',
    'audio_format',
    'duration',
    'response_format',
  ],
  // Music reads no files, so everything besides the prompt reaches the provider through the
  // options above.
  prepare: async ({ prompt }) => ({ input: { prompt } }),
  generate: generateMusic,
  getJob: getMusicJob,
  download: downloadMusic,
  extensionOf: ({ mimeType }) => extForMime(mimeType),
});
