/*
 * Opens a recognition channel on the server for one workspace file, then gathers that channel's
 * bus events into a transcript until one of them ends it. `transcribeVoiceFile` returns at once
 * with a promise and a `cancel`, which share the channel id and the cancelled flag. A failure to
 * open the channel rejects `done`; later endings, errors and a closed socket included, resolve it
 * with a `reason`.
 */
import { codedError, errorMessage, hasErrorCode } from '../../../src/common/errors.ts';
import { asText } from '../../../src/common/json.ts';
import type { AsrEndReason, AsrFileCode, AsrOverrides } from '../../../src/common/protocol/payloads/asr.ts';
import { bus } from '../../core/bus.ts';
import { runGuarded } from '../../core/guarded.ts';
import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { cancelChannel, CHANNEL_REQUEST_MS } from './server-recognizer.ts';
import { createTranscript, overridesOf, type TextListener, type VoiceResult } from './transcript.ts';

export interface TranscribeOptions extends AsrOverrides {
  onPartial?: TextListener;
  onFinal?: TextListener;
  /** In seconds; `total` is 0 until it is known. */
  onProgress?(progress: { at: number; total: number }): unknown;
  onEnd?(result: VoiceResult): unknown;
}

export interface FileTranscription {
  /** Rejects, with a `code`, only when the transcription cannot begin. */
  done: Promise<VoiceResult>;
  cancel(): void;
}

/** Any other failure to begin is the recogniser's: "upstream". */
const OWN_CODES: readonly AsrFileCode[] = ['busy', 'unavailable', 'path'];

/** Has the server transcribe an audio file of the workspace. It runs beside any voice session. */
export function transcribeVoiceFile(path: string, options: TranscribeOptions = {}): FileTranscription {
  // Empty before the server has answered and again once the result is in, so that `cancel` sends
  // nothing at those times.
  let asrId = '';
  let cancelled = false;

  async function run(): Promise<VoiceResult> {
    asrId = await openChannel(asText(path), options);
    // A `cancel` during the opening request had no id to send, so it is sent now. The channel is
    // still followed, since its closing event is what settles `done`.
    if (cancelled) cancelChannel(asrId);
    const result = await follow(asrId, options, () => cancelled);
    asrId = '';
    runGuarded('[voice file onEnd]', options.onEnd, result);
    return result;
  }

  return {
    done: run(),
    cancel() {
      if (asrId && !cancelled) cancelChannel(asrId);
      cancelled = true;
    },
  };
}

async function openChannel(path: string, options: AsrOverrides): Promise<string> {
  const fallback = t('voiceError', { error: 'asr' });
  try {
    const wanted = { path, ...overridesOf(options) };
    return (await request('asr_file', wanted, { timeoutMs: CHANNEL_REQUEST_MS, fallback })).asrId;
  } catch (error) {
    if (hasErrorCode(error, ...OWN_CODES)) throw error;
    throw codedError('upstream' satisfies AsrFileCode, errorMessage(error));
  }
}

function follow(asrId: string, options: TranscribeOptions, cancelled: () => boolean): Promise<VoiceResult> {
  const { promise, resolve } = Promise.withResolvers<VoiceResult>();
  const transcript = createTranscript({
    // A partial with neither text nor segments is dropped; one with segments alone still reaches
    // the app.
    onPartial: (text, meta) => (text || meta) && runGuarded('[voice file]', options.onPartial, text, meta),
    onFinal: (text, meta) => runGuarded('[voice file]', options.onFinal, text, meta),
  });
  const isOurs = (event: { asrId?: string }) => event.asrId === asrId;

  function finish(reason: VoiceResult['reason'], error?: string): void {
    // `subscriptions` is assigned further down, so `finish` may run only from a bus event, after
    // the array is complete.
    subscriptions.forEach((end) => end());
    resolve(transcript.result(reason, error));
  }

  /** A channel that broke off has left part of the file unheard, and that must not pass for the whole. */
  function onDone(reason: AsrEndReason): void {
    // The app's own cancel wins over what the server reports: if `cancel` is called just before a
    // `done` event arrives, the result says `cancelled` and keeps the final texts heard so far.
    if (cancelled() || reason === 'cancelled') finish('cancelled');
    else if (reason === 'done') finish('done');
    else finish('error', t('voiceError', { error: reason }));
  }

  const subscriptions = [
    bus.on('ev:asr_partial', (event) => isOurs(event) && transcript.partial(event)),
    bus.on('ev:asr_final', (event) => isOurs(event) && transcript.final(event)),
    bus.on('ev:asr_progress', ({ at, total, ...event }) => {
      // `event` is what remains without `at` and `total`, and it still carries the `asrId`.
      if (isOurs(event)) runGuarded('[voice file onProgress]', options.onProgress, { at, total });
    }),
    bus.on('ev:asr_done', (event) => isOurs(event) && onDone(event.reason)),
    bus.on('ev:asr_error', (event) => isOurs(event) && finish('error', event.error)),
    bus.on('ws:close', () => finish('error', t('disconnected'))),
  ];
  return promise;
}
