import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { exitWithParent } from '../../../foundation/process/parent-watch.ts';
import { removeRunRoot } from '../launch.ts';
import { killWindowsMxcTree } from './kill.ts';

/** Runs the container and ends this process with it. If the host goes first, the container is ended with the host. */
export function superviseContainer(binary: string, requestFile: string, killTree = killWindowsMxcTree): void {
  const container = spawn(binary, [requestFile], { stdio: ['ignore', 'inherit', 'inherit'], windowsHide: true });
  let running = true;

  function cleanUp(): void {
    if (running) killTree(container.pid);
    running = false;
    removeRunRoot(dirname(requestFile));
  }

  function exit(status: number): void {
    cleanUp();
    process.exit(status);
  }

  exitWithParent(cleanUp);
  // The end of the host's pipe is only seen by someone who reads it.
  process.stdin.resume();
  process.on('SIGTERM', () => exit(1));
  container.on('error', () => exit(1));
  container.on('close', (code) => {
    running = false;
    exit(code !== null && code >= 0 && code <= 255 ? code : 1);
  });
}
