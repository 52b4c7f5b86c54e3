import type { AppStorage } from '../../../web/services/storage.ts';
import { createQueue } from './queue.ts';

/** One after another, as the windows of a page share this module. */
const enqueue = createQueue();

/**
 * Changes something stored that other windows change too. `change` gets it as it is now, with what they have done, or
 * null when nothing is stored. Answers with what it gave.
 */
export const changeStored = <Value>(
  storage: Pick<AppStorage, 'get' | 'set'>,
  key: string,
  change: (stored: unknown) => Value,
): Promise<Value> =>
  enqueue(async () => {
    const next = change(await storage.get(key, null));
    await storage.set(key, next);
    return next;
  });
