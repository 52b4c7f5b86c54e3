import { lstatSync, readdirSync, type Stats, statSync } from 'node:fs';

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

/** The names in a directory; none when it is missing or out of reach. */
export function namesIn(dir: string): string[] {
  try {
    return readdirSync(dir);
  } catch {
    return [];
  }
}
