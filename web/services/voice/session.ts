/*
 * Runs a voice session from the opening of the microphone to a single result. `init` opens the
 * stream, taps it and starts the recogniser; `onBlock` then feeds samples through the chunker to
 * it, and its results gather in the transcript. A stop, a cancel, a timeout and an error all
 * finish through `end` and `deliver`. `phase` moves only forward, and code that resumes after an
 * await checks it, since the session may have ended meanwhile. In a recording, a failure of
 * recognition goes to the revival and leaves the session running.
 */
import { errorMessage } from '../../../src/common/errors.ts';
import type { AsrOverrides } from '../../../src/common/protocol/payloads/asr.ts';
import { runGuarded } from '../../core/guarded.ts';
import { t } from '../../core/i18n/translate.ts';
import { store } from '../../core/store.ts';
import { browserEngine, createBrowserRecognizer } from './browser-recognizer.ts';
import { liveVoice } from './live.ts';
import { openMic, setupTap } from './microphone.ts';
import { type Chunker, createChunker, nextLevel } from './pcm.ts';
import type { Recognizer, RecognizerEvents } from './recognizer.ts';
import { attachRecorder, type Recorder } from './recorder.ts';
import { type AsrNotice, createRevival } from './revival.ts';
import { createServerRecognizer } from './server-recognizer.ts';
import { createTranscript, type TextListener, type VoiceResult } from './transcript.ts';

const STOP_WAIT_MS = 12_000;
const LEVEL_REPORT_MS = 66;

export interface VoiceOptions extends AsrOverrides {
  model?: string;
  /** Also records the microphone. The recording outlasts any failure of recognition. */
  record?: boolean;
  /** With `record`, false means no recognition at all. */
  transcribe?: boolean;
  deviceId?: string;
  /** The recording's container, if the browser has it. */
  mimeType?: string;
  onPartial?: TextListener;
  onFinal?: TextListener;
  /** About once a second, the next slice of the recording. */
  onChunk?(slice: Blob): unknown;
  onLevel?(level: number): unknown;
  onNotice?(notice: { asr: AsrNotice }): unknown;
  onEnd?(result: VoiceResult): unknown;
}

export interface VoiceSession {
  /** Never rejects. */
  done: Promise<VoiceResult>;
  readonly active: boolean;
  /** Waits for the last results, except in a recording, which ends at once. */
  stop(): void;
  /** When this returns, `onEnd` has run. */
  cancel(): void;
  pause(): void;
  resume(): void;
  /** Makes the recording hand over a slice now. */
  flush(): void;
}

/** The means of making the configured recogniser, or the reason why there is none. */
function chooseRecognizer(options: VoiceOptions): ((events: RecognizerEvents) => Recognizer) | string {
  const { engine, ready, language } = store.asr;
  if (engine !== 'browser')
    return ready ? (events) => createServerRecognizer(options, events) : t('voiceNotConfigured');
  const Engine = browserEngine();
  if (!Engine) return t('voiceBrowserUnsupported');
  return (events) => createBrowserRecognizer(Engine, options.language ?? language, events);
}

