import { readdirSync, readlinkSync, type Stats } from 'node:fs';
import { dirname, resolve, sep } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import type { FileEntry } from '../../../common/file-api.ts';
import { namesIn, probe } from '../../../platform/foundation/file-probe.ts';
import { canonicalizePath, isInside } from '../../../platform/security/canonical-path.ts';
import { tableDenies, type DenySpec } from '../../../platform/security/deny-read.ts';
import { withSlashes } from './paths.ts';

const MAX_INFO_NODES = 50_000;
/** A walk without a limit lets the server's other work in this often. */
const ENTRIES_PER_TURN = 500;

/** Something met in a folder. */
export interface Child {
  name: string;
  abs: string;
  /** Its own status, not a link's target's. Absent when it cannot be read. */
  own: Stats | undefined;
  denied: boolean;
}

export interface DirInfo {
  folders: number;
  files: number;
  totalSize: number;
  truncated: boolean;
  nodes: number;
}

/** The folder's entries in the file system's order. Only a link needs a real path of its own for the deny test. */
function* childrenOf(folder: string, names: string[], denyRoots: DenySpec): Generator<Child> {
  const realFolder = canonicalizePath(folder);
  const nearby = {
    prefixes: denyRoots.prefixes.filter((prefix) => isInside(realFolder, prefix) || dirname(prefix) === realFolder),
    globs: denyRoots.globs,
  };
  const [base, realBase] = [asPrefix(folder), asPrefix(realFolder)];
  for (const name of names) {
    const abs = base + name;
    const own = probe(abs, { followLinks: false });
    const denied = own?.isSymbolicLink()
      ? tableDenies(denyRoots, canonicalizePath(abs))
      : tableDenies(nearby, realBase + name);
    yield { name, abs, own, denied };
  }
}

/** Everything below a folder, depth first. Neither links nor denied folders are entered; unreadable ones are skipped. */
export function* walk(root: string, denyRoots: DenySpec): Generator<Child> {
  const stack = [root];
  for (let folder = stack.pop(); folder !== undefined; folder = stack.pop()) {
    for (const child of childrenOf(folder, namesIn(folder), denyRoots)) {
      yield child;
      if (!child.denied && child.own?.isDirectory()) stack.push(child.abs);
    }
  }
}

/** The row that the browser sees; none for what is denied, unreadable or a broken link. */
export function entryOf({ name, abs, own, denied }: Child): FileEntry | undefined {
  if (denied || !own) return undefined;
  const link = own.isSymbolicLink();
  const stat = link ? probe(abs) : own;
  if (!stat) return undefined;
  const dir = stat.isDirectory();
  const entry: FileEntry = { name, dir, size: dir ? 0 : stat.size, mtime: Math.round(stat.mtimeMs), link };
  if (link) entry.linkTarget = linkTargetOf(abs);
  return entry;
}

/** Where a link points, as an absolute path; none for anything else. */
export function linkTargetOf(abs: string): string | undefined {
  return attempt(() => withSlashes(resolve(dirname(abs), readlinkSync(abs))));
}

/** Throws when the folder itself cannot be read. */
export function listEntries(folder: string, denyRoots: DenySpec): FileEntry[] {
  const { compare } = new Intl.Collator();
  return Array.from(childrenOf(folder, readdirSync(folder), denyRoots), entryOf)
    .filter((entry) => entry !== undefined)
    .sort((a, b) => Number(b.dir) - Number(a.dir) || compare(a.name, b.name));
}

export function listComputerRoots(denyRoots: DenySpec): FileEntry[] {
  if (process.platform !== 'win32') return attempt(() => listEntries('/', denyRoots)) ?? [];
  return 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'.split('').flatMap((letter) => {
    const stat = probe(`${letter}:\\`);
    return stat ? [{ name: `${letter}:`, dir: stat.isDirectory(), size: 0, mtime: Math.round(stat.mtimeMs) }] : [];
  });
}

/** Counts a tree, up to a limit that keeps the answer quick. A link counts as a file without size. */
export function collectDirInfo(folder: string, denyRoots: DenySpec, maxNodes = MAX_INFO_NODES): DirInfo {
  const info = { folders: 0, files: 0, totalSize: 0, truncated: false, nodes: 0 };
  for (const { own, denied } of walk(folder, denyRoots)) {
    if (++info.nodes > maxNodes) return { ...info, truncated: true };
    if (denied || !own) continue;
    if (own.isDirectory()) info.folders++;
    else info.files++;
    if (own.isFile()) info.totalSize += own.size;
  }
  return info;
}

/** The bytes of the regular files directly in a folder, without the hidden ones. */
export function visibleBytes(folder: string, denyRoots: DenySpec): number {
  return childrenOf(folder, namesIn(folder), denyRoots).reduce(
    (sum, { name, own, denied }) => (own?.isFile() && !denied && !name.startsWith('.') ? sum + own.size : sum),
    0,
  );
}

/** Whether the tree holds something that the browser may not see. A link to such a thing is only a link. */
export async function holdsDenied(folder: string, denyRoots: DenySpec): Promise<boolean> {
  let met = 0;
  for (const { own, denied } of walk(folder, denyRoots)) {
    if (denied && !own?.isSymbolicLink()) return true;
    if (++met % ENTRIES_PER_TURN === 0) await setImmediate();
  }
  return false;
}

export function fileInfoKind(name: string, isDir: boolean): string {
  if (isDir) return 'folder';
  const dot = name.lastIndexOf('.');
  return (dot > 0 && name.slice(dot + 1).toLowerCase()) || 'file';
}

function asPrefix(folder: string): string {
  return folder.endsWith(sep) ? folder : folder + sep;
}

function attempt<T>(look: () => T): T | undefined {
  try {
    return look();
  } catch {
    // Entries vanish, and some are closed to us; a listing goes on without them.
    return undefined;
  }
}
