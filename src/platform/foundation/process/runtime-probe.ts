/*
 * Finds the executable that can run child scripts. Under plain Node.js that is the current one;
 * where Node.js is embedded in another program, a configured path is tried first, then a list of
 * directories built from PATH, the usual system places and the user's version managers. The inputs
 * can be replaced one by one through `NodeSearch`, and by default come from the running process.
 */
import { accessSync, constants, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { posix, win32 } from 'node:path';
import { namesIn } from '../file-probe.ts';

export interface NodeSearch {
  env?: NodeJS.ProcessEnv;
  platform?: NodeJS.Platform;
  embedded?: boolean;
  exists?: (file: string) => boolean;
  execPath?: string;
  home?: string;
}

/**
 * A platform without an entry is searched through PATH and the user's directories alone.
 */
const SYSTEM_DIRS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['/opt/homebrew/bin', '/usr/local/bin', '/opt/local/bin'],
  linux: ['/usr/local/bin', '/usr/bin', '/snap/bin'],
};

/** Whether this process is the desktop host or one of its children. */
export function isDesktopRuntime({
  env = process.env,
  versions = process.versions,
}: { env?: NodeJS.ProcessEnv; versions?: Partial<Record<string, string>> } = {}): boolean {
  // A child run by an installed Node.js is not embedded itself, so the variable has to tell it.
  return env.OSTREL_DESKTOP === '1' || isEmbeddedNode(versions);
}

/** Whether Node.js is built into another program here. Its executable opens a window where Node.js would run a script. */
export function isEmbeddedNode(versions: Partial<Record<string, string>> = process.versions): boolean {
  return Boolean(versions.electron);
}

export function isExecutableFile(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    // Directories carry the execute permission too, so passing the access check is not enough.
    return statSync(file).isFile();
  } catch {
    return false;
  }
}

/**
 * `homedir` can throw when the system knows no home for the user. An empty result makes `userDirs`
 * add nothing.
 */
function homeOrNone(): string {
  try {
    return homedir();
  } catch {
    return '';
  }
}

function versionsNewestFirst(dir: string): string[] {
  const versions = namesIn(dir).filter((name) => /^v\d+\.\d+\.\d+$/.test(name));
  // Numeric comparison puts v10.10.0 ahead of v10.2.0, and both ahead of v9.11.0.
  return versions.toSorted((a, b) => b.localeCompare(a, 'en', { numeric: true }));
}

/**
 * A variable that is unset or empty contributes no directory.
 */
function windowsDirs(env: NodeJS.ProcessEnv): string[] {
  const roots = [
    env.ProgramFiles,
    env['ProgramFiles(x86)'],
    env.LOCALAPPDATA && win32.join(env.LOCALAPPDATA, 'Programs'),
  ];
  return roots.flatMap((root) => (root ? win32.join(root, 'nodejs') : []));
}

function userDirs(home: string, path: typeof posix): string[] {
  if (!home) return [];
  const nvm = path.join(home, '.nvm', 'versions', 'node');
  return [
    path.join(home, '.volta', 'bin'),
    path.join(home, '.local', 'bin'),
    ...versionsNewestFirst(nvm).map((version) => path.join(nvm, version, 'bin')),
  ];
}

/** The executable that runs child scripts, or null. Where this process's own can't, an installed Node.js has to be found. */
export function resolveNodeBinary({
  env = process.env,
  platform = process.platform,
  embedded = isEmbeddedNode(),
  exists = isExecutableFile,
  execPath = process.execPath,
  home = homeOrNone(),
}: NodeSearch = {}): string | null {
  if (!embedded) return execPath;
  const chosen = env.OSTREL_NODE_BIN?.trim();
  // A setting that points to no executable file is passed over, and the search goes on.
  if (chosen && exists(chosen)) return chosen;

  const windows = platform === 'win32';
  // Goes by the platform asked for, not the one running, because separators and the PATH delimiter
  // differ: ";" on Windows, ":" elsewhere.
  const path = windows ? win32 : posix;
  const names = windows ? ['node.exe', 'node.cmd', 'node'] : ['node'];
  // The order is the precedence. Within one directory the names are tried in turn before the next
  // directory, so `node.cmd` in the first beats `node.exe` in the second.
  const dirs = [
    ...(env.PATH || env.Path || '').split(path.delimiter).filter(Boolean),
    ...(windows ? windowsDirs(env) : (SYSTEM_DIRS[platform] ?? [])),
    ...userDirs(home, path),
  ];
  return dirs.flatMap((dir) => names.map((name) => path.join(dir, name))).find((file) => exists(file)) ?? null;
}
