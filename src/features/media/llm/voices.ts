/*
 * Manages a provider's voices: listing, creating, training, deleting and previewing them. The
 * entry point resolves the provider call for the model, looks the operation up in a table and runs
 * it, so each operation gets the same arguments, context and call settings. Creating and training
 * share the sample reader and the report of a submitted voice. A preview yields audio, which is
 * saved as a media file, while the others answer with text and data.
 */
import { ok, type ToolResult, withData } from '../../../agent/tools/result.ts';
import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { extForMime } from '../../../platform/llm/media/mime.ts';
import {
  createVoice,
  deleteVoice,
  listVoices,
  previewVoice,
  trainVoice,
  type VoiceSample,
} from '../../../platform/llm/media/speech.ts';
import { readAttachment } from './attachments.ts';
import { type ActionArgs, type ActionContext, attempt, providerCall, required } from './call.ts';
import { checkSaveTo, generatedPath, saveMedia } from './saving.ts';

type Operation = (
  args: ActionArgs,
  ctx: ActionContext,
  call: Awaited<ReturnType<typeof providerCall>>,
) => Promise<ToolResult>;

/**
 * The key type covers every `voices_op` value, so a new one does not compile until it has an entry
 * here.
 */
const OPERATIONS: Record<NonNullable<ActionArgs['voices_op']>, Operation> = {
  async list({ model, type, limit, offset }, ctx, call) {
    const page = await listVoices({ ...call, type, limit, offset });
    const voices = asList(page.data);
    // Empty fields are dropped before joining, so a voice with only an id and a status reads "- v1
    // · ready".
    const lines = voices
      .map(asRecord)
      .map(({ id, type, status, name }) => `- ${[id, type, status, name].map(asText).filter(Boolean).join(' · ')}`);
    const header = ctx.t('builtin.llmVoicesListHeader', { count: voices.length, model });
    const data = { model, voices, has_more: Boolean(page.has_more), next_offset: page.next_offset ?? null };
    return withData(ok(`${header}\n${lines.join('\n') || ctx.t('builtin.llmVoicesListEmpty')}`), ctx, data);
  },

  async create(args, ctx, call) {
    const sample = await sampleOf(args, ctx);
    const name = required(args.name, ctx.t('builtin.llmNeedVoiceName'));
    return submitted(await createVoice({ ...call, ...sample, name }), args, ctx);
  },

  async train(args, ctx, call) {
    const sample = await sampleOf(args, ctx);
    return submitted(await trainVoice({ ...call, ...sample, voiceId: voiceIdOf(args, ctx) }), args, ctx);
  },

  async delete(args, ctx, call) {
    const id = voiceIdOf(args, ctx);
    await deleteVoice({ ...call, voiceId: id });
    return withData(ok(ctx.t('builtin.llmVoiceDeleted', { id })), ctx, { model: args.model, id, deleted: true });
  },

  async preview(args, ctx, call) {
    const id = voiceIdOf(args, ctx);
    // Must come before the preview request, so that a refused path costs no call. Without
    // `save_to` it passes, and a generated name is used below.
    checkSaveTo(args.save_to, ctx);
    const { buffer, mimeType } = await previewVoice({ ...call, voiceId: id });
    return saveMedia(ctx, args.save_to || generatedPath('voice-preview', extForMime(mimeType)), buffer, {
      describe: (saved) => ctx.t('builtin.llmVoicePreviewSaved', { id, ...saved }),
      data: { model: args.model, voice_id: id },
    });
  },
};

export async function llmVoices(args: ActionArgs, ctx: ActionContext): Promise<ToolResult> {
  // Awaited outside `attempt`, so a failure here does not get the voices message below.
  const call = await providerCall(args.model, ctx);
  const operation = OPERATIONS[args.voices_op ?? 'list'];
  return attempt(
    ctx,
    () => operation(args, ctx, call),
    (message) => ctx.t('builtin.llmVoicesFailed', { message }),
  );
}

/**
 * The table above can use this constant although it is defined later, because its methods read it
 * only when called.
 */
const voiceIdOf = (args: ActionArgs, { t }: ActionContext) => required(args.voice_id, t('builtin.llmNeedVoiceId'));

/**
 * Both texts are checked before the file is read: a missing transcript is reported first, then
 * missing audio. Language and demo text are optional and pass through as given.
 */
async function sampleOf({ language, demo_text, ...args }: ActionArgs, ctx: ActionContext): Promise<VoiceSample> {
  const transcript = required(args.transcript, ctx.t('builtin.llmNeedTranscript'));
  const { data, format } = await readAttachment('audio', required(args.audio, ctx.t('builtin.llmNeedAudio')), ctx);
  return { transcript, input_audio: { data, format }, language, demo_text };
}

/**
 * The id falls back to the one the caller gave, and the status to "processing". These defaults
 * shape only the message; the data carries the provider's answer as it came.
 */
function submitted(voice: JsonObject, { model, voice_id: known = '' }: ActionArgs, ctx: ActionContext): ToolResult {
  const content = ctx.t('builtin.llmVoiceCreated', {
    id: asText(voice.id) || known,
    status: asText(voice.status) || 'processing',
  });
  return withData(ok(content), ctx, { model, voice });
}
