import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { probe } from './file-probe.ts';

/** Where everything is kept. A plain value: a host may replace single entries. */
export interface Paths {
  /** The data root. */
  root: string;
  /** The configuration file: beside the default data root, inside any other. */
  config: string;
  /** The file with the latest session of each workspace and the recent workspaces. */
  state: string;
  skills: string;
  /** The user's own apps. */
  apps: string;
  /** Apps installed from the market, by market id. */
  mivos: string;
  memory: string;
  working: string;
  knowledge: string;
  sessions: string;
  cache: string;
  logs: string;
  /** Media received from messaging channels. */
  uploads: string;
  mounts: string;
  baseUser: string;
  backups: string;
  /** Data of the channel plugins. */
  plugins: string;
  /** Data of the web channel: tasks, hooks and what apps store. */
  web: string;
  /** Files that describe running processes. */
  run: string;
}

/** The configuration home, which holds `config.json` and the default data root. */
export function configHome(home = homedir()): string {
  return join(home, '.ostrel');
}

/** The layout under `root`, or the default layout without one. Touches no file. */
export function getPaths(root?: string | null): Paths {
  const dataRoot = root || join(configHome(), 'data');
  const at = (...names: string[]) => join(dataRoot, ...names);
  return {
    root: dataRoot,
    config: join(root || configHome(), 'config.json'),
    state: at('state.json'),
    skills: at('skills'),
    apps: at('apps'),
    mivos: at('mivos'),
    memory: at('memory'),
    working: at('memory', 'working'),
    knowledge: at('knowledge'),
    sessions: at('sessions'),
    cache: at('cache'),
    logs: at('logs'),
    uploads: at('uploads'),
    mounts: at('mounts'),
    baseUser: at('base-user'),
    backups: at('backups'),
    plugins: at('plugins'),
    web: at('web'),
    run: at('run'),
  };
}

const ALWAYS_NEEDED = ['root', 'skills', 'apps', 'mivos', 'memory', 'working', 'sessions', 'cache', 'logs'] as const;

/** Creates the directories that every process needs; the others are created by whoever uses them. */
export function ensurePaths(paths: Paths): void {
  for (const name of ALWAYS_NEEDED) ensureDir(paths[name]);
}

/**
 * Creates a folder and what is missing above it. Node's own recursion never ends where the system says of a new
 * folder's parent that it isn't there, as in /proc.
 */
export function ensureDir(dir: string, mode?: number): void {
  const parent = dirname(dir);
  if (parent !== dir && !probe(parent)) ensureDir(parent, mode);
  try {
    mkdirSync(dir, { mode });
  } catch (error) {
    if (!probe(dir)?.isDirectory()) throw error;
  }
}

/** Whether the workspace is there, after it was created if need be. It can't be on a disk that is gone, for one. */
export function createWorkspace(dir: string): boolean {
  try {
    ensureDir(dir, 0o700);
    return true;
  } catch {
    return false;
  }
}

/** Expands a leading `~` or `~/`; `~name` is left alone. */
export function expandHome(path: string): string {
  if (path === '~') return homedir();
  return path.startsWith('~/') ? join(homedir(), path.slice(2)) : path;
}
