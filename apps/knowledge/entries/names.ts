import type { AnyEntry } from './any-entry.ts';
import { isBoard, isMdNote } from './kinds.ts';
import { originName } from './origin.ts';

/** The name in tabs, lists and the tree. */
export const entryShownName = (entry: AnyEntry | null | undefined) => entry?.title?.trim() ?? '';

/** The file name, with its extension, at the end of a path; empty when there is none. */
export function entryFileName(path: string): string {
  const leaf = path.split(/[\\/]/).findLast(Boolean) ?? '';
  return /\.[a-z0-9]+$/i.test(leaf) ? leaf : '';
}

export function entryDisplayFileName(entry: AnyEntry | null | undefined): string {
  const origin = originName(entry);
  if (origin.includes('.')) return origin;
  return entryFileName(entry?.path ?? '') || entryShownName(entry) || origin;
}

export interface FileNameParts {
  /** May be edited. */
  stem: string;
  /** With its dot. A rename never changes the type. */
  ext: string;
}

/** The last part of a document's path, as it is shown above the document. */
export function crumbFileParts(entry: AnyEntry): FileNameParts {
  // Its files are the pictures on it.
  if (isBoard(entry)) return { stem: entryShownName(entry), ext: '' };
  // A title such as "Plan v1.0" has no extension.
  if (isMdNote(entry) && entryShownName(entry) && !originName(entry))
    return { stem: entryShownName(entry), ext: '.md' };
  const name = entryDisplayFileName(entry).split('/').at(-1) ?? '';
  const dot = name.lastIndexOf('.');
  const ext = dot > 0 ? name.slice(dot) : '';
  const stem = entryShownName(entry) || name.slice(0, name.length - ext.length);
  return { stem, ext: ext || (isMdNote(entry) ? '.md' : '') };
}

/** The title that was typed there. */
export function crumbCommitStem(typed: string, ext: string): string {
  const name = typed.trim().replaceAll(/[\\/]/g, '');
  const hasExt = ext !== '' && name.toLowerCase().endsWith(ext.toLowerCase());
  return hasExt ? name.slice(0, -ext.length).trim() : name;
}

/** A byte count as lists show it. */
export function fmtSize(bytes: number | undefined): string {
  const size = Number(bytes) || 0;
  if (size < 1024) return `${size} B`;
  const kib = size / 1024;
  return kib < 1024 ? `${kib.toFixed(1)} KB` : `${(kib / 1024).toFixed(1)} MB`;
}
