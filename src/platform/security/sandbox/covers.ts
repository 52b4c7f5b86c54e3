import { execFile, execFileSync } from 'node:child_process';
import { type FSWatcher, mkdirSync, readFileSync, readlinkSync, type Stats, watch, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { namesIn, probe } from '../../foundation/file-probe.ts';
import { nearestExisting } from '../canonical-path.ts';

/** How often covers are checked although nothing was reported, and while the sandbox is still being set up. */
const CHECK_MS = 1000;
const STARTING_MS = 20;
/** Programs for the sandbox's mounts are called by their path, since the command may have put others into `PATH`. */
const NSENTER = '/usr/bin/nsenter';
const UNSHARE = '/usr/bin/unshare';
const ENCLOSE = [UNSHARE, '--user', '--map-current-user'];

/** Empty stand-ins, mounted over what a command may not read. */
export interface Masks {
  dir: string;
  file: string;
  folder: string;
}

export function createMasks(dir: string): Masks {
  const masks = { dir, file: join(dir, 'file'), folder: join(dir, 'folder') };
  mkdirSync(masks.folder, { recursive: true });
  writeFileSync(masks.file, '');
  return masks;
}

/** The stand-in of the same kind as `entry`. */
export function maskFor(entry: Stats, masks: Masks): string {
  return entry.isDirectory() ? masks.folder : masks.file;
}

const isRoot = process.getuid?.() === 0;
let canEnclose: boolean | undefined;

/**
 * What a command line begins with if covers are to be renewed while it runs. Bubblewrap leaves no process in the user
 * namespace that owns its mounts, so an ordinary user reaches them only from a namespace around both.
 */
export function enclosure(bwrap: string): readonly string[] {
  if (isRoot) return [];
  // Some systems allow such a namespace, and then nothing in it.
  canEnclose ??= runs([...ENCLOSE, bwrap, '--unshare-pid', '--ro-bind', '/', '/', '/bin/true']);
  return canEnclose ? ENCLOSE : [];
}

function runs([program = '', ...args]: readonly string[]): boolean {
  try {
    execFileSync(program, args, { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
}

interface Sandbox {
  /** Bubblewrap itself, outside; the sandbox ends with it. */
  outer: number;
  /** The first process inside. */
  inner: number;
}

export interface CoverKeeper {
  /** Hides one more path, if that can be done; no command ends for it. */
  cover: (path: string) => void;
  /** A path could not be covered again, and the command was ended for it. */
  failed: () => boolean;
  stop: () => void;
}

/**
 * The kernel drops a cover when the file under it is replaced, as editors do when they save, and none can be put on a
 * file that doesn't exist yet. So the paths are watched as long as the command lives, and covered anew. `mark` is a text
 * that only this sandbox has among its arguments.
 */
export function keepCovered(covered: readonly string[], masks: Masks, mark: string): CoverKeeper {
  const paths = new Set(covered);
  let sandbox: Sandbox | undefined;
  let covering = false;
  let failed = false;
  const stands = [masks.file, masks.folder].map((mask) => probe(mask));
  const isMask = (entry: Stats) => stands.some((mask) => mask?.ino === entry.ino && mask.dev === entry.dev);

  function exposed({ inner }: Sandbox): string[][] {
    return [...paths].flatMap((path) => {
      const entry = probe(`/proc/${inner}/root${path}`, { followLinks: false });
      return entry && !entry.isSymbolicLink() && !isMask(entry) ? [[maskFor(entry, masks), path]] : [];
    });
  }

  function check(): void {
    if (covering || failed) return;
    sandbox ??= findSandbox(mark);
    if (!sandbox) return;
    const { outer, inner } = sandbox;
    const [first] = exposed(sandbox);
    if (!first) return;
    covering = true;
    const user = isRoot ? [] : [`--user=/proc/${outer}/ns/user`, '--preserve-credentials'];
    const mount = [`--mount=/proc/${inner}/ns/mnt`, '/bin/mount', '-n', '--bind', ...first];
    execFile(NSENTER, [...user, ...mount], { env: {} }, (error) => {
      covering = false;
      // A file that is gone again by now needs no cover.
      const still = error && sandbox && exposed(sandbox).some(([, path]) => path === first[1]);
      if (still && !covered.includes(first[1] ?? '')) paths.delete(first[1] ?? '');
      else if (still) failed = true;
      if (failed) end(outer);
      else check();
    });
  }

  const dirs = new Set(covered.map((path) => nearestExisting(dirname(path))));
  const watchers = [...dirs].flatMap((dir) => watchDir(dir, noticed));
  const timer = setInterval(check, CHECK_MS).unref();
  let starting: NodeJS.Timeout | undefined;

  function noticed(): void {
    check();
    if (!sandbox) starting ??= setInterval(retry, STARTING_MS).unref();
  }
  function retry(): void {
    check();
    if (sandbox) clearInterval(starting);
  }

  return {
    cover(path) {
      paths.add(path);
      check();
    },
    failed: () => failed,
    stop() {
      watchers.forEach((watcher) => watcher.close());
      clearInterval(timer);
      clearInterval(starting);
    },
  };
}

function watchDir(dir: string, listener: () => void): FSWatcher[] {
  try {
    return [watch(dir, { persistent: false }, listener).on('error', () => {})];
  } catch {
    // The system has no watches left. The regular checks remain.
    return [];
  }
}

function end(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}

function findSandbox(mark: string): Sandbox | undefined {
  const own = readlinkSync('/proc/self/ns/mnt');
  const found = namesIn('/proc').filter((name) => /^\d+$/.test(name) && argumentsOf(name).includes(mark));
  const inner = found.find((pid) => ![own, ''].includes(mountsOf(pid)));
  const outer = found.find((pid) => mountsOf(pid) === own);
  return inner && outer ? { outer: Number(outer), inner: Number(inner) } : undefined;
}

function argumentsOf(pid: string): string[] {
  return readProc(() => readFileSync(`/proc/${pid}/cmdline`, 'utf8')).split('\0');
}

function mountsOf(pid: string): string {
  return readProc(() => readlinkSync(`/proc/${pid}/ns/mnt`));
}

function readProc(read: () => string): string {
  try {
    return read();
  } catch {
    // Processes come and go, and others' are none of ours.
    return '';
  }
}
