/*
 * Keeps a registry of running picture streams, fed by a long-running process or by polling, and
 * passes their events to subscribers. Both kinds go through `open`, which hands the source a sink,
 * registers the stream and emits its start. A source ending by itself, the watchdog and a
 * requested stop all lead to `finishStream`, where removal from the `streams` map decides which
 * comes first, so that a second ending has no effect.
 */
import { errorMessage } from '../../common/errors.ts';
import { genId } from '../../common/ids.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Command } from './live/launch.ts';
import { openPollSource, type Polling } from './live/poll-source.ts';
import { openProcessSource } from './live/process-source.ts';
import { type ScreenCapture, screencapturePolling } from './live/screencapture.ts';
import { type Frame, SandboxUnavailableError, type Sink, type Source, type StopReason } from './live/source.ts';

const KILL_GRACE_MS = 1000;

export interface LiveMeta {
  fps?: number;
  source?: string;
  scale?: string;
  screen?: number;
  stream?: true;
  tool?: string;
}

export interface StreamOwner {
  sessionId?: string;
  channel?: string;
  name?: string;
  meta?: LiveMeta;
  logger?: Logger;
}

export interface LiveStreamInfo {
  id: string;
  sessionId: string;
  name: string;
  status: 'running';
  startAt: number;
  /** What runs, for display. */
  command: string;
  pid: number | null;
}

/** Every stream has one "start", then its frames, then one "stop". */
export type LiveStreamEvent = { streamId: string; sessionId: string } & (
  | { type: 'start'; name: string; meta: LiveMeta }
  | ({ type: 'frame' } & Frame)
  | { type: 'stop'; reason: StopReason; detail: string }
);

export type StartResult =
  | { ok: true; id: string; pid: number | null }
  | { ok: false; error: 'limit'; max: number }
  | { ok: false; error: 'sandbox' | 'spawn'; message: string };

export type LiveStreams = ReturnType<typeof createLiveStreams>;

/** The sources of every registry, which must not outlive the process. */
const runningSources = new Set<Source>();
// An exit handler can do synchronous work only, so there is no grace period here as there is in
// `stop`.
process.on('exit', () => runningSources.forEach((source) => source.terminate('SIGKILL')));

