import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { probe } from '../../foundation/file-probe.ts';
import { isInside, nearestExisting, overlaps } from '../canonical-path.ts';
import type { Confinement } from './launch.ts';

export interface BubblewrapRun extends Confinement {
  bwrap: string;
  tmp: string;
  cwd?: string;
  denyReads?: readonly string[];
  argv: readonly string[];
  /** An empty directory, in which the stand-ins for hidden paths are created. */
  maskDir: string;
}

/** Everything read-only, then the writable roots on top, then what is protected inside them on top of those. */
export function buildBubblewrapArgs(run: BubblewrapRun): string[] {
  const { workspace, tmp, cwd, writeRoots = [], denyReads = [], denyWrites = [], writeWorkspace = true } = run;
  const present = (path: string) => existsSync(path);
  const writable = [...new Set([writeWorkspace ? workspace : '', tmp, ...writeRoots.filter(present)])].filter(Boolean);
  const readOnly = [
    ...writable.map((root) => join(root, '.git')).filter(present),
    // Nothing can be mounted on a path that is missing, so the directory it would appear in is closed instead.
    ...denyWrites.filter((denied) => writable.some((root) => overlaps(denied, root))).map(nearestExisting),
  ];
  return [
    [run.bwrap, '--die-with-parent', '--unshare-pid', '--ro-bind', '/', '/', '--dev', '/dev', '--proc', '/proc'],
    run.ownVarTmp && present('/var/tmp') ? ['--tmpfs', '/var/tmp'] : [],
    writable.flatMap((root) => ['--bind', root, root]),
    readOnly.flatMap((path) => ['--ro-bind', path, path]),
    denyMasks(denyReads, run.maskDir).flatMap(({ mask, path }) => ['--ro-bind', mask, path]),
    run.network ? [] : ['--unshare-net'],
    cwd ? ['--chdir', cwd] : [],
    ['--', ...run.argv],
  ].flat();
}

/** Creates an empty stand-in, of the same kind, for each path that exists. */
function denyMasks(paths: readonly string[], dir: string): { mask: string; path: string }[] {
  const existing = [...new Set(paths)].flatMap((path) => {
    // What we cannot reach, the command cannot reach either.
    const entry = probe(path, { followLinks: false });
    return entry ? [{ path, isDir: entry.isDirectory() }] : [];
  });
  // Inside a masked directory there is nothing left to mount on, and bubblewrap would refuse to start.
  const outermost = existing.filter(
    ({ path }) => !existing.some((other) => other.path !== path && isInside(path, other.path)),
  );
  return outermost.map(({ path, isDir }, number) => {
    const mask = join(dir, String(number));
    if (isDir) mkdirSync(mask);
    else writeFileSync(mask, '');
    return { mask, path };
  });
}
