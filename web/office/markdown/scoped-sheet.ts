import { loadHeadElement } from '../../widgets/library-loader.ts';
import { loadOnce } from '../../widgets/load-once.ts';
import { officeUrl } from '../config.ts';

const faces = new Map<string, Promise<void>>();

/** A font face counts only in the document, not in the shadow tree of an app. */
export function registerPaperFaces(): Promise<void> {
  const href = officeUrl('styles/layouts/paper.css');
  return loadOnce(faces, href, () => {
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href });
    return loadHeadElement(link, 'The faces for paper could not be loaded');
  });
}

const sheets = new Map<string, Promise<string>>();

/**
 * The text for a style element whose rules reach only its parent and what lies in there. The library's sheets are made
 * for a page that shows one document, and would colour all code of the app.
 */
export function scopedSheet(url: string): Promise<string> {
  return loadOnce(sheets, url, async () => {
    const response = await fetch(url);
    if (!response.ok) throw new Error(`${url}: ${response.status}`);
    return `@scope {\n${await response.text()}\n}`;
  });
}
