import { isProcessAlive } from './liveness.ts';

const POLL_MS = 2000;
const CLEANUP_MS = 3000;

function hostIsAlive(hostPid: number): boolean {
  // On Windows the parent id outlives the parent, and under a sandbox it is the launcher's: there the probe decides.
  return (process.platform !== 'win32' && process.ppid === hostPid) || isProcessAlive(hostPid);
}

/**
 * Ends this process when its host is gone, after giving `cleanup` three seconds at most. The end of standard
 * input counts too, but only shows to a child that reads it. Gives the exit itself, for leaving the same way.
 */
export function exitWithParent(cleanup?: () => unknown): () => void {
  // The host may have died while this process was loading, when the parent id has already changed.
  const hostPid = Number(process.env.OSTREL_HOST_PID) || process.ppid;
  let exiting = false;

  function exit(): void {
    if (exiting) return;
    exiting = true;
    const end = () => process.exit(0);
    setTimeout(end, CLEANUP_MS).unref();
    new Promise((resolve) => resolve(cleanup?.())).then(end, end);
  }

  process.stdin.on('end', exit).on('close', exit);
  // A broken pipe must not be reported: the report would fail on the same stream, again and again.
  process.stdout.on('error', exit);
  process.stderr.on('error', exit);
  setInterval(() => {
    if (!hostIsAlive(hostPid)) exit();
  }, POLL_MS).unref();
  return exit;
}
