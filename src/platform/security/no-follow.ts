import {
  closeSync,
  constants,
  fstatSync,
  ftruncateSync,
  lstatSync,
  openSync,
  readFileSync,
  realpathSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { basename, dirname, resolve } from 'node:path';
import { codedError } from '../../common/errors.ts';

const { O_RDONLY, O_WRONLY, O_CREAT, O_APPEND, O_TRUNC, O_DIRECTORY, O_NOFOLLOW, O_NONBLOCK } = constants;
/** macOS: refuse a link in any component. */
const O_NOFOLLOW_ANY = 0x20000000;
/** Linux: a handle that only names a place, so a directory that may be crossed but not listed still opens. */
const O_PATH = 0o10000000;
const FILE_MODE = 0o644;

export interface WriteOptions {
  append?: boolean;
}

interface OpenOptions extends WriteOptions {
  /** Leave the old content for the caller to replace. */
  keep?: boolean;
}

/**
 * Opens a canonical path for writing and fails if any component of it is a link, so that a path that was checked
 * cannot be swapped for another before it is written. The caller closes the descriptor.
 */
export function openNoFollow(dest: string, { append = false, keep = false }: OpenOptions = {}): number {
  // Without O_NONBLOCK, opening a pipe that nobody reads would stop the whole program.
  const flags = O_WRONLY | O_CREAT | O_NONBLOCK | (append ? O_APPEND : keep ? 0 : O_TRUNC);
  if (process.platform === 'darwin') return openSync(dest, flags | O_NOFOLLOW_ANY, FILE_MODE);
  if (process.platform === 'linux') return openStepwise(resolve(dest), flags);
  return openVerified(dest, append, keep);
}

/** For systems without a no-follow flag: opens without truncating, then proves that the handle is `dest` itself. */
export function openVerified(dest: string, append = false, keep = false): number {
  const fd = openSync(dest, O_WRONLY | O_CREAT | (append ? O_APPEND : 0), FILE_MODE);
  try {
    const named = lstatSync(dest, { bigint: true });
    const moved = resolve(realpathSync.native(dest)).toLowerCase() !== resolve(dest).toLowerCase();
    const opened = fstatSync(fd, { bigint: true });
    if (named.isSymbolicLink() || moved || named.dev !== opened.dev || named.ino !== opened.ino) {
      throw codedError('ELOOP', `ELOOP: path changed to a link: ${dest}`);
    }
    if (!append && !keep) ftruncateSync(fd, 0);
    return fd;
  } catch (error) {
    closeSync(fd);
    throw error;
  }
}

/** Reads a file by its canonical path, and fails if any component of it is a link by now. */
export function readNoFollow(file: string): Buffer {
  const flags = O_RDONLY | (O_NONBLOCK ?? 0);
  const fd =
    process.platform === 'linux'
      ? openStepwise(resolve(file), flags)
      : openSync(file, flags | (process.platform === 'darwin' ? O_NOFOLLOW_ANY : 0));
  try {
    return readFileSync(fd);
  } finally {
    closeSync(fd);
  }
}

/** Writes all of `data` through {@link openNoFollow}. Where the disk has no room for it, the file stays as it was. */
export function writeNoFollow(dest: string, data: string | Uint8Array, { append = false }: WriteOptions = {}): void {
  const fd = openNoFollow(dest, { append, keep: true });
  try {
    const stats = fstatSync(fd);
    if (!stats.isFile()) writeFileSync(fd, data);
    else if (append) extend(fd, stats.size, Buffer.from(data));
    else replaceContent(fd, stats.size, Buffer.from(data));
  } finally {
    closeSync(fd);
  }
}

/** What goes beyond the old end comes first: it alone takes more room, and can be cut off again. */
function replaceContent(fd: number, oldSize: number, bytes: Buffer): void {
  extend(fd, oldSize, bytes.subarray(oldSize));
  writeAt(fd, bytes.subarray(0, oldSize), 0);
  ftruncateSync(fd, bytes.length);
}

function extend(fd: number, oldSize: number, bytes: Buffer): void {
  try {
    writeAt(fd, bytes, oldSize);
  } catch (error) {
    ftruncateSync(fd, oldSize);
    throw error;
  }
}

function writeAt(fd: number, bytes: Buffer, start: number): void {
  for (let at = 0; at < bytes.length;) at += writeSync(fd, bytes, at, bytes.length - at, start + at);
}

/** Node has no `openat`; a name below `/proc/self/fd/<handle>` is looked up in that very directory all the same. */
function openStepwise(dest: string, flags: number): number {
  let dir = openSync('/', O_PATH | O_DIRECTORY);
  try {
    for (const name of dirname(dest).split('/').filter(Boolean)) {
      const parent = dir;
      dir = openSync(`/proc/self/fd/${parent}/${name}`, O_PATH | O_DIRECTORY | O_NOFOLLOW);
      closeSync(parent);
    }
    return openSync(`/proc/self/fd/${dir}/${basename(dest)}`, flags | O_NOFOLLOW, FILE_MODE);
  } catch (error) {
    // Whoever reads the error knows the file by its own name, not by our descriptor's.
    if (error instanceof Error && 'path' in error && typeof error.path === 'string') {
      error.message = error.message.replace(error.path, () => dest);
      error.path = dest;
    }
    throw error;
  } finally {
    closeSync(dir);
  }
}
