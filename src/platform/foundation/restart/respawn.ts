import { type ChildProcess, spawn } from 'node:child_process';
import { closeSync, openSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { sleep } from '../../../common/time.ts';
import { LAUNCHER_FILE, ostrelPackageRoot } from '../install-tree.ts';
import { ensureDir } from '../paths.ts';
import { SECRET_ON_INPUT } from './handed-secret.ts';
import {
  appendRestartError,
  clearSuccessorManifest,
  releaseRestartLock,
  restartErrorLogFile,
  runDir,
  type RunPaths,
  type SuccessorManifest,
  writeRestartDone,
} from './run-files.ts';

export type SuccessorCheck =
  | { ok: true; manifest: SuccessorManifest }
  | { ok: false; reason: 'empty' | 'execPath' | 'argv' | 'entry' | 'subcommand' };

export type HandOver = { ok: true; pid: number | undefined; attempts: number } | { ok: false; attempts: number };

export interface RespawnOptions {
  paths: RunPaths;
  manifest: SuccessorManifest;
  secret?: string;
  /** How long a successor has to live to count as started. */
  observeMs?: number;
  maxAttempts?: number;
  /** Times the number of the attempt. */
  retryDelayMs?: number;
}

/** Admits nothing but this installation's own web host, even if the run directory has been tampered with. */
export function validateSuccessorManifest(
  manifest: SuccessorManifest | null,
  { packageRoot = ostrelPackageRoot(), execPath = process.execPath } = {},
): SuccessorCheck {
  if (!manifest) return { ok: false, reason: 'empty' };
  if (manifest.execPath !== execPath) return { ok: false, reason: 'execPath' };
  const [entry, subcommand] = manifest.argv;
  if (entry === undefined || subcommand === undefined) return { ok: false, reason: 'argv' };
  // Against the manifest's directory, because that is where the successor will look for a relative entry.
  const launcher = join(packageRoot, relative(ostrelPackageRoot(), LAUNCHER_FILE));
  if (resolve(manifest.cwd, entry) !== launcher) return { ok: false, reason: 'entry' };
  return subcommand === 'web' ? { ok: true, manifest } : { ok: false, reason: 'subcommand' };
}

function openErrorLog(paths: RunPaths): number | 'ignore' {
  try {
    ensureDir(runDir(paths));
    return openSync(restartErrorLogFile(paths), 'a');
  } catch {
    return 'ignore';
  }
}

function startSuccessor(paths: RunPaths, { execPath, argv, cwd }: SuccessorManifest, secret?: string): ChildProcess {
  const errorLog = openErrorLog(paths);
  try {
    const successor = spawn(execPath, argv, {
      cwd: cwd || undefined,
      env: { ...process.env, ...(secret && { [SECRET_ON_INPUT]: '1' }) },
      detached: true,
      stdio: [secret ? 'pipe' : 'ignore', 'ignore', errorLog],
      windowsHide: true,
    });
    // A successor that ends before it reads is reported by its exit.
    successor.stdin?.on('error', () => {}).end(secret);
    return successor;
  } finally {
    if (errorLog !== 'ignore') closeSync(errorLog);
  }
}

/** How the child ended, or null when it outlived `ms`. */
function earlyExit(child: ChildProcess, ms: number): Promise<string | null> {
  return new Promise((settle) => {
    const timer = setTimeout(settle, ms, null);
    function ended(how: string): void {
      clearTimeout(timer);
      settle(how);
    }
    child.once('exit', (code, signal) => ended(`code=${code}${signal ? ` signal=${signal}` : ''}`));
    child.once('error', (error) => ended(`code=-1 error=${error.message}`));
  });
}

/** Starts the successor, and again after growing waits if it dies at once: the old host may still hold its port. */
export async function watchAndRespawn({
  paths,
  manifest,
  secret,
  observeMs = 3000,
  maxAttempts = 5,
  retryDelayMs = 1000,
}: RespawnOptions): Promise<HandOver> {
  for (let attempt = 1; attempt <= maxAttempts; attempt++) {
    const progress = `attempt ${attempt}/${maxAttempts}`;
    try {
      const successor = startSuccessor(paths, manifest, secret);
      const ending = await earlyExit(successor, observeMs);
      if (ending === null) {
        successor.unref();
        writeRestartDone(paths, { reason: manifest.reason, pid: successor.pid, attempts: attempt });
        clearSuccessorManifest(paths);
        return { ok: true, pid: successor.pid, attempts: attempt };
      }
      appendRestartError(paths, `successor exited early (${ending}) ${progress}`);
    } catch (error) {
      appendRestartError(paths, `spawn failed (${progress}): ${errorMessage(error)}`);
    }
    await sleep(retryDelayMs * attempt);
  }
  clearSuccessorManifest(paths);
  releaseRestartLock(paths);
  return { ok: false, attempts: maxAttempts };
}
