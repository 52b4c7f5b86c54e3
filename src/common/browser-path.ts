// Paths as the file API takes and gives them: "." is the workspace and a relative path lies in it, `DATA_ROOT` stands
// for the data area, `COMPUTER_ROOT` is above all drives and "/", and the rest is absolute.

import { COMPUTER_ROOT, DATA_ROOT } from './file-api.ts';

const TOPS = ['.', COMPUTER_ROOT, DATA_ROOT];
const DRIVE = /^[a-z]:$/i;

/** "C:": the name of a drive, and the normal form of its root. */
export const isDrive = (name: string) => DRIVE.test(name);

/**
 * A path from outside, with "/" as its separator and none at its end. Nothing is the workspace. The server's paths need
 * this no more, and must not get it: elsewhere than on Windows a backslash is a letter like any other.
 */
export function normPath(path: string | null | undefined): string {
  return bare((path ?? '').replaceAll('\\', '/'));
}

function bare(path: string): string {
  let end = path.length;
  while (path[end - 1] === '/') end--;
  if (end === 0) return path ? '/' : '.';
  return path.slice(0, end);
}

/** An absolute path of the host. */
export function isAbsBrowserPath(path: string): boolean {
  return /^(?:\/|[a-z]:)/i.test(bare(path));
}

export function splitBrowserPath(path: string): string[] {
  const whole = bare(path);
  return whole === '.' || whole === COMPUTER_ROOT ? [] : whole.split('/').filter(Boolean);
}

export function joinBrowserPath(base: string, name: string): string {
  const dir = bare(base);
  if (dir === COMPUTER_ROOT) return isDrive(name) ? `${name}/` : `/${name}`;
  if (dir === '.') return name;
  return dir === '/' ? `/${name}` : `${dir}/${name}`;
}

/** The folder above, or null at the top of the workspace, the data area or the computer. */
export function parentBrowserPath(path: string): string | null {
  const child = bare(path);
  if (TOPS.includes(child)) return null;
  if (child === '/' || isDrive(child)) return COMPUTER_ROOT;
  const slash = child.lastIndexOf('/');
  if (slash < 0) return /^[a-z]:/i.test(child) ? COMPUTER_ROOT : '.';
  const parent = child.slice(0, slash) || '/';
  return isDrive(parent) ? `${parent}/` : parent;
}

export function basenameBrowserPath(path: string): string {
  const whole = bare(path);
  return whole.slice(whole.lastIndexOf('/') + 1) || whole;
}

/** What a document in `folder` means by a relative address, such as "../images/a.png". */
export function resolveBrowserPath(folder: string, relative: string): string {
  let path = folder;
  for (const name of relative.split('/')) {
    if (name === '..') path = parentBrowserPath(path) ?? path;
    else if (name && name !== '.') path = joinBrowserPath(path, name);
  }
  return path;
}

/** Whether the path is the folder itself or lies somewhere in it. */
export function isWithin(path: string, folder: string): boolean {
  const [inner, outer] = [bare(path), bare(folder)];
  if (outer === '.')
    return !isAbsBrowserPath(inner) && inner !== COMPUTER_ROOT && !`${inner}/`.startsWith(`${DATA_ROOT}/`);
  return inner === outer || inner.startsWith(outer === '/' ? outer : `${outer}/`);
}

/** Where something is once `from` has become `to`: it may be that itself, lie in it, or be elsewhere. */
export function pathAfterMove(path: string, { from, to }: { from: string; to: string }): string {
  return isWithin(path, from) ? to + path.slice(from.length) : path;
}

/** Tells of a path whether it is one of `folders` or lies in one. */
export function withinAny(folders: readonly string[]): (path: string) => boolean {
  const known = new Set(folders);
  return (path) => {
    for (let at: string | null = path; at !== null; at = parentBrowserPath(at)) if (known.has(at)) return true;
    return false;
  };
}
