/*
 * Makes file names for fetched bodies. Text bodies get a name stamped with host and time;
 * downloads keep the address's own name if it still has an extension after cleaning, and are
 * stamped otherwise. `claimName` then keeps the names within one set distinct, which the stamp
 * alone cannot do for two requests to one host in the same millisecond.
 */
import { percentDecode } from '../../../common/urls.ts';
import type { FetchFormat } from '../fetch-parameters.ts';
import { isHtmlContentType, mimeBase } from './content-type.ts';

const DOWNLOAD_EXT_BY_MIME = new Map(
  Object.entries({
    'image/jpeg': 'jpg',
    'image/png': 'png',
    'image/webp': 'webp',
    'image/gif': 'gif',
    'image/svg+xml': 'svg',
    'image/bmp': 'bmp',
    'image/x-icon': 'ico',
    'image/vnd.microsoft.icon': 'ico',
    'image/tiff': 'tiff',
    'image/avif': 'avif',
    'image/heic': 'heic',
    'application/pdf': 'pdf',
    'application/zip': 'zip',
    'application/gzip': 'gz',
    'application/x-gzip': 'gz',
    'application/x-tar': 'tar',
    'application/x-7z-compressed': '7z',
    'application/x-rar-compressed': 'rar',
    'application/vnd.rar': 'rar',
    'application/octet-stream': 'bin',
    'application/msword': 'doc',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
    'application/vnd.ms-excel': 'xls',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
    'application/vnd.ms-powerpoint': 'ppt',
    'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
    'video/mp4': 'mp4',
    'video/webm': 'webm',
    'video/quicktime': 'mov',
    'audio/mpeg': 'mp3',
    'audio/mp4': 'm4a',
    'audio/wav': 'wav',
    'audio/x-wav': 'wav',
    'audio/ogg': 'ogg',
    'audio/webm': 'weba',
    'audio/flac': 'flac',
  }),
);

export function fetchSavePath(name: string): string {
  return `downloads/${name}`;
}

/** A host as a piece of a file name. */
export function hostLabel(host: string, max: number): string {
  // An IPv6 host such as `[::1]` becomes `___1_`; only an empty host gives `page`.
  return host.replace(/[^A-Za-z\d.-]/g, '_').slice(0, max) || 'page';
}

function stampedName({ hostname }: URL, extension: string): string {
  return `fetch-${hostLabel(hostname, 60)}-${Date.now()}.${extension}`;
}

/** The extension of a text body as it was received. */
export function extForCache(contentType: string): string {
  if (isHtmlContentType(contentType)) return 'html';
  // Matches anywhere in the type, so `application/vnd.api+json` gives `json` and `image/svg+xml`
  // gives `xml`.
  return ['json', 'xml'].find((kind) => mimeBase(contentType).includes(kind)) ?? 'txt';
}

function extForFetch(format: FetchFormat, contentType: string): string {
  return format === 'html' ? 'html' : extForCache(contentType);
}

/** The name of a saved text body. */
export function fetchSaveName(href: string, format: FetchFormat, contentType: string): string {
  return stampedName(new URL(href), extForFetch(format, contentType));
}

function extForDownload(contentType: string, segment: string): string {
  const mime = mimeBase(contentType);
  // The address beats the content type. The leading `.` in the pattern demands a character before
  // the dot, so a segment that is just `.png` has no extension here.
  const known = /.\.([a-z\d]{1,8})$/.exec(segment.toLowerCase())?.[1] ?? DOWNLOAD_EXT_BY_MIME.get(mime);
  if (known) return known;
  // For image types outside the table: `image/x-foo` gives `xfoo`, and a bare `image/` gives
  // `img`.
  if (mime.startsWith('image/')) return mime.slice('image/'.length).replace(/[^a-z\d]/g, '') || 'img';
  if (mime.startsWith('video/')) return 'mp4';
  return mime.startsWith('audio/') ? 'audio' : 'bin';
}

/** The address's own file name where it has one. */
export function fetchDownloadName(href: string, contentType: string): string {
  const url = new URL(href);
  const segment = url.pathname.slice(url.pathname.lastIndexOf('/') + 1);
  // Decoding comes first, so that an encoded slash is replaced like a plain one: `.my%20file.pdf`
  // becomes `.my_file.pdf`, then `my_file.pdf`. A segment that cannot be decoded ends up empty and
  // leads to a stamped name.
  const base = (percentDecode(segment) ?? '')
    .replace(/[^\w.-]/g, '_')
    .replace(/^\.+/, '')
    .slice(0, 80);
  return /\.[a-z\d]{1,8}$/i.test(base) ? base : stampedName(url, extForDownload(contentType, segment));
}

/** The name, numbered if another request of the same call has it already. */
export function claimName(name: string, taken: Set<string>): string {
  let free = name;
  // Numbers go before the last extension and are put into the original name each time: `a.tar.gz`
  // gives `a.tar-2.gz`, then `a.tar-3.gz`, and `page` gives `page-2`. Comparing in lower case
  // keeps `A.png` and `a.png` apart on file systems that ignore case.
  for (let copy = 2; taken.has(free.toLowerCase()); copy++) free = name.replace(/(\.[^.]*)?$/, `-${copy}$1`);
  taken.add(free.toLowerCase());
  return free;
}
