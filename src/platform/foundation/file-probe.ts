import {
  closeSync,
  constants,
  type Dirent,
  fstatSync,
  lstatSync,
  openSync,
  readdirSync,
  readFileSync,
  type Stats,
  statSync,
} from 'node:fs';

/** A path's status, or undefined when it is missing or out of reach: to a scan, the two are the same. */
export function probe(path: string, { followLinks = true } = {}): Stats | undefined {
  try {
    return (followLinks ? statSync : lstatSync)(path, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}

/** A text that changes whenever the file is written, created or removed; the size covers for coarse clocks. */
export function fileStamp(path: string): string {
  const stats = probe(path);
  return stats ? `${stats.mtimeMs}/${stats.size}` : '';
}

/** The text of an ordinary file; undefined when it is missing, out of reach, too long or something else. */
export function textIn(path: string, maxBytes = Infinity): string | undefined {
  try {
    // Without O_NONBLOCK, a named pipe that nobody writes to would stop the whole program.
    const fd = openSync(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
    try {
      const stats = fstatSync(fd);
      return stats.isFile() && stats.size <= maxBytes ? readFileSync(fd, 'utf8') : undefined;
    } finally {
      closeSync(fd);
    }
  } catch {
    return undefined;
  }
}

/** The names in a directory; none when it is missing or out of reach. */
export function namesIn(dir: string): string[] {
  try {
    return readdirSync(dir);
  } catch {
    return [];
  }
}

/** As `namesIn`, with what kind of file each is. */
export function entriesIn(dir: string): Dirent[] {
  try {
    return readdirSync(dir, { withFileTypes: true });
  } catch {
    return [];
  }
}
