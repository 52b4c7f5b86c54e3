import type { Modality } from '../../../../src/common/knowledge/entry.ts';
import { extensionOf } from '../../entries/origin.ts';

const MODALITY_EXTENSIONS: readonly (readonly [Modality, string])[] = [
  ['image', 'png jpg jpeg gif webp bmp svg'],
  ['audio', 'mp3 wav m4a aac ogg flac opus webm'],
  ['video', 'mp4 mov mkv avi m4v'],
  ['document', 'pdf docx doc pptx pptm xlsx xlsm rtf epub'],
  ['code', 'js ts py go rs java c cpp sh json yaml yml html css'],
];

/** What a file holds, by its name. */
export function guessModality(name: string): Modality {
  const extension = extensionOf(name) || name.toLowerCase();
  return MODALITY_EXTENSIONS.find(([, list]) => list.split(' ').includes(extension))?.[0] ?? 'text';
}

/** One of the Office formats that are edited in their own editors. */
export const isOfficeFileName = (name: string): boolean =>
  /[^\\/]*\.(?:docx|xlsx|xlsm|csv|pptx|pptm)$/i.test(name.split(/[\\/]/).at(-1) ?? '');

/** A folder of the workspace, relative to it, as a base stores where it is kept in step with. */
export const normalizeSourceDir = (path: string): string =>
  path
    .replaceAll('\\', '/')
    .replace(/^\.\/+/, '')
    .replace(/\/+$/, '');
