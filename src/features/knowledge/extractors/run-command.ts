import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { errorMessage, hasErrorCode } from '../../../common/errors.ts';
import { asList, asNumber, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import {
  looksSandboxBlocked,
  prepareSandboxedSpawn,
  recordSandboxBlocked,
  type SandboxLaunch,
  type SandboxRequest,
} from '../../../platform/security/command-sandbox.ts';
import { denyReadList } from '../../../platform/security/deny-read.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';

export interface SandboxSpec extends Partial<
  Pick<
    SandboxRequest,
    'workspace' | 'writeRoots' | 'denyReads' | 'denyWrites' | 'network' | 'writeWorkspace' | 'home' | 'ownVarTmp'
  >
> {
  /** Where refusals of the sandbox are recorded. */
  audit?: { logsDir: string };
}

export interface CommandOptions {
  timeoutMs?: number;
  maxBytes?: number;
  input?: string;
  cwd?: string;
  /** Laid over this process's environment. */
  env?: Record<string, string>;
  sandbox?: SandboxSpec;
}

export interface CommandResult {
  ok: boolean;
  stdout: string;
  /** Set when the program ended by itself. */
  code?: number | null;
  error: string;
  missing?: boolean;
  timeout?: boolean;
}

export type CommandRunner = (argv: readonly string[], options?: CommandOptions) => Promise<CommandResult>;

const NOBODY = 'http://127.0.0.1:9';
/**
 * For programs that read strangers' documents. Where no sandbox takes the network away, they would fetch the pictures and
 * frames in there from wherever these are, also from this machine and its neighbours. And a small document can unpack to
 * so much that Pandoc, unless it is held to a limit, takes all the memory there is.
 */
export const READER_ENV: Record<string, string> = Object.fromEntries([
  ...['http_proxy', 'https_proxy', 'ftp_proxy', 'all_proxy'].flatMap((name) => [
    [name, NOBODY],
    [name.toUpperCase(), NOBODY],
  ]),
  ['no_proxy', ''],
  ['NO_PROXY', ''],
  ['GHCRTS', '-M2G'],
]);

const DEFAULT_TIMEOUT_MS = 60_000;
const DEFAULT_MAX_BYTES = 50 * 1024 * 1024;
const MAX_STDERR_CHUNKS = 50;
const MAX_ERROR_CHARS = 300;

type Outcome = CommandResult & { stderr?: string };

const failure = (error: string): CommandResult => ({ ok: false, stdout: '', error });
const startFailure = (error: unknown) => ({ ...failure(errorMessage(error)), missing: hasErrorCode(error, 'ENOENT') });
const decode = (chunks: Buffer[]) => Buffer.concat(chunks).toString('utf8');

function collect(child: ChildProcessWithoutNullStreams, detached: boolean, options: CommandOptions): Promise<Outcome> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, maxBytes = DEFAULT_MAX_BYTES } = options;
  return new Promise((resolve) => {
    const stdout: Buffer[] = [];
    const stderr: Buffer[] = [];
    let size = 0;

    function settle(result: CommandResult): void {
      clearTimeout(timer);
      resolve({ ...result, stderr: decode(stderr) });
    }
    function abandon(result: CommandResult): void {
      killTree(child, detached, 'SIGKILL');
      // A process that it started may hold the pipes open.
      child.stdout.destroy();
      child.stderr.destroy();
      settle(result);
    }

    const timer = setTimeout(
      () => abandon({ ...failure(`timeout after ${timeoutMs}ms`), timeout: true, stdout: decode(stdout) }),
      timeoutMs,
    );
    child.on('error', (error) => settle(startFailure(error)));
    child.on('close', (code) => {
      const ok = code === 0;
      settle({ ok, code, stdout: decode(stdout), error: ok ? '' : decode(stderr).slice(0, MAX_ERROR_CHARS) });
    });
    child.stdout.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size > maxBytes) abandon(failure(`output exceeds ${maxBytes} bytes`));
      else stdout.push(chunk);
    });
    child.stderr.on('data', (chunk: Buffer) => {
      if (stderr.length < MAX_STDERR_CHUNKS) stderr.push(chunk);
    });
    // A program may end without reading its input; its exit code says whether that was a failure.
    child.stdin.on('error', () => {}).end(options.input);
  });
}

