import { execFile } from 'node:child_process';
import { closeSync, fchmodSync, fstatSync, unlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { entriesIn, namesIn, probe, textIn } from '../../foundation/file-probe.ts';
import { canonicalizePath, isInside } from '../canonical-path.ts';
import { INSTRUCTION_FILE } from '../instruction-files.ts';
import { openNoFollow, writeNoFollow } from '../no-follow.ts';
import { gitDirOf, STARTS_PROGRAM, withoutOwnTree } from '../policy/git-repository.ts';

/** The search goes level by level, so what lies near the top is found however much there is below. */
const MAX_DIRS = 5000;
/** Holds no repository of the user's, and often more folders than all the rest. */
const SKIPPED = 'node_modules';
/** The searches for new repositories take no more than a hundredth of the time. */
const PAUSE_FACTOR = 100;
const MIN_PAUSE_MS = 500;
/** Called by its path, since the command may have put another into `PATH`. */
const FIND = '/usr/bin/find';
const FIND_LIMITS = { timeout: 60_000, maxBuffer: 64 * 1024 * 1024 };
/** The time that files are stamped with lags behind the clock. */
const CLOCK_LAG_MS = 20;

export interface Guarded {
  /** Every `.git` in the roots and below them. */
  repositories: string[];
  /** The instruction files there. */
  instructions: string[];
  /** Some folders were left out, as there are too many. */
  isPartial: boolean;
}

/** What a command must not change although it may write all around it. */
export function findGuarded(roots: readonly string[]): Guarded {
  const found: Guarded = { repositories: [], instructions: [], isPartial: false };
  const dirs = [...roots];
  for (let at = 0; at < dirs.length; at++) {
    if (at === MAX_DIRS) return { ...found, isPartial: true };
    const dir = dirs[at] ?? '';
    // What we cannot list, a command cannot change.
    for (const entry of entriesIn(dir)) {
      const path = join(dir, entry.name);
      if (entry.name === '.git') found.repositories.push(path);
      else if (INSTRUCTION_FILE.test(entry.name) && entry.isFile()) found.instructions.push(path);
      else if (entry.isDirectory() && entry.name !== SKIPPED) dirs.push(path);
    }
  }
  return found;
}

/**
 * Takes from the repositories that appear in `roots` while a command runs, and so could not be closed to it, what would
 * have git run a program the next time the user calls it: every now and then, and once more when the returned function
 * ends the watch. `cover` hides from the command what it puts back.
 */
export function disarmNewRepositories(
  roots: readonly string[],
  known: readonly string[],
  cover: (path: string) => void,
): () => void {
  const start = Date.now() - CLOCK_LAG_MS;
  // A command can move a folder with a repository away, and put a copy in its place that it may change.
  const closed = new Set(known.map(identityOf));
  const isClosed = (path: string) => closed.has(identityOf(path));
  // Honest programs set such things up once, and still need the other settings in the same file.
  const disarmed = new Set<string>();
  let isOver = false;

  function disarmAll(entries: readonly string[], since = 0): void {
    for (const entry of entries) {
      if (isClosed(entry)) continue;
      // A new entry can lead to another repository, which the command could not change.
      const top = dirname(entry);
      const gitDir = canonicalizePath(gitDirOf(top));
      if (!roots.some((root) => isInside(gitDir, root)) || [gitDir, ...parentsOf(gitDir)].some(isClosed)) continue;
      const armed = [disarmHooks(join(gitDir, 'hooks'), since), disarmConfig(gitDir, top, since)].flat();
      if (isOver) armed.forEach(removeLink);
      else armed.filter((path) => disarmed.has(path)).forEach(cover);
      armed.forEach((path) => disarmed.add(path));
    }
  }

  async function disarmNew(): Promise<void> {
    const { repositories, isPartial } = findGuarded(roots);
    disarmAll(repositories);
    // A command can make folders without number to hide a repository among them. Whether one of these is new or was
    // never reached is not known, so only what has changed counts.
    if (isPartial) disarmAll(await allRepositories(roots), start);
  }

  let timer = setTimeout(again, MIN_PAUSE_MS).unref();
  async function again(): Promise<void> {
    const began = performance.now();
    await disarmNew();
    if (isOver) return;
    const pause = Math.max(MIN_PAUSE_MS, (performance.now() - began) * PAUSE_FACTOR);
    timer = setTimeout(again, pause).unref();
  }
  return () => {
    isOver = true;
    clearTimeout(timer);
    void disarmNew();
  };
}

function allRepositories(roots: readonly string[]): Promise<string[]> {
  const args = [...roots, '-name', SKIPPED, '-prune', '-o', '-name', '.git', '-prune', '-print0'];
  // It also fails when a folder may not be read, and has then found the others.
  return new Promise((resolve) => {
    execFile(FIND, args, { ...FIND_LIMITS, env: {} }, (_error, stdout) => resolve(stdout.split('\0').filter(Boolean)));
  });
}

function identityOf(path: string): string {
  const entry = probe(path, { followLinks: false });
  return entry ? `${entry.dev}:${entry.ino}` : path;
}

function parentsOf(path: string): string[] {
  const parent = dirname(path);
  return parent === path ? [] : [parent, ...parentsOf(parent)];
}

const isLink = (path: string) => probe(path, { followLinks: false })?.isSymbolicLink() === true;
const hasChanged = (path: string, since: number) => (probe(path, { followLinks: false })?.ctimeMs ?? 0) >= since;

// What the two below change must be the repository's own. A link could have them change a file of the user's, which the
// command itself cannot reach, so links are only reported. Each gives the places where git would have run something.

function disarmHooks(dir: string, since: number): string[] {
  if (isLink(dir)) return [dir];
  const armed = namesIn(dir)
    .map((name) => join(dir, name))
    .filter((hook) => !hook.endsWith('.sample') && (probe(hook)?.mode ?? 0) & 0o111 && hasChanged(hook, since));
  for (const hook of armed) {
    whereOurs(() => {
      const fd = openNoFollow(hook, { append: true });
      fchmodSync(fd, fstatSync(fd).mode & 0o666);
      closeSync(fd);
    });
  }
  return armed.length > 0 ? [dir, ...armed.filter(isLink)] : [];
}

function disarmConfig(gitDir: string, top: string, since: number): string[] {
  const config = join(gitDir, 'config');
  if (isLink(config)) return [config];
  if (!hasChanged(config, since)) return [];
  const lines = (textIn(config) ?? '').split('\n');
  const harmless = lines.filter((line) => !STARTS_PROGRAM.test(withoutOwnTree(line, gitDir, top)));
  if (harmless.length === lines.length) return [];
  whereOurs(() => writeNoFollow(config, harmless.join('\n')));
  return [config];
}

function removeLink(path: string): void {
  if (isLink(path)) whereOurs(() => unlinkSync(path));
}

function whereOurs<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    // Gone again, or not ours to change, and then not the command's either.
    return undefined;
  }
}
