import { existsSync, lstatSync, readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, join, parse, relative, resolve, sep } from 'node:path';

/** A longer path opens nothing. */
const PATH_MAX = 4096;
/** As many links as the kernel follows before it calls a path a loop. */
const MAX_LINKS = 40;
const FIRST_NAME = sep === '/' ? /^([^/]*)\/*/ : /^([^\\/]*)[\\/]*/;

/** Whether `path` is `root` or lies below it, compared as plain text. Nothing lies inside an empty root. */
export function isInside(path: string, root: string): boolean {
  return root !== '' && (path === root || path.startsWith(root.endsWith(sep) ? root : root + sep));
}

/** Whether one of the two paths contains the other. */
export function overlaps(a: string, b: string): boolean {
  return isInside(a, b) || isInside(b, a);
}

/** The real path, or the path itself when it has none. */
export function realOrSame(path: string): string {
  return realPathOf(path) ?? path;
}

/** The path itself or its nearest ancestor that exists; the file-system root at the worst. */
export function nearestExisting(path: string): string {
  let current = path;
  while (!existsSync(current) && dirname(current) !== current) current = dirname(current);
  return current;
}

/**
 * Resolves the links in the part of a path that exists and keeps the missing tail. A dangling link counts as its
 * target, so that writing through it is judged by where the file would appear. Never throws.
 */
export function canonicalizePath(abs: string): string {
  const path = resolve(abs);
  return realPathOf(path) ?? missingIn(dirname(path), path) ?? followLinks(path, []);
}

/** The canonical form of a path as a program would open it from `dir`: there, `..` behind a link leaves its target. */
export function canonicalFrom(dir: string, path: string): string {
  if (path.length > PATH_MAX || !path.split(sep).includes('..')) return canonicalizePath(resolve(dir, path));
  let current = resolve(dir, parse(path).root);
  for (const name of path.slice(parse(path).root.length).split(sep)) {
    current = name === '..' ? dirname(canonicalizePath(current)) : join(current, name);
  }
  return canonicalizePath(current);
}

/** A wildcard pattern with the existing part of its literal beginning replaced by the real path. */
export function canonicalGlob(abs: string): string {
  const literal = abs.split(/[*?]/, 1)[0] ?? abs;
  const cut = literal.lastIndexOf(sep);
  const ancestor = nearestExisting(cut > 0 ? literal.slice(0, cut) : literal);
  return realOrSame(ancestor) + abs.slice(ancestor.length);
}

/** Whether `real` lies in git's internals at or below `root`. */
export function underGit(real: string, root: string): boolean {
  return isInside(real, root) && (basename(root) === '.git' || relative(root, real).split(sep).includes('.git'));
}

/** Spares most missing paths the walk: the directory is there, and nothing of that name in it. */
function missingIn(dir: string, path: string): string | undefined {
  const real = realPathOf(dir);
  return real !== undefined && inspect(path) === 'missing' ? join(real, basename(path)) : undefined;
}

/** Walks down from the root as the kernel does: a relative link is read against the directory it really is in. */
function followLinks(path: string, followed: { link: string; whole: string }[]): string {
  const linksBefore = followed.length;
  let current = parse(path).root;
  // Cut off name by name, so that the missing tail, which can be any length, is never taken apart.
  let pending = path.slice(current.length);
  while (pending) {
    const [step = pending, name = ''] = FIRST_NAME.exec(pending) ?? [];
    const rest = pending.slice(step.length);
    const next = join(current, name);
    const entry = inspect(next);
    if (entry === 'present') {
      current = next;
      pending = rest;
      continue;
    }
    const whole = resolve(realOrSame(current), pending);
    // A link's target may climb back out of the missing part, into directories that have links of their own.
    if (entry === 'missing') return followed.length > linksBefore ? followLinks(whole, followed) : whole;
    if (followed.length === MAX_LINKS) return followed.find(({ link }) => link === next)?.whole ?? whole;
    if (followed.some((earlier) => earlier.link === next && earlier.whole === whole)) return whole;
    followed.push({ link: next, whole });
    const { root } = parse(entry.target);
    current = root || current;
    pending = entry.target.slice(root.length) + sep + rest;
  }
  return realOrSame(current);
}

function inspect(path: string): 'missing' | 'present' | { target: string } {
  try {
    const status = lstatSync(path, { throwIfNoEntry: false });
    if (!status) return 'missing';
    return status.isSymbolicLink() ? { target: readlinkSync(path) } : 'present';
  } catch {
    // What cannot be looked at cannot be followed either.
    return 'missing';
  }
}

function realPathOf(path: string): string | undefined {
  try {
    // Asking first spares a missing path the cost of an exception.
    return existsSync(path) ? realpathSync.native(path) : undefined;
  } catch {
    // Gone in between: the same as missing.
    return undefined;
  }
}
