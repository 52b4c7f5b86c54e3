import { cpSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, relative, sep } from 'node:path';
import { asRecord, isOneOf } from '../../../common/json.ts';
import { DEFAULT_CONFIG } from '../config/defaults.ts';
import { readJsonSafe } from '../json-file.ts';
import { configHome } from '../paths.ts';
import { directoryExists, entryAt, homeConflict } from './entries.ts';
import { recoverLegacySessions } from './session-recovery.ts';

const PROFILES = 'desktop-profiles';

/** What is ours in the visible directory. Workspaces and whatever else the user keeps there stay behind. */
const MOVED_ENTRIES = [
  'state.json',
  'skills',
  'apps',
  'mivos',
  'memory',
  'knowledge',
  'sessions',
  'cache',
  'logs',
  'uploads',
  'mounts',
  'base-user',
  'backups',
  'plugins',
  'web',
  'browser',
  'desktop-auth.json',
  PROFILES,
  'desktop',
  'AGENTS.md',
  'AGENTS.override.md',
  'CLAUDE.md',
];

/**
 * Makes sure of the default data root and returns it. The first start copies the data that older releases kept in
 * `~/Ostrel`; later starts pick up sessions that have appeared there since. `~/Ostrel` itself is never changed.
 */
export function initializeDefaultHome(home = homedir()): string {
  const hidden = configHome(home);
  const legacy = join(home, 'Ostrel');
  const target = join(hidden, 'data');
  for (const dir of [hidden, legacy]) directoryExists(dir, target);
  if (!directoryExists(target)) moveHome(home, hidden, legacy, target);
  // Also right after the move, which notes what was copied: a session deleted from here on must not come back.
  recoverLegacySessions(legacy, target);
  return target;
}

function moveHome(home: string, hidden: string, legacy: string, target: string): void {
  mkdirSync(hidden, { recursive: true, mode: 0o700 });
  const staging = mkdtempSync(join(hidden, '.data-migration-'));
  try {
    for (const name of MOVED_ENTRIES) copyEntry(name, legacy, staging, target);
    if (usesDefaultWorkspace(home)) pinProfileWorkspaces(legacy, staging);
    // It describes a running desktop host, and would describe it wrongly here.
    rmSync(join(staging, 'web', 'desktop.json'), { force: true });
    // One rename, so that another process sees no data root or the whole of it.
    renameSync(staging, target);
  } catch (error) {
    // Another first start may have got there first, with the same data.
    if (!directoryExists(target)) throw error;
  } finally {
    rmSync(staging, { recursive: true, force: true });
  }
}

function copyEntry(name: string, legacy: string, staging: string, target: string): void {
  const source = join(legacy, name);
  const entry = entryAt(source);
  if (!entry) return;
  if (entry.isSymbolicLink()) throw homeConflict(source, target);
  cpSync(source, join(staging, name), {
    recursive: true,
    verbatimSymlinks: true,
    preserveTimestamps: true,
    filter: (path) => name !== PROFILES || relative(source, path).split(sep)[1] !== 'workspace',
  });
}

function usesDefaultWorkspace(home: string): boolean {
  const { workspaceRoot } = asRecord(asRecord(readJsonSafe(join(configHome(home), 'config.json'))).security);
  const defaults = ['~', home, DEFAULT_CONFIG.security.workspaceRoot, join(home, 'Ostrel', 'workspace')];
  return !workspaceRoot || isOneOf(defaults, workspaceRoot);
}

/** A profile's workspace is not copied, so the profile is told to go on working in the old one. */
function pinProfileWorkspaces(legacy: string, staging: string): void {
  const profiles = join(staging, PROFILES);
  if (!entryAt(profiles)?.isDirectory()) return;
  for (const profile of readdirSync(profiles, { withFileTypes: true })) {
    const file = join(profiles, profile.name, 'workspace.json');
    if (!profile.isDirectory() || entryAt(file)) continue;
    const workspaceRoot = join(legacy, PROFILES, profile.name, 'workspace');
    writeFileSync(file, JSON.stringify({ workspaceRoot }), { mode: 0o600 });
  }
}
