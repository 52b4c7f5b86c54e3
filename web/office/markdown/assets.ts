import { officeUrl } from '../config.ts';

const REMOTE_CDN = /unpkg\.com|jsdelivr\.net|cdnjs\.cloudflare\.com/i;

/** An address of the pack, made absolute. The library runs what it finds there, so it is never a public server's. */
export function resolveAssetUrl(baseHref: string, rel: string): string {
  const base = baseHref || 'http://127.0.0.1/';
  const url = new URL(rel, base.endsWith('/') ? base : `${base}/`).href.replace(/\/$/, '');
  if (REMOTE_CDN.test(url)) throw new Error(`The editor library's asset must be local: ${url}`);
  return url;
}

export interface EditorAssets {
  /** The library's folder. */
  cdn: string;
  skinPath: string;
}

export function editorAssetUrls(baseHref: string): EditorAssets {
  return {
    cdn: resolveAssetUrl(baseHref, officeUrl('markdown')),
    skinPath: resolveAssetUrl(baseHref, officeUrl('markdown/dist/css/content-theme')),
  };
}
