import { percentDecode } from '../../../common/urls.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { extForCache, hostLabel } from '../body/file-names.ts';

/** In the workspace, so that the model can open a cached page with its file tools. */
export const FETCH_CACHE_DIR = 'downloads/cache';
export const META_SUFFIX = '.meta.json';

/** The address as it was asked for, before any redirect, without its fragment. */
export function fetchCacheKeyUrl(href: string): string {
  return href.replace(/#.*/s, '');
}

function sanitizeCacheSlug(encoded: string): string {
  const safe = (percentDecode(encoded) ?? encoded).replace(/[^\w.-]+/g, '_');
  return /[^_.](?:.*[^_.])?/.exec(safe)?.[0] ?? '';
}

/** Readable by its host and slug, and unique by the hash of the whole key. */
export function fetchCacheBaseName(keyUrl: string): string {
  const { hostname, pathname, search } = new URL(keyUrl);
  const page = sanitizeCacheSlug(pathname.split('/').findLast(Boolean) ?? '') || 'index';
  const query = sanitizeCacheSlug(search.slice(1));
  const slug = (query ? `${page}-${query}` : page).slice(0, 24).replace(/[_-]+$/, '') || 'index';
  return `${hostLabel(hostname.replace(/^www\./, ''), 40)}__${slug}__${sha256Hex(keyUrl).slice(0, 8)}`;
}

function entryPath(href: string): string {
  return `${FETCH_CACHE_DIR}/${fetchCacheBaseName(fetchCacheKeyUrl(href))}`;
}

export function cacheContentPath(href: string, contentType: string): string {
  return `${entryPath(href)}.${extForCache(contentType)}`;
}

export function cacheMetaPath(href: string): string {
  return entryPath(href) + META_SUFFIX;
}