/** Starts the page's one voice session, in place of any other. Microphone and recogniser open in the background. */
export function createVoiceSession(options: VoiceOptions = {}): VoiceSession {
  // The old session clears `activeVoice` and runs its `onEnd` within this call, before the new one
  // takes the slot further down.
  liveVoice.activeVoice?.cancel();
  const done = Promise.withResolvers<VoiceResult>();
  const microphone = new AbortController();
  const transcript = createTranscript({
    onPartial: (...heard) => runGuarded('[voice onPartial]', options.onPartial, ...heard),
    onFinal: (...heard) => runGuarded('[voice onFinal]', options.onFinal, ...heard),
  });
  const revival = createRevival(
    async () => recognizer?.start() ?? false,
    (asr) => runGuarded('[voice onNotice]', options.onNotice, { asr }),
  );

  let phase: 'init' | 'listening' | 'stopping' | 'ended' = 'init';
  let stopWanted = false;
  let paused = false;
  let recorder: Recorder | undefined;
  let recognizer: Recognizer | undefined;
  /** The recogniser's first start. */
  let started: Promise<void> | undefined;
  let chunker: Chunker | undefined;
  let endTimer: ReturnType<typeof setTimeout> | undefined;
  // Lets the first block report its level at once.
  let levelReportedAt = -Infinity;

  const ended = () => phase === 'ended';
  const open = () => phase === 'init' || phase === 'listening';

  async function init(): Promise<void> {
    // Undefined means that no recognition is wanted, and a text says why there can be none. Only a
    // session that does not record fails for the latter.
    const choice = options.record && options.transcribe === false ? undefined : chooseRecognizer(options);
    if (typeof choice === 'string' && !options.record) throw new Error(choice);

    const stream = await openMic(options.deviceId, microphone.signal);
    // If the session ended while the user was being asked, the signal has already aborted and
    // `openMic` has released the stream.
    if (ended()) return;
    const onSlice = (slice: Blob) => runGuarded('[voice onChunk]', options.onChunk, slice);
    if (options.record) recorder = attachRecorder(stream, options.mimeType ?? '', onSlice);
    // A pause may come before there is a recorder or a recogniser to pass it to, so it is made up
    // for here and in `recognise`.
    if (paused) recorder?.pause();
    const sampleRate = await setupTap(stream, onBlock, microphone.signal);
    if (ended()) return;

    phase = 'listening';
    if (typeof choice === 'string') revival.giveUp();
    else if (choice) recognise(choice({ ...transcript, onStopped, onDisconnected }), sampleRate);
    if (stopWanted) stop();
  }

  function recognise(chosen: Recognizer, sampleRate: number): void {
    recognizer = chosen;
    // A recogniser without `sendChunk` hears the microphone by itself; the blocks then serve the
    // level alone.
    chunker = chosen.sendChunk && createChunker(sampleRate, chosen.sendChunk);
    if (paused) chosen.pause?.();
    // Both outcomes are handled here, so a failed start does not make `started` reject and
    // `doStop` can await it without a catch.
    started = chosen.start().then(
      (ok) => {
        if (!ok) onStopped(t('voiceError', { error: 'asr' }));
      },
      (error: unknown) => onStopped(errorMessage(error)),
    );
  }

  function onBlock(block: Float32Array): void {
    if (paused || ended()) return;
    liveVoice.voiceLevel = nextLevel(liveVoice.voiceLevel, block);
    if (performance.now() - levelReportedAt > LEVEL_REPORT_MS) {
      levelReportedAt = performance.now();
      runGuarded('[voice onLevel]', options.onLevel, liveVoice.voiceLevel);
    }
    // Blocks that arrive before the session listens, or after a stop, move the meter but are not
    // recognised.
    if (phase === 'listening') chunker?.push(block);
  }

  function onStopped(error?: string): void {
    if (options.record) revival.onRecognizerDropped();
    else end(error === undefined ? 'done' : 'error', error);
  }

  function onDisconnected(): void {
    if (options.record) revival.giveUp();
    else end('error', t('disconnected'));
  }

  function stop(): void {
    if (options.record) end('done');
    else if (phase === 'init') stopWanted = true;
    else if (phase === 'listening') void doStop();
  }

  async function doStop(): Promise<void> {
    // Set before the tail is flushed, so that no later block slips in behind it while the channel
    // is still opening.
    phase = 'stopping';
    chunker?.flushTail();
    // A short dictation is over before its channel is open. What was said waits for the channel, and so must the stop.
    await started;
    // A start that failed has ended the session by now, and a timer set after that would not be
    // cleared.
    if (ended()) return;
    endTimer = setTimeout(() => end('timeout'), STOP_WAIT_MS);
    recognizer?.finish();
  }

  function setPaused(wanted: boolean): void {
    if (!open() || paused === wanted) return;
    paused = wanted;
    const action = wanted ? 'pause' : 'resume';
    recorder?.[action]();
    recognizer?.[action]?.();
  }

  function end(reason: VoiceResult['reason'], error = ''): void {
    // The first reason wins. Disposing of the recogniser or stopping the recorder may call back,
    // and `phase` is already set by then.
    if (ended()) return;
    phase = 'ended';
    clearTimeout(endTimer);
    revival.end();
    recognizer?.dispose();
    // A recorder that fails to stop has no recording to give.
    const recording = recorder?.stop().catch(() => undefined);
    const result = transcript.result(reason, error);
    // The microphone stays open until the recorder has handed over its last slice, which it is
    // given 1500 ms to do. A cancel does not wait, as its `onEnd` has to run before it returns.
    if (recording && reason !== 'cancelled')
      void recording.then((blob) => deliver(blob ? { ...result, blob } : result));
    else deliver(result);
  }

  function deliver(result: VoiceResult): void {
    microphone.abort();
    // A recording is delivered late, when another session may already hold the slot. That one must
    // not be cleared.
    if (liveVoice.activeVoice === session) Object.assign(liveVoice, { activeVoice: null, voiceLevel: 0 });
    runGuarded('[voice onEnd]', options.onEnd, result);
    done.resolve(result);
  }

  const session: VoiceSession = {
    done: done.promise,
    get active() {
      return !ended();
    },
    stop,
    cancel: () => end('cancelled'),
    pause: () => setPaused(true),
    resume: () => setPaused(false),
    flush() {
      if (open()) recorder?.flush();
    },
  };
  // Takes the slot before the microphone is open, so that a session still starting can be
  // cancelled by the next one.
  liveVoice.activeVoice = session;
  init().catch((error: unknown) => end('error', errorMessage(error)));
  return session;
}
