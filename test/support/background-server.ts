import { vi } from 'vitest';
import { getPaths } from '../../src/platform/foundation/paths.ts';
import { pidAlive } from '../../src/platform/foundation/process/liveness.ts';
import { readSuccessorManifest, readWebManifest } from '../../src/platform/foundation/restart/run-files.ts';
import { whenDone } from './lifetime.ts';

/** Ends whatever server the program has started in the background. */
export async function stopBackgroundServer(paths = getPaths()): Promise<void> {
  // Until the watcher has let go of a successor, it would start another in its place.
  await vi.waitUntil(() => !readSuccessorManifest(paths));
  const pid = readWebManifest(paths)?.pid;
  if (!pid || !pidAlive(pid)) return;
  process.kill(pid, 'SIGKILL');
  await vi.waitUntil(() => !pidAlive(pid));
}

/** Does so when the test ends. */
export function endBackgroundServer(): void {
  const paths = getPaths();
  whenDone(() => stopBackgroundServer(paths));
}
