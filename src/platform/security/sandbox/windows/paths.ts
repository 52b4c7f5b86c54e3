import { existsSync, realpathSync } from 'node:fs';
import { join, relative, resolve, win32 } from 'node:path';
import { nearestExisting } from '../../canonical-path.ts';
import { mxcError } from './errors.ts';

export function isDrivePath(path: string): boolean {
  return /^[a-z]:[\\/]/i.test(path);
}

/**
 * Normalised, and each only once whatever its letter case. Network paths, devices, alternate data streams and
 * wildcards are refused: the container is never left to interpret them.
 */
export function uniquePaths(roots: readonly string[]): string[] {
  const unique = new Map<string, string>();
  for (const root of roots.filter(Boolean)) {
    if (!isDrivePath(root) || /[*?:]/.test(root.slice(2)) || root.includes('\0')) throw mxcError('mxcPath');
    const path = win32.normalize(root);
    unique.set(path.toLowerCase(), path);
  }
  return [...unique.values()];
}

/** The real path of the nearest existing ancestor, with the missing tail. */
export function realPath(input: string): string {
  const path = resolve(input);
  const ancestor = nearestExisting(path);
  if (!existsSync(ancestor)) throw mxcError('mxcPath');
  return join(realpathSync.native(ancestor), relative(ancestor, path));
}
