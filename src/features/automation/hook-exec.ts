import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { errorMessage } from '../../common/errors.ts';
import type { HookPayload } from '../../common/hook.ts';
import { DEFAULT_CONFIG } from '../../platform/foundation/config/defaults.ts';
import { killTree } from '../../platform/foundation/kill-tree.ts';
import { recordSecurityEvent, type SecurityContext } from '../../platform/foundation/log/security-log.ts';
import {
  activeSandboxKind,
  looksSandboxBlocked,
  prepareSandboxedSpawn,
  recordSandboxBlocked,
  type SandboxLaunch,
  type SandboxRequest,
} from '../../platform/security/command-sandbox.ts';
import { createSecurity } from '../../platform/security/policy.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';

const EXEC_OUTPUT_LIMIT = 4000;
const MIN_TIMEOUT_MS = 1000;
const OWN_GROUP = process.platform !== 'win32';

export interface HookExecOptions {
  command: string;
  cwd?: string;
  timeoutMs?: number;
  /** Added to the environment. */
  env?: Record<string, string>;
  /** Written to the command's standard input as JSON, so that nothing of it can become part of the command. */
  payload?: HookPayload;
  network?: false | 'outbound';
  /** Ends the command early. */
  signal?: AbortSignal;
  sandbox?: Partial<Pick<SandboxRequest, 'workspace' | 'writeRoots' | 'denyReads' | 'denyWrites'>> & {
    explainCommand?: SecurityPolicy['explainCommand'];
    audit?: SecurityContext;
  };
}

export interface HookExecResult {
  ok: boolean;
  /** Null when the command never started, or a signal ended it. */
  code: number | null;
  /** The beginning of both output streams, interleaved. */
  output: string;
  timedOut: boolean;
  ms: number;
  /** The deny list refused the command by this `rule`. */
  denied?: true;
  rule?: string;
  /** The command needs a sandbox, and there is none. */
  unavailable?: true;
}

/** Runs a hook's shell command under the deny list and the platform's sandbox. Never fails. */
export async function runHookExec(options: HookExecOptions): Promise<HookExecResult> {
  const { command, env: extraEnv, network = false, sandbox: { explainCommand, audit, ...roots } = {} } = options;
  const startedAt = Date.now();
  const workspace = roots.workspace || options.cwd || process.cwd();
  const cwd = options.cwd || workspace;
  const notRun = (why: Partial<HookExecResult>) => ({
    ok: false,
    code: null,
    output: '',
    timedOut: false,
    ms: Date.now() - startedAt,
    ...why,
  });

  let launch: SandboxLaunch | null = null;
  try {
    const security = { workspaceRoot: workspace, denylist: DEFAULT_CONFIG.security.denylist };
    const explain = explainCommand ?? createSecurity({ security }).explainCommand;
    const { decision, rule } = explain(command, { cwd });
    if (decision === 'deny') {
      recordSecurityEvent(audit, {
        kind: 'command',
        action: 'hook',
        resource: command,
        result: 'deny',
        rule,
        sandbox: activeSandboxKind(),
      });
      return notRun({ denied: true, rule });
    }

    const prepared = prepareSandboxedSpawn({ ...roots, command, workspace, cwd, extraEnv, network });
    if (prepared && 'unavailable' in prepared) return notRun(prepared);
    launch = prepared;

    const { code, output, timedOut } = await collect(start(launch, command, cwd, extraEnv), options);
    const ms = Date.now() - startedAt;
    if (launch && looksSandboxBlocked(output))
      recordSandboxBlocked(audit, { action: 'hook', resource: command, durationMs: ms });
    return { ok: code === 0 && !timedOut, code, output, timedOut, ms };
  } catch (error) {
    return notRun({ output: errorMessage(error) });
  } finally {
    launch?.dispose();
  }
}

function start(launch: SandboxLaunch | null, command: string, cwd: string, extraEnv?: Record<string, string>) {
  const common = { detached: OWN_GROUP, windowsHide: true };
  if (!launch) return spawn(command, { ...common, shell: true, cwd, env: { ...process.env, ...extraEnv } });
  const [file = '', ...args] = launch.argv;
  return spawn(file, args, { ...common, cwd: launch.cwd, env: launch.env });
}

async function collect(
  child: ChildProcessWithoutNullStreams,
  { payload = {}, timeoutMs = 30_000, signal }: HookExecOptions,
) {
  const ended = Promise.withResolvers<number | null>();
  let output = '';
  let timedOut = false;

  function kill(): void {
    killTree(child, OWN_GROUP, 'SIGKILL');
    // A daemon that left the group would hold the pipes, and so the run, open for ever.
    child.stdout.destroy();
    child.stderr.destroy();
  }

  child.on('close', ended.resolve).on('error', (error) => {
    output ||= error.message;
    ended.resolve(null);
  });
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (chunk: string) => {
      output += chunk.slice(0, EXEC_OUTPUT_LIMIT - output.length);
    });
  }
  // A command is free not to read its input.
  child.stdin.on('error', () => {}).end(JSON.stringify(payload));

  const timer = setTimeout(
    () => {
      timedOut = true;
      kill();
    },
    Math.max(MIN_TIMEOUT_MS, timeoutMs),
  );
  signal?.addEventListener('abort', kill);
  const code = await ended.promise;
  clearTimeout(timer);
  signal?.removeEventListener('abort', kill);
  return { code, output, timedOut };
}
