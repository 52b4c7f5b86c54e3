import { setImmediate as nextTurn } from 'node:timers/promises';

/** The longest that a run of items keeps the event loop to itself. */
const SLICE_MS = 10;

/** Hands out the items one by one until the caller aborts, and lets other work run in between. */
export async function* inTurn<T>(items: Iterable<T>, { signal }: { signal?: AbortSignal } = {}): AsyncGenerator<T> {
  let sliceStart = performance.now();
  for (const item of items) {
    if (performance.now() - sliceStart > SLICE_MS) {
      await nextTurn();
      sliceStart = performance.now();
    }
    if (signal?.aborted) return;
    yield item;
  }
}
