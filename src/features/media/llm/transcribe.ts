/*
 * Turns a recording into text through the model's transcription call. The entry point finds the
 * attachment, binds it to a recording object, and then picks one of three paths: the whole file in
 * one request, one span for a caller who pages, or consecutive spans joined together. The
 * recording's functions share the path, language and abort signal, so the paths differ only in how
 * they cut the audio and when they stop. Whichever path ran, its text and segments go into the
 * tool result.
 */
import { readFile } from 'node:fs/promises';
import { parse } from 'node:path';
import { ok, type ToolResult, withData } from '../../../agent/tools/result.ts';
import { clamp } from '../../../common/clamp.ts';
import { humanSize } from '../../../common/human-size.ts';
import { asRecord } from '../../../common/json.ts';
import {
  ffmpegAvailable,
  probeAudioSeconds,
  sliceAudioWav,
  TRANSCRIBE_SPAN,
  wavHasAudio,
} from '../../../platform/llm/audio/ffmpeg.ts';
import { type Attachment, findAttachment, LLM_MAX_AUDIO_BYTES } from './attachments.ts';
import { type ActionArgs, type ActionContext, ActionFailure, attempt, required } from './call.ts';

/** For a recording whose length cannot be measured. */
const MAX_SLICES = 400;

interface Heard {
  text: string;
  segments?: unknown[];
}

type Recording = ReturnType<typeof openRecording>;

/** A small file goes out whole and a large one in spans; with `start` or `span`, the caller pages through it. */
export async function llmTranscribe(args: ActionArgs, ctx: ActionContext): Promise<ToolResult> {
  const { t } = ctx;
  const path = args.attachments?.find((each) => each.trim()) ?? '';
  const file = await findAttachment('audio', path, ctx);
  const recording = openRecording(path, file, args, ctx);
  const paged = args.start !== undefined || args.span !== undefined;
  const big = file.size > LLM_MAX_AUDIO_BYTES;
  // A missing or zero span takes the default; others are held to 10 to 600 seconds, so 5 becomes
  // 10.
  const span = clamp(args.span || TRANSCRIBE_SPAN, 10, 600);

  async function listen(): Promise<Heard> {
    if (!paged && !big) return recording.whole();
    // Without ffmpeg nothing can be cut. A large file then fails, while a small one goes out whole
    // even if a page was asked for.
    if (await ffmpegAvailable())
      return paged ? oneSpan(recording, Math.max(0, args.start ?? 0), span) : allSpans(recording, span);
    if (big) {
      throw new ActionFailure(
        t('builtin.llmTranscribeNeedFfmpeg', { path, size: humanSize(file.size), max: humanSize(LLM_MAX_AUDIO_BYTES) }),
      );
    }
    // The whole text stands in for the requested page, and `done: true` tells the caller not to
    // ask for another.
    const { text, segments = [] } = await recording.whole();
    const onlyPage = { start: 0, span: 0, total: 0, done: true };
    return { text, segments, ...onlyPage };
  }

  const heard = await attempt(ctx, listen, (message) => message || t('builtin.llmEmptyAnswer'));
  // One silent span is no failure; a recording without a word is.
  return withData(ok(paged ? heard.text : required(heard.text, t('builtin.llmEmptyAnswer'))), ctx, {
    ...heard,
    model: args.model,
  });
}

function openRecording(
  path: string,
  { abs, mimeType }: Attachment,
  args: ActionArgs,
  { llm, signal, getConfig }: ActionContext,
) {
  // An empty language counts as none, so the configured one applies, and failing that the field is
  // undefined.
  const language = args.language || getConfig?.().asr.language || undefined;
  const { base, name: stem } = parse(path);

  async function send(data: Buffer, filename: string, type: string): Promise<Heard> {
    const { text, segments } = await llm.transcribe({
      model: args.model,
      data,
      filename,
      mimeType: type,
      language,
      signal,
    });
    return { text: text.trim(), ...(segments && { segments }) };
  }

  return {
    seconds: () => probeAudioSeconds(abs, { signal }),
    whole: async () => send(await readFile(abs), base, mimeType),
    /** Null past the end. */
    async slice(start: number, span: number): Promise<Required<Heard> | null> {
      // Null here is how both span readers learn that the audio has run out when its length is
      // unknown.
      const wav = await sliceAudioWav(abs, start, span, { signal });
      if (!wavHasAudio(wav)) return null;
      const { text, segments = [] } = await send(wav, `${stem}-${Math.round(start)}.wav`, 'audio/wav');
      return { text, segments: shiftSegments(segments, start) };
    },
  };
}

async function oneSpan(recording: Recording, start: number, span: number) {
  const total = await recording.seconds();
  const heard = await recording.slice(start, span);
  const next = start + span;
  // Half a second of tolerance avoids a last page with almost nothing in it: with a total of
  // 120.3, start 60 and span 60, `next` is 120, past 119.8, so this page is the last. With a total
  // of 0 only an empty slice ends the paging.
  const done = !heard || (total > 0 && next >= total - 0.5);
  return { text: '', segments: [], ...heard, start, span, total, done, ...(!done && { next }) };
}

async function allSpans(recording: Recording, span: number) {
  const total = await recording.seconds();
  const slices: Required<Heard>[] = [];
  // A total of 125 seconds with a span of 60 gives three slices, from 0, 60 and 120.
  while (slices.length < (total > 0 ? Math.ceil(total / span) : MAX_SLICES)) {
    const heard = await recording.slice(slices.length * span, span);
    if (!heard) break;
    slices.push(heard);
  }
  // A silent slice contributes an empty array, so it leaves no blank line in the text.
  const text = slices.flatMap((heard) => heard.text || []).join('\n');
  return { text, segments: slices.flatMap(({ segments }) => segments), total, done: true };
}

/**
 * Segment times count from the start of their slice; adding the offset makes 2.5 in the slice from
 * 60 into 62.5 of the recording.
 */
function shiftSegments(segments: unknown[], offset: number): unknown[] {
  if (offset === 0) return segments;
  return segments.map((segment) => {
    const shifted = { ...asRecord(segment) };
    for (const edge of ['start', 'end']) {
      // An absent edge becomes NaN and is left absent.
      const seconds = Number(shifted[edge]);
      if (Number.isFinite(seconds)) shifted[edge] = seconds + offset;
    }
    return shifted;
  });
}
