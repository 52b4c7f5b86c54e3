import { statSync } from 'node:fs';
import { dirname } from 'node:path';
import { canonicalizePath, nearestExisting } from './canonical-path.ts';

/**
 * A snapshot of where a write would land. One is taken before the user is asked and one after: if they differ, the
 * approval was given for something else.
 */
export function captureWriteTarget(path: string): string {
  const real = canonicalizePath(path);
  const parent = nearestExisting(dirname(real));
  return JSON.stringify({ real, target: identityOf(real), parent, parentIdentity: identityOf(parent) });
}

function identityOf(path: string) {
  try {
    const status = statSync(path);
    const { dev, ino, size, mtimeMs } = status;
    return status.isDirectory() ? [dev, ino, 'dir', null, null] : [dev, ino, 'file', size, mtimeMs];
  } catch {
    // Being absent is an identity too.
    return null;
  }
}
