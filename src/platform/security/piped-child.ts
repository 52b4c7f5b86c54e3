import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { codedError } from '../../common/errors.ts';
import { looksSandboxBlocked, prepareSandboxedSpawn, recordSandboxBlocked } from './command-sandbox.ts';
import type { SandboxRequest } from './sandbox/wrap.ts';

const DRAIN_MS = 500;
const DENIAL_CHARS = 300;
const MAX_DENIALS = 20;

/** A long-lived child that is spoken to over its standard streams. */
export interface PipedChild {
  child: ChildProcessWithoutNullStreams;
  /** A sandboxed child leads a process group of its own. */
  sandboxed: boolean;
}

export interface PipedCommand {
  argv: readonly string[];
  cwd?: string;
  /** Laid over the host's environment, or over the sandbox's small one. */
  env?: Record<string, string>;
}

/** Starts the command bare when `confinement` is null or no sandbox is due, but never because one cannot be had. */
export function spawnPiped({ argv, cwd, env }: PipedCommand, confinement: SandboxRequest | null): PipedChild {
  const wrapper = confinement && prepareSandboxedSpawn({ argv, cwd, extraEnv: env, ...confinement });
  if (!wrapper) {
    const [program = '', ...args] = argv;
    const child = spawn(program, args, { cwd, env: { ...process.env, ...env }, windowsHide: true });
    return { child, sandboxed: false };
  }
  if ('unavailable' in wrapper) throw codedError('SANDBOX_UNAVAILABLE', 'sandbox unavailable');
  try {
    const [program = '', ...args] = wrapper.argv;
    const child = spawn(program, args, { cwd: wrapper.cwd, env: wrapper.env, detached: true });
    child.once('error', wrapper.dispose).once('exit', wrapper.dispose);
    return { child, sandboxed: true };
  } catch (error) {
    wrapper.dispose();
    throw error;
  }
}

/** Calls back once the child has exited and its last output has been read, or something it started holds the pipes. */
export function onChildGone(
  child: PipedChild['child'],
  listener: (code: number | null, signal: NodeJS.Signals | null) => void,
): void {
  child.once('exit', () => {
    const timer = setTimeout(() => [child.stdout, child.stderr].forEach((pipe) => pipe.destroy()), DRAIN_MS);
    child.once('close', (code, signal) => {
      clearTimeout(timer);
      listener(code, signal);
    });
  });
}

/** Gives a listener for a child's error output that puts the sandbox's refusals into the security log, each once. */
export function denialRecorder(action: string, name: string, logsDir: string | undefined): (output: string) => void {
  const recorded = new Set<string>();
  return (output) => {
    const text = output.trim().slice(0, DENIAL_CHARS);
    if (!logsDir || recorded.has(text) || recorded.size >= MAX_DENIALS || !looksSandboxBlocked(output)) return;
    recorded.add(text);
    recordSandboxBlocked({ logsDir }, { action, resource: `${name}: ${text}` });
  };
}
