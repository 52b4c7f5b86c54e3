import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type ReleaseLock, tryProcessLock } from '../../../platform/foundation/process/lock.ts';
import type { KbRuntime } from '../kernel-api.ts';

const POLL_MS = 100;

/**
 * Waits until no other window and no other process syncs the base. Each would otherwise miss what the other has just
 * imported, and import it once more. Nothing is held when the caller gives up waiting.
 */
export async function takeSyncTurn({ store }: KbRuntime, signal?: AbortSignal): Promise<ReleaseLock> {
  if (!store.dir) return () => {};
  // Servers watch the rest of the base, and would take the waiting for changes.
  const lock = join(store.dir, 'index', 'sync.lock');
  for (;;) {
    const release = tryProcessLock(lock);
    if (release) return release;
    await setTimeout(POLL_MS, undefined, { signal });
  }
}
