import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { SkillsConfig } from '../../common/config.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { BUNDLED_SKILLS_DIR } from '../../platform/foundation/install-tree.ts';
import type { Paths } from '../../platform/foundation/paths.ts';

type DirSettings = Partial<Pick<SkillsConfig, 'dirs' | 'scanCursorClaude'>>;

/** Where other agent tools keep skills, below the home directory. */
const OPT_IN_HOME_DIRS = ['.cursor/skills', '.cursor/skills-cursor', '.claude/skills'];
const HOME_DIRS = ['.agents/skills', '.codex/skills', '.codex/skills/.archive', '.agent/skills', '.skills'];

/** The directories that hold skills, highest priority first. `skills.dirs` replaces them all. */
export function resolveSkillDirs(
  paths: Pick<Paths, 'skills'>,
  workspaceRoot = '',
  settings: DirSettings = {},
): string[] {
  if (settings.dirs?.length) return settings.dirs;
  return [
    paths.skills,
    ...(workspaceRoot ? [join(workspaceRoot, '.skills'), join(workspaceRoot, 'skills')] : []),
    ...[...(settings.scanCursorClaude === true ? OPT_IN_HOME_DIRS : []), ...HOME_DIRS].map((dir) =>
      join(homedir(), dir),
    ),
    BUNDLED_SKILLS_DIR,
  ];
}

/** Every directory that may hold an app, each once. */
export function appSkillSearchRoots(
  paths: Pick<Paths, 'apps' | 'mivos' | 'skills'>,
  workspaceRoot = '',
  settings: DirSettings = {},
): string[] {
  const roots = [paths.apps, paths.mivos, ...resolveSkillDirs(paths, workspaceRoot, settings)].filter(Boolean);
  return roots.filter((root, index) => roots.findIndex((other) => resolve(other) === resolve(root)) === index);
}

/** The directories in which an `app.js` alone makes a folder an app. */
export function ostrelOwnRoots(paths: Pick<Paths, 'apps' | 'skills'>, workspaceRoot = ''): string[] {
  const inWorkspace = workspaceRoot ? [join(workspaceRoot, 'skills'), join(workspaceRoot, '.skills')] : [];
  return [paths.apps, paths.skills, ...inWorkspace].filter(Boolean);
}

export function isCodexArchiveDir(dir: string): boolean {
  return resolve(dir).replaceAll('\\', '/').includes('/.codex/skills/.archive');
}

/** Models often guess the wrong root for a skill's file; these are files of the same folder and name in `roots`. */
export function findPathAlternate(requested: string, roots: readonly string[], max = 3): string[] {
  const tail = requested.split(/[\\/]/).filter(Boolean).slice(-2);
  if (tail.length < 2) return [];
  return roots
    .filter(Boolean)
    .map((root) => join(root, ...tail))
    .filter((file) => resolve(file) !== resolve(requested) && probe(file)?.isFile())
    .slice(0, max);
}
