import { withoutCarriageReturn } from '../../foundation/line-splitter.ts';

export interface ReadLinesOptions {
  /** Ends the reading quietly. It is looked up before every read, so it may be set or replaced along the way. */
  signal?: AbortSignal;
}

/**
 * The text lines of a streamed body. Those that arrive in one read come as one batch, because a turn of the
 * promise queue for each line would cost more than parsing it.
 */
export async function* readLines(response: Response, options: ReadLinesOptions = {}): AsyncGenerator<string[]> {
  if (!response.body) return;
  const reader: ReadableStreamDefaultReader<Uint8Array> = response.body.getReader();
  const decoder = new TextDecoder();
  // The pending read fails with the same error, if there is one.
  const cancel = () => void reader.cancel().catch(() => {});
  let unfinished = '';
  try {
    for (;;) {
      const { signal } = options;
      if (signal?.aborted) cancel();
      signal?.addEventListener('abort', cancel);
      const { done, value } = await reader.read().finally(() => signal?.removeEventListener('abort', cancel));
      if (done) break;
      const lines = decoder.decode(value, { stream: true }).split('\n');
      lines[0] = unfinished + lines[0];
      unfinished = lines.pop() ?? '';
      if (lines.length > 0) yield lines.map(withoutCarriageReturn);
    }
  } finally {
    reader.releaseLock();
  }
  if (unfinished.trim()) yield [withoutCarriageReturn(unfinished)];
}
