import { dirname } from 'node:path';
import { probe } from '../foundation/file-probe.ts';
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
  const status = probe(path);
  // Being absent is an identity too.
  if (!status) return null;
  const { dev, ino, size, mtimeMs } = status;
  return status.isDirectory() ? [dev, ino, 'dir', null, null] : [dev, ino, 'file', size, mtimeMs];
}
