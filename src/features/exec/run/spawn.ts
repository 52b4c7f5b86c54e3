import { spawn, type ChildProcess } from 'node:child_process';
import { Writable } from 'node:stream';
import { entryFile } from '../../../platform/foundation/install-tree.ts';

export interface ExecRunnerSpec {
  /** The program, or a whole command line when `shell` is set. */
  file: string;
  args?: readonly string[];
  cwd: string;
  /** The complete environment of the command. */
  env?: NodeJS.ProcessEnv;
  shell?: boolean;
}

/** Starts a command under a runner that leads a new process group, so that one signal reaches its whole tree. */
export function spawnExecProcess({
  file,
  args = [],
  cwd,
  env = process.env,
  shell = false,
}: ExecRunnerSpec): ChildProcess {
  const runner = spawn(process.execPath, [entryFile('exec-runner')], {
    detached: true,
    stdio: ['pipe', 'pipe', 'pipe', 'pipe'],
    // The second variable makes the desktop host's executable run a script instead of opening the application.
    env: { OSTREL_HOST_PID: String(process.pid), ELECTRON_RUN_AS_NODE: '1' },
  });
  // A start that failed for want of descriptors has no pipes; it is reported through the error event.
  const specPipe = runner.pid === undefined ? undefined : runner.stdio[3];
  if (specPipe instanceof Writable) {
    // A runner that died before reading is reported through its own close event.
    specPipe.on('error', () => {}).end(JSON.stringify({ file, args, cwd, env, shell }));
  }
  return runner;
}