/** Runs picture streams and hands each frame to the subscribers at once. Nothing is stored. */
export function createLiveStreams({ maxStreams = 4, maxBuffer = 16 * 1024 * 1024, firstFrameTimeoutMs = 8000 } = {}) {
  const streams = new Map<string, { info: LiveStreamInfo; source: Source; killRequested: boolean }>();
  const listeners = new Set<(event: LiveStreamEvent) => void>();

  function emit(event: LiveStreamEvent): void {
    // Subscribers are called synchronously in the order they were added, so a slow one delays the
    // rest and the source.
    for (const listener of listeners) {
      try {
        listener(event);
      } catch {
        // One broken subscriber must not cost the others their picture.
      }
    }
  }

  function open(owner: StreamOwner, command: string, openSource: (sink: Sink) => Source): StartResult {
    // A stream that was asked to stop still counts until its source has ended, because it stays in
    // the map until then.
    if (streams.size >= maxStreams) return { ok: false, error: 'limit', max: maxStreams };
    const { sessionId = '', name = '', meta = {}, logger } = owner;
    const id = genId('live');
    const address = { streamId: id, sessionId };
    const startAt = Date.now();

    function finishStream(reason: StopReason, detail = ''): void {
      // Delete gives false for a stream that is already finished, which makes a second call
      // harmless and the stop event unique.
      if (!streams.delete(id)) return;
      clearTimeout(watchdog);
      runningSources.delete(source);
      const line = { id, sessionId, reason, detail, ms: Date.now() - startAt };
      if (reason === 'ended' || reason === 'stopped') logger?.info(EVENTS.live.stop, line);
      else logger?.warn(EVENTS.live.error, line);
      emit({ type: 'stop', ...address, reason, detail });
    }

    let source: Source;
    try {
      // The sink's callbacks use `watchdog`, which is declared further down, and the stream is
      // registered later still. A source may therefore call them only after `openSource` has
      // returned.
      source = openSource({
        alive: () => clearTimeout(watchdog),
        frame(frame) {
          clearTimeout(watchdog);
          // Frames may still arrive from a source that is being killed; dropping them keeps the
          // stop event last.
          if (streams.has(id)) emit({ type: 'frame', ...address, ...frame });
        },
        // Once a stop was requested, whatever the source reports, such as an exit by signal, is
        // turned into "stopped" and logged as normal.
        end: (reason, detail) =>
          streams.get(id)?.killRequested ? finishStream('stopped') : finishStream(reason, detail),
      });
    } catch (error) {
      return {
        ok: false,
        error: error instanceof SandboxUnavailableError ? 'sandbox' : 'spawn',
        message: errorMessage(error),
      };
    }
    // The stream is finished before the kill, so its reason stays "timeout" and the end that the
    // kill brings about comes too late to count. The first frame or other sign of life clears this
    // timer for good.
    const watchdog = setTimeout(() => {
      finishStream('timeout', source.diagnosis());
      source.terminate('SIGKILL');
    }, firstFrameTimeoutMs).unref();

    const { pid } = source;
    streams.set(id, {
      info: { id, sessionId, name, status: 'running', startAt, command, pid },
      source,
      killRequested: false,
    });
    runningSources.add(source);
    logger?.info(EVENTS.live.start, { id, pid, sessionId, command: command.slice(0, 200) });
    emit({ type: 'start', ...address, name, meta });
    return { ok: true, id, pid };
  }

  const startProcess = (spec: StreamOwner & Command) =>
    open(spec, [spec.command, ...spec.args].join(' ').trim(), (sink) => openProcessSource(spec, maxBuffer, sink));

  const startPoll = (spec: StreamOwner & Polling & { command?: string }) =>
    open(spec, spec.command || 'poll', (sink) => openPollSource(spec, sink));

  /** The running streams, oldest first. */
  const list = (): LiveStreamInfo[] => [...streams.values()].map(({ info }) => info);

  /** False when there is no such stream. */
  function stop(id: string): boolean {
    const stream = streams.get(id);
    if (!stream) return false;
    // Set before the signal, so that an end reported from then on is read as requested.
    stream.killRequested = true;
    stream.source.terminate('SIGTERM');
    // A source that ignores SIGTERM gets SIGKILL a second later, unless its stream has left the
    // map by then.
    setTimeout(() => streams.has(id) && stream.source.terminate('SIGKILL'), KILL_GRACE_MS).unref();
    return true;
  }

  return {
    maxStreams,
    // The command follows the spread, so nothing in the given spec can replace ffmpeg.
    start: (spec: StreamOwner & Pick<Command, 'args' | 'cwd'>) => startProcess({ ...spec, command: 'ffmpeg' }),
    startProcess,
    startPoll,
    startScreencapture: (spec: StreamOwner & ScreenCapture) => startPoll({ ...spec, ...screencapturePolling(spec) }),
    list,
    get: (id: string): LiveStreamInfo | null => streams.get(id)?.info ?? null,
    stop,
    /** Gives the number of streams that were stopped. */
    stopBySession: (sessionId: string): number =>
      list().filter((info) => info.sessionId === sessionId && stop(info.id)).length,
    // `list` builds a new array, so streams may leave the map while this loop runs.
    stopAll: (): void => list().forEach(({ id }) => stop(id)),
    subscribe(listener: (event: LiveStreamEvent) => void): () => void {
      // In a Set the same function is held once: subscribing it twice gives one call per event,
      // and one unsubscribe removes it.
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/**
 * The limit of four streams is shared by every session that uses this registry.
 */
export const sharedLiveStreams = createLiveStreams();
