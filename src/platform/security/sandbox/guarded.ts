import { chmodSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { namesIn, probe } from '../../foundation/file-probe.ts';
import { INSTRUCTION_FILE } from '../instruction-files.ts';
import { gitDirOf, STARTS_PROGRAM } from '../policy/git-repository.ts';

/** The search goes level by level, so what lies near the top is found however much there is below. */
const MAX_DIRS = 5000;
/** Holds no repository of the user's, and often more folders than all the rest. */
const SKIPPED = 'node_modules';
/** The searches for new repositories take no more than a hundredth of the time. */
const PAUSE_FACTOR = 100;
const MIN_PAUSE_MS = 3000;

export interface Guarded {
  /** Every `.git` in the roots and below them. */
  repositories: string[];
  /** The instruction files there. */
  instructions: string[];
}

/** What a command must not change although it may write all around it. */
export function findGuarded(roots: readonly string[]): Guarded {
  const found: Guarded = { repositories: [], instructions: [] };
  let level = [...roots];
  for (let seen = 0; level.length > 0 && seen < MAX_DIRS; seen += level.length) {
    level = level.slice(0, MAX_DIRS - seen).flatMap((dir) => {
      const entries = entriesOf(dir);
      for (const entry of entries) {
        if (entry.name === '.git') found.repositories.push(join(dir, entry.name));
        else if (INSTRUCTION_FILE.test(entry.name) && entry.isFile()) found.instructions.push(join(dir, entry.name));
      }
      return entries.flatMap((entry) =>
        entry.isDirectory() && entry.name !== '.git' && entry.name !== SKIPPED ? join(dir, entry.name) : [],
      );
    });
  }
  return found;
}

function entriesOf(dir: string) {
  try {
    return readdirSync(dir, { withFileTypes: true });
  } catch {
    // What we cannot list, a command cannot change.
    return [];
  }
}

/**
 * Disarms the repositories that appear in `roots` while a command runs, which could not be closed to it: every now and
 * then, and once more when the returned function ends the watch.
 */
export function disarmNewRepositories(roots: readonly string[], known: readonly string[]): () => void {
  const disarmNew = () => disarmRepositories(findGuarded(roots).repositories.filter((path) => !known.includes(path)));
  let timer = setTimeout(again, MIN_PAUSE_MS).unref();
  function again(): void {
    const began = performance.now();
    disarmNew();
    const pause = Math.max(MIN_PAUSE_MS, (performance.now() - began) * PAUSE_FACTOR);
    timer = setTimeout(again, pause).unref();
  }
  return () => {
    clearTimeout(timer);
    disarmNew();
  };
}

/**
 * Takes from repositories what would have git run a program the next time the user calls it. For those that were made
 * while a command ran, and so could not be closed to it.
 */
function disarmRepositories(gitEntries: readonly string[]): void {
  for (const entry of gitEntries) {
    try {
      disarm(gitDirOf(dirname(entry)));
    } catch {
      // Gone again, or not ours to change, and then not the command's either.
    }
  }
}

function disarm(gitDir: string): void {
  for (const name of namesIn(join(gitDir, 'hooks'))) {
    const hook = join(gitDir, 'hooks', name);
    const mode = probe(hook)?.mode ?? 0;
    if (!name.endsWith('.sample') && mode & 0o111) chmodSync(hook, mode & 0o666);
  }
  const config = join(gitDir, 'config');
  const lines = readFileSync(config, 'utf8').split('\n');
  const harmless = lines.filter((line) => !STARTS_PROGRAM.test(line));
  if (harmless.length < lines.length) writeFileSync(config, harmless.join('\n'));
}
