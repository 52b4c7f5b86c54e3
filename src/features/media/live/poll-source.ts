/*
 * Turns a function that fetches one image into a running source of frames. A loop waits until the
 * next image is due, fetches it under a deadline and passes it to the sink. The loop, the fetch
 * under way and the ending share one abort signal, so the sink hears of one end at most.
 */
import { setTimeout } from 'node:timers/promises';
import { errorMessage } from '../../../common/errors.ts';
import { unlessAborted } from '../../../platform/foundation/waiting.ts';
import type { Frame, Sink, Source } from './source.ts';

export const MAX_FRAME_BYTES = 16 * 1024 * 1024;
const FETCH_TIMEOUT_MS = 30_000;
const MIN_INTERVAL_MS = 120;
const MAX_FAILURES = 3;

export interface Polling {
  fps?: number;
  fetchFrame(signal: AbortSignal): Promise<Frame>;
  /** Runs once, when the stream ends. */
  onCleanup?(): Promise<unknown>;
}

/** Asks for one image after another, never for two at once, until three attempts in a row have failed. */
export function openPollSource({ fps, fetchFrame, onCleanup }: Polling, sink: Sink): Source {
  // An fps of 4 gives 250 ms, and so does none or 0; 15 would give 67 ms and is held at 120.
  const interval = Math.max(MIN_INTERVAL_MS, Math.round(1000 / (fps || 4)));
  const stopped = new AbortController();

  function finish(reason: 'ended' | 'error', detail?: string): void {
    if (stopped.signal.aborted) return;
    stopped.abort();
    // What it leaves behind are temporary files.
    onCleanup?.().catch(() => {});
    sink.end(reason, detail);
  }

  async function fetchInTime(): Promise<Frame> {
    const signal = AbortSignal.any([stopped.signal, AbortSignal.timeout(FETCH_TIMEOUT_MS)]);
    const frame = await unlessAborted(fetchFrame(signal), signal);
    if (frame.data.length === 0) throw new Error('empty frame');
    if (frame.data.length > MAX_FRAME_BYTES) throw new Error('frame too large');
    return frame;
  }

  async function poll(): Promise<void> {
    for (let failures = 0, due = 0; ;) {
      await setTimeout(Math.max(0, due - performance.now()), undefined, { ref: false });
      if (stopped.signal.aborted) return;
      // Counted from the start of the fetch: at 250 ms, a fetch of 100 ms is followed by a wait of
      // 150.
      due = performance.now() + interval;
      try {
        sink.frame(await fetchInTime());
        failures = 0;
      } catch (error) {
        // A fetch cut off by `finish` fails here too, but adds no second end.
        if (++failures === MAX_FAILURES) return finish('error', errorMessage(error) || 'fetch failed');
      }
    }
  }

  void poll();
  return { pid: null, terminate: () => finish('ended'), diagnosis: () => 'no frame produced' };
}
