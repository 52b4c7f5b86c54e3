import type { Os } from '../../../../web/shell/api/app-api.ts';
import { createQueue } from '../../data/queue.ts';

/** A file of the workspace that grows with a recording, so that next to nothing of it can be lost. */
export function createSoundFile({ uploadPart }: Pick<Os, 'uploadPart'>, path: string) {
  /** What the workspace doesn't have yet. */
  let waiting: Blob[] = [];
  let written = 0;
  const enqueue = createQueue();

  async function write(): Promise<void> {
    const slices = waiting;
    const part = new Blob(slices);
    if (part.size === 0) return;
    await uploadPart(part, path, { offset: written });
    written += part.size;
    waiting = waiting.slice(slices.length);
  }

  return {
    path,
    add(slice: Blob): void {
      waiting.push(slice);
      // What can't be written now goes along with the next slice.
      enqueue(write).catch(() => {});
    },
    /** How many bytes the workspace has. */
    written: () => written,
    isEmpty: () => written === 0 && waiting.length === 0,
    /** Writes what is left. Rejects when that can't be done now. */
    complete: () => enqueue(write),
  };
}
