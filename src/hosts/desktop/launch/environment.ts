import { spawnSync, type SpawnSyncOptionsWithStringEncoding } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter as systemDelimiter, isAbsolute, join } from 'node:path';
import { tolerating } from '../../../common/errors.ts';

export interface PathPatch {
  path: string;
  source: 'shell' | 'defaults' | 'skip';
  /** What was not in the path before. */
  added: string[];
}

const MARKER = '__OSTREL_PATH__';
const SHELL_TIMEOUT_MS = 3000;

const USER_FOLDERS = ['.local/bin', '.cargo/bin', '.volta/bin', '.bun/bin'];
const SYSTEM_FOLDERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['/opt/homebrew/bin', '/opt/homebrew/sbin', '/usr/local/bin', '/usr/local/sbin', '/opt/local/bin'],
  linux: ['/usr/local/bin', '/usr/local/sbin', '/snap/bin'],
};

/** Appends what the search path lacks. What it has keeps its order. */
export function mergePath(current: string, extras: readonly string[], delimiter = systemDelimiter): string {
  return [...new Set(entriesOf(current, delimiter).concat(entriesOf(extras.join(delimiter), delimiter)))].join(
    delimiter,
  );
}

/** Where package and version managers put their programs. */
export function defaultPathExtras({ platform = process.platform, home = homedir() } = {}): string[] {
  const system = SYSTEM_FOLDERS[platform];
  return system ? [...system, ...USER_FOLDERS.map((folder) => join(home, folder))] : [];
}

/** The search path as the user's start files make it, or nothing when the shell doesn't tell in time. */
export function loginShellPath({
  shell = process.env.SHELL ?? '',
  timeoutMs = SHELL_TIMEOUT_MS,
  spawn = spawnSync,
  env = process.env,
}: { shell?: string; timeoutMs?: number; spawn?: typeof spawnSync; env?: NodeJS.ProcessEnv } = {}): string {
  try {
    if (!isAbsolute(shell) || !existsSync(shell)) return '';
    const options: SpawnSyncOptionsWithStringEncoding & { detached: boolean } = {
      env,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: timeoutMs,
      // An interactive shell ignores the polite signal.
      killSignal: 'SIGKILL',
      // In a session of its own, it can't take the terminal away from this program and die with it.
      detached: true,
    };
    const { status, stdout, pid } = spawn(shell, ['-ilc', `printf %s "${MARKER}\${PATH}${MARKER}"`], options);
    // Whatever a slow start file was waiting for has outlived the shell.
    if (status === null && pid) tolerating(['ESRCH', 'EPERM'], () => process.kill(-pid, 'SIGKILL'));
    const [, path = '', afterwards] = status === 0 ? stdout.split(MARKER, 3) : [];
    return afterwards === undefined ? '' : path.trim();
  } catch {
    // The usual folders are a fair guess without it.
    return '';
  }
}

/** A program that is started from an icon may get the system's shortest search path. This one gets the user's. */
export function patchProcessPath({
  env = process.env,
  platform = process.platform,
  home = homedir(),
  shellPath = loginShellPath,
}: { env?: NodeJS.ProcessEnv; platform?: NodeJS.Platform; home?: string; shellPath?: () => string } = {}): PathPatch {
  const before = env.PATH ?? '';
  if (platform === 'win32') return { path: before, source: 'skip', added: [] };

  const fromShell = shellPath();
  const path = mergePath(before, [fromShell, ...defaultPathExtras({ platform, home })]);
  env.PATH = path;
  const known = new Set(before.split(systemDelimiter));
  const added = entriesOf(path, systemDelimiter).filter((entry) => !known.has(entry));
  return { path, source: fromShell ? 'shell' : 'defaults', added };
}

/** An inherited gateway key would get in the way of signing in, and mix the data of two accounts. */
export function dropEnvApiKey(env: NodeJS.ProcessEnv = process.env): boolean {
  return Object.hasOwn(env, 'KESSAM_API_KEY') && delete env.KESSAM_API_KEY;
}

function entriesOf(path: string, delimiter: string): string[] {
  return path
    .split(delimiter)
    .map((entry) => entry.trim())
    .filter(Boolean);
}
