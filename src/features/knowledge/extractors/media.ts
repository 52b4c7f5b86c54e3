// Pictures are described and recordings transcribed by a model. Without one the file is still kept.
import { readFile } from 'node:fs/promises';
import { errorMessage } from '../../../common/errors.ts';
import { asNumber, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { userMessage } from '../../../common/message/record.ts';
import { twoDigits } from '../../../common/time.ts';
import type { Extractor } from '../contracts.ts';
import { AUDIO_EXTS, IMAGE_EXTS } from './file-types.ts';
import type { SourceContext } from './source-context.ts';
import { extracted, fileInfo, matchFiles, storeOnly } from './source-file.ts';

const MAX_VISION_BYTES = 20 * 1024 * 1024;
const MAX_AUDIO_BYTES = 25 * 1024 * 1024;

/**
 * Asks the model for a description and puts it below a link to the picture. Without a model, an
 * answer or a readable file, the picture is kept without text and a hint gives the reason.
 */
export function createImageExtractor(_spec: JsonObject, ctx: SourceContext): Extractor {
  const { t } = ctx;
  return {
    kind: 'extractor',
    type: 'image',
    match: matchFiles('image'),
    async extract(input) {
      // This stands outside the `try`, so an error from `fileInfo` rejects and is not turned into
      // a hint.
      const file = await fileInfo(input, MAX_VISION_BYTES, t);
      const { llm } = ctx;
      if (!llm?.gather) return storeOnly(file, 'image', t('knowledge.noLlm'));
      const model = ctx.config.knowledge.ingest.visionModel;
      try {
        const question = userMessage([
          {
            type: 'image',
            mimeType: IMAGE_EXTS.get(file.ext) ?? 'image/png',
            data: await readFile(file.path, 'base64'),
          },
          { type: 'text', text: t('prompt.knowledgeVision') },
        ]);
        // An empty `model` means that none is configured for pictures; `exclusive` is then false.
        // It is true just when a model is named.
        const answer = await llm.gather({ messages: [question], model, exclusive: model !== '', signal: input.signal });
        const description = answer.text.trim();
        if (!description) return storeOnly(file, 'image', t('knowledge.visionEmpty'));
        return extracted(file, 'image', `![${file.name}](assets/${file.name})\n\n${description}`);
      } catch (error) {
        // An error without a message would leave the hint empty, so a general one takes its place.
        return storeOnly(file, 'image', errorMessage(error) || t('knowledge.noLlm'));
      }
    },
  };
}

/**
 * Gives minutes and seconds, cut to whole seconds and never below zero: 65.9 gives 01:05. There
 * are no hours, so 6000 gives 100:00.
 */
function fmtTs(seconds: unknown): string {
  const whole = Math.max(0, Math.floor(asNumber(seconds)));
  return [Math.floor(whole / 60), whole % 60].map(twoDigits).join(':');
}

function segmentLine(segment: unknown): string {
  const { start, text } = asRecord(segment);
  return `- [${fmtTs(start)}] ${asText(text).trim()}`;
}

/**
 * Works like the picture extractor, but needs a model named in `asrModel` and puts a line with its
 * start time for each segment below the transcript.
 */
export function createAudioExtractor(_spec: JsonObject, ctx: SourceContext): Extractor {
  const { t } = ctx;
  return {
    kind: 'extractor',
    type: 'audio',
    match: matchFiles('audio'),
    async extract(input) {
      const file = await fileInfo(input, MAX_AUDIO_BYTES, t);
      const { llm, config } = ctx;
      const model = config.knowledge.ingest.asrModel;
      // The missing setting is reported before the missing client, so the hint names `asrModel`
      // even when both are absent.
      if (!model) return storeOnly(file, 'audio', t('knowledge.noAsrModel'));
      if (!llm?.transcribe) return storeOnly(file, 'audio', t('knowledge.noLlm'));
      try {
        const { text, segments = [] } = await llm.transcribe({
          model,
          data: await readFile(file.path),
          filename: file.name,
          mimeType: AUDIO_EXTS.get(file.ext),
          language: config.asr.language || undefined,
          signal: input.signal,
        });
        // Segments without a full text do not count: the recording is then kept as if nothing had
        // been heard.
        if (!text.trim()) return storeOnly(file, 'audio', t('knowledge.transcriptEmpty'));
        const parts = [
          t('knowledge.audioHeader', { name: file.name }),
          text.trim(),
          segments.map(segmentLine).join('\n'),
        ];
        // A transcript without segments leaves an empty last part, which is dropped so that no
        // blank lines trail.
        return extracted(file, 'audio', parts.filter(Boolean).join('\n\n'));
      } catch (error) {
        return storeOnly(file, 'audio', errorMessage(error) || t('knowledge.noLlm'));
      }
    },
  };
}
