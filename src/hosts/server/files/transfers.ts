import { randomUUID } from 'node:crypto';
import { lstatSync } from 'node:fs';
import { cp, mkdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { hasErrorCode } from '../../../common/errors.ts';
import { canonicalizePath, isInside, overlaps } from '../../../platform/security/canonical-path.ts';
import { pathDenied, type DenyReadTable } from '../../../platform/security/deny-read.ts';

const MAX_COPY_NUMBER = 9999;

/** Not `existsSync`: a dangling link holds its name too. */
export function isTaken(abs: string): boolean {
  return lstatSync(abs, { throwIfNoEntry: false }) !== undefined;
}

/** A name in the same folder for work in progress. Only a rename there can replace `abs` in one step. */
export function siblingDraft(abs: string): string {
  return join(dirname(abs), `.ostrel-${randomUUID()}.tmp`);
}

export function removeFsEntry(abs: string): Promise<void> {
  return rm(abs, { recursive: true, force: true });
}

/** A free name beside `dest`: "a copy.txt", "a copy 2.txt" and so on. */
export function uniqueKeepBothAbs(dest: string, language = 'en'): string {
  const name = basename(dest);
  const extension = name.startsWith('.') || name.endsWith('.') ? '' : extname(name);
  const stem = `${name.slice(0, name.length - extension.length)} ${language.startsWith('zh') ? '副本' : 'copy'}`;
  const numbered = (number: number) => join(dirname(dest), `${stem}${number > 1 ? ` ${number}` : ''}${extension}`);
  for (let number = 1; number <= MAX_COPY_NUMBER; number++) {
    if (!isTaken(numbered(number))) return numbered(number);
  }
  return numbered(Date.now());
}

export function isPathSelfOrDescendant(src: string, dest: string): boolean {
  return isInside(resolve(dest), resolve(src));
}

/** Fails with the code "SUBTREE" or "EXISTS", or as the file system does. */
export async function moveFsEntry(src: string, dest: string, { overwrite = false } = {}): Promise<void> {
  let copied = false;
  await transfer(src, dest, overwrite, async () => {
    try {
      await rename(src, dest);
    } catch (error) {
      if (!hasErrorCode(error, 'EXDEV', 'ENOTSUP')) throw error;
      await cp(src, dest, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true });
      copied = true;
    }
  });
  if (copied) await removeFsEntry(src);
}

/** Like a move, but what may not be read is left out. Links are copied as links. */
export function copyFsEntry(
  src: string,
  dest: string,
  { overwrite = false, denyRoots }: { overwrite?: boolean; denyRoots: DenyReadTable },
): Promise<void> {
  const filter = (path: string) => !pathDenied(path, { roots: denyRoots });
  return transfer(src, dest, overwrite, () => cp(src, dest, { recursive: true, filter }));
}

/** What is overwritten is only set aside until `place` has succeeded, so that a failure loses nothing. */
async function transfer(src: string, dest: string, overwrite: boolean, place: () => Promise<void>): Promise<void> {
  if (isPathSelfOrDescendant(src, dest)) throw refusal('SUBTREE');
  const replaces = isTaken(dest);
  if (replaces && !overwrite) throw refusal('EXISTS');
  if (isInside(src, dest) || overlaps(entryPath(src), entryPath(dest)) || (replaces && leadsInto(src, dest))) {
    throw refusal('SUBTREE');
  }

  await mkdir(dirname(dest), { recursive: true });
  const aside = siblingDraft(dest);
  if (replaces) await rename(dest, aside);
  try {
    await place();
  } catch (error) {
    await removeFsEntry(dest);
    if (replaces) await rename(aside, dest);
    throw error;
  }
  if (replaces) await removeFsEntry(aside);
}

/** Where the entry itself lies: the links among its folders are resolved, its own is not. */
export function entryPath(abs: string): string {
  return join(canonicalizePath(dirname(abs)), basename(abs));
}

/** True for a link to the destination, and for its other spelling on a file system that ignores case. */
function leadsInto(src: string, dest: string): boolean {
  return !lstatSync(dest).isSymbolicLink() && isInside(canonicalizePath(src), canonicalizePath(dest));
}

function refusal(code: 'SUBTREE' | 'EXISTS'): Error {
  return Object.assign(new Error(code.toLowerCase()), { code });
}
