/*
 * Turns a command and its confinement into the request object for the Windows container. The
 * command and the denied paths are checked first; the command's environment is built next, and its
 * `PATH` helps decide which drives are readable. All file-system lists go through `uniquePaths`,
 * so a path it refuses makes the whole request fail.
 */
import { win32 } from 'node:path';
import { clamp } from '../../../../common/clamp.ts';
import type { DenyReadEntry } from '../../deny-read.ts';
import type { ExtraEnv } from '../../env-names.ts';
import type { Confinement } from '../launch.ts';
import { mxcCommandEnv } from './environment.ts';
import { mxcError } from './errors.ts';
import { uniquePaths } from './paths.ts';

/**
 * `writeWorkspace` is not offered, because the request lists the workspace as writable in every
 * case.
 */
export interface MxcCommand extends Omit<Confinement, 'writeWorkspace'> {
  command?: string;
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  extraEnv?: ExtraEnv;
  /** 0 for none. */
  timeoutMs?: number;
}

export interface MxcRequestOptions extends MxcCommand {
  tmp: string;
  policyRoot: string;
  readonlyRoots?: readonly string[];
}

export type MxcRequest = ReturnType<typeof buildMxcRequest>;

/** The container takes paths only, and a pattern must not be left open. */
export function deniedPathsOf(entries: readonly DenyReadEntry[] = []): readonly string[] {
  // One pattern among the entries refuses the whole list; an empty list passes.
  if (entries.every((entry) => typeof entry === 'string')) return entries;
  throw mxcError('mxcGlob');
}

/** The whole policy for one command, as the container executable reads it. Every path must be a real path. */
export function buildMxcRequest(options: MxcRequestOptions) {
  const { command = '', workspace, cwd = workspace, tmp, policyRoot, timeoutMs = 0 } = options;
  const { writeRoots = [], denyWrites = [], readonlyRoots = [] } = options;
  if (!command.trim() || command.includes('\0')) throw mxcError('mxcCommand');
  const denied = deniedPathsOf(options.denyReads);
  const env = mxcCommandEnv(options.env ?? process.env, options.extraEnv ?? {}, { workspace, tmp });
  // Relative entries name no drive, so they add nothing here: `C:\Tools;bin;D:\x` keeps the first
  // and last, which lead to `C:\` and `D:\`.
  const searchPath = (env.PATH ?? '').split(';').filter((entry) => win32.isAbsolute(entry));
  // Whole drives are readable, as everything is on the other platforms; the denied paths hide the credentials.
  const drives = [env.SystemRoot, workspace, cwd, ...writeRoots, ...readonlyRoots, ...searchPath].map(
    (path) => win32.parse(path).root,
  );
  // With `/s`, cmd strips the outermost quotes and leaves those of the command alone: `"a b" c` is
  // sent as `""a b" c"` and runs as written. `/d` keeps AutoRun commands from the registry from
  // running first. The timeout is cut to a whole number that fits 32 bits: 1500.7 becomes 1500,
  // and NaN becomes 0, which sets none.
  return {
    version: '1.0.0',
    containment: 'processcontainer',
    fallback: { allowDaclMutation: false },
    filesystem: {
      readwritePaths: uniquePaths([workspace, tmp, ...writeRoots]),
      readonlyPaths: uniquePaths([...drives, ...readonlyRoots, ...denyWrites, policyRoot]),
      deniedPaths: uniquePaths(denied),
    },
    network: { egress: { default: 'deny' }, ingress: { default: 'deny', hostLoopback: 'deny' } },
    process: {
      commandLine: `"${env.ComSpec}" /d /s /c "${command}"`,
      cwd: win32.normalize(cwd),
      env: Object.entries(env).map(([name, value]) => `${name}=${value}`),
      inheritDefaultEnv: false,
      timeout: clamp(Math.floor(timeoutMs) || 0, 0, 0xffffffff),
    },
    ui: { disable: false, clipboard: 'none', injection: false },
    lifecycle: { destroyOnExit: true, preservePolicy: false },
    telemetry: { enabled: false },
  };
}
