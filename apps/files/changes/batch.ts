// Work on many entries: its progress, its questions, and how it is stopped.

import { ref, shallowRef } from 'vue';

/** How many entries are removed or brought back side by side. */
export const AT_ONCE = 8;

export interface ConflictAnswer {
  action: 'replace' | 'keepBoth' | 'stop';
  applyAll: boolean;
}

export interface Conflict {
  name: string;
  /** Nothing when the question is dismissed. */
  resolve(answer?: ConflictAnswer): void;
}

export interface Progress {
  title: string;
  done: number;
  total: number;
  /** The user wants no further item to be begun. */
  cancel: boolean;
}

export type Batches = ReturnType<typeof createBatches>;

export function createBatches() {
  const progress = ref<Progress | null>(null);
  const conflict = shallowRef<Conflict | null>(null);
  let ended: Promise<void> = Promise.resolve();
  /** Questions come one after the other, also from a batch and an upload at once. */
  let asked: Promise<unknown> = Promise.resolve();

  function askConflict(name: string): Promise<ConflictAnswer | undefined> {
    const answer = asked.then(
      () =>
        new Promise<ConflictAnswer | undefined>((resolve) => {
          conflict.value = { name, resolve };
        }),
    );
    asked = answer.finally(() => (conflict.value = null));
    return answer;
  }

  return {
    progress,
    conflict,

    /** Asks once for each taken name, or once for all of them. */
    conflictPolicy() {
      let settled: ConflictAnswer['action'] | undefined;
      return async (name: string): Promise<ConflictAnswer['action']> => {
        if (settled) return settled;
        const { action = 'stop', applyAll = false } = (await askConflict(name)) ?? {};
        if (applyAll) settled = action;
        return action;
      };
    },

    /** Waits for the batch that is running. */
    async idle(): Promise<void> {
      while (progress.value) await ended;
    },

    /**
     * Runs `work` on one item after the other, or on some `atOnce`, until it says "stop". Gives false when another batch is
     * running. Nothing in the window can be pressed meanwhile, but its keys still work.
     */
    async each<Item>(
      title: string,
      items: readonly Item[],
      work: (item: Item) => Promise<'stop' | void>,
      { atOnce = 1 } = {},
    ) {
      if (progress.value) return false;
      progress.value = { title, done: 0, total: items.length, cancel: false };
      const running = progress.value;
      const { promise, resolve } = Promise.withResolvers<void>();
      ended = promise;
      const waiting = items.values();
      let stopped = false;
      async function workOff(): Promise<void> {
        for (const item of waiting) {
          if (stopped || running.cancel) return;
          try {
            stopped = (await work(item)) === 'stop' || stopped;
          } catch (error) {
            stopped = true;
            throw error;
          }
          if (!stopped) running.done++;
        }
      }
      try {
        // What has begun is seen to its end, also when something beside it fails.
        const ends = await Promise.allSettled(Array.from({ length: atOnce }, workOff));
        const failed = ends.find((end) => end.status === 'rejected');
        if (failed) throw failed.reason;
        return true;
      } finally {
        progress.value = null;
        resolve();
      }
    },
  };
}
