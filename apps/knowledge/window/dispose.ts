export type Dispose = ReturnType<typeof createDispose>;

/** What a window has to undo when it closes, the last thing first. */
export function createDispose() {
  const cleanups: (() => unknown)[] = [];
  return {
    /** Ignores anything but a function, so that it takes the answer of a call that may have given none. */
    add(cleanup: unknown): void {
      if (typeof cleanup === 'function') cleanups.push(cleanup as () => unknown);
    },

    run(): void {
      for (let cleanup = cleanups.pop(); cleanup; cleanup = cleanups.pop()) {
        try {
          cleanup();
        } catch (error) {
          // The others still have to run, or the shell would keep a window that is gone.
          console.error('[knowledge] clean-up', error);
        }
      }
    },
  };
}
