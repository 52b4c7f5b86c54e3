import { SCREENSHOT_DIR, zipError } from './format.ts';

export function isSafeArchivePath(path: string): boolean {
  // oxlint-disable-next-line no-control-regex
  if (/[\u0000-\u001f\u007f\\]|^[A-Za-z]:/.test(path)) return false;
  return path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..');
}

export function canonicalPath(path: string): string {
  if (!isSafeArchivePath(path)) throw zipError(`unsafe path (${path})`);
  return path.normalize('NFC');
}

export function isScreenshotPath(path: string): boolean {
  return path.startsWith(SCREENSHOT_DIR) && /^[^/]+$/.test(path.slice(SCREENSHOT_DIR.length));
}

/**
 * Gives the function that admits the paths of one archive, in their canonical form. It refuses two that some file
 * system would take for one.
 */
export function uniquePaths(): (path: string) => string {
  const byLowerCase = new Map<string, string>();
  return function addUniquePath(given) {
    const path = canonicalPath(given);
    const key = path.toLowerCase();
    const earlier = byLowerCase.get(key);
    if (earlier === path) throw zipError(`duplicate normalized path (${path})`);
    if (earlier !== undefined) throw zipError(`case-conflicting path (${earlier}, ${path})`);
    byLowerCase.set(key, path);
    return path;
  };
}
