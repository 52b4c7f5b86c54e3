/*
 * Adds up the stretches between run and stop, and publishes whole seconds while it runs.
 */
import { shallowRef } from 'vue';

const TICK_MS = 250;

/** Counts the seconds of a recording, without its pauses. */
export function createClock() {
  const seconds = shallowRef(0);
  let counted = 0;
  let since: number | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;

  const passed = () => (counted + (since === null ? 0 : performance.now() - since)) / 1000;

  return {
    /** Whole seconds. */
    seconds,
    passed,
    run(): void {
      // Recording calls this with every slice, so a running stretch must not begin anew.
      if (since !== null) return;
      since = performance.now();
      timer = setInterval(() => (seconds.value = Math.floor(passed())), TICK_MS);
    },
    stop(): void {
      clearInterval(timer);
      // Has to be read before the start is cleared, or the last stretch is lost.
      counted = passed() * 1000;
      since = null;
      seconds.value = Math.floor(passed());
    },
  };
}
