const SLICE_MS = 1000;
const STOP_WAIT_MS = 1500;

export interface Recorder {
  pause(): void;
  resume(): void;
  /** Hands over a slice now, ahead of its time. */
  flush(): void;
  /** Gives the whole recording, if there is any. */
  stop(): Promise<Blob | undefined>;
}

/** Undefined when the browser cannot record; the session then goes on without. */
export function attachRecorder(stream: MediaStream, mimeType: string, onSlice: (slice: Blob) => void) {
  try {
    const supported = mimeType && (MediaRecorder.isTypeSupported?.(mimeType) ?? true);
    return record(new MediaRecorder(stream, supported ? { mimeType } : {}), mimeType || 'audio/webm', onSlice);
  } catch {
    return undefined;
  }
}

function record(recorder: MediaRecorder, fallbackType: string, onSlice: (slice: Blob) => void): Recorder {
  const slices: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size === 0) return;
    slices.push(data);
    onSlice(data);
  });
  recorder.start(SLICE_MS);

  function resume(): void {
    if (recorder.state === 'paused') recorder.resume();
  }

  async function stop(): Promise<Blob | undefined> {
    if (recorder.state !== 'inactive') {
      const stopped = Promise.withResolvers<unknown>();
      const timer = setTimeout(stopped.resolve, STOP_WAIT_MS);
      recorder.addEventListener('stop', stopped.resolve);
      resume();
      recorder.stop();
      await stopped.promise;
      clearTimeout(timer);
    }
    // A recorder that has stopped may have forgotten the type that it chose; its slices have not.
    return slices[0] && new Blob(slices, { type: slices[0].type || recorder.mimeType || fallbackType });
  }

  return {
    pause() {
      if (recorder.state === 'recording') recorder.pause();
    },
    flush() {
      if (recorder.state === 'recording') recorder.requestData();
    },
    resume,
    stop,
  };
}
