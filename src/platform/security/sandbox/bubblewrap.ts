import { existsSync, readlinkSync } from 'node:fs';
import { dirname, isAbsolute, join } from 'node:path';
import { namesIn, probe } from '../../foundation/file-probe.ts';
import { PACKAGE_ROOT } from '../../foundation/install-tree.ts';
import { isInside, nearestExisting, overlaps, realOrSame } from '../canonical-path.ts';
import { maskFor, type Masks } from './covers.ts';
import type { Confinement } from './launch.ts';

export interface BubblewrapRun extends Confinement {
  bwrap: string;
  tmp: string;
  cwd?: string;
  home?: string;
  denyReads?: readonly string[];
  /** What stays readable, but no more, within the writable roots. */
  readOnly?: readonly string[];
  argv: readonly string[];
  masks: Masks;
}

export interface BubblewrapCommand {
  argv: string[];
  /** Hidden by a cover alone, which is lost when the file under it is replaced. */
  covered: string[];
}

/** The user's own programs listen here on sockets, and would do outside the sandbox whatever a command asks. */
const SOCKET_DIRS = ['/run', '/var/run', '/tmp'];
/** What there is in them that programs need to start at all. */
const SYSTEM_PATHS = ['/run/current-system', '/run/opengl-driver'];
/**
 * What root keeps of its rights: the files of others, as in a mounted workspace, programs that it runs as another user,
 * as it must a database, and the ports of web servers. With all the rest, which bubblewrap leaves to root alone, a
 * command could simply mount the system again as it was.
 */
const ROOT_RIGHTS = ['CHOWN', 'DAC_OVERRIDE', 'FOWNER', 'FSETID', 'KILL', 'NET_BIND_SERVICE', 'SETGID', 'SETUID'];
/** Root's settings of the whole system, such as the program that a crash is handed to. */
const SYSTEM_SETTINGS = ['/proc/sys', '/proc/sysrq-trigger', '/proc/irq', '/proc/bus'];
/** Bubblewrap takes 9000 arguments, and a shown entry costs three of them. */
const MAX_SHOWN = 1000;

const isRoot = () => process.getuid?.() === 0;
const present = (path: string | undefined): path is string => Boolean(path) && existsSync(path ?? '');

/** Whether a sandboxed program finds less in a folder than there is, and is told nothing of it. */
export function seemsEmptier(dir: string): boolean {
  return SOCKET_DIRS.some((hidden) => isInside(hidden, dir));
}

/** Everything read-only, then the writable roots on top, then what is protected inside them on top of those. */
export function buildBubblewrapArgs(run: BubblewrapRun): BubblewrapCommand {
  const { workspace, tmp, cwd, home, writeRoots = [], denyReads = [], denyWrites = [], writeWorkspace = true } = run;
  const roots = [...new Set([writeWorkspace ? workspace : '', tmp, ...writeRoots.filter(present)])].filter(Boolean);
  // Nothing can be mounted on a path that is missing, so the directory it would appear in is closed instead.
  const closed = denyWrites.filter((denied) => roots.some((root) => overlaps(denied, root))).map(nearestExisting);
  const writable = roots.filter((root) => !closed.some((path) => isInside(root, path)));
  const readOnly = [...(run.readOnly ?? []), ...closed].filter((path) => writable.some((root) => isInside(path, root)));

  const socketDirs = SOCKET_DIRS.filter((dir) => probe(dir, { followLinks: false })?.isDirectory());
  const { masks } = run;
  const needed = [realOrSame('/etc/resolv.conf'), ...SYSTEM_PATHS, PACKAGE_ROOT, masks.dir, home, workspace, cwd]
    .concat(run.argv)
    .filter(present)
    .filter((path) => isAbsolute(path) && socketDirs.some((dir) => path !== dir && isInside(path, dir)));
  const { rebuilt, masked } = hidingPlaces(denyReads, writable);
  const argv = [
    [
      run.bwrap,
      '--die-with-parent',
      '--unshare-pid',
      '--unshare-ipc',
      '--ro-bind',
      '/',
      '/',
      '--dev',
      '/dev',
      '--proc',
      '/proc',
    ],
    isRoot() ? SYSTEM_SETTINGS.filter(present).flatMap((path) => ['--ro-bind', path, path]) : [],
    socketDirs.flatMap((dir) => ['--tmpfs', dir]),
    needed.flatMap((path) => ['--ro-bind', path, path]),
    run.ownVarTmp && present('/var/tmp') ? ['--tmpfs', '/var/tmp'] : [],
    rebuilt.flatMap((dir) => ['--tmpfs', dir, ...shownIn(dir, denyReads)]),
    writable.flatMap((root) => ['--bind', root, root]),
    // What is mounted can't be moved away, and its content be found under another name later.
    [...new Set(masked.flatMap((path) => foldersAround(path, writable)))].flatMap((dir) => ['--bind', dir, dir]),
    readOnly.flatMap((path) => ['--ro-bind', path, path]),
    masked.flatMap((path) => {
      // What we cannot reach, the command cannot reach either.
      const entry = probe(path, { followLinks: false });
      return entry ? ['--ro-bind', maskFor(entry, masks), path] : [];
    }),
    // A write that nobody will ever see must fail.
    rebuilt.flatMap((dir) => ['--remount-ro', dir]),
    isRoot() ? ['--cap-drop', 'ALL', ...ROOT_RIGHTS.flatMap((right) => ['--cap-add', `CAP_${right}`])] : [],
    run.network ? [] : ['--unshare-net'],
    cwd ? ['--chdir', cwd] : [],
    ['--', ...run.argv],
  ].flat();
  return { argv, covered: masked };
}

/**
 * How to hide each path. Where the command cannot write anyway, its whole directory is put together anew from the other
 * entries: then a file that appears later, or takes the place of a hidden one, is not seen either. Elsewhere the path
 * itself is covered.
 */
function hidingPlaces(denyReads: readonly string[], writable: readonly string[]) {
  const outermost = denyReads.filter((path) => !denyReads.some((other) => other !== path && isInside(path, other)));
  const placed = outermost.map((path) => ({ path, dir: nearestExisting(dirname(path)) }));
  const isRebuilt = ({ dir }: { dir: string }) =>
    dirname(dir) !== dir && !writable.some((root) => isInside(dir, root)) && isShort(dir);
  const rebuilt = new Set(placed.filter(isRebuilt).map(({ dir }) => dir));
  return {
    rebuilt: [...rebuilt].sort((a, b) => a.length - b.length),
    masked: placed.flatMap((place) => (isRebuilt(place) ? [] : place.path)),
  };
}

/** The folders between a writable root and what lies in it, the outermost first. */
function foldersAround(path: string, writable: readonly string[]): string[] {
  const parent = dirname(path);
  const isWithin = writable.some((root) => parent !== root && isInside(parent, root));
  return isWithin ? [...foldersAround(parent, writable), ...(existsSync(parent) ? [parent] : [])] : [];
}

function isShort(dir: string): boolean {
  const { length } = namesIn(dir);
  return length > 0 && length <= MAX_SHOWN;
}

function shownIn(dir: string, denyReads: readonly string[]): string[] {
  return namesIn(dir)
    .map((name) => join(dir, name))
    .flatMap((path) => {
      const entry = probe(path, { followLinks: false });
      if (!entry || entry.isSocket() || denyReads.includes(path)) return [];
      return entry.isSymbolicLink() ? ['--symlink', readlinkSync(path), path] : ['--ro-bind-try', path, path];
    });
}
