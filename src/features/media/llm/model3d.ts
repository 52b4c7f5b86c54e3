/*
 * Defines the two actions for 3D models on top of jobActions and prepares their input. Pictures
 * become data URLs, and the model's modalities decide whether a prompt may go along. Where the
 * model needs English, a prompt in certain East Asian scripts is first translated by the default
 * chat model, and the answer is stripped of its wrapping. The prompt that was sent is kept in the
 * result's data.
 */
import { extname } from 'node:path';
import { systemMessage, userMessage } from '../../../common/message/record.ts';
import { dataUrl, extForMime } from '../../../platform/llm/media/mime.ts';
import { downloadModel3d, generateModel3d, getModel3dJob } from '../../../platform/llm/media/model3d.ts';
import { readImageAttachments } from './attachments.ts';
import { type ActionArgs, type ActionContext, ActionFailure, attempt } from './call.ts';
import { inferModalities } from './capabilities.ts';
import { jobActions, type Prepared } from './job-flow.ts';
import { lookupModelMeta } from './models.ts';
import { plainExtension } from './saving.ts';

const TRANSLATOR =
  "Translate the user's text into a concise English prompt for a text-to-3D model. " +
  'Preserve concrete object, material, style, and shape details. ' +
  'Output ONLY the English prompt — no quotes, labels, or explanation.';

const model3dNeedsEnglishPrompt = (model: string) => /hyper3d/i.test(model);
/**
 * One kana, Han or Hangul character is enough, so 'red 椅子' is translated, while a prompt in French
 * or Russian goes out unchanged.
 */
const promptNeedsEnglish = (prompt: string) => /[\u3040-\u30ff\u3400-\u9fff\uf900-\ufaff\uac00-\ud7af]/.test(prompt);

export const [llmModel3d, llmModel3dStatus] = jobActions({
  name: 'model3d',
  texts: 'builtin.llmModel3d',
  options: [
    'file_format',
    'seed',
    'subdivision_level',
    'resolution',
    'face',
    'quality_override',
    'material',
    'mesh_mode',
    'request_type',
    'hd_texture',
    'use_original_alpha',
    'ta_pose',
    'bbox_condition',
    'multi_images_bit',
    'addons',
  ],
  prepare,
  generate: generateModel3d,
  getJob: getModel3dJob,
  download: downloadModel3d,
  // The first source that yields an extension wins, so a requested file_format outranks the name
  // and type of the downloaded file.
  extensionOf: ({ filename, mimeType }, args) =>
    plainExtension(args.file_format) || plainExtension(extname(filename)) || extForMime(mimeType) || 'glb',
});

/**
 * Has to stay a function declaration: it is hoisted, and jobActions above receives it while the
 * module loads. A const at this place would not be initialised yet.
 */
async function prepare(
  { model, prompt: given, attachments }: ActionArgs,
  ctx: ActionContext,
): Promise<Prepared<{ prompt?: string; images: string[] }>> {
  const { t } = ctx;
  const images = (await readImageAttachments(attachments, ctx)).map(({ mimeType, data }) => dataUrl(mimeType, data));
  // A model without a catalogue entry has null metadata here and is judged by its name alone.
  const takesText = inferModalities(model, lookupModelMeta(model, ctx)).input.includes('text');
  if (!takesText && images.length === 0) throw new ActionFailure(t('builtin.llmModel3dNeedsImages', { model }));
  // A model that works from pictures alone rejects a request that carries text.
  if (!takesText || !given) return { input: { images } };

  const prompt =
    model3dNeedsEnglishPrompt(model) && promptNeedsEnglish(given)
      ? await attempt(
          ctx,
          () => translateModel3dPromptToEnglish(given, ctx),
          (message) => t('builtin.llmModel3dTranslateFailed', { message }),
        )
      : given;
  // A translation equal to the given prompt counts as none. Otherwise the original is kept beside
  // the prompt that was sent, and a note tells of the change.
  if (prompt === given) return { input: { prompt, images }, data: { prompt } };
  return {
    input: { prompt, images },
    data: { prompt, promptOriginal: given },
    note: t('builtin.llmModel3dPromptTranslated', { prompt }),
  };
}

/**
 * Asks the configured default model, not the 3D model. The plain errors thrown here are caught by
 * attempt in prepare, which words them as a failed translation.
 */
async function translateModel3dPromptToEnglish(
  prompt: string,
  { llm, getConfig, signal }: ActionContext,
): Promise<string> {
  const model = getConfig?.().llm.defaultModel;
  if (!model) throw new Error('no defaultModel for prompt translation');
  const { text } = await llm.gather({
    model,
    messages: [systemMessage(TRANSLATOR), userMessage(prompt)],
    exclusive: true,
    signal,
  });
  // An answer that is only a pair of quotes is empty after cleaning and counts as a failure, so
  // the job is not started with an empty prompt.
  const english = cleanTranslatedPrompt(text);
  if (!english) throw new Error('empty translation');
  return english;
}

/** The prompt itself, out of the fence, quotes or preamble that a chatty model put around it. */
export function cleanTranslatedPrompt(answer: string): string {
  // Takes what stands in the first closed fence, without its language tag. An answer with no
  // closed fence is used whole.
  const fenced = /```\w*\s*([^]*?)```/.exec(answer)?.[1] ?? answer;
  const text = fenced
    .trim()
    .replace(/^["'“”‘’]+|["'“”‘’]+$/g, '')
    .trim();
  const lines = text.split('\n').map((line) => line.trim());
  // Drops blank lines and those that open like a preamble, such as 'Here is the prompt:'.
  const candidates = lines.filter((line) => line && !/^((here|translation|english)\b|译|英文)/i.test(line));
  // The longest remaining line is taken as the prompt: the lines 'Here it is:', 'A red chair' and
  // 'OK' give 'A red chair'. If no line remains, the whole text is used, so 'English oak table'
  // survives although it begins like a preamble.
  return candidates.sort((a, b) => b.length - a.length)[0] ?? text;
}
