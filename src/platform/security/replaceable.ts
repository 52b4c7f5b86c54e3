import { accessSync, constants } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import { probe } from '../foundation/file-probe.ts';
import { canonicalizePath, isInside } from './canonical-path.ts';

/**
 * Whether a program that is called by its name, in `dir`, would be found where the agent may write, as in a project's
 * `node_modules/.bin`, with which `npx` begins the search path.
 */
export function isReplaceable(program: string, dir: string, writableRoots: readonly string[]): boolean {
  for (const entry of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(resolve(dir, entry), program);
    if (!isExecutable(file)) continue;
    const real = canonicalizePath(file);
    return writableRoots.some((root) => isInside(real, root));
  }
  return false;
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return probe(file)?.isFile() ?? false;
  } catch {
    return false;
  }
}
