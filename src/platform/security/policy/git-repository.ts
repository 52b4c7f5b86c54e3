import { dirname, join, resolve } from 'node:path';
import { namesIn, probe, textIn } from '../../foundation/file-probe.ts';
import { submodulesInIndex } from './git-index.ts';

/**
 * Settings with which a repository has git run a program while it only reads, or read a working tree elsewhere. The
 * monitor and the hooks are missing here, as `readingEnv` turns them off.
 */
const RUNS_PROGRAM =
  /\b(?:external|command|textconv|clean|process|program|defaultKeyCommand|alternateRefsCommand|sshCommand|gitProxy|askPass|helper|uploadPack|vcs|allow|worktree)\s*=|\[\s*include/i;
/** A line of settings that has git run a program of the repository's choice. */
export const STARTS_PROGRAM = new RegExp(`${RUNS_PROGRAM.source}|\\b(?:fsmonitor|hooksPath)\\s*=`, 'i');
const MAX_CONFIG_BYTES = 1024 * 1024;
const MAX_SUBMODULES = 200;

/** Whether reading commands of git, run in `dir`, stay within git itself, whoever made the repository. */
export function runsNothing(dir: string): boolean {
  for (let at = dir; ; at = dirname(at)) {
    if (probe(join(at, '.git'))) return isPlain(at, { left: MAX_SUBMODULES });
    // A bare repository can lie among ordinary files, where anybody may have written its settings.
    if (['HEAD', 'objects', 'refs'].every((name) => probe(join(at, name)))) return false;
    if (dirname(at) === at) return true;
  }
}

/** Git also looks into the submodules, each of which has settings of its own. */
function isPlain(top: string, budget: { left: number }): boolean {
  const gitDir = gitDirOf(top);
  const commonDir = resolve(gitDir, textIn(join(gitDir, 'commondir'), MAX_CONFIG_BYTES)?.trim() || '.');
  const settings = [join(commonDir, 'config'), join(gitDir, 'config.worktree')].map((file) =>
    probe(file) ? textIn(file, MAX_CONFIG_BYTES) : '',
  );
  if (settings.some((text) => text === undefined || RUNS_PROGRAM.test(withoutOwnTree(text, commonDir, top)))) {
    return false;
  }
  const index = join(gitDir, 'index');
  if (!probe(index)) return true;
  if (namesIn(gitDir).some((name) => name.startsWith('sharedindex.'))) return false;
  const oidBytes = /objectFormat\s*=\s*sha256/i.test(settings.join('\n')) ? 32 : 20;
  const submodules = submodulesInIndex(index, oidBytes)?.map((path) => join(top, path));
  return (
    submodules?.every((path) => !probe(join(path, '.git')) || (budget.left-- > 0 && isPlain(path, budget))) ?? false
  );
}

/** A linked working tree or a submodule has a file in place of the directory. */
export function gitDirOf(top: string): string {
  const entry = join(top, '.git');
  if (probe(entry)?.isDirectory()) return entry;
  const [, target = ''] = /^gitdir: (.+)/.exec(textIn(entry, MAX_CONFIG_BYTES) ?? '') ?? [];
  return resolve(top, target.trim());
}

/** A submodule's settings name its working tree, which is where we are. */
export function withoutOwnTree(config: string, gitDir: string, top: string): string {
  return config.replace(/^\s*worktree = (.+)$/m, (line, tree: string) => (resolve(gitDir, tree) === top ? '' : line));
}
