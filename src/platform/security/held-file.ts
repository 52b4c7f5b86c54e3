import { closeSync, openSync, readlinkSync } from 'node:fs';
import { canonicalizePath } from './canonical-path.ts';

/** Linux: a handle that only names a file, and neither reads it nor waits for it. */
const O_PATH = 0o10000000;

export interface HeldFile {
  /** Leads to the file for as long as it is held, also from a worker. */
  path: string;
  /** Where the file is. */
  real: string;
  release: () => void;
}

/**
 * Holds the file that a path leads to. A command that is still running can make the path lead elsewhere a moment later,
 * so judge `real` and then read `path`. Throws when there is no such file.
 */
export function holdFile(path: string): HeldFile {
  if (process.platform !== 'linux') return { path, real: canonicalizePath(path), release() {} };
  const fd = openSync(path, O_PATH);
  const held = `/proc/self/fd/${fd}`;
  return { path: held, real: readlinkSync(held), release: () => closeSync(fd) };
}
