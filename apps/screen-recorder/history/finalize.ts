/*
 * Turns one exchange with the recorder's service into a promise. Progress messages go to the
 * caller's callback, and the first message of type `done` or `error` settles the result, as does a
 * failure or the end of the channel.
 */
import { asRecord, asText, parseJson } from '../../../src/common/json.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';

interface FinishedVideo {
  videoPath: string;
  thumbPath: string | null;
  sheetPath: string | null;
  mimeType: string;
  size: number;
  durationSec: number;
  ffmpeg: boolean;
}

/** Has the app's service make a film of what was stored. */
export async function finalizeViaService(
  service: Os['service'],
  args: { dir: string; durationSec: number; title: string; status: string },
  onPhase: (phase: string) => void,
): Promise<FinishedVideo> {
  const channel = await service.open('screen-recorder', { op: 'finalize', ...args });
  const { promise, resolve, reject } = Promise.withResolvers<FinishedVideo>();
  channel.onData((data) => {
    const message = asRecord(parseJson(decodeServicePayload(data)));
    if (message.type === 'progress') onPhase(asText(message.phase) || 'merge');
    else if (message.type === 'error') reject(new Error(asText(message.message) || 'finalize failed'));
    else if (message.type === 'done') resolve(message as unknown as FinishedVideo);
  });
  channel.onError(({ error }) => reject(new Error(error || 'service error')));
  // Even exit code 0 is a failure if no `done` came before it. After `done` this rejection has no
  // effect, because a promise settles only once.
  channel.onExit(({ code }) =>
    reject(new Error(code === 0 ? 'finalize ended without result' : `finalize exited (${code ?? '?'})`)),
  );
  // Closes the channel on success and on failure alike.
  return promise.finally(() => channel.close());
}

const decodeServicePayload = (data: string | Uint8Array): string =>
  typeof data === 'string' ? data : new TextDecoder().decode(data);
