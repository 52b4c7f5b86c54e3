/*
 * Takes a recording from idle through starting, countdown, recording and pauses back to idle.
 * Starting captures the page, opens the camera if wanted, counts down and then runs a
 * `MediaRecorder`, whose slices are stored as they come. Stopping hands the session to the
 * history, with a callback that waits for the last slice and writes the final record. The screen,
 * the composition and the recorder sit in shared variables that `release` clears together. After
 * disposal, `isGone` tells steps that were still waiting not to go on.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { History } from '../history/history.ts';
import { fmtHms, sessionId, sessionTime } from '../texts/format.ts';
import type { Text } from '../texts/texts.ts';
import type { Camera } from './camera.ts';
import { composeStreams } from './composite.ts';
import { RESOLUTIONS, type Settings } from './settings.ts';
import { createSlices, ROOT, type Session, type SessionEvent, type Slices } from './slices.ts';

const TIMESLICE_MS = 2000;
const COUNTDOWN_SEC = 2;
const TICK_MS = 100;

type State = 'idle' | 'starting' | 'countdown' | 'recording' | 'paused';

/** Gone with the user's own wish, so there is nothing to tell. */
const isRefusal = (error: unknown): boolean =>
  error instanceof DOMException && (error.name === 'NotAllowedError' || error.name === 'AbortError');

const stopTracks = (stream: MediaStream | null) => {
  for (const track of stream?.getTracks() ?? []) track.stop();
};

interface RecorderParts {
  settings: Settings;
  camera: Camera;
  history: History;
  toast(text: string): void;
  canvas(): HTMLCanvasElement | null;
}

