import { randomUUID } from 'node:crypto';
import { constants, type CopyOptions, lstatSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import { access, cp, lstat, readdir, rm } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { codedError, hasErrorCode } from '../../../common/errors.ts';
import { canonicalizePath, isInside, overlaps } from '../../../platform/security/canonical-path.ts';
import { pathDenied, type DenySpec } from '../../../platform/security/deny-read.ts';
import { entryPath } from './paths.ts';

const MAX_COPY_NUMBER = 9999;

const DRAFT_NAME = /^\.ostrel-draft-[\da-f-]{36}\.tmp$/;
const DAY_MS = 24 * 60 * 60_000;

/** When each folder was last cleared of lost drafts. */
const cleared = new Map<string, number>();

/** Not `existsSync`: a dangling link holds its name too. */
function isTaken(abs: string): boolean {
  return lstatSync(abs, { throwIfNoEntry: false }) !== undefined;
}

/** A name in the same folder for work in progress. Only a rename there can replace `abs` in one step. */
export function siblingDraft(abs: string): string {
  return join(dirname(abs), `.ostrel-draft-${randomUUID()}.tmp`);
}

/**
 * Removes the drafts that killed servers have left. One that has changed within a day may be another machine's, which
 * shares the folder and is still writing.
 */
export async function clearLostDrafts(folder: string): Promise<void> {
  const dayAgo = Date.now() - DAY_MS;
  if ((cleared.get(folder) ?? 0) > dayAgo) return;
  cleared.set(folder, Date.now());
  try {
    for (const name of await readdir(folder)) {
      const draft = join(folder, name);
      if (DRAFT_NAME.test(name) && !(await hasChangedSince(draft, dayAgo))) await removeFsEntry(draft);
    }
  } catch {
    // They are only in the way, and whoever writes here now is not to suffer from it.
  }
}

/** Whether an entry or anything in it has changed. Copying sets the time of the content back, but not that of the entry. */
async function hasChangedSince(abs: string, time: number): Promise<boolean> {
  const stats = await lstat(abs);
  if (Math.max(stats.ctimeMs, stats.mtimeMs) > time) return true;
  for (const name of stats.isDirectory() ? await readdir(abs) : []) {
    if (await hasChangedSince(join(abs, name), time)) return true;
  }
  return false;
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
  if (isOtherSpelling(src, dest)) return renameSync(src, dest);
  prepareTransfer(src, dest, overwrite);
  try {
    await putInPlace(src, dest, overwrite);
  } catch (error) {
    if (!hasErrorCode(error, 'EXDEV', 'ENOTSUP')) throw error;
    await requireRemovable(src);
    await copyInPlace(src, dest, overwrite, { verbatimSymlinks: true, preserveTimestamps: true });
    await removeFsEntry(src);
  }
}

/** Fails where something could not be removed, as that would leave a part of it here and all of it there. */
async function requireRemovable(abs: string): Promise<void> {
  const inside = lstatSync(abs).isDirectory() ? await readdir(abs, { recursive: true, withFileTypes: true }) : [];
  for (const folder of new Set([dirname(abs), ...inside.map(({ parentPath }) => parentPath)])) {
    await access(folder, constants.W_OK);
  }
}

/** Like a move, but what may not be read is left out. Links are copied as links. */
export async function copyFsEntry(
  src: string,
  dest: string,
  { overwrite = false, denyRoots }: { overwrite?: boolean; denyRoots: DenySpec },
): Promise<void> {
  prepareTransfer(src, dest, overwrite);
  await copyInPlace(src, dest, overwrite, {
    filter: (path) => !pathDenied(path, { roots: denyRoots }),
    // The links within a folder should lead to the copy; a link that is copied alone keeps its target.
    verbatimSymlinks: !lstatSync(src).isSymbolicLink(),
  });
}

/** Refuses what cannot be done, and else makes the destination's folder. */
function prepareTransfer(src: string, dest: string, overwrite: boolean): void {
  if (isPathSelfOrDescendant(src, dest)) throw refusal('SUBTREE');
  const replaces = isTaken(dest);
  if (replaces && !overwrite) throw refusal('EXISTS');
  if (isInside(src, dest) || overlaps(entryPath(src), entryPath(dest)) || (replaces && leadsInto(src, dest))) {
    throw refusal('SUBTREE');
  }
  mkdirSync(dirname(dest), { recursive: true });
}

/** The copy takes its name only when it is complete. */
async function copyInPlace(src: string, dest: string, overwrite: boolean, options: CopyOptions): Promise<void> {
  await clearLostDrafts(dirname(dest));
  const draft = siblingDraft(dest);
  try {
    await cp(src, draft, { recursive: true, ...options });
    await putInPlace(draft, dest, overwrite);
  } finally {
    await removeFsEntry(draft);
  }
}

/**
 * Nothing is awaited between the look at `dest` and the renames, so that no other request can come in between. What is
 * overwritten is only set aside until the new entry stands.
 */
async function putInPlace(entry: string, dest: string, overwrite: boolean): Promise<void> {
  if (!isTaken(dest)) return renameSync(entry, dest);
  if (!overwrite) throw refusal('EXISTS');
  // No draft yet, as it may be all that is left of the old entry if the server is killed now.
  const aside = join(dirname(dest), `.ostrel-${randomUUID()}.old`);
  renameSync(dest, aside);
  try {
    renameSync(entry, dest);
  } catch (error) {
    renameSync(aside, dest);
    throw error;
  }
  const waste = siblingDraft(dest);
  renameSync(aside, waste);
  await removeFsEntry(waste);
}

/** True when both names are the same entry's, as where the file system ignores case: only a rename can tell them apart. */
function isOtherSpelling(src: string, dest: string): boolean {
  const [from, to] = [src, dest].map((path) => lstatSync(path, { throwIfNoEntry: false }));
  if (!from || !to || from.ino !== to.ino || from.dev !== to.dev) return false;
  const [dir, otherDir] = [src, dest].map((path) => dirname(entryPath(path)));
  // Two hard links are alike too, but the folder lists both of them.
  return dir !== undefined && dir === otherDir && !readdirSync(dir).includes(basename(dest));
}

/** True for a link to the destination, and for its other spelling on a file system that ignores case. */
function leadsInto(src: string, dest: string): boolean {
  return !lstatSync(dest).isSymbolicLink() && isInside(canonicalizePath(src), canonicalizePath(dest));
}

function refusal(code: 'SUBTREE' | 'EXISTS'): Error {
  return codedError(code, code.toLowerCase());
}
