/*
 * Picks the Content-Type for a file from its extension alone, never from its content. The wider
 * table starts as a copy of the narrower one and then adds or replaces entries, so a type added to
 * the narrow table reaches both lookups unless a later entry overrides it, as happens for `.wasm`.
 * Extensions in neither table are answered as plain bytes.
 */
import { extname } from 'node:path';

const UNKNOWN = 'application/octet-stream';
const text = (subtype: string) => `text/${subtype}; charset=utf-8`;
const office = (kind: string) => `application/vnd.openxmlformats-officedocument.${kind}`;

export const HTML_TYPE = text('html');
export const SCRIPT_TYPE = text('javascript');
export const SVG_TYPE = 'image/svg+xml';

/** For the shell and the packages of apps. */
const MIME: Record<string, string> = {
  '.html': HTML_TYPE,
  '.css': text('css'),
  '.js': SCRIPT_TYPE,
  '.mjs': SCRIPT_TYPE,
  '.json': 'application/json; charset=utf-8',
  '.svg': SVG_TYPE,
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.txt': text('plain'),
};

/**
 * Each entry keeps its leading dot, because `extname` returns one and the tables are keyed by its
 * result.
 */
const PLAIN_TEXT = '.log .yml .yaml .toml .ts .py .go .rs .java .c .h .sh .sql'.split(' ');

/** For the user's own files. */
const FILE_MIME: Record<string, string> = {
  ...MIME,
  ...Object.fromEntries(PLAIN_TEXT.map((extension) => [extension, text('plain')])),
  '.wasm': UNKNOWN,
  '.md': text('markdown'),
  '.markdown': text('markdown'),
  '.csv': text('csv'),
  '.tsv': text('tab-separated-values'),
  '.xml': text('xml'),
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.pdf': 'application/pdf',
  '.zip': 'application/zip',
  '.gz': 'application/gzip',
  '.tar': 'application/x-tar',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.docx': office('wordprocessingml.document'),
  '.xlsx': office('spreadsheetml.sheet'),
  '.pptx': office('presentationml.presentation'),
};

export function staticMimeFor(file: string): string {
  // Case matters here: `logo.PNG` misses the `.png` key and gets the fallback.
  return MIME[extname(file)] ?? UNKNOWN;
}

export function mimeFor(name: string): string {
  // Lower-casing lets `PHOTO.JPG` match. Only the last extension counts, so `a.tar.gz` is gzip.
  return FILE_MIME[extname(name).toLowerCase()] ?? UNKNOWN;
}