/** Records the page, from the countdown to the last slice. */
export function createRecorder({ os }: Shell, t: Text, { settings, camera, history, toast, canvas }: RecorderParts) {
  const { config, pip } = settings;
  const supported = 'getDisplayMedia' in (navigator.mediaDevices ?? {}) && 'MediaRecorder' in globalThis;
  const state = ref<State>('idle');
  const countdownLeft = ref(0);
  const currentTime = ref(0);
  const slices = shallowRef<Slices | null>(null);
  const isComposed = ref(false);
  /** What a running recording holds, to be let go in one go. */
  let screen: MediaStream | null = null;
  let composition: Awaited<ReturnType<typeof composeStreams>> | null = null;
  let media: MediaRecorder | null = null;
  let session: Session | null = null;
  let [startedAt, pausedMs, pausedAt] = [0, 0, 0];
  let timer: ReturnType<typeof setInterval> | undefined;
  // Set only while the countdown runs, so calling it at other times does nothing.
  let endCountdown: ((goOn: boolean) => void) | null = null;
  let isGone = false;

  const isRecording = computed(() => state.value === 'recording' || state.value === 'paused');
  // `pausedAt` is 0 outside a pause and otherwise stands in for the present time. Started at 1000
  // and paused from 5000 to 8000, this gives 4000 throughout the pause, and 10000 - 1000 - 3000 =
  // 6000 at 10000.
  const recordedMs = () => (pausedAt || Date.now()) - startedAt - pausedMs;

  /** Follows the clock, which stands still in a pause. */
  function tick(): void {
    if (isRecording.value) currentTime.value = Math.max(0, recordedMs());
    const word = state.value === 'paused' ? 'PAUSE' : 'REC';
    os.setStatus(isRecording.value ? { state: 'working', title: `${word} ${fmtHms(currentTime.value)}` } : null);
  }

  function setState(next: State, event?: SessionEvent['type']): void {
    state.value = next;
    // Times are kept in tenths of a second: 12340 ms becomes 123 and then 12.3. The session must
    // still be set here, or the event is dropped.
    if (event) session?.events.push({ t: Math.round(recordedMs() / 100) / 10, type: event });
    // The record for a stop is written by `stopRecording`, once the last slice is stored.
    if (event && event !== 'stop') void slices.value?.writeMeta();
    tick();
    const isPaused = next === 'paused';
    const menu = [
      { label: t('indStop'), accel: 'f1', danger: true, onClick: stopRecording },
      { label: t('indOpen'), onClick: () => os.restore() },
    ];
    const title = t(isPaused ? 'indPause' : 'indRec');
    os.setIndicator(
      isRecording.value
        ? { icon: 'rec', title, pulse: !isPaused, state: isPaused ? 'paused' : 'recording', menu }
        : null,
    );
  }

  function release(): void {
    stopTracks(screen);
    composition?.stop();
    screen = null;
    composition = null;
    media = null;
    isComposed.value = false;
    // With picture-in-picture on, the camera keeps running, and the next recording uses the same
    // stream.
    if (!pip.enabled) camera.stopCameraStream();
  }

  /** Whether the recording is to begin. */
  async function countDown(): Promise<boolean> {
    if (!config.countdown) return true;
    state.value = 'countdown';
    countdownLeft.value = COUNTDOWN_SEC;
    // A promise settles once, so whichever comes first, the last tick or a cancellation, decides.
    const { promise, resolve } = Promise.withResolvers<boolean>();
    endCountdown = resolve;
    const ticks = setInterval(() => {
      countdownLeft.value--;
      if (countdownLeft.value === 0) resolve(true);
    }, 1000);
    const goOn = await promise;
    clearInterval(ticks);
    endCountdown = null;
    countdownLeft.value = 0;
    return goOn;
  }

  async function capture(): Promise<MediaStream> {
    // `native` has no size, so `width` is undefined and the request below names only the frame
    // rate.
    const [width, height] = RESOLUTIONS[config.resolution] ?? [];
    const options = {
      video: { frameRate: config.frameRate, ...(width && { width, height }) },
      audio: config.audio,
      preferCurrentTab: true,
      selfBrowserSurface: 'include',
      surfaceSwitching: 'exclude',
      monitorTypeSurfaces: 'exclude',
    };
    return navigator.mediaDevices.getDisplayMedia(options);
  }

  /** With a camera, both pictures are recorded as one. */
  async function streamToRecord(): Promise<MediaStream> {
    const face = camera.stream.value;
    const target = canvas();
    if (!screen) throw new Error('no screen');
    if (!pip.enabled || !face || !target) return screen;
    composition = await composeStreams(target, screen, face, settings);
    isComposed.value = true;
    return composition.stream;
  }

  function createMedia(stream: MediaStream): MediaRecorder {
    const { mimeType } = config;
    const videoBitsPerSecond = Math.round(config.videoBitsPerSecond * 1_000_000);
    try {
      return new MediaRecorder(stream, { mimeType, videoBitsPerSecond });
    } catch {
      // The constructor throws when it does not support the type. The browser then picks its own,
      // which `record` reads back from the recorder.
      return new MediaRecorder(stream);
    }
  }

  async function record(): Promise<void> {
    const now = new Date();
    const id = await history.freeId(sessionId(now));
    const stream = await streamToRecord();
    // Disposal may have run its own `release` before the composition existed, so this one lets go
    // of what was made since.
    if (isGone) {
      release();
      return;
    }
    media = createMedia(stream);
    // The listener is added further down, but in the same synchronous run, and slices arrive as
    // later events, so none is missed.
    media.start(TIMESLICE_MS);
    [startedAt, pausedMs, pausedAt] = [Date.now(), 0, 0];
    const mimeType = media.mimeType || config.mimeType;
    const title = t('recTitle', { time: sessionTime(now) });
    // The id, the title and this start time all come from the same moment, slightly before the
    // clock in `startedAt` begins.
    session = { id, dir: `${ROOT}/${id}`, mimeType, startedAt: now.getTime(), title, events: [] };
    const { resolution, frameRate, videoBitsPerSecond, audio } = config;
    // Called for each record written, so the duration and the picture-in-picture choices are
    // current, while the values taken from `config` stay as they were at the start.
    const stored = createSlices(os, session, () => ({
      durationSec: Math.max(0, recordedMs() / 1000),
      config: { resolution, frameRate, videoBitsPerSecond, audio, mimeType },
      pip: { enabled: pip.enabled, position: pip.position, size: pip.size },
    }));
    slices.value = stored;
    media.addEventListener('dataavailable', ({ data }) => stored.add(data));
    timer = setInterval(tick, TICK_MS);
    // Needs the session and the slices in place, since it adds the first event and writes the
    // first record.
    setState('recording', 'start');
    toast(t('toastStart'));
    void settings.persist();
  }

  async function startRecording(): Promise<void> {
    if (!supported || state.value !== 'idle' || history.isFinalizing.value) return;
    // Set before the first wait, so a second call finds the state changed and returns.
    state.value = 'starting';
    const isDesktop = os.state.setup?.desktop === true;
    if (!isDesktop) toast(t('toastPickTab'));
    try {
      const captured = await capture();
      // The window may have been closed while the browser was asking.
      if (isGone) {
        stopTracks(captured);
        return;
      }
      screen = captured;
      // Comes when the user ends the sharing in the browser. During the countdown it cancels.
      // Tracks stopped by `release` do not fire it.
      captured.getVideoTracks()[0]?.addEventListener('ended', stopRecording);
      // A camera that fails switches picture-in-picture off instead of throwing, so the recording
      // goes on with the screen alone.
      if (pip.enabled && !camera.stream.value) await camera.startCameraStream();
      if (await countDown()) {
        if (config.minimizeOnStart) os.minimize();
        await record();
        // Skips the `release` below, because the running recording now holds the streams.
        return;
      }
      toast(t('toastCancelled'));
    } catch (error) {
      if (!isRefusal(error)) toast(t('toastRecFail', { msg: errorMessage(error) }));
    }
    release();
    if (!isGone) setState('idle');
  }

  function stopRecording(): void {
    endCountdown?.(false);
    if (!media || !session || !slices.value) return;
    const durationSec = Math.max(0, recordedMs() / 1000);
    // Kept in constants, because the shared variables are cleared below while the callback for the
    // history may still need these.
    const [stopped, finished, stored] = [media, session, slices.value];
    // Comes before the session is cleared, so that the stop event gets into its list.
    setState('idle', 'stop');
    clearInterval(timer);
    session = null;
    os.restore();
    toast(t('toastStop'));
    const { promise: isOver, resolve } = Promise.withResolvers<unknown>();
    // A recorder that has already ended, as when its tracks did, sends no further `stop` event, so
    // the wait is resolved by hand.
    stopped.addEventListener('stop', resolve);
    if (stopped.state === 'inactive') resolve(null);
    else stopped.stop();
    release();
    // The last slice comes before the end is told.
    void history.save({ ...finished, durationSec }, async () => {
      // A recorder delivers its last data before its `stop` event, so by then that slice is queued
      // and `settle` waits for it too.
      await isOver;
      await stored.settle();
      await stored.writeMeta({ status: 'finalizing', durationSec, endedAt: Date.now() });
    });
  }

  onScopeDispose(() => {
    isGone = true;
    endCountdown?.(false);
    clearInterval(timer);
    if (media && media.state !== 'inactive') media.stop();
    // What was stopped before goes on being stored.
    if (isRecording.value) slices.value?.abandon();
    release();
    os.setIndicator(null);
    os.setStatus(null);
  });

  return {
    supported,
    state,
    isRecording,
    countdownLeft,
    currentTime,
    slices,
    isComposed,
    startRecording,
    stopRecording,
    cancelCountdown: () => endCountdown?.(false),

    pauseRecording(): void {
      if (state.value !== 'recording') return;
      media?.pause();
      pausedAt = Date.now();
      setState('paused', 'pause');
      toast(t('toastPause'));
    },
    resumeRecording(): void {
      if (state.value !== 'paused') return;
      media?.resume();
      // Adds the finished pause before `pausedAt` is cleared, so the recorded time goes on from
      // where it stood.
      pausedMs += Date.now() - pausedAt;
      pausedAt = 0;
      setState('recording', 'resume');
      toast(t('toastResume'));
    },
    toggleHotkey(): void {
      // During the countdown this cancels, and while recording or paused it stops. While the
      // browser is still asking, it does nothing.
      if (state.value === 'idle') void startRecording();
      else stopRecording();
    },
  };
}
