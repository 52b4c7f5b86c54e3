import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { vi } from 'vitest';
import { getPaths } from '../../src/platform/foundation/paths.ts';
import { pidAlive } from '../../src/platform/foundation/process/liveness.ts';
import { readSuccessorManifest, readWebManifest } from '../../src/platform/foundation/restart/run-files.ts';
import { whenDone } from './lifetime.ts';

/** Below the ports that the system hands out, one of which anybody could be given during a hand-over. */
export async function freePort(): Promise<number> {
  const port = randomInt(20_000, 30_000);
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch {
    return freePort();
  }
  await once(server.close(), 'close');
  return port;
}

/** Ends whatever server the program has started in the background. */
export async function stopBackgroundServer(paths = getPaths()): Promise<void> {
  // Until the watcher has let go of a successor, it would start another in its place.
  await vi.waitUntil(() => !readSuccessorManifest(paths), 40_000);
  const pid = readWebManifest(paths)?.pid;
  if (!pid || !pidAlive(pid)) return;
  process.kill(pid, 'SIGKILL');
  await vi.waitUntil(() => !pidAlive(pid), 20_000);
}

/** Does so when the test ends. */
export function endBackgroundServer(): void {
  const paths = getPaths();
  whenDone(() => stopBackgroundServer(paths));
}
