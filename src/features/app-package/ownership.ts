import { resolve } from 'node:path';
import type { Paths } from '../../platform/foundation/paths.ts';
import { isInside } from '../../platform/security/canonical-path.ts';
import { type AppRecord, isBundledSkillDir } from './discovery.ts';

/** Whether the folder lies in one of the roots without being that root. */
export function liesBelow(dir: string, ...roots: string[]): boolean {
  const abs = resolve(dir);
  return roots.map((root) => resolve(root)).some((root) => abs !== root && isInside(abs, root));
}

/** The shipped apps, and those in skill folders that other programs share, are not ours to delete. */
export function isRemovableApp({ dir, source }: AppRecord, paths: Paths): boolean {
  if (source === 'mivo') return liesBelow(dir, paths.mivos);
  return !isBundledSkillDir(dir) && liesBelow(dir, paths.apps, 'skills', paths.skills);
}
