// What an entry is, and what may be done with it. The fields decide, never `path`: each stored entry has one that ends
// in ".md".

import { QUEUED_BODY_TEXTS } from '../../../src/common/knowledge/queued-text.ts';
import { isWebUrl } from '../../../src/common/urls.ts';
import type { AnyEntry } from './any-entry.ts';
import { extensionOf, originName } from './origin.ts';

const NOTE_EXTENSIONS = ['md', 'markdown', 'txt'];
const MARKDOWN_FORMATS = ['md', 'markdown'];

/** The beginnings of the body of a file without text, in both languages. The file's name follows. */
const STORED_ONLY_BODIES = ['原件已作为附件 ', 'Original file stored as attachment '];

export const isFolder = (entry: AnyEntry | null | undefined) => entry?.modality === 'folder';
export const isBoard = (entry: AnyEntry | null | undefined) => entry?.modality === 'canvas';

/** The app edits the entry as Markdown text; a note that is not stored yet counts. */
export function isNativeNote(entry: AnyEntry | null | undefined): boolean {
  if (isBoard(entry) || isWebUrl(entry?.source ?? '')) return false;
  const origin = originName(entry);
  return origin === '' || NOTE_EXTENSIONS.includes(extensionOf(origin));
}

/** The entry's body is the user's own work, and not what was extracted from a file. */
export const hasOwnBody = (entry: AnyEntry | null | undefined) => isNativeNote(entry) || isBoard(entry);

export function isMdNote({ format, modality = 'text', source = '' }: AnyEntry): boolean {
  if (format) return MARKDOWN_FORMATS.includes(format.toLowerCase());
  if (modality !== 'text' || isWebUrl(source)) return false;
  const leaf = source.split(/[\\/]/).at(-1) ?? '';
  return leaf === '' || /\.(md|markdown)$/i.test(leaf);
}

export function canEditEntry(entry: AnyEntry | null | undefined, readonly = false): boolean {
  return !readonly && !isFolder(entry) && isNativeNote(entry);
}

/** Tags, summary and official fields say something about an entry, so files have them as well. */
export function canEditEntryProps(entry: AnyEntry | null | undefined, readonly = false): boolean {
  return !readonly && !!entry?.id && !isFolder(entry);
}

function isStoredOnlyNotice(body: string): boolean {
  return QUEUED_BODY_TEXTS.includes(body) || STORED_ONLY_BODIES.some((beginning) => body.startsWith(beginning));
}

/** The body of a file's entry holds text that was extracted from it. */
export function hasIndexText(entry: AnyEntry | null | undefined): boolean {
  const body = entry?.body?.trim() ?? '';
  return !hasOwnBody(entry) && body !== '' && !isStoredOnlyNotice(body);
}
