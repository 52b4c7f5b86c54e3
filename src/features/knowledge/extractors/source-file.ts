import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Modality } from '../../../common/knowledge/entry.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { ExtractInput, Extraction, MatchCriteria } from '../contracts.ts';
import { extOf, type FileModality, isFileOf, stemOf } from './file-types.ts';

export interface SourceFile {
  path: string;
  name: string;
  ext: string;
}

const mbOf = (bytes: number) => Math.round((bytes / 1024 ** 2) * 10) / 10;

export function tooLarge(t: Translate, name: string, maxBytes: number): Error {
  return new Error(t('knowledge.fileTooLarge', { path: name, maxMb: mbOf(maxBytes) }));
}

/** Fails before a byte is read when the file is over the limit. */
export async function fileInfo({ path = '', name }: ExtractInput, maxBytes: number, t: Translate): Promise<SourceFile> {
  const file = { path, name: name || basename(path), ext: extOf(name || path) };
  if ((await stat(path)).size > maxBytes) throw tooLarge(t, file.name, maxBytes);
  return file;
}

/** A text with its source file as the attachment. */
export function extracted({ name, path }: SourceFile, modality: Modality, text: string): Extraction {
  return { text, title: stemOf(name), modality, attachments: [{ name, path }] };
}

export function storeOnly(file: SourceFile, modality: Modality, hint?: string): Extraction {
  return { ...extracted(file, modality, ''), stored: true, ...(hint && { hint }) };
}

/** Accepts files of one modality. An address is not a file, whatever it ends in. */
export function matchFiles(wanted: FileModality): (criteria: MatchCriteria) => boolean {
  return ({ ext = '', mime = '', modality }) =>
    modality !== 'url' && (modality === wanted || isFileOf(wanted, ext, mime));
}
