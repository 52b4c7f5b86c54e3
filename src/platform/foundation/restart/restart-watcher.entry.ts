// Outlives a web host and starts its successor. Its one argument is the path of the successor manifest.
// Exit codes: 0 the successor runs, 1 the hand-over failed, 2 the manifest is missing or refused.
import { dirname, resolve } from 'node:path';
import { errorTrace } from '../../../common/errors.ts';
import { sleep } from '../../../common/time.ts';
import { pidAlive } from '../process/liveness.ts';
import { readInput } from './handed-secret.ts';
import { validateSuccessorManifest, watchAndRespawn } from './respawn.ts';
import {
  appendRestartError,
  clearSuccessorManifest,
  readSuccessorManifest,
  releaseRestartLock,
  type RunPaths,
} from './run-files.ts';

const PARENT_POLL_MS = 500;
const PARENT_WAIT_MS = 180_000;

function giveUp(paths: RunPaths, why: string): void {
  appendRestartError(paths, why);
  // Left behind, the manifest would make the next ordinary start take itself for a successor.
  clearSuccessorManifest(paths);
  releaseRestartLock(paths);
}

async function vanishes(pid: number): Promise<boolean> {
  const deadline = Date.now() + PARENT_WAIT_MS;
  while (pidAlive(pid)) {
    if (Date.now() >= deadline) return false;
    await sleep(PARENT_POLL_MS);
  }
  return true;
}

async function handOver(paths: RunPaths): Promise<number> {
  const check = validateSuccessorManifest(readSuccessorManifest(paths));
  if (!check.ok) {
    giveUp(paths, `invalid successor manifest (${check.reason}); refusing to spawn`);
    return 2;
  }
  const { manifest } = check;
  // The host holds our standard input open for as long as it lives. Unlike a process id, a pipe cannot be reused.
  const secret = await readInput();
  if (!(await vanishes(manifest.parentPid))) {
    giveUp(paths, `parent pid ${manifest.parentPid} still alive after ${PARENT_WAIT_MS}ms; giving up`);
    return 1;
  }
  return (await watchAndRespawn({ paths, manifest, secret })).ok ? 0 : 1;
}

const manifestFile = process.argv[2];
if (!manifestFile) process.exit(2);

const run = dirname(resolve(manifestFile));
const paths = { root: dirname(run), run };
try {
  process.exit(await handOver(paths));
} catch (error) {
  giveUp(paths, `watcher crashed: ${errorTrace(error)}`);
  process.exit(1);
}
