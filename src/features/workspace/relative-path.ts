import { relative, sep } from 'node:path';
import { isInside } from '../../platform/security/canonical-path.ts';

/** `path` relative to `root`, with "/" on every platform; undefined unless it lies strictly below. */
export function pathBelow(root: string, path: string): string | undefined {
  return (isInside(path, root) && relative(root, path).replaceAll(sep, '/')) || undefined;
}
