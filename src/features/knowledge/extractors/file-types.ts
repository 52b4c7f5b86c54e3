import { basename, extname } from 'node:path';
import type { Modality } from '../../../common/knowledge/entry.ts';

const words = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/));
const mimeTypes = (table: Record<string, string>): ReadonlyMap<string, string> => new Map(Object.entries(table));

export const TEXT_EXTS = words(
  'md markdown txt text csv tsv json jsonl yaml yml toml ini cfg conf log rst org adoc tex',
);
export const CODE_EXTS = words(`
  js mjs cjs ts tsx jsx py rb go rs java kt swift c h cpp hpp cc cs php sh bash zsh fish ps1 sql css scss less vue
  svelte xml graphql proto dockerfile makefile cmake gradle lua r scala dart ex exs erl hs ml clj zig nim vb m mm`);
export const DOC_EXTS = words(
  'pdf docx doc pptx ppt pptm xlsx xlsm xls odt odp ods rtf epub pages numbers key html htm',
);

/** Executables and installers, which never enter a base. */
export const DENIED_EXTS = words('exe dll so dylib bat cmd com msi scr sys dmg pkg');

export const IMAGE_EXTS = mimeTypes({
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
});
export const AUDIO_EXTS = mimeTypes({
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  webm: 'audio/webm',
  opus: 'audio/opus',
});
export const VIDEO_EXTS = mimeTypes({
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  mkv: 'video/x-matroska',
  avi: 'video/x-msvideo',
  m4v: 'video/x-m4v',
});

/** In lower case and without the dot. A Dockerfile and a Makefile are their own extension. */
export function extOf(path: string): string {
  const name = basename(path).toLowerCase();
  return name === 'dockerfile' || name === 'makefile' ? name : extname(name).slice(1);
}

/** The file's name without its last extension. */
export function stemOf(path: string): string {
  return basename(path, extname(path));
}

export function ingestDenied(path: string): boolean {
  return DENIED_EXTS.has(extOf(path));
}

/** In order of precedence: an HTML file is a document, whatever its media type says. */
const MODALITY_RULES = {
  image: (ext, mime) => IMAGE_EXTS.has(ext) || mime.startsWith('image/'),
  audio: (ext, mime) => AUDIO_EXTS.has(ext) || mime.startsWith('audio/'),
  video: (ext, mime) => VIDEO_EXTS.has(ext) || mime.startsWith('video/'),
  document: (ext, mime) => DOC_EXTS.has(ext) || mime === 'application/pdf',
  code: (ext) => CODE_EXTS.has(ext),
  text: (ext, mime) => TEXT_EXTS.has(ext) || mime.startsWith('text/'),
} satisfies Partial<Record<Modality, (ext: string, mime: string) => boolean>>;

export type FileModality = keyof typeof MODALITY_RULES;
const FILE_MODALITIES: readonly FileModality[] = ['image', 'audio', 'video', 'document', 'code', 'text'];

export function isFileOf(modality: FileModality, ext: string, mime: string): boolean {
  return MODALITY_RULES[modality](ext, mime);
}

export function modalityOf(path: string, mime = ''): FileModality | '' {
  const ext = extOf(path);
  return FILE_MODALITIES.find((modality) => isFileOf(modality, ext, mime)) ?? '';
}

/** A file named `index` or `readme` stands for the folder that it lies in. */
export const INDEX_RE = /^(?:index|readme)\.(?:md|markdown|txt)$/i;

/** The files whose first heading may be their title. */
export const MD_TITLE_EXTS = words('md markdown txt');
