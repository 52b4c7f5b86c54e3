import { spawn } from 'node:child_process';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import type { SecurityContext } from '../../../platform/foundation/log/security-log.ts';
import {
  looksSandboxBlocked,
  prepareSandboxedSpawn,
  recordSandboxBlocked,
  type SandboxRequest,
} from '../../../platform/security/command-sandbox.ts';
import { SandboxUnavailableError } from './source.ts';

const KEPT_ERROR_CHARS = 4000;

export type LiveSandbox = Pick<SandboxRequest, 'workspace' | 'cwd' | 'writeRoots' | 'denyReads' | 'denyWrites'> & {
  audit?: SecurityContext;
};

export interface Command {
  command: string;
  args: readonly string[];
  /** Where it runs when it is not confined; by default where the host does. */
  cwd?: string;
  /** Confines it, with the network off, where the platform can. */
  sandbox?: LiveSandbox;
}

/** Starts a program without a shell, in a process group of its own. Its error output is drained, and the end of it kept. */
export function launch({ command, args, cwd, sandbox }: Command) {
  const wrapper =
    sandbox &&
    prepareSandboxedSpawn({
      ...sandbox,
      argv: [command, ...args],
      cwd: sandbox.cwd ?? sandbox.workspace,
      network: false,
    });
  if (wrapper && 'unavailable' in wrapper) throw new SandboxUnavailableError();

  const [file = command, ...rest] = wrapper?.argv ?? [command, ...args];
  const detached = process.platform !== 'win32';
  try {
    const child = spawn(file, rest, {
      cwd: wrapper?.cwd ?? cwd,
      env: wrapper?.env,
      detached,
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    });
    let errors = '';
    child.on('close', () => wrapper?.dispose());
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors = (errors + text).slice(-KEPT_ERROR_CHARS);
      if (!wrapper || !looksSandboxBlocked(text)) return;
      recordSandboxBlocked(sandbox?.audit, { action: 'live', resource: `${command} ${text}`.trim().slice(0, 300) });
    });
    return {
      child,
      errorText: (max: number) => errors.slice(-max).trim(),
      kill(this: void, signal: NodeJS.Signals): void {
        killTree(child, detached, signal);
        // A daemon that left the group would hold the pipes, and so one of the few places for a stream, for ever.
        if (signal === 'SIGKILL') for (const pipe of [child.stdout, child.stderr]) pipe.destroy();
      },
    };
  } catch (error) {
    wrapper?.dispose();
    throw error;
  }
}

export interface Finished {
  /** Null when a signal ended it. */
  code: number | null;
  output: Buffer;
  errorText(max: number): string;
}

/** Runs a program to its end, killing it when `signal` fires or it prints more than `maxBytes`. Fails if it cannot start. */
export function runOnce(command: Command, signal: AbortSignal, maxBytes = Infinity): Promise<Finished> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const { child, errorText, kill } = launch(command);
    const end = () => kill('SIGKILL');
    const chunks: Buffer[] = [];
    let size = 0;
    signal.addEventListener('abort', end);
    child.stdout.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size <= maxBytes) return void chunks.push(chunk);
      end();
      reject(new Error('frame too large'));
    });
    child.on('error', reject).on('close', (code) => {
      signal.removeEventListener('abort', end);
      resolve({ code, output: Buffer.concat(chunks), errorText });
    });
  });
}
