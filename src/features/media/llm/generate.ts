// The media that a provider makes within one request.
import type { ToolResult } from '../../../agent/tools/result.ts';
import { generateImage } from '../../../platform/llm/media/image.ts';
import { extForMime, mimeForFormat } from '../../../platform/llm/media/mime.ts';
import { synthesizeSpeech } from '../../../platform/llm/media/speech.ts';
import { readImageAttachments } from './attachments.ts';
import { type ActionArgs, type ActionContext, attempt, providerCall } from './call.ts';
import { checkSaveTo, generatedPath, plainExtension, replaceExt, saveMedia } from './saving.ts';

/**
 * The model, the save path and the input pictures are settled before the request goes out, so a
 * mistake in one of them ends the action before the provider generates anything.
 */
export async function llmImage(
  { model, prompt = '', size, attachments, save_to: saveTo }: ActionArgs,
  ctx: ActionContext,
): Promise<ToolResult> {
  const { t } = ctx;
  const call = await providerCall(model, ctx);
  checkSaveTo(saveTo, ctx);
  const images = (await readImageAttachments(attachments, ctx)).map(({ mimeType, data }) => ({
    mimeType,
    base64: data,
  }));
  const { base64, mimeType, revisedPrompt } = await attempt(
    ctx,
    () => generateImage({ ...call, prompt, size, images }),
    (message) => t('builtin.llmImageFailed', { model, message }),
  );

  // Taken from the MIME type that came back, also when save_to is given, so the file's name
  // follows the real format and not the one the caller expected.
  const extension = extForMime(mimeType);
  return saveMedia(
    ctx,
    saveTo ? replaceExt(saveTo, extension) : generatedPath('img', extension),
    Buffer.from(base64, 'base64'),
    {
      // The filter drops a missing revised prompt, which would otherwise leave an empty line at
      // the end.
      describe: (saved) => [t('builtin.llmImageSaved', { model, ...saved }), revisedPrompt].filter(Boolean).join('\n'),
      data: { model, ...(revisedPrompt && { revisedPrompt }) },
    },
  );
}

/**
 * Unlike the image action, this one keeps a given save_to as it stands; an extension is chosen
 * just for a generated name.
 */
export async function llmSpeech(args: ActionArgs, ctx: ActionContext): Promise<ToolResult> {
  const { model, prompt: input = '', voice = '', response_format, speed, save_to: saveTo } = args;
  const { t } = ctx;
  const call = await providerCall(model, ctx);
  checkSaveTo(saveTo, ctx);
  const { buffer, mimeType } = await attempt(
    ctx,
    () => synthesizeSpeech({ ...call, input, voice, response_format, speed }),
    (message) => t('builtin.llmSpeechFailed', { model, message }),
  );

  // For a generated name the requested format decides, and the returned MIME type is used when
  // plainExtension yields nothing. The data goes the other way: it prefers the returned MIME type
  // and derives one from response_format if the reply had none.
  return saveMedia(
    ctx,
    saveTo || generatedPath('speech', plainExtension(response_format) || extForMime(mimeType)),
    buffer,
    {
      describe: (saved) => t('builtin.llmSpeechSaved', { model, ...saved }),
      data: { model, voice, mimeType: mimeType || mimeForFormat(response_format) },
    },
  );
}