async function execute(argv: readonly string[], options: CommandOptions, launch?: SandboxLaunch): Promise<Outcome> {
  const [program = '', ...args] = launch?.argv ?? argv;
  const detached = launch !== undefined && process.platform !== 'win32';
  const { cwd, env } = launch ?? { cwd: options.cwd, env: { ...process.env, ...options.env } };
  try {
    return await collect(spawn(program, args, { cwd, env, detached, windowsHide: true }), detached, options);
  } catch (error) {
    return startFailure(error);
  }
}

function confine(argv: readonly string[], { audit, ...spec }: SandboxSpec, { cwd, env }: CommandOptions) {
  const workspace = spec.workspace || cwd || process.cwd();
  const logsDir = audit?.logsDir ?? '';
  return prepareSandboxedSpawn({ ...spec, argv, workspace, cwd: cwd || workspace, extraEnv: env, logsDir });
}

/** Runs a program with a fixed argument vector, never through a shell. It never fails: the result tells. */
export const runCommand: CommandRunner = async (argv, options = {}) => {
  const launch = (options.sandbox && confine(argv, options.sandbox, options)) ?? undefined;
  if (launch && 'unavailable' in launch) return failure('sandbox unavailable');

  const { stderr = '', ...result } = await execute(argv, options, launch);
  if (!launch) return result;
  launch.dispose();
  // A wrapper starts whether or not the program exists, and only says so.
  if (!result.ok && /^(?:bwrap|sandbox-exec): execvp.*No such file or directory/.test(stderr)) {
    return { ...result, missing: true };
  }
  const output = [result.stdout, result.error, stderr].join('\n');
  if (looksSandboxBlocked(output)) {
    const resource = `${argv[0]} ${output}`.trim().slice(0, MAX_ERROR_CHARS);
    recordSandboxBlocked(options.sandbox?.audit, { action: 'extract', resource });
  }
  return result;
};

/** How an extractor's program is confined: no network, and nothing to write but `writeRoots`. None with full access. */
export function commandSandbox(
  { security, logger }: { security?: SecurityPolicy | null; logger?: { dir: string } },
  writeRoots: string[] = [],
): SandboxSpec | undefined {
  if (security?.access === 'full') return undefined;
  const roots = security?.sandboxRoots();
  return {
    workspace: security?.workspaceRoot || process.cwd(),
    writeRoots,
    denyReads: roots?.denyRead ?? denyReadList(),
    denyWrites: roots?.denyWrite ?? [],
    network: false,
    writeWorkspace: false,
    home: 'tmp',
    audit: logger?.dir ? { logsDir: logger.dir } : undefined,
  };
}

export const declaredArgv = (value: unknown): string[] => asList(value).map(asText);

export function textValues(value: unknown): Record<string, string> {
  return Object.fromEntries(Object.entries(asRecord(value)).map(([name, item]) => [name, asText(item)]));
}

/** The `timeoutMs`, `cwd` and `env` of a program that the configuration declares. */
export function declaredOptions(spec: JsonObject, defaultTimeoutMs?: number): CommandOptions {
  return {
    timeoutMs: asNumber(spec.timeoutMs) || defaultTimeoutMs || DEFAULT_TIMEOUT_MS,
    cwd: asText(spec.cwd) || undefined,
    env: textValues(spec.env),
  };
}

/** The output of a declared program; a failed run is thrown in the name of its `owner`. */
export async function runDeclared(owner: string, argv: readonly string[], options: CommandOptions): Promise<string> {
  const { ok, stdout, missing, error, code } = await runCommand(argv, options);
  if (ok) return stdout;
  throw new Error(`${owner} ${argv[0]}: ${missing ? 'not found' : error || `exit ${code}`}`);
}
