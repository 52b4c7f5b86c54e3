import { spawn, type ChildProcess } from 'node:child_process';
import type { KillableChild } from '../../../platform/foundation/kill-tree.ts';
import type { SandboxLaunch } from '../../../platform/security/command-sandbox.ts';
import { withoutSecrets } from '../../../platform/security/env-names.ts';
import type { Command } from './sandbox.ts';
import { spawnExecProcess, type ExecRunnerSpec } from './spawn.ts';

export interface StartedProcess {
  child: ChildProcess;
  /** The child leads a process group. */
  detached: boolean;
}

/** Starts a command, inside `sandbox` when there is one. Throws when the process cannot even be created. */
export function startProcess({ command, cwd, env }: Command, sandbox?: SandboxLaunch): StartedProcess {
  const [program = '', ...args] = sandbox?.argv ?? [];
  const spec: ExecRunnerSpec = sandbox
    ? { file: program, args, cwd: sandbox.cwd, env: sandbox.env }
    : { file: command, cwd, env: { ...withoutSecrets(process.env), ...env }, shell: true };
  if (process.platform !== 'win32') return { child: spawnExecProcess(spec), detached: true };

  // Windows has no process groups for a runner to lead.
  const child: ChildProcess & KillableChild = spawn(spec.file, spec.args ?? [], {
    cwd: spec.cwd,
    env: spec.env,
    shell: spec.shell,
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  });
  const { pid } = child;
  if (sandbox?.kill && pid !== undefined) child.ostrelKillTree = () => sandbox.kill?.(pid);
  return { child, detached: false };
}
